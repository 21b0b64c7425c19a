import { useState } from "react";
import { countOf, formatDateTime, plural } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Figure } from "#ui/display/figure.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { StepConfirmDialog } from "../parts/step-confirm-dialog.tsx";
import { feeText, lowestFee } from "./fees.ts";
import { type Gate, type StagePanelProps, StepButton } from "./step-button.tsx";

export const OPTION_CARD = "rounded-card p-3.5 inset-ring inset-ring-line";
const BODY = "grid gap-3 text-copy";
const INTRO = "max-w-[80ch] text-ink-2";

const ASKS = {
  "packing-options": {
    title: "Packing options",
    text: "Amazon created the plan. Ask for its packing options next.",
    button: "Get packing options",
  },
  "placement-options": {
    title: "Placement options",
    text: "Your boxes are with Amazon. Ask where they should go.",
    button: "Get placement options",
  },
};

/** Lets the user request options that the previous step didn't return. */
export const AskOptionsPanel = ({ gate, step }: { gate: Gate; step: keyof typeof ASKS }) => (
  <Panel title={ASKS[step].title} bodyClassName={`${BODY} justify-items-start`}>
    <p className={INTRO}>{ASKS[step].text}</p>
    <StepButton gate={gate} step={step} variant="primary">
      {ASKS[step].button}
    </StepButton>
  </Panel>
);

export const PackingOptionsPanel = ({ plan, gate }: StagePanelProps) => (
  <Panel title="Choose how Amazon groups your products" bodyClassName={BODY}>
    <p className={INTRO}>
      Each box may hold products of one packing group only. Confirming sends your boxes and their contents,
      then asks for placement options.
    </p>
    {plan.packing_options.map((option) => (
      <div key={option.packingOptionId} className={`${OPTION_CARD} grid gap-2`}>
        <div className="flex justify-between gap-4 font-semibold text-ink">
          <h3>{countOf(option.groups?.length ?? 0, "packing group")}</h3>
          <span className="tabular-nums">{feeText(option)}</span>
        </div>
        {option.groups?.map(({ packingGroupId, items }, index) => (
          <p key={packingGroupId} className="text-ink-2">
            Group {index + 1}: {items.map(({ msku, quantity }) => `${msku} × ${quantity}`).join(", ")}
          </p>
        ))}
        <div className="flex flex-wrap items-center justify-between gap-2">
          <p className="text-ink-3 text-label">
            {option.expiration && `Offer expires ${formatDateTime(option.expiration)}`}
          </p>
          <StepButton gate={gate} step="packing" body={{ option_id: option.packingOptionId }}>
            Confirm and send boxes
          </StepButton>
        </div>
      </div>
    ))}
  </Panel>
);

export function PlacementOptionsPanel({ plan, gate: { runner, isClosed } }: StagePanelProps) {
  const [chosen, setChosen] = useState<string | null>(null);
  const close = () => setChosen(null);
  const lowest = lowestFee(plan.placement_options);
  return (
    <Panel title="Compare placement options" bodyClassName={BODY}>
      <p className={INTRO}>
        Fewer shipments usually cost more in placement fees; more shipments mean more labels and carriers.
        Fees are Amazon's, as offered for this plan.
      </p>
      <ul aria-label="Placement options" className="grid gap-2">
        {plan.placement_options.map((option) => {
          const count = option.shipmentIds?.length ?? 0;
          return (
            <li key={option.placementOptionId} className={`${OPTION_CARD} flex items-center gap-5`}>
              <div className="grid w-18 shrink-0 justify-items-center">
                <Figure size="hero" value={count} />
                <span className="text-ink-3 text-label">{plural(count, "shipment")}</span>
              </div>
              <div className="min-w-0 flex-1 text-ink-3 text-label">
                <p className="flex items-baseline gap-2.5">
                  <span className="font-semibold text-ink text-section tabular-nums">{feeText(option)}</span>
                  {option === lowest && <StatusText tone="pass">Lowest fee</StatusText>}
                </p>
                <p>Placement fee after discounts</p>
                <p className="whitespace-pre-line text-ink-2">
                  {option.fees?.flatMap(({ description }) => description ?? []).join("\n")}
                </p>
                {option.expiration && <p>Expires {formatDateTime(option.expiration)}</p>}
              </div>
              <Button
                variant="amazon"
                disabled={isClosed}
                onClick={() => setChosen(String(option.placementOptionId))}
              >
                Choose this placement
              </Button>
            </li>
          );
        })}
      </ul>
      {chosen !== null && (
        <StepConfirmDialog
          title="Confirm this placement at Amazon?"
          confirmLabel="Confirm placement"
          pending={runner.pending === "placement"}
          onConfirm={(close) => runner.run("placement", { option_id: chosen }).then(close)}
          onClose={close}
        >
          Amazon fixes the shipments and their destinations. Its placement fee for this option applies.
        </StepConfirmDialog>
      )}
    </Panel>
  );
}
