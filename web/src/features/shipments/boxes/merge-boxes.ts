import type { WireBox } from "#core/api/records/shipments.ts";
import { type Boxes, boxesFromServer, boxesToWire, type ShipmentBox, sameBox } from "../box.ts";

export interface MergedBoxes {
  boxes: Boxes;
  /** Own new boxes that stand behind a colleague's now: their numbers may be written on the cartons. */
  moved: { from: number[]; to: number[] } | null;
}

/**
 * What two people made of the boxes in `base`, place by place: `own` on this screen and `saved` at the service. Each
 * box is one person's as a whole. Null where both have changed or removed the same one.
 */
export function mergeBoxes(base: Boxes, own: Boxes, saved: Boxes): MergedBoxes | null {
  // A measure that is half typed is sent as none.
  const sent = boxesFromServer(boxesToWire(own));
  const boxes: ShipmentBox[] = [];
  for (const [place, before] of base.entries()) {
    const isChanged = (box: ShipmentBox | undefined) => !box || !sameBox(box, before);
    const theirs = saved[place];
    const box = own[place];
    if (!isChanged(theirs)) {
      if (box) boxes.push(box);
    } else {
      if (!box || isChanged(sent[place])) return null;
      if (theirs) boxes.push({ ...theirs, key: box.key });
    }
  }
  boxes.push(...saved.slice(base.length));
  const added = own.slice(base.length);
  const numbersFrom = (start: number) => added.map((_, index) => start + index + 1);
  const isMoved = added.length > 0 && boxes.length !== base.length;
  return {
    boxes: [...boxes, ...added],
    moved: isMoved ? { from: numbersFrom(base.length), to: numbersFrom(boxes.length) } : null,
  };
}

type Items = readonly { seller_sku: string }[];

/** Without the units of products that left the plan: a box that only lost those was changed by nobody. */
export const ofItems = <Box extends Pick<WireBox, "contents">>(boxes: readonly Box[], items: Items): Box[] =>
  boxes.map((box) => ({
    ...box,
    contents: Object.fromEntries(
      Object.entries(box.contents).filter(([sku]) => items.some(({ seller_sku }) => seller_sku === sku)),
    ),
  }));

/** Whether an earlier try of a save may have arrived: its boxes would then be taken for a colleague's. */
export const mayHold = (saved: Boxes, sent: Boxes, base: Boxes): boolean =>
  !mergeBoxes(base, sent, saved) || Math.min(saved.length, sent.length) > base.length;
