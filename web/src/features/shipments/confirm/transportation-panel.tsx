import { useState } from "react";
import type { InboundShipment, TransportOption } from "#core/api/records/shipments.ts";
import { countOf } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { StepConfirmDialog } from "../parts/step-confirm-dialog.tsx";
import type { AmazonStepRunner } from "../parts/use-amazon-step.ts";
import { ShipmentCarrierChoice } from "./carrier-choice.tsx";
import { feeSum, feeText } from "./fees.ts";
import { FreightForm, useFreightForm } from "./freight-form.tsx";
import { isQuoted } from "./freight-values.ts";
import type { StagePanelProps } from "./step-button.tsx";

interface Carriage {
  shipment: InboundShipment;
  chosen: TransportOption | undefined;
}

export function TransportationPanel({ plan, gate }: StagePanelProps) {
  const form = useFreightForm({ plan, gate });
  const [choices, setChoices] = useState(
    () => new Map(plan.shipments.map(({ id, transport_option_id }) => [id, transport_option_id])),
  );
  const hasOptions = plan.transport_options.length > 0;
  const [isReviewing, setReviewing] = useState(false);
  // Ignore a choice if its option no longer exists. Options get new IDs with each request.
  const carriages = plan.shipments.map((shipment) => {
    const options = plan.transport_options.filter(
      ({ shipmentId }) => shipmentId === shipment.amazon_shipment_id,
    );
    const chosen = options.find(
      ({ transportationOptionId }) => transportationOptionId === choices.get(shipment.id),
    );
    return { shipment, options, chosen };
  });

  return (
    <Panel title="Transportation" bodyClassName="grid gap-5 text-copy">
      <FreightForm form={form} gate={gate} hasOptions={hasOptions} />
      {hasOptions && (
        <>
          {carriages.map((carriage) => (
            <ShipmentCarrierChoice
              key={carriage.shipment.id}
              {...carriage}
              gate={gate}
              isLtl={plan.shipping_mode === "LTL"}
              onChoose={(optionId) => setChoices(new Map(choices).set(carriage.shipment.id, optionId))}
            />
          ))}
          <Button
            variant="primary"
            className="justify-self-end"
            disabled={gate.isClosed}
            onClick={() => setReviewing(true)}
          >
            Review and confirm transportation
          </Button>
        </>
      )}
      {isReviewing && (
        <TransportConfirmDialog
          carriages={carriages}
          isQuoted={isQuoted(form.getValues(), plan)}
          runner={gate.runner}
          onClose={() => setReviewing(false)}
        />
      )}
    </Panel>
  );
}

interface TransportConfirmDialogProps {
  carriages: readonly Carriage[];
  /**
   * Whether the options were quoted for the details on the page. If not, carriers would be booked for a different day
   * or load.
   */
  isQuoted: boolean;
  runner: AmazonStepRunner;
  onClose(): void;
}

function TransportConfirmDialog({ carriages, isQuoted, runner, onClose }: TransportConfirmDialogProps) {
  const missing = !isQuoted
    ? "These options are for the details you entered earlier. Get new transportation options first."
    : !carriages.every(({ chosen }) => chosen) && "Choose a carrier for every shipment first.";
  const selections = carriages.map(({ shipment, chosen }) => ({
    shipment_id: shipment.id,
    transportation_option_id: chosen?.transportationOptionId,
  }));
  const quotes = { fees: carriages.map(({ chosen }) => ({ value: chosen?.quote?.cost })) };
  return (
    <StepConfirmDialog
      title="Confirm transportation at Amazon?"
      confirmLabel="Confirm transportation"
      pending={runner.pending === "transport"}
      disabled={Boolean(missing)}
      onConfirm={(close) => runner.run("transport", { selections }).then(close)}
      onClose={onClose}
    >
      {missing ? (
        <p className="text-warning">{missing}</p>
      ) : (
        <>
          <p>
            Amazon books the carriers you chose for {countOf(carriages.length, "shipment")}
            {feeSum(quotes) > 0 && `, quoted ${feeText(quotes)} in all`}. Partnered carriers can be voided
            free within 24 hours (SPD) or 1 hour (LTL) by cancelling the plan.
          </p>
          <p>New transportation options can't be requested for this plan afterwards.</p>
        </>
      )}
    </StepConfirmDialog>
  );
}
