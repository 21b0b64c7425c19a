/*
 * Shows one field per tracking entry of a shipment and sends the edited numbers as the `tracking`
 * step. The texts live in `trackingNumbers`, outside this component, so only the entry last
 * submitted with Enter is local state. Each render compares the texts with the stored numbers to
 * decide what the button sends.
 */
import { type KeyboardEvent, useState } from "react";
import type { InboundShipment, ShipmentPlan } from "#core/api/records/shipments.ts";
import { Input } from "#ui/controls/input.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { PlainForm } from "#ui/form/plain-form.tsx";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { isFreight } from "../amazon-shipping-terms.ts";
import { StepButton, type StepControls } from "./step-button.tsx";
import { getTrackingEntries, type TrackingEntry, type TrackingNumbers } from "./use-tracking-numbers.ts";

interface CarrierTrackingProps {
  plan: ShipmentPlan;
  shipment: InboundShipment;
  trackingNumbers: TrackingNumbers;
  stepControls: StepControls;
}

/**
 * The label, the input and the focus change in `onKeyDown` all find a field by this ID, so they
 * must share it.
 */
const getFieldId = ({ id }: TrackingEntry) => `tracking-${id}`;

/** Collects tracking numbers if the user ships with their own carrier. */
export function CarrierTrackingForm({ plan, shipment, trackingNumbers, stepControls }: CarrierTrackingProps) {
  // Warnings appear only for the entry where Enter was last pressed, so a half-typed number isn't
  // flagged.
  const [submittedEntryId, setSubmittedEntryId] = useState<string>();
  const entries = getTrackingEntries(plan, shipment);
  // Send only edited numbers, so that a colleague's newer ones aren't overwritten.
  const editedNumbers = entries.flatMap((entry) => {
    // A text of " 1Z9 " counts as "1Z9". An emptied field is left out, so clearing it doesn't
    // remove a stored number.
    const text = trackingNumbers.getText(entry).trim();
    return text && text !== entry.storedNumber ? { box_id: entry.id, tracking_id: text } : [];
  });
  if (entries.length === 0) return null;

  /**
   * Scanners press Enter after each number. Instead of submitting the form, this moves to the next empty field. If the
   * number is probably wrong, it is selected, so that the next scan replaces it.
   */
  function onKeyDown(event: KeyboardEvent<HTMLInputElement>, entry: TrackingEntry): void {
    if (event.key !== "Enter") return;
    // Without this, Enter would submit the form after the first scan.
    event.preventDefault();
    setSubmittedEntryId(entry.id);
    const next = trackingNumbers.findNextEmpty(entry);
    if (trackingNumbers.getWarning(entry)) event.currentTarget.select();
    else if (next) document.getElementById(getFieldId(next))?.focus();
    else event.currentTarget.blur();
  }

  // Freight sends a single bill number, taken from the first edited entry. Other shipments send a
  // list that pairs each number with its box ID.
  return (
    <PlainForm className="grid gap-2">
      <PanelSubhead as="h4">Carrier tracking</PanelSubhead>
      <div className="grid grid-cols-[repeat(auto-fill,minmax(14rem,1fr))] gap-3">
        {entries.map((entry) => {
          // The warning is computed again on each render, so it follows the text while the user
          // corrects it.
          const warning = entry.id === submittedEntryId && trackingNumbers.getWarning(entry);
          return (
            <FormField key={entry.id} label={entry.label} htmlFor={getFieldId(entry)} error={warning}>
              <Input
                id={getFieldId(entry)}
                aria-invalid={warning ? true : undefined}
                autoComplete="off"
                spellCheck={false}
                value={trackingNumbers.getText(entry)}
                onChange={({ target }) => trackingNumbers.setText(entry, target.value)}
                onKeyDown={(event) => onKeyDown(event, entry)}
              />
            </FormField>
          );
        })}
      </div>
      <StepButton
        type="submit"
        stepControls={stepControls}
        step="tracking"
        body={{
          shipment_id: shipment.id,
          ...(isFreight(shipment)
            ? { freight_bill_number: editedNumbers[0]?.tracking_id }
            : { spd: editedNumbers }),
        }}
        size="sm"
        className="mt-1 justify-self-start"
        disabled={editedNumbers.length === 0}
      >
        Send tracking
      </StepButton>
    </PlainForm>
  );
}
