import { isRecord } from "#core/api/api-error.ts";
import { readStorageJson, writeStorage } from "#core/page/storage.ts";
import { createStore } from "#core/page/store.ts";

const PRINTED_LABELS_KEY = "zq-pack-printed:";

/**
 * The number of labels printed while packing, by plan and SKU. Kept in memory too, in case browser storage isn't
 * available.
 */
const printedCounts = createStore<ReadonlyMap<string, ReadonlyMap<string, number>>>(new Map());

function getPrintedCounts(planId: string): Map<string, number> {
  const stored = readStorageJson(PRINTED_LABELS_KEY + planId);
  const counts = Object.entries(isRecord(stored) ? stored : {}).flatMap(([sku, count]) =>
    typeof count === "number" ? [[sku, count] as const] : [],
  );
  return new Map([...counts, ...(printedCounts.get().get(planId) ?? [])]);
}

/**
 * Prints the labels that are still missing, and counts them if `print` returns true. The count never decreases and
 * never exceeds the planned quantity, because repacked units already have their labels.
 */
export function recordAutoPrinted(
  planId: string,
  sku: string,
  packedUnits: number,
  plannedUnits: number,
  print: (count: number) => boolean,
): void {
  const countBySku = getPrintedCounts(planId);
  const printedCount = countBySku.get(sku) ?? 0;
  const missingCount = Math.min(packedUnits, plannedUnits) - printedCount;
  if (missingCount <= 0 || !print(missingCount)) return;
  countBySku.set(sku, printedCount + missingCount);
  printedCounts.set(new Map(printedCounts.get()).set(planId, countBySku));
  writeStorage(PRINTED_LABELS_KEY + planId, JSON.stringify(Object.fromEntries(countBySku)));
}
