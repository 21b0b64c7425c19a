import { toast } from "sonner";
import type { ShipmentPlan, WireBox } from "#core/api/records/shipments.ts";
import { createStore } from "#core/page/store.ts";
import { capitalize, countOf } from "#shared/format.ts";
import { boxPlaces, unitsBySku, unitsIn } from "../box.ts";
import type { NewNumbers } from "./box-autosave.ts";

/** Packers look at their cartons, not at the screen, so these messages stay until someone closes them. */
const UNTIL_SEEN = { duration: Infinity };

export const unsavedBoxesToast = (planId: string) => `boxes-unsaved:${planId}`;

/** If `open` is given, the message has a button that opens the shipment. Opening it resends the boxes. */
export const tellUnsavedBoxes = (planId: string, description: string | null, open?: () => void) =>
  toast.error("Your last changes to the boxes may not be saved", {
    id: unsavedBoxesToast(planId),
    description,
    ...UNTIL_SEEN,
    action: open && { label: "Open the shipment", onClick: open },
  });

/** The lines of each plan's message about removed products, by SKU. */
const told = createStore<Readonly<Record<string, ReadonlyMap<string, string>>>>({});

/** Asks the packer to take removed products out of the cartons. They disappear from the boxes on screen automatically. */
export function tellDropped(
  boxes: readonly Pick<WireBox, "contents">[],
  { id, name, items }: ShipmentPlan,
): void {
  const dropped = [...unitsBySku(boxes)].filter(
    ([sku]) => !items.some(({ seller_sku }) => seller_sku === sku),
  );
  if (dropped.length === 0) return;
  const message = `dropped:${id}`;
  // Add to the message that is already open, because only the newest message is readable.
  const standing = toast.getToasts().some((it) => it.id === message) ? told.get()[id] : undefined;
  const all = new Map(standing);
  for (const [sku, units] of dropped) {
    const places = boxes.flatMap((box, index) => (unitsIn(box, sku) > 0 ? index + 1 : []));
    all.set(sku, `Take ${countOf(units, "unit")} of ${sku} out of ${boxPlaces(places)}.`);
  }
  told.set({ ...told.get(), [id]: all });
  toast.warning(`${[...all.keys()].join(", ")} ${all.size === 1 ? "is" : "are"} no longer in “${name}”`, {
    id: message,
    description: [...all.values()].join(" "),
    ...UNTIL_SEEN,
  });
}

export function tellMoved({ name }: ShipmentPlan, { from, to }: NewNumbers): void {
  const verb = from.length === 1 ? "is" : "are";
  toast.info(`${capitalize(boxPlaces(from))} of “${name}” ${verb} now ${boxPlaces(to)}.`, {
    description: "A colleague has added boxes or removed some.",
    ...UNTIL_SEEN,
  });
}
