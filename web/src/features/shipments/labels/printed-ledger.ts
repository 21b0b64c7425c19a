import { isRecord } from "#core/api/api-error.ts";
import { readStorageJson, writeStorage } from "#core/session/storage.ts";
import { createStore } from "#core/session/store.ts";

const PRINTED_LABELS_KEY = "zq-pack-printed:";

/** By plan, the labels of each SKU that were printed while packing. It counts where the storage refuses. */
const remembered = createStore<ReadonlyMap<string, ReadonlyMap<string, number>>>(new Map());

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
  const due = Math.min(packed, planned) - printed;
  if (due <= 0 || !print(due)) return;
  ledger.set(sku, printed + due);
  remembered.set(new Map(remembered.get()).set(planId, ledger));
  writeStorage(PRINTED_LABELS_KEY + planId, JSON.stringify(Object.fromEntries(ledger)));
}
