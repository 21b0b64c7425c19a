import type { ShipmentPlan } from "#core/api/records/shipments.ts";
import { refuseAsCommand } from "#core/api/write-line.ts";
import { sendSeen } from "#ui/form/read-then-write.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { failsWith } from "./shipment-error.ts";
import { usePlanEntry } from "./use-plan-entry.ts";

/** What a press acts on. */
type PartOf = (plan: ShipmentPlan) => object;

const contentsOf: PartOf = ({ ship_from, items, boxes }) => ({
  ship_from,
  items: items.map(({ id, seller_sku, quantity, prep_owner, label_owner, expiration }) => ({
    id,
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

/**
 * `sendSeen` for a plan: for what goes to Amazon, unless `partOf` says else. If that has changed, the page shows it at
 * once.
 */
export function useSeenPlan(id: string, partOf = contentsOf) {
  const { fetchAfresh } = usePlanEntry(id);
  return <Answer>(seen: ShipmentPlan, send: () => Promise<Answer>) =>
    sendSeen(partOf(seen), () => fetchAfresh().then(partOf), send);
}

/** Asks whether that still is as the page shows it, for a press that sends by other means. If not, it says so. */
export function usePlanCheck(plan: ShipmentPlan, partOf?: PartOf) {
  const sendSeen = useSeenPlan(plan.id, partOf);
  const look = useWrite({
    send: () => sendSeen(plan, async () => refuseAsCommand()),
    fails: failsWith("Couldn't read the plan"),
  });
  const isAsShown = () =>
    look.runAsync().then(
      () => true,
      () => false,
    );
  return { isAsShown, pending: look.pending };
}
