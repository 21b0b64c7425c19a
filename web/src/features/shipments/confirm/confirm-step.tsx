/*
 * Renders the Amazon side of a shipment plan: ConfirmStep picks panels from the plan's stage and
 * hands them the runner that sends steps to the service. A click runs a step, and the display
 * moves on once a plan with another stage arrives as a prop, so no stage is kept in local state.
 * Role and busy checks are combined here into the step controls that the stage panels receive. An
 * unsettled creation or an unfinished follow-up shows above the stage panel, whatever the stage.
 */
import { Send } from "lucide-react";
import type { ShipmentPlan } from "#core/api/records/shipments.ts";
import { operationLabel } from "#features/listings/amazon-names.ts";
import { Button } from "#ui/controls/button.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { Callout } from "#ui/status/callout.tsx";
import { isError } from "../box-checks.ts";
import { PlanNote, PlanProblems } from "../parts/plan-parts.tsx";
import type { AmazonStepRunner } from "../parts/use-amazon-step.ts";
import { useShipmentRoles } from "../parts/use-shipment-roles.ts";
import { CreationCheckPanel } from "./creation-check-panel.tsx";
import { PackingOptionsPanel, PlacementOptionsPanel, RequestOptionsPanel } from "./option-panels.tsx";
import { ShipmentCards } from "./shipment-cards.tsx";
import { type StagePanelProps, StepButton } from "./step-button.tsx";
import { TransportationPanel } from "./transportation-panel.tsx";
import type { TrackingNumbers } from "./use-tracking-numbers.ts";

/**
 * Has no full stop because it also serves as the disabled reason in the step controls;
 * SendPlanPanel adds the full stop when it shows the text as a note.
 */
const DEMO_REASON =
  "Amazon actions need your own seller account: a Demo Workspace can draft shipments but not send them";
const ROLE_REASON = "An admin or the owner sends shipments to Amazon";
/**
 * A cancelled plan is listed too, so shipments that existed before the cancellation keep their
 * cards. A cancelled plan without shipments shows its locked reason instead.
 */
const STAGES_WITH_SHIPMENTS = ["confirmed", "shipped", "amazon", "cancelled"];

interface ConfirmStepProps {
  plan: ShipmentPlan;
  runner: AmazonStepRunner;
  tracking: TrackingNumbers;
  onBack(): void;
}

/** Shows the panel for the plan's current stage. Only the service can change the stage. */
export function ConfirmStep({ plan, runner, tracking, onBack }: ConfirmStepProps) {
  const { stage, operation, creation } = plan;
  const { canSend, isDemo } = useShipmentRoles();
  // Three things hold back new steps: one that this runner has started, an operation that the plan
  // reports as in progress, and a creation whose outcome is still open. The last one matters
  // because sending again could create a second plan.
  const isBusy = runner.pendingStep !== null || operation.status === "IN_PROGRESS" || Boolean(creation);
  let disabledReason: string | undefined;
  // The demo check comes first, so a demo user who also can't send reads the demo reason, not the
  // role reason.
  if (isDemo) disabledReason = DEMO_REASON;
  else if (!canSend) disabledReason = ROLE_REASON;
  // Busy and not permitted both disable a step, but only the latter gives a reason.
  // CreationCheckPanel gets its permission from disabledReason alone: an open creation makes
  // isBusy true, so passing isDisabled would lock the very buttons that settle it.
  const stepControls = { runner, isDisabled: isBusy || disabledReason !== undefined, disabledReason };
  const panelProps = { plan, stepControls };

  return (
    <>
      {creation && <CreationCheckPanel creation={creation} runner={runner} canResolve={!disabledReason} />}
      {operation.follow_up_pending && (
        <Callout role="status" variant="amazon">
          Amazon accepted the {operationLabel(operation.name)}; what follows it hasn't loaded yet. Use Refresh
          status to finish loading it (nothing is sent again).
        </Callout>
      )}
      {stage !== "draft" && <PlanProblems plan={plan} />}
      {stage === "draft" && plan.origin === "draft" && !creation && (
        <SendPlanPanel {...panelProps} onBack={onBack} />
      )}
      {stage === "created" && <RequestOptionsPanel stepControls={stepControls} step="packing-options" />}
      {stage === "packing" && <PackingOptionsPanel {...panelProps} />}
      {stage === "packed" && <RequestOptionsPanel stepControls={stepControls} step="placement-options" />}
      {stage === "placement" && <PlacementOptionsPanel {...panelProps} />}
      {stage === "transport" && (
        <fieldset disabled={!canSend} className="contents">
          <TransportationPanel plan={plan} stepControls={{ runner, isDisabled: stepControls.isDisabled }} />
        </fieldset>
      )}
      {STAGES_WITH_SHIPMENTS.includes(stage) && plan.shipments.length > 0 && (
        <ShipmentCards plan={plan} runner={runner} isBusy={isBusy} tracking={tracking} />
      )}
      {stage === "cancelled" && plan.shipments.length === 0 && plan.locked_reason && (
        <PlanNote>{plan.locked_reason}</PlanNote>
      )}
    </>
  );
}

/**
 * Any validation error disables sending, and the line that sums up products, units and boxes
 * appears only without errors. Warnings are listed but don't block.
 */
function SendPlanPanel({ plan, stepControls, onBack }: StagePanelProps & { onBack(): void }) {
  const { isDemo } = useShipmentRoles();
  const { errors, issues, planned_units } = plan.validation;
  // Keeps only warnings about the plan as a whole. The loose comparison matches both null and
  // undefined, and issues tied to a box are left out here.
  const warnings = issues.filter((issue) => issue.box == null && !isError(issue));
  return (
    <Panel title="Send to Amazon" bodyClassName="grid gap-3 text-copy">
      {isDemo && <PlanNote>{DEMO_REASON}.</PlanNote>}
      <ul className="grid gap-1">
        {errors.map((error) => (
          <StatusText key={error} as="li" tone="fail">
            {error}
          </StatusText>
        ))}
        {errors.length === 0 && (
          <StatusText as="li" tone="pass">
            {plan.items.length} products, {planned_units} units in {plan.boxes.length} boxes, all packed.
          </StatusText>
        )}
        {warnings.map(({ message }) => (
          <StatusText key={message} as="li" tone="warn">
            {message}
          </StatusText>
        ))}
      </ul>
      <p className="max-w-[80ch] text-ink-2">
        Sending creates an inbound plan at Amazon from your products and ship-from address, then asks for its
        packing options. You can still cancel it afterwards.
      </p>
      <div className="flex justify-end gap-2">
        <Button onClick={onBack}>Back to boxes</Button>
        <StepButton stepControls={stepControls} step="create" variant="primary" disabled={errors.length > 0}>
          <Send aria-hidden="true" />
          Send to Amazon
        </StepButton>
      </div>
    </Panel>
  );
}
