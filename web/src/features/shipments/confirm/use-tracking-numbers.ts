import { useState } from "react";
import type { InboundShipment, ShipmentPlan } from "#core/api/records/shipments.ts";
import { useCutOffWork } from "#ui/form/cut-off-work.ts";
import { useLeaveGuard } from "#ui/hooks/use-leave-guard.ts";
import { useUnsavedChanges } from "#ui/layout/unsaved-changes.ts";
import { isFreight, isPartnered } from "../amazon-shipping-terms.ts";

export const isOpen = ({ origin, stage }: ShipmentPlan) => origin === "draft" && stage !== "cancelled";

export const boxesIn = ({ boxes, shipments }: ShipmentPlan, { id }: InboundShipment) =>
  boxes.filter(({ shipment_id }) => (shipment_id ? shipment_id === id : shipments.length === 1));

export interface TrackedLoad {
  /**
   * Amazon's ID of the box. For freight, this is the shipment's ID, because the whole shipment has one tracking number.
   */
  id: string;
  name: string;
  label: string;
  stored: string;
}

/** Returns everything that needs a tracking number from the user's own carrier. */
export function trackedLoads(plan: ShipmentPlan, shipment: InboundShipment): TrackedLoad[] {
  if (!isOpen(plan) || isPartnered(shipment.shipping_solution) || !shipment.confirmation_id) return [];
  if (isFreight(shipment))
    return [
      {
        id: shipment.id,
        name: shipment.confirmation_id,
        label: "PRO (freight bill) number",
        stored: shipment.freight_bill_number ?? "",
      },
    ];
  return boxesIn(plan, shipment).flatMap(({ number, amazon_box_id: id, tracking_id }) =>
    id ? { id, name: `Box ${number}`, label: `Box ${number} · ${id}`, stored: tracking_id ?? "" } : [],
  );
}

export type TrackingNumbers = ReturnType<typeof useTrackingNumbers>;

/**
 * Returns a plan's tracking numbers, including those that haven't been sent yet. They are kept when the step changes.
 */
export function useTrackingNumbers(plan: ShipmentPlan) {
  const [typed, setTyped] = useState<ReadonlyMap<string, string>>(new Map());
  const loads = plan.shipments.flatMap((shipment) => trackedLoads(plan, shipment));
  // Once a typed number has been sent, show the plan's number again.
  const sent = loads.filter(({ id, stored }) => typed.get(id)?.trim() === stored);
  if (sent.length > 0) setTyped(new Map([...typed].filter(([id]) => !sent.some((load) => load.id === id))));
  const isTyped = ({ id }: TrackedLoad) => Boolean(typed.get(id)?.trim());
  const isUnsent = loads.some(isTyped);
  // Name the shipments. Each has its own Send button, and users may think that one button sends everything.
  const unsent = plan.shipments.filter((shipment) => trackedLoads(plan, shipment).some(isTyped));
  const what = `the tracking numbers of ${unsent.map((it) => it.confirmation_id).join(" and ")}`;
  useLeaveGuard(isUnsent, what);
  useCutOffWork(
    () => ["tracking", plan.id],
    () => (isUnsent ? typed : undefined),
    setTyped,
    what,
  );
  useUnsavedChanges(isUnsent, "Tracking numbers");

  const textOf = ({ id, stored }: TrackedLoad) => typed.get(id) ?? stored;
  return {
    textOf,
    type: ({ id }: TrackedLoad, text: string) => setTyped(new Map(typed).set(id, text)),
    /** Returns the next box without a number, even if it's in the next shipment. */
    nextEmpty: ({ id }: TrackedLoad) =>
      loads.slice(loads.findIndex((load) => load.id === id) + 1).find((load) => !textOf(load).trim()),
    /** Returns a warning if the number probably doesn't belong to this box. */
    doubtAbout(load: TrackedLoad): string | undefined {
      const number = textOf(load).trim();
      if (!number || number === load.stored) return;
      if (plan.boxes.some(({ amazon_box_id }) => amazon_box_id === number))
        return "This is Amazon's box label. Scan the carrier's.";
      const other = loads.find((it) => it.id !== load.id && textOf(it).trim() === number);
      return other && `${other.name} already has this number.`;
    },
  };
}
