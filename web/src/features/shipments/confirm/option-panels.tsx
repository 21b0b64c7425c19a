/*
 * Shows the packing and placement choices that Amazon offers for a plan and sends the user's pick
 * back. RequestOptionsPanel covers the stages where a set of options must first be asked for; the
 * other two panels list the options stored in the plan. Packing is confirmed straight from its
 * button, while placement goes through a dialog first, because it fixes the shipments and brings a
 * fee. Prices come from the fee helpers, so the text on a card and the lowest-fee mark rest on the
 * same totals.
 */
import { useState } from "react";
import { formatCount, formatDateTime, pluralize } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Figure } from "#ui/display/figure.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { StepConfirmDialog } from "../parts/step-confirm-dialog.tsx";
import { feeText, findCheapestOption } from "./fees.ts";
import { type StagePanelProps, StepButton, type StepControls } from "./step-button.tsx";

/**
 * Exported because the candidate plans in CreationCheckPanel use the same card look.
 */
export const OPTION_CARD_CLASS = "rounded-card p-3.5 inset-ring inset-ring-line";
const BODY_CLASS = "grid gap-3 text-copy";
const INTRO_CLASS = "max-w-[80ch] text-ink-2";

/**
 * Each key is also the name of the step that the button runs, so renaming a key changes the
 * request and not just the text.
 */
const OPTION_REQUESTS = {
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
export const RequestOptionsPanel = ({
  stepControls,
  step,
}: {
  stepControls: StepControls;
  /**
   * Limited to the keys above, so a step without texts fails type checking instead of rendering an
   * empty panel.
   */
  step: keyof typeof OPTION_REQUESTS;
}) => (
  <Panel title={OPTION_REQUESTS[step].title} bodyClassName={`${BODY_CLASS} justify-items-start`}>
    <p className={INTRO_CLASS}>{OPTION_REQUESTS[step].text}</p>
    <StepButton stepControls={stepControls} step={step} variant="primary">
      {OPTION_REQUESTS[step].button}
    </StepButton>
  </Panel>
);

/**
 * Each option has its own button, whose body carries that option's ID. With two groups, the
 * heading counts 2 and the lines below read "Group 1" and "Group 2", numbered by position and not
 * by Amazon's ID. An option without groups counts as 0 and lists none.
 */
export const PackingOptionsPanel = ({ plan, stepControls }: StagePanelProps) => (
  <Panel title="Choose how Amazon groups your products" bodyClassName={BODY_CLASS}>
    <p className={INTRO_CLASS}>
      Each box may hold products of one packing group only. Confirming sends your boxes and their contents,
      then asks for placement options.
    </p>
    {plan.packing_options.map((option) => (
      <div key={option.packingOptionId} className={`${OPTION_CARD_CLASS} grid gap-2`}>
        <div className="flex justify-between gap-4 font-semibold text-ink">
          <h3>{formatCount(option.groups?.length ?? 0, "packing group")}</h3>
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
          <StepButton stepControls={stepControls} step="packing" body={{ option_id: option.packingOptionId }}>
            Confirm and send boxes
          </StepButton>
        </div>
      </div>
    ))}
  </Panel>
);

/**
 * Takes the runner out of the step controls because the request starts in the dialog, not in a
 * StepButton. The buttons on the cards only open that dialog, so they need just isDisabled.
 */
export function PlacementOptionsPanel({ plan, stepControls: { runner, isDisabled } }: StagePanelProps) {
  // Holds the ID of the option awaiting confirmation; null keeps the dialog closed. The ID is
  // turned into a string before it is stored, and it is sent as option_id on confirming.
  const [chosenId, setChosenId] = useState<string | null>(null);
  // Returns one of the plan's own option objects, so the cards can find it by identity. With
  // totals of 0, 0 and 12, only the first card is marked "Lowest fee". An empty list gives
  // undefined, and no card is rendered to compare with it.
  const cheapestOption = findCheapestOption(plan.placement_options);
  return (
    <Panel title="Compare placement options" bodyClassName={BODY_CLASS}>
      <p className={INTRO_CLASS}>
        Fewer shipments usually cost more in placement fees; more shipments mean more labels and carriers.
        Fees are Amazon's, as offered for this plan.
      </p>
      <ul aria-label="Placement options" className="grid gap-2">
        {plan.placement_options.map((option) => {
          // Missing shipment IDs count as 0, so the figure and its plural still have a number to
          // work with.
          const shipmentCount = option.shipmentIds?.length ?? 0;
          return (
            <li key={option.placementOptionId} className={`${OPTION_CARD_CLASS} flex items-center gap-5`}>
              <div className="grid w-18 shrink-0 justify-items-center">
                <Figure size="hero" value={shipmentCount} />
                <span className="text-ink-3 text-label">{pluralize(shipmentCount, "shipment")}</span>
              </div>
              <div className="min-w-0 flex-1 text-ink-3 text-label">
                <p className="flex items-baseline gap-2.5">
                  <span className="font-semibold text-ink text-section tabular-nums">{feeText(option)}</span>
                  {option === cheapestOption && <StatusText tone="pass">Lowest fee</StatusText>}
                </p>
                <p>Placement fee after discounts</p>
                <p className="whitespace-pre-line text-ink-2">
                  {option.fees
                    ?.map(({ description }) => description)
                    .filter((description) => description != null)
                    .join("\n")}
                </p>
                {option.expiration && <p>Expires {formatDateTime(option.expiration)}</p>}
              </div>
              <Button
                variant="amazon"
                disabled={isDisabled}
                onClick={() => setChosenId(String(option.placementOptionId))}
              >
                Choose this placement
              </Button>
            </li>
          );
        })}
      </ul>
      {chosenId !== null && (
        <StepConfirmDialog
          title="Confirm this placement at Amazon?"
          confirmLabel="Confirm placement"
          pending={runner.pendingStep === "placement"}
          onConfirm={(close) => runner.run("placement", { option_id: chosenId }).then(close)}
          onClose={() => setChosenId(null)}
        >
          Amazon fixes the shipments and their destinations. Its placement fee for this option applies.
        </StepConfirmDialog>
      )}
    </Panel>
  );
}
