import { toast } from "sonner";
import type { ShipmentPlan, WireBox } from "#core/api/records/shipments.ts";
import { createStore } from "#core/session/store.ts";
import { capitalize, countOf } from "#shared/format.ts";
import { boxPlaces, unitsBySku, unitsIn } from "../box.ts";
import type { NewNumbers } from "./box-autosave.ts";

/** Whoever packs looks at cartons, not at the screen, and may be at the next shipment by then. */
const UNTIL_SEEN = { duration: Infinity };

export const unsavedBoxesToast = (planId: string) => `boxes-unsaved:${planId}`;

/** With `open` the message leads to their shipment, which sends them again. */
export const tellUnsavedBoxes = (planId: string, description: string | null, open?: () => void) =>
  toast.error("Your last changes to the boxes may not be saved", {
    id: unsavedBoxesToast(planId),
    description,
    ...UNTIL_SEEN,
    action: open && { label: "Open the shipment", onClick: open },
  });

/** What the message about each plan says, by SKU. */
const told = createStore<Readonly<Record<string, ReadonlyMap<string, string>>>>({});

/** A product that is removed leaves the boxes here, but not the cartons. */
export function tellDropped(
  boxes: readonly Pick<WireBox, "contents">[],
  { id, name, items }: ShipmentPlan,
): void {
  const dropped = [...unitsBySku(boxes)].filter(
    ([sku]) => !items.some(({ seller_sku }) => seller_sku === sku),
  );
  if (dropped.length === 0) return;
  const message = `dropped:${id}`;
  // In one message, also what is told a little later: of several only the newest can be read.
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
