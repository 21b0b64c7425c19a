import type { ShipmentPlan } from "#core/api/records/shipments.ts";
import { sendSeen } from "#ui/form/read-then-write.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { failsWith } from "./shipment-error.ts";
import { usePlanEntry } from "./use-plan-entry.ts";

/** What a press acts on, but for what this person is just changing, which `own` names. */
type PartOf = (plan: ShipmentPlan, own: ReadonlySet<string>) => unknown;

const contentsOf: PartOf = ({ ship_from, items, boxes }, own) => ({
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

/** `sendSeen` for a plan: for what goes to Amazon, unless `partOf` says else. If that has changed, the page shows it at once. */
export function useSeenPlan(plan: ShipmentPlan, partOf = contentsOf) {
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
    return sendSeen(partOf(plan, own), () => fetchAfresh().then((now) => partOf(now, own)), send);
  };
}

/** Asks whether that still is as the page shows it, for a press that sends by other means. If not, it says so. */
export function usePlanCheck(plan: ShipmentPlan, partOf?: PartOf) {
  const sendSeen = useSeenPlan(plan, partOf);
  const look = useWrite({ send: () => sendSeen(async () => {}), fails: failsWith("Couldn't read the plan") });
  const isAsShown = () =>
    look.runAsync().then(
      () => true,
      () => false,
    );
  return { isAsShown, pending: look.pending };
}
