import { useState } from "react";
import { keepaApi } from "#core/api/operations/keepa.ts";
import type { KeepaFinderResult } from "#core/api/records/keepa.ts";
import { ipRiskFilterParams } from "#features/ip-risk/settings.ts";
import { useIpRiskSettings } from "#features/ip-risk/use-ip-risk-settings.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { useResultsInSight } from "#ui/page/use-results-in-sight.ts";
import { type FinderSearch, queryOf } from "../finder-search.ts";
import { useAutoRun } from "../use-auto-run.ts";
import { useKeepaTokenConfirm } from "../use-keepa-token-confirm.tsx";
import type { ProductFinder } from "./use-product-finder.ts";

export type FinderRun = ReturnType<typeof useFinderRun>;

const keyOf = (search: FinderSearch) => JSON.stringify(queryOf(search));

/** Runs searches, automatically or on request, and keeps the result that is shown. */
export function useFinderRun(finder: ProductFinder) {
  const { search, blocked, waitsForRun } = finder;
  const ip = useIpRiskSettings();
  const ipFilter = ipRiskFilterParams(ip.settings);
  const [shown, setShown] = useState<{ result: KeepaFinderResult; search: FinderSearch }>();
  const { run, pending, error, dialog, reset } = useKeepaTokenConfirm(
    {
      key: ["keepa", "finder", ipFilter],
      send: (asked: { search: FinderSearch; page: number }, confirmed) =>
        keepaApi.finder({ ...queryOf(asked.search), page: asked.page }, confirmed, ipFilter),
    },
    (result, asked) => setShown({ result, search: asked.search }),
  );
  const inSight = useResultsInSight<HTMLDivElement>(error ?? shown);
  const runByItself = () => {
    inSight.expect(false);
    void run({ search, page: 0 });
  };
  const markRun = useAutoRun(keyOf(search), runByItself, finder.runsByItself && ip.ready);
  const isShown = shown !== undefined && keyOf(shown.search) === keyOf(search);

  function start(asked: FinderSearch, page = 0): void {
    markRun(keyOf(asked));
    void run({ search: asked, page });
  }

  /**
   * If the filters have changed, runs the new search from its first page, because it may not have the requested page.
   * If the new search can't run yet, loads the requested page of the search on screen.
   */
  function turnTo(page: number): void {
    if (shown && (blocked !== null || waitsForRun)) start(shown.search, page);
    else if (blocked === null) start(search, isShown ? page : 0);
  }

  function runNow(): void {
    if (blocked !== null) return;
    finder.endReview();
    inSight.expect(true);
    start(search);
  }

  return {
    result: shown?.result,
    /** The total number of matches, or the number on this page if the total is unknown. */
    count: shown ? (shown.result.total ?? shown.result.asins.length) : 0,
    filtersChanged: shown !== undefined && !pending && !isShown,
    pending,
    error,
    dialog,
    /** The ref for the element around the results. */
    area: inSight.area,
    runNow: useLatestCallback(runNow),
    turnTo,
    retry: () => turnTo(shown?.result.page ?? 0),
    /** A new sort order or page size applies immediately. */
    rearrange(change: Parameters<ProductFinder["arrange"]>[0]) {
      finder.arrange(change);
      if (shown && blocked === null && !waitsForRun) start({ ...search, ...change });
    },
    /** Opening a saved search runs it again, even if its filters are already set. */
    load(query: Record<string, unknown>) {
      finder.load(query);
      markRun(null);
    },
    reset() {
      finder.clearAll();
      reset();
      setShown(undefined);
      markRun(null);
    },
  };
}
