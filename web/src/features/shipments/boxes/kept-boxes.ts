import { z } from "zod";
import type { Unsent } from "#core/session/unsent.ts";
import { boxesToWire } from "../box.ts";
import type { BoxAutosave } from "./box-autosave.ts";

const measure = z.string().nullable();

const KEPT = z.object({
  boxes_revision: z.number(),
  boxes: z.array(
    z.object({
      length: measure,
      width: measure,
      height: measure,
      dimension_unit: z.string(),
      weight: measure,
      weight_unit: z.string(),
      contents: z.record(z.string(), z.number()),
    }),
  ),
});

/** Keeps the boxes on this computer while the service may not have them, and forgets them once it has. */
export function keepBoxes(unsent: Unsent | null, planId: string, store: BoxAutosave): void {
  const { status, boxes, revision } = store.get();
  unsent?.set(planId, status === "saved" ? null : { boxes: boxesToWire(boxes), boxes_revision: revision });
}

export const keptBoxes = (unsent: Unsent | null, planId: string) => KEPT.safeParse(unsent?.get(planId)).data;
