import type { ShipmentPlan } from "#core/api/records/shipments.ts";
import { sendSeen } from "#ui/form/read-then-write.ts";
import { usePlanEntry } from "./use-plan-entry.ts";

const contentsOf = ({ ship_from, items, boxes }: ShipmentPlan) => ({
  ship_from,
  items: items.map(({ seller_sku, quantity, prep_owner, label_owner, expiration }) => ({
    seller_sku,
    quantity,
    prep_owner,
    label_owner,
    expiration,
  })),
  boxes: boxes.map(({ contents, length, width, height, weight }) => ({
    contents,
    length,
    width,
    height,
    weight,
  })),
});

/** `sendSeen` for what takes a whole plan. If that has changed, the page shows it at once. */
export function useSeenPlan(plan: ShipmentPlan) {
  const { fetchAfresh } = usePlanEntry(plan.id);
  return <Answer>(send: () => Promise<Answer>) =>
    sendSeen(contentsOf(plan), () => fetchAfresh().then(contentsOf), send);
}
