import { useState } from "react";
import { keepaApi } from "#core/api/operations/keepa.ts";
import type { KeepaFinderResult } from "#core/api/records/keepa.ts";
import { ipRiskFilterParams } from "#features/ip-risk/settings.ts";
import { useIpRiskSettings } from "#features/ip-risk/use-ip-risk-settings.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { useScrollToResults } from "#ui/page/use-scroll-to-results.ts";
import { type FinderSearch, toFinderQuery } from "../finder-search.ts";
import { useAutoRun } from "../use-auto-run.ts";
import { useKeepaTokenConfirm } from "../use-keepa-token-confirm.tsx";
import type { ProductFinder } from "./use-product-finder.ts";

export type FinderRun = ReturnType<typeof useFinderRun>;

const getSearchKey = (search: FinderSearch) => JSON.stringify(toFinderQuery(search));

/** Runs searches, automatically or on request, and keeps the result that is shown. */
export function useFinderRun(finder: ProductFinder) {
  const { search, blocked, waitsForRun } = finder;
  const ipRisk = useIpRiskSettings();
  const ipFilter = ipRiskFilterParams(ipRisk.settings);
  const [lastRun, setLastRun] = useState<{ result: KeepaFinderResult; search: FinderSearch }>();
  const { run, pending, error, dialog, reset } = useKeepaTokenConfirm(
    {
      key: ["keepa", "finder", ipFilter],
      send: (request: { search: FinderSearch; page: number }, confirmed) =>
        keepaApi.finder({ ...toFinderQuery(request.search), page: request.page }, confirmed, ipFilter),
    },
    (result, request) => setLastRun({ result, search: request.search }),
  );
  const resultsScroll = useScrollToResults<HTMLDivElement>(error ?? lastRun);
  const runAutomatically = () => {
    resultsScroll.expectResults({ isUserStarted: false });
    void run({ search, page: 0 });
  };
  const markAsRun = useAutoRun(
    getSearchKey(search),
    runAutomatically,
    finder.shouldAutoRun && ipRisk.isReady,
  );
  const isUpToDate = lastRun !== undefined && getSearchKey(lastRun.search) === getSearchKey(search);

  function startSearch(newSearch: FinderSearch, page = 0): void {
    markAsRun(getSearchKey(newSearch));
    void run({ search: newSearch, page });
  }

  /**
   * If the filters have changed, runs the new search from its first page, because it may not have the requested page.
   * If the new search can't run yet, loads the requested page of the search on screen.
   */
  function loadPage(page: number): void {
    if (lastRun && (blocked !== null || waitsForRun)) startSearch(lastRun.search, page);
    else if (blocked === null) startSearch(search, isUpToDate ? page : 0);
  }

  function runNow(): void {
    if (blocked !== null) return;
    finder.endReview();
    resultsScroll.expectResults({ isUserStarted: true });
    startSearch(search);
  }

  return {
    result: lastRun?.result,
    /** The total number of matches, or the number on this page if the total is unknown. */
    count: lastRun ? (lastRun.result.total ?? lastRun.result.asins.length) : 0,
    hasChangedFilters: lastRun !== undefined && !pending && !isUpToDate,
    pending,
    error,
    dialog,
    /** The ref for the element around the results. */
    resultsRef: resultsScroll.resultsRef,
    runNow: useLatestCallback(runNow),
    loadPage,
    retry: () => loadPage(lastRun?.result.page ?? 0),
    /** A new sort order or page size applies immediately. */
    changeSortAndSize(change: Parameters<ProductFinder["setSortAndSize"]>[0]) {
      finder.setSortAndSize(change);
      if (lastRun && blocked === null && !waitsForRun) startSearch({ ...search, ...change });
    },
    /** Opening a saved search runs it again, even if its filters are already set. */
    load(query: Record<string, unknown>) {
      finder.load(query);
      markAsRun(null);
    },
    reset() {
      finder.clearAll();
      reset();
      setLastRun(undefined);
      markAsRun(null);
    },
  };
}
