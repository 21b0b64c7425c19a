import { type KeyboardEvent, useId } from "react";
import type { InboundShipment, ShipmentPlan } from "#core/api/records/shipments.ts";
import { Input } from "#ui/controls/input.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { PlainForm } from "#ui/form/plain-form.tsx";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { isFreight } from "../amazon-shipping-terms.ts";
import { type Gate, StepButton } from "./step-button.tsx";
import { type TrackingNumbers, trackedLoads } from "./use-tracking-numbers.ts";

interface CarrierTrackingProps {
  plan: ShipmentPlan;
  shipment: InboundShipment;
  numbers: TrackingNumbers;
  gate: Gate;
}

/** For a carrier of one's own. */
export function CarrierTracking({ plan, shipment, numbers, gate }: CarrierTrackingProps) {
  const id = useId();
  const loads = trackedLoads(plan, shipment);
  // What others have sent since isn't put back.
  const typed = loads.flatMap((load) => {
    const text = numbers.textOf(load).trim();
    return text && text !== load.stored ? { box_id: load.id, tracking_id: text } : [];
  });
  if (loads.length === 0) return null;

  /** A scanner ends each number with Enter, and only the last box's may send them. */
  function goOn(event: KeyboardEvent, index: number): void {
    const next = loads[index + 1];
    if (event.key !== "Enter" || !next) return;
    event.preventDefault();
    document.getElementById(id + next.id)?.focus();
  }

  return (
    <PlainForm className="grid gap-2">
      <PanelSubhead as="h4">Carrier tracking</PanelSubhead>
      <div className="grid grid-cols-[repeat(auto-fill,minmax(14rem,1fr))] gap-3">
        {loads.map((load, index) => (
          <FormField key={load.id} label={load.label} htmlFor={id + load.id}>
            <Input
              id={id + load.id}
              autoComplete="off"
              spellCheck={false}
              value={numbers.textOf(load)}
              onChange={({ target }) => numbers.type(load, target.value)}
              onKeyDown={(event) => goOn(event, index)}
            />
          </FormField>
        ))}
      </div>
      <StepButton
        type="submit"
        gate={gate}
        step="tracking"
        body={{
          shipment_id: shipment.id,
          ...(isFreight(shipment) ? { freight_bill_number: typed[0]?.tracking_id } : { spd: typed }),
        }}
        size="sm"
        className="mt-1 justify-self-start"
        disabled={typed.length === 0}
      >
        Send tracking
      </StepButton>
    </PlainForm>
  );
}
