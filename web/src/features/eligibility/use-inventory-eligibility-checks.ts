/*
 * Checks inventory rows with Amazon as they scroll into view. The row watcher or new inventory
 * data restarts a debounce timer, which then runs `checkSeenRows`. That sends the unchecked
 * products in chunks, one after another, and writes each answer into the cached inventory list.
 * The returned object tells the table which products are still waiting.
 */
import { useQueryClient } from "@tanstack/react-query";
import { useEffect, useMemo, useRef, useState } from "react";
import { endpoints } from "#core/api/endpoints.ts";
import type { EligibilityItem } from "#core/api/records/eligibility.ts";
import { createSessionCheck } from "#core/session/session-store.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { CHECK_DELAY_MS, CHECK_FAILED_MESSAGE, chunkList, createDebounceTimer } from "./checks/pacing.ts";
import { createRowWatcher } from "./checks/row-watcher.ts";
import { type useInventoryEligibility, writeInventoryEligibility } from "./use-inventory-eligibility.ts";

type InventoryEligibility = Pick<ReturnType<typeof useInventoryEligibility>, "data" | "byAsin">;

const createFailedItem = (asin: string): EligibilityItem => ({
  asin,
  state: "unknown",
  reason: CHECK_FAILED_MESSAGE,
  approval_url: null,
  checked_at: null,
});

/** Checks inventory rows when they become visible, if they have never been checked. */
export function useInventoryEligibilityChecks({ data, byAsin }: InventoryEligibility, isEnabled: boolean) {
  const queryClient = useQueryClient();
  const [checkingAsins, setCheckingAsins] = useState<ReadonlySet<string>>(new Set());
  // Changed in place and never cleared, so a product is sent at most once while the component
  // stays mounted, even if its check fails.
  const [sentAsins] = useState(() => new Set<string>());
  const [debounceTimer] = useState(() => createDebounceTimer(CHECK_DELAY_MS));
  const isMounted = useRef(true);
  const isUnchecked = useLatestCallback((asin: string) => byAsin.get(asin)?.state === "not_checked");

  const checkSeenRows = useLatestCallback(async () => {
    if (!isEnabled || !data?.amazon_connected) return;
    const asins = [...rowWatcher.seenAsins].filter((asin) => isUnchecked(asin) && !sentAsins.has(asin));
    if (asins.length === 0) return;
    // Marked before the first `await`, so a run that starts in the meantime skips them.
    for (const asin of asins) sentAsins.add(asin);
    setCheckingAsins((current) => new Set([...current, ...asins]));

    const isSameSession = createSessionCheck();
    for (const chunk of chunkList(asins)) {
      // A failed chunk becomes `unknown` items, except for products that got a result in the
      // meantime, and the loop goes on with the next chunk.
      const checkedItems = await endpoints.eligibilityCheck(chunk).then(
        ({ items }) => items,
        () => chunk.filter(isUnchecked).map(createFailedItem),
      );
      if (!isMounted.current) return;
      // An answer for the previous session must not enter the current cache. The remaining chunks
      // are dropped too.
      if (!isSameSession()) return setCheckingAsins(new Set());
      writeInventoryEligibility(queryClient, checkedItems);
      setCheckingAsins((current) => new Set([...current].filter((asin) => !chunk.includes(asin))));
    }
  });
  const [rowWatcher] = useState(
    (): ReturnType<typeof createRowWatcher> => createRowWatcher(() => debounceTimer.restart(checkSeenRows)),
  );

  // `checkSeenRows` does nothing for rows seen before the list has loaded, so it has to run again
  // when `data` arrives.
  useEffect(() => {
    if (isEnabled && data) debounceTimer.restart(checkSeenRows);
  }, [isEnabled, data, debounceTimer, checkSeenRows]);

  useEffect(() => {
    // Set again here because Strict Mode runs the cleanup once and then repeats the effect.
    isMounted.current = true;
    return () => {
      isMounted.current = false;
      debounceTimer.cancel();
      rowWatcher.disconnect();
    };
  }, [debounceTimer, rowWatcher]);

  return useMemo(
    () => ({
      /** Returns the `ref` for a row, or for any element in it. */
      observe: rowWatcher.observe,
      isChecking: (asin: string) => checkingAsins.has(asin.toUpperCase()),
      checkingCount: checkingAsins.size,
    }),
    [rowWatcher, checkingAsins],
  );
}
