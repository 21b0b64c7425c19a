import { useQueryClient } from "@tanstack/react-query";
import { useEffect, useMemo, useRef, useState } from "react";
import { endpoints } from "#core/api/endpoints.ts";
import type { EligibilityItem } from "#core/api/records/eligibility.ts";
import { rememberSession } from "#core/session/session-store.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { CHECK_DELAY_MS, CHECK_FAILED, chunkList, createPause } from "./checks/pacing.ts";
import { createRowWatcher } from "./checks/row-watcher.ts";
import { type useInventoryEligibility, writeInventoryEligibility } from "./use-inventory-eligibility.ts";

type Inventory = Pick<ReturnType<typeof useInventoryEligibility>, "data" | "byAsin">;

const notAnswered = (asin: string): EligibilityItem => ({
  asin,
  state: "unknown",
  reason: CHECK_FAILED,
  approval_url: null,
  checked_at: null,
});

/** Checks inventory rows when they become visible, if they have never been checked. */
export function useInventoryEligibilityChecks({ data, byAsin }: Inventory, enabled: boolean) {
  const cache = useQueryClient();
  const [inFlight, setInFlight] = useState<ReadonlySet<string>>(new Set());
  const [sent] = useState(() => new Set<string>());
  const [pause] = useState(() => createPause(CHECK_DELAY_MS));
  const isShown = useRef(true);
  const isUnchecked = useLatestCallback((asin: string) => byAsin.get(asin)?.state === "not_checked");

  const checkSeen = useLatestCallback(async () => {
    if (!enabled || !data?.amazon_connected) return;
    const asins = [...rows.seen].filter((asin) => isUnchecked(asin) && !sent.has(asin));
    if (asins.length === 0) return;
    for (const asin of asins) sent.add(asin);
    setInFlight((before) => new Set([...before, ...asins]));

    const isSameSession = rememberSession();
    for (const chunk of chunkList(asins)) {
      const answers = await endpoints.eligibilityCheck(chunk).then(
        ({ items }) => items,
        () => chunk.filter(isUnchecked).map(notAnswered),
      );
      if (!isShown.current) return;
      if (!isSameSession()) return setInFlight(new Set());
      writeInventoryEligibility(cache, answers);
      setInFlight((before) => new Set([...before].filter((asin) => !chunk.includes(asin))));
    }
  });
  const [rows] = useState(
    (): ReturnType<typeof createRowWatcher> => createRowWatcher(() => pause.restart(checkSeen)),
  );

  useEffect(() => {
    if (enabled && data) pause.restart(checkSeen);
  }, [enabled, data, pause, checkSeen]);

  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
      pause.cancel();
      rows.disconnect();
    };
  }, [pause, rows]);

  return useMemo(
    () => ({
      /** Returns the `ref` for a row, or for any element in it. */
      observe: rows.observe,
      isChecking: (asin: string) => inFlight.has(asin.toUpperCase()),
      checkingCount: inFlight.size,
    }),
    [rows, inFlight],
  );
}
