import { type KeyboardEvent, useState } from "react";
import type { InboundShipment, ShipmentPlan } from "#core/api/records/shipments.ts";
import { Input } from "#ui/controls/input.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { PlainForm } from "#ui/form/plain-form.tsx";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { isFreight } from "../amazon-shipping-terms.ts";
import { type Gate, StepButton } from "./step-button.tsx";
import { type TrackedLoad, type TrackingNumbers, trackedLoads } from "./use-tracking-numbers.ts";

interface CarrierTrackingProps {
  plan: ShipmentPlan;
  shipment: InboundShipment;
  numbers: TrackingNumbers;
  gate: Gate;
}

const fieldId = ({ id }: TrackedLoad) => `tracking-${id}`;

/** Collects tracking numbers if the user ships with their own carrier. */
export function CarrierTracking({ plan, shipment, numbers, gate }: CarrierTrackingProps) {
  const [entered, setEntered] = useState<string>();
  const loads = trackedLoads(plan, shipment);
  // Send only edited numbers, so that a colleague's newer ones aren't overwritten.
  const typed = loads.flatMap((load) => {
    const text = numbers.textOf(load).trim();
    return text && text !== load.stored ? { box_id: load.id, tracking_id: text } : [];
  });
  if (loads.length === 0) return null;

  /**
   * Scanners press Enter after each number. Instead of submitting the form, this moves to the next empty field. If the
   * number is probably wrong, it is selected, so that the next scan replaces it.
   */
  function onKeyDown(event: KeyboardEvent<HTMLInputElement>, load: TrackedLoad): void {
    if (event.key !== "Enter") return;
    event.preventDefault();
    setEntered(load.id);
    const next = numbers.nextEmpty(load);
    if (numbers.doubtAbout(load)) event.currentTarget.select();
    else if (next) document.getElementById(fieldId(next))?.focus();
    else event.currentTarget.blur();
  }

  return (
    <PlainForm className="grid gap-2">
      <PanelSubhead as="h4">Carrier tracking</PanelSubhead>
      <div className="grid grid-cols-[repeat(auto-fill,minmax(14rem,1fr))] gap-3">
        {loads.map((load) => {
          const doubt = load.id === entered && numbers.doubtAbout(load);
          return (
            <FormField key={load.id} label={load.label} htmlFor={fieldId(load)} error={doubt}>
              <Input
                id={fieldId(load)}
                aria-invalid={doubt ? true : undefined}
                autoComplete="off"
                spellCheck={false}
                value={numbers.textOf(load)}
                onChange={({ target }) => numbers.type(load, target.value)}
                onKeyDown={(event) => onKeyDown(event, load)}
              />
            </FormField>
          );
        })}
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
