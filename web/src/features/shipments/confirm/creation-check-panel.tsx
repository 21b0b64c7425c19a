/*
 * Settles a plan creation whose outcome at Amazon is unknown. The user either picks one of the
 * candidate plans or states that none was created; both choices go into one state value, which
 * opens a confirmation dialog. Confirming sends that same value as the body of the
 * "create/resolve" step. Refreshing the status is the third way on and needs no confirmation.
 */
import { RefreshCw } from "lucide-react";
import { useState } from "react";
import type { PlanCreation } from "#core/api/records/shipments.ts";
import { formatDateTime } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Age } from "#ui/display/relative-time.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { StepConfirmDialog } from "../parts/step-confirm-dialog.tsx";
import type { AmazonStepRunner } from "../parts/use-amazon-step.ts";
import { OPTION_CARD_CLASS } from "./option-panels.tsx";
import { StepButton } from "./step-button.tsx";

/**
 * Doubles as the request body and as the key to the dialog texts. Only "attach" carries a plan ID,
 * so the type rules out attaching without one.
 */
type Resolution = { resolution: "attach"; amazon_plan_id: string } | { resolution: "not_created" };

/**
 * The keys must match the resolution values, because the dialog looks up its title, button label
 * and text with the chosen resolution and spreads them as props.
 */
const CONFIRMATIONS = {
  attach: {
    title: "Attach this Amazon plan to the draft?",
    confirmLabel: "Attach it",
    children: "The draft continues with this plan at Amazon: no second plan is created.",
  },
  not_created: {
    title: "Confirm that Amazon created no plan?",
    confirmLabel: "Confirm, and allow sending again",
    children:
      "Only confirm after checking Seller Central (Send to Amazon → shipping queue): if Amazon did create a plan, sending again makes a second one.",
  },
};

interface CreationCheckPanelProps {
  creation: PlanCreation;
  runner: AmazonStepRunner;
  /**
   * Covers permission only. Whether a step is running is worked out in the panel from the runner.
   */
  canResolve: boolean;
}

/** Asks the user whether Amazon created the plan. Sending the plan again could create a second one. */
export function CreationCheckPanel({ creation, runner, canResolve }: CreationCheckPanelProps) {
  // Null means that no dialog is open. Choosing a resolution sends nothing yet: the request starts
  // in the dialog's onConfirm, and closing the dialog resets this to null.
  const [chosenResolution, setChosenResolution] = useState<Resolution | null>(null);
  const isRunning = runner.pendingStep !== null;
  // Applies to the buttons that settle the creation. Refresh status checks only isRunning, so a
  // user without the sending role can still use it.
  const disabled = !canResolve || isRunning;

  return (
    <Panel title="Did Amazon create this plan?" bodyClassName="grid gap-3 text-copy">
      <p role="status" className="max-w-[80ch]">
        <StatusText tone="warn">Outcome unknown.</StatusText> {creation.message}
      </p>
      {creation.candidates_checked_at && (
        <p className="text-ink-3 text-label">
          Amazon's list was checked <Age timestamp={creation.candidates_checked_at} />.
        </p>
      )}
      {creation.candidates.length > 0 && (
        <ul aria-label="Plans that could be this one" className="grid gap-2">
          {creation.candidates.map(({ inboundPlanId, name, createdAt, status }) => (
            <li
              key={inboundPlanId}
              className={`${OPTION_CARD_CLASS} flex items-center justify-between gap-4`}
            >
              <div className="min-w-0">
                <p className="font-medium text-ink">{name || "Unnamed plan"}</p>
                <p className="text-ink-3 text-label">
                  Created {formatDateTime(createdAt) ?? "at an unknown time"} · {status.toLowerCase()}
                </p>
              </div>
              <Button
                size="sm"
                disabled={disabled}
                onClick={() => setChosenResolution({ resolution: "attach", amazon_plan_id: inboundPlanId })}
              >
                This is my plan
              </Button>
            </li>
          ))}
        </ul>
      )}
      <div className="flex gap-2">
        <StepButton stepControls={{ runner, isDisabled: isRunning }} step="refresh">
          <RefreshCw aria-hidden="true" />
          Refresh status
        </StepButton>
        <Button
          variant="plain"
          disabled={disabled}
          onClick={() => setChosenResolution({ resolution: "not_created" })}
        >
          No plan was created
        </Button>
      </div>
      {chosenResolution && (
        <StepConfirmDialog
          {...CONFIRMATIONS[chosenResolution.resolution]}
          pending={runner.pendingStep === "create/resolve"}
          onConfirm={(close) => runner.run("create/resolve", chosenResolution).then(close)}
          onClose={() => setChosenResolution(null)}
        />
      )}
    </Panel>
  );
}
