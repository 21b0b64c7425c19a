import type { ShipmentPlan } from "#core/api/records/shipments.ts";
import { sendSeen } from "#ui/form/read-then-write.ts";
import { usePlanEntry } from "./use-plan-entry.ts";

/** But for what this person is just changing, which `own` names. */
const contentsOf = ({ ship_from, items, boxes }: ShipmentPlan, own: ReadonlySet<string>) => ({
  ship_from: !own.has("ship_from") && ship_from,
  items: items
    .filter(({ id, seller_sku }) => !own.has(id) && !own.has(seller_sku))
    .map(({ seller_sku, quantity, prep_owner, label_owner, expiration }) => ({
      seller_sku,
      quantity,
      prep_owner,
      label_owner,
      expiration,
    })),
  boxes:
    !own.has("boxes") &&
    boxes.map(({ contents, length, width, height, weight }) => ({ contents, length, width, height, weight })),
});

/** `sendSeen` for what takes a whole plan. If that has changed, the page shows it at once. */
export function useSeenPlan(plan: ShipmentPlan) {
  const { fetchAfresh, underWay } = usePlanEntry(plan.id);
  return async <Answer>(send: () => Promise<Answer>) => {
    const own = new Set<string>();
    for (const { changes, answer } of underWay()) {
      try {
        await answer;
        for (const part of changes) own.add(part);
      } catch (error) {
        // Boxes that aren't saved have words of their own.
        if (!changes.includes("boxes")) throw error;
      }
    }
    return sendSeen(contentsOf(plan, own), () => fetchAfresh().then((now) => contentsOf(now, own)), send);
  };
}
