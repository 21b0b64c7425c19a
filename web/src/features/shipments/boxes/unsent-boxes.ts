import { z } from "zod";
import type { UnsentEdits } from "#core/session/unsent.ts";
import { boxesToWire } from "../box.ts";
import type { BoxAutosave, UnsentBoxes } from "./box-autosave.ts";

const measureSchema = z.string().nullable();

/** Keep the fields in the order in which they are sent, because a resent save must be identical. */
const BOXES_SCHEMA = z.array(
  z.object({
    length: measureSchema,
    width: measureSchema,
    height: measureSchema,
    dimension_unit: z.string(),
    weight: measureSchema,
    weight_unit: z.string(),
    contents: z.record(z.string(), z.number()),
  }),
);

const UNSENT_BOXES_SCHEMA = z.object({
  boxes_revision: z.number(),
  boxes: BOXES_SCHEMA,
  base: BOXES_SCHEMA.nullable(),
  sent: z.object({ boxes: BOXES_SCHEMA, revision: z.number(), key: z.string() }).nullable(),
});

/** Keeps the boxes on this computer until the service has saved them. */
export function storeUnsentBoxes(unsentEdits: UnsentEdits | null, planId: string, store: BoxAutosave): void {
  const { status, boxes, revision, base, unconfirmedSave } = store.get();
  const unsentBoxes: UnsentBoxes = {
    boxes: boxesToWire(boxes),
    boxes_revision: revision,
    base: base && boxesToWire(base),
    sent: unconfirmedSave && { ...unconfirmedSave, boxes: boxesToWire(unconfirmedSave.boxes) },
  };
  unsentEdits?.set(planId, status === "saved" ? null : unsentBoxes);
}

export const readUnsentBoxes = (unsentEdits: UnsentEdits | null, planId: string) =>
  UNSENT_BOXES_SCHEMA.safeParse(unsentEdits?.get(planId)).data;
