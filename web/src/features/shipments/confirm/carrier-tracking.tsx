import { type KeyboardEvent, useId, useState } from "react";
import type { InboundShipment, PlanBox } from "#core/api/records/shipments.ts";
import { Input } from "#ui/controls/input.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { PlainForm } from "#ui/form/plain-form.tsx";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { isFreight } from "../amazon-shipping-terms.ts";
import { type Gate, StepButton } from "./step-button.tsx";

const FREIGHT_BILL = { name: "freight", label: "PRO (freight bill) number" };

interface CarrierTrackingProps {
  shipment: InboundShipment;
  boxes: readonly PlanBox[];
  gate: Gate;
}

/** For a carrier of one's own: one number for freight, one for each box otherwise. */
export function CarrierTracking({ shipment, boxes, gate }: CarrierTrackingProps) {
  const id = useId();
  const [texts, setTexts] = useState<Partial<Record<string, string>>>({});
  const fields = isFreight(shipment)
    ? [FREIGHT_BILL]
    : boxes.flatMap(({ number, amazon_box_id: name }) =>
        name ? { name, label: `Box ${number} · ${name}` } : [],
      );
  const filled = fields.flatMap(({ name }) => {
    const text = texts[name]?.trim();
    return text ? { box_id: name, tracking_id: text } : [];
  });
  const numbers = isFreight(shipment) ? { freight_bill_number: texts[FREIGHT_BILL.name] } : { spd: filled };

  /** A scanner ends each number with Enter, and only the last box's may send them. */
  function goOn(event: KeyboardEvent, index: number): void {
    const next = fields[index + 1];
    if (event.key !== "Enter" || !next) return;
    event.preventDefault();
    document.getElementById(id + next.name)?.focus();
  }

  return (
    <PlainForm className="grid gap-2">
      <PanelSubhead as="h4">Carrier tracking</PanelSubhead>
      <div className="grid grid-cols-[repeat(auto-fill,minmax(14rem,1fr))] gap-3">
        {fields.map(({ name, label }, index) => (
          <FormField key={name} label={label} htmlFor={id + name}>
            <Input
              id={id + name}
              autoComplete="off"
              spellCheck={false}
              value={texts[name] ?? ""}
              onChange={({ target }) => setTexts({ ...texts, [name]: target.value })}
              onKeyDown={(event) => goOn(event, index)}
            />
          </FormField>
        ))}
      </div>
      <StepButton
        type="submit"
        gate={gate}
        step="tracking"
        body={{ shipment_id: shipment.id, ...numbers }}
        size="sm"
        className="mt-1 justify-self-start"
        disabled={filled.length === 0}
      >
        Send tracking
      </StepButton>
    </PlainForm>
  );
}
