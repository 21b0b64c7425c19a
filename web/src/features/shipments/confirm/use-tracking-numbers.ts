import { useState } from "react";
import type { InboundShipment, ShipmentPlan } from "#core/api/records/shipments.ts";
import { useDraftRecovery } from "#ui/form/draft-recovery.ts";
import { useLeaveGuard } from "#ui/hooks/use-leave-guard.ts";
import { useUnsavedChanges } from "#ui/layout/unsaved-changes.ts";
import { isFreight, isPartnered } from "../amazon-shipping-terms.ts";

export const isActivePlan = ({ origin, stage }: ShipmentPlan) => origin === "draft" && stage !== "cancelled";

export const getShipmentBoxes = ({ boxes, shipments }: ShipmentPlan, { id }: InboundShipment) =>
  boxes.filter(({ shipment_id }) => (shipment_id ? shipment_id === id : shipments.length === 1));

export interface TrackingEntry {
  /**
   * Amazon's ID of the box. For freight, this is the shipment's ID, because the whole shipment has one tracking number.
   */
  id: string;
  name: string;
  label: string;
  storedNumber: string;
}

/** Returns everything that needs a tracking number from the user's own carrier. */
export function getTrackingEntries(plan: ShipmentPlan, shipment: InboundShipment): TrackingEntry[] {
  if (!isActivePlan(plan) || isPartnered(shipment.shipping_solution) || !shipment.confirmation_id) return [];
  if (isFreight(shipment))
    return [
      {
        id: shipment.id,
        name: shipment.confirmation_id,
        label: "PRO (freight bill) number",
        storedNumber: shipment.freight_bill_number ?? "",
      },
    ];
  return getShipmentBoxes(plan, shipment).flatMap(({ number, amazon_box_id: id, tracking_id }) =>
    id ? { id, name: `Box ${number}`, label: `Box ${number} · ${id}`, storedNumber: tracking_id ?? "" } : [],
  );
}

export type TrackingNumbers = ReturnType<typeof useTrackingNumbers>;

/**
 * Returns a plan's tracking numbers, including those that haven't been sent yet. They are kept when the step changes.
 */
export function useTrackingNumbers(plan: ShipmentPlan) {
  const [editedNumbers, setEditedNumbers] = useState<ReadonlyMap<string, string>>(new Map());
  const entries = plan.shipments.flatMap((shipment) => getTrackingEntries(plan, shipment));
  // Once a typed number has been sent, show the plan's number again.
  const sentEntries = entries.filter(
    ({ id, storedNumber }) => editedNumbers.get(id)?.trim() === storedNumber,
  );
  if (sentEntries.length > 0) {
    const unsentNumbers = new Map(editedNumbers);
    for (const { id } of sentEntries) unsentNumbers.delete(id);
    setEditedNumbers(unsentNumbers);
  }
  const isEdited = ({ id }: TrackingEntry) => Boolean(editedNumbers.get(id)?.trim());
  const hasUnsentNumbers = entries.some(isEdited);
  // Name the shipments. Each has its own Send button, and users may think that one button sends everything.
  const unsentShipments = plan.shipments.filter((shipment) =>
    getTrackingEntries(plan, shipment).some(isEdited),
  );
  const unsavedName = `the tracking numbers of ${unsentShipments.map((it) => it.confirmation_id).join(" and ")}`;
  useLeaveGuard(hasUnsentNumbers, unsavedName);
  useDraftRecovery(
    () => ["tracking", plan.id],
    () => (hasUnsentNumbers ? editedNumbers : undefined),
    setEditedNumbers,
    unsavedName,
  );
  useUnsavedChanges(hasUnsentNumbers, "Tracking numbers");

  const getText = ({ id, storedNumber }: TrackingEntry) => editedNumbers.get(id) ?? storedNumber;
  return {
    getText,
    setText: ({ id }: TrackingEntry, text: string) => setEditedNumbers(new Map(editedNumbers).set(id, text)),
    /** Returns the next box without a number, even if it's in the next shipment. */
    findNextEmpty({ id }: TrackingEntry) {
      const index = entries.findIndex((entry) => entry.id === id);
      return entries.slice(index + 1).find((entry) => !getText(entry).trim());
    },
    /** Returns a warning if the number probably doesn't belong to this box. */
    getWarning(entry: TrackingEntry): string | undefined {
      const number = getText(entry).trim();
      if (!number || number === entry.storedNumber) return;
      if (plan.boxes.some(({ amazon_box_id }) => amazon_box_id === number))
        return "This is Amazon's box label. Scan the carrier's.";
      const duplicate = entries.find((it) => it.id !== entry.id && getText(it).trim() === number);
      return duplicate && `${duplicate.name} already has this number.`;
    },
  };
}
