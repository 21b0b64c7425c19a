import { isRecord } from "#core/api/api-error.ts";
import { readStorageJson, writeStorage } from "#core/session/storage.ts";
import { createStore } from "#core/session/store.ts";
import { type Boxes, unitsBySku } from "../box.ts";

const PRINTED_LABELS_KEY = "zq-pack-printed:";

/** By plan, the labels of each SKU that were printed while packing. It counts where the storage refuses. */
const remembered = createStore<ReadonlyMap<string, ReadonlyMap<string, number>>>(new Map());

/** By plan and SKU, the units that were packed here and have no labels yet. A colleague's get theirs over there. */
const unlabelled = createStore<ReadonlyMap<string, number>>(new Map());

/** Tells of boxes that this person has changed. */
export function countPacked(planId: string, before: Boxes, after: Boxes): void {
  const counts = new Map(unlabelled.get());
  const add = (boxes: Boxes, sign: 1 | -1) => {
    for (const [sku, units] of unitsBySku(boxes))
      counts.set(planId + sku, (counts.get(planId + sku) ?? 0) + sign * units);
  };
  add(after, 1);
  add(before, -1);
  unlabelled.set(counts);
}

function ledgerOf(planId: string): Map<string, number> {
  const stored = readStorageJson(PRINTED_LABELS_KEY + planId);
  const counts = Object.entries(isRecord(stored) ? stored : {}).flatMap(([sku, count]) =>
    typeof count === "number" ? [[sku, count] as const] : [],
  );
  return new Map([...counts, ...(remembered.get().get(planId) ?? [])]);
}

/**
 * Prints the labels that are due and counts them, if `print` answers that it did. The count only rises, and never
 * above the planned quantity: units that are packed a second time have their labels already.
 */
export function recordAutoPrinted(
  planId: string,
  sku: string,
  packed: number,
  planned: number,
  print: (count: number) => boolean,
): void {
  const ledger = ledgerOf(planId);
  const printed = ledger.get(sku) ?? 0;
  const own = unlabelled.get().get(planId + sku) ?? 0;
  const due = Math.min(own, packed - printed, planned - printed);
  if (due <= 0 || !print(due)) return;
  unlabelled.set(new Map(unlabelled.get()).set(planId + sku, own - due));
  ledger.set(sku, printed + due);
  remembered.set(new Map(remembered.get()).set(planId, ledger));
  writeStorage(PRINTED_LABELS_KEY + planId, JSON.stringify(Object.fromEntries(ledger)));
}
