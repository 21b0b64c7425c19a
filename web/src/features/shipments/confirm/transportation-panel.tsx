/*
 * Lets the user request transportation options, choose a carrier for each shipment and confirm all
 * choices in one step. The freight form and the chosen option IDs live in TransportationPanel,
 * which matches the IDs against the plan's current options on every render. The resulting choices
 * go to the cards and to the confirm dialog. The dialog blocks confirmation if the quote is
 * outdated or a shipment has no valid choice, and otherwise sends the "transport" step.
 */
import { useState } from "react";
import type { InboundShipment, TransportOption } from "#core/api/records/shipments.ts";
import { formatCount } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { StepConfirmDialog } from "../parts/step-confirm-dialog.tsx";
import type { AmazonStepRunner } from "../parts/use-amazon-step.ts";
import { ShipmentCarrierChoice } from "./carrier-choice.tsx";
import { formatTotalQuote } from "./fees.ts";
import { FreightForm, useFreightForm } from "./freight-form.tsx";
import { isQuoted } from "./freight-values.ts";
import type { StagePanelProps } from "./step-button.tsx";

interface CarrierChoice {
  shipment: InboundShipment;
  /**
   * Undefined if nothing was chosen, or if the chosen ID isn't among the shipment's current
   * options.
   */
  selectedOption: TransportOption | undefined;
}

export function TransportationPanel({ plan, stepControls }: StagePanelProps) {
  // The form is created here rather than in FreightForm, because the confirm dialog also needs its
  // current values to tell whether the options still match them.
  const form = useFreightForm({ plan, stepControls });
  // Starts from the choices stored in the plan and is filled only once, so a refreshed plan
  // doesn't overwrite what the user has picked since.
  const [optionIdByShipment, setOptionIdByShipment] = useState(
    () => new Map(plan.shipments.map(({ id, transport_option_id }) => [id, transport_option_id])),
  );
  const hasOptions = plan.transport_options.length > 0;
  const [isReviewing, setReviewing] = useState(false);
  // Ignore a choice if its option no longer exists. Options get new IDs with each request.
  const carrierChoices = plan.shipments.map((shipment) => {
    // Options refer to a shipment by Amazon's ID, but the map of choices is keyed by the
    // shipment's own ID. Don't mix up the two.
    const options = plan.transport_options.filter(
      ({ shipmentId }) => shipmentId === shipment.amazon_shipment_id,
    );
    // If the map holds "A" and a new request returned options "B" and "C", this is undefined, and
    // the dialog asks for a choice again.
    const selectedOption = options.find(
      ({ transportationOptionId }) => transportationOptionId === optionIdByShipment.get(shipment.id),
    );
    return { shipment, options, selectedOption };
  });

  // Choosing a carrier copies the map, because React ignores a state update that passes the same
  // object. The dialog is mounted only during the review and gets freshly computed choices with
  // each render.
  return (
    <Panel title="Transportation" bodyClassName="grid gap-5 text-copy">
      <FreightForm form={form} stepControls={stepControls} hasOptions={hasOptions} />
      {hasOptions && (
        <>
          {carrierChoices.map((carrierChoice) => (
            <ShipmentCarrierChoice
              key={carrierChoice.shipment.id}
              {...carrierChoice}
              stepControls={stepControls}
              isLtl={plan.shipping_mode === "LTL"}
              onChoose={(optionId) =>
                setOptionIdByShipment(new Map(optionIdByShipment).set(carrierChoice.shipment.id, optionId))
              }
            />
          ))}
          <Button
            variant="primary"
            className="justify-self-end"
            disabled={stepControls.isDisabled}
            onClick={() => setReviewing(true)}
          >
            Review and confirm transportation
          </Button>
        </>
      )}
      {isReviewing && (
        <TransportConfirmDialog
          carrierChoices={carrierChoices}
          isQuoted={isQuoted(form.getValues(), plan)}
          runner={stepControls.runner}
          onClose={() => setReviewing(false)}
        />
      )}
    </Panel>
  );
}

interface TransportConfirmDialogProps {
  carrierChoices: readonly CarrierChoice[];
  /**
   * Whether the options were quoted for the details on the page. If not, carriers would be booked for a different day
   * or load.
   */
  isQuoted: boolean;
  runner: AmazonStepRunner;
  onClose(): void;
}

function TransportConfirmDialog({ carrierChoices, isQuoted, runner, onClose }: TransportConfirmDialogProps) {
  // The outdated quote is reported first. Choosing carriers wouldn't help then, because new
  // options get new IDs and the choices would be lost.
  let problem: string | undefined;
  if (!isQuoted)
    problem = "These options are for the details you entered earlier. Get new transportation options first.";
  else if (carrierChoices.some(({ selectedOption }) => !selectedOption))
    problem = "Choose a carrier for every shipment first.";
  // An option ID can be undefined here, but the confirm button is disabled as long as there is a
  // problem, so such a list isn't sent.
  const selections = carrierChoices.map(({ shipment, selectedOption }) => ({
    shipment_id: shipment.id,
    transportation_option_id: selectedOption?.transportationOptionId,
  }));
  const totalQuote = formatTotalQuote(carrierChoices.map(({ selectedOption }) => selectedOption));
  // The dialog closes only after the promise of the run has been fulfilled, and shows as pending
  // until then.
  return (
    <StepConfirmDialog
      title="Confirm transportation at Amazon?"
      confirmLabel="Confirm transportation"
      pending={runner.pendingStep === "transport"}
      disabled={Boolean(problem)}
      onConfirm={(close) => runner.run("transport", { selections }).then(close)}
      onClose={onClose}
    >
      {problem ? (
        <p className="text-warning">{problem}</p>
      ) : (
        <>
          <p>
            Amazon books the carriers you chose for {formatCount(carrierChoices.length, "shipment")}
            {totalQuote && `, quoted ${totalQuote} in all`}. Partnered carriers can be voided free within 24
            hours (SPD) or 1 hour (LTL) by cancelling the plan.
          </p>
          <p>New transportation options can't be requested for this plan afterwards.</p>
        </>
      )}
    </StepConfirmDialog>
  );
}
