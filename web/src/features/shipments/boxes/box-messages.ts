import { toast } from "sonner";
import type { BoxData, ShipmentPlan } from "#core/api/records/shipments.ts";
import { createStore } from "#core/page/store.ts";
import { capitalize, formatCount } from "#shared/format.ts";
import { formatBoxNumbers, getSkuUnits, unitsBySku } from "../box.ts";
import type { MovedBoxNumbers } from "./box-autosave.ts";

/** Packers look at their cartons, not at the screen, so these messages stay until someone closes them. */
const PERSISTENT_TOAST_OPTIONS = { duration: Infinity };

export const getUnsavedBoxesToastId = (planId: string) => `boxes-unsaved:${planId}`;

/** If `openShipment` is given, the message has a button that opens the shipment. Opening it resends the boxes. */
export const showUnsavedBoxesToast = (
  planId: string,
  description: string | null,
  openShipment?: () => void,
) =>
  toast.error("Your last changes to the boxes may not be saved", {
    id: getUnsavedBoxesToastId(planId),
    description,
    ...PERSISTENT_TOAST_OPTIONS,
    action: openShipment && { label: "Open the shipment", onClick: openShipment },
  });

/** The lines of each plan's message about removed products, by SKU. */
const removalLinesByPlan = createStore<Readonly<Record<string, ReadonlyMap<string, string>>>>({});

/**
 * Asks the packer to take removed products out of the cartons. They disappear from the boxes on screen automatically.
 * If a product is in the plan again, the message no longer mentions it.
 */
export function showRemovedProductsToast(
  boxes: readonly Pick<BoxData, "contents">[],
  { id, name, items }: ShipmentPlan,
): void {
  const isInPlan = (sku: string) => items.some(({ seller_sku }) => seller_sku === sku);
  const removedProducts = [...unitsBySku(boxes)].filter(([sku]) => !isInPlan(sku));
  const toastId = `dropped:${id}`;
  // Add to the message that is already open, because only the newest message is readable.
  const openLines = toast.getToasts().some((it) => it.id === toastId)
    ? removalLinesByPlan.get()[id]
    : undefined;
  const lines = new Map([...(openLines ?? [])].filter(([sku]) => !isInPlan(sku)));
  if (removedProducts.length === 0 && lines.size === (openLines?.size ?? 0)) return;
  for (const [sku, units] of removedProducts) {
    const boxNumbers = boxes.flatMap((box, index) => (getSkuUnits(box, sku) > 0 ? index + 1 : []));
    lines.set(sku, `Take ${formatCount(units, "unit")} of ${sku} out of ${formatBoxNumbers(boxNumbers)}.`);
  }
  removalLinesByPlan.set({ ...removalLinesByPlan.get(), [id]: lines });
  if (lines.size === 0) return void toast.dismiss(toastId);
  toast.warning(`${[...lines.keys()].join(", ")} ${lines.size === 1 ? "is" : "are"} no longer in “${name}”`, {
    id: toastId,
    description: [...lines.values()].join(" "),
    ...PERSISTENT_TOAST_OPTIONS,
  });
}

export function showMovedBoxesToast({ name }: ShipmentPlan, { from, to }: MovedBoxNumbers): void {
  const verb = from.length === 1 ? "is" : "are";
  toast.info(`${capitalize(formatBoxNumbers(from))} of “${name}” ${verb} now ${formatBoxNumbers(to)}.`, {
    description: "A colleague has added boxes or removed some.",
    ...PERSISTENT_TOAST_OPTIONS,
  });
}
