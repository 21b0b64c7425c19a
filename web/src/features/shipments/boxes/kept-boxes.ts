import { z } from "zod";
import type { Unsent } from "#core/session/unsent.ts";
import { boxesToWire } from "../box.ts";
import type { BoxAutosave, KeptBoxes } from "./box-autosave.ts";

const measure = z.string().nullable();

/** Keep the fields in the order in which they are sent, because a resent save must be identical. */
const BOXES = z.array(
  z.object({
    length: measure,
    width: measure,
    height: measure,
    dimension_unit: z.string(),
    weight: measure,
    weight_unit: z.string(),
    contents: z.record(z.string(), z.number()),
  }),
);

const KEPT = z.object({
  boxes_revision: z.number(),
  boxes: BOXES,
  base: BOXES.nullable(),
  sent: z.object({ boxes: BOXES, revision: z.number(), key: z.string() }).nullable(),
});

/** Keeps the boxes on this computer until the service has saved them. */
export function keepBoxes(unsent: Unsent | null, planId: string, store: BoxAutosave): void {
  const { status, boxes, revision, base, sent } = store.get();
  const kept: KeptBoxes = {
    boxes: boxesToWire(boxes),
    boxes_revision: revision,
    base: base && boxesToWire(base),
    sent: sent && { ...sent, boxes: boxesToWire(sent.boxes) },
  };
  unsent?.set(planId, status === "saved" ? null : kept);
}

export const keptBoxes = (unsent: Unsent | null, planId: string) => KEPT.safeParse(unsent?.get(planId)).data;
