/*
 * Holds the search being edited and derives from it the chips, the estimated cost and the reason
 * it can't run, if there is one. Edits go through `setSearch`, which triggers a new estimate; that
 * estimate then feeds `blocked` and `shouldAutoRun`. This hook never starts a search itself: it
 * only says whether one may start. Changes made from outside the inputs also raise `formKey`, so
 * that the inputs are rebuilt from the new filters.
 */
import { useQuery } from "@tanstack/react-query";
import { useCallback, useMemo, useState } from "react";
import { keepaApi, keepaKeys } from "#core/api/operations/keepa.ts";
import type { KeepaCategoryMatch, KeepaFinderSelection, KeepaFinderValue } from "#core/api/records/keepa.ts";
import { countMoreFilters, finderChips } from "../finder-chips.ts";
import {
  applyQuery,
  DEFAULT_SEARCH,
  type FinderSearch,
  omitFilters,
  updateFilter,
} from "../finder-search.ts";
import { encodeSimpleFilter, SIMPLE_FILTER_FIELDS, type SimpleFilter } from "../finder-simple-filters.ts";
import { useKeepaStatus } from "../use-keepa-status.ts";
import type { PendingTextState } from "./editors/use-filter-text.ts";
import { useFinderEstimate } from "./use-finder-estimate.ts";

export interface InitialFinderValues {
  initialSelection?: KeepaFinderSelection;
  initialCategoryName?: KeepaCategoryMatch;
}

export type ProductFinder = ReturnType<typeof useProductFinder>;
export type SetFilter = (key: string, value: KeepaFinderValue | null) => void;

/** The state of the Product Finder: its filters, what the search would cost, and whether it can run. */
export function useProductFinder({
  initialSelection = {},
  initialCategoryName: initialCategory,
}: InitialFinderValues) {
  // The initial selection is read on the first render only; later changes to that prop have no
  // effect.
  const [search, setSearch] = useState<FinderSearch>({ ...DEFAULT_SEARCH, sel: initialSelection });
  const [categoryNames, setCategoryNames] = useState(
    initialCategory ? { [initialCategory.id]: initialCategory.name } : {},
  );
  /** Increasing this recreates the inputs, which clears what was typed in them. */
  const [formKey, setFormKey] = useState(0);
  /** Users review pasted filters first, so nothing runs until they press Run. */
  const [waitsForRun, setWaitsForRun] = useState(false);
  // Counts rather than flags, because several fields can be in the same state at once. One field
  // finishing must not hide that another is still pending.
  const [pendingTextCounts, setPendingTextCounts] = useState<Record<PendingTextState, number>>({
    typing: 0,
    invalid: 0,
  });
  const status = useKeepaStatus().data;
  const catalogue = useQuery({ queryKey: keepaKeys.fields, queryFn: keepaApi.fields, staleTime: Infinity });
  const estimate = useFinderEstimate(search);
  const { sel } = search;

  const setFilter: SetFilter = useCallback(
    (key, value) => setSearch((current) => ({ ...current, sel: updateFilter(current.sel, key, value) })),
    [],
  );
  // Returns a function that undoes the report. The caller must call it exactly once when the field
  // leaves that state, or the count stays wrong and keeps affecting `blocked` or `isTyping`. The
  // callback's identity is stable, so it can be an effect dependency.
  const reportPendingText = useCallback((state: PendingTextState) => {
    const changeCount = (step: number) =>
      setPendingTextCounts((current) => ({ ...current, [state]: current[state] + step }));
    changeCount(1);
    return () => changeCount(-1);
  }, []);

  // For changes that don't come from an input. Without the new key, an input could keep showing
  // text that no longer matches the filters.
  function replaceSearch(change: (current: FinderSearch) => FinderSearch): void {
    setSearch(change);
    setFormKey((key) => key + 1);
  }

  function loadQuery(query: Record<string, unknown>, { needsReview }: { needsReview: boolean }): void {
    setWaitsForRun(needsReview);
    replaceSearch((current) => applyQuery(current, query));
  }

  const chips = useMemo(
    () => finderChips(sel, { fields: catalogue.data?.groups.flatMap(({ fields }) => fields), categoryNames }),
    [sel, catalogue.data, categoryNames],
  );
  const activeCount = Object.keys(sel).length;

  // The first reason that applies wins, so text that couldn't be applied is reported before
  // anything about the search itself.
  function getBlockedReason(): string | null {
    if (pendingTextCounts.invalid > 0) {
      return "Fix the highlighted filters: enter a number (or a comma-separated list of whole numbers), or clear it.";
    }
    // Only an explicit false blocks. While the status is still loading, this check passes.
    if (status?.available === false) return status.reason || "Keepa isn't switched on for this workspace";
    if (activeCount === 0) return "Set at least one filter to run the finder.";
    // Null until a current estimate is rejected, so a search that is still being priced isn't
    // blocked. Automatic runs wait for the price through `isCurrent` instead.
    return estimate.errors?.join("; ") ?? null;
  }
  const blocked = getBlockedReason();
  const sample = status?.sample ?? false;
  const threshold = status?.confirm_above_tokens ?? null;
  const { tokens } = estimate;
  // An unknown cost or threshold counts as not cheap. With a threshold of 50, a search for 50
  // tokens runs by itself and one for 51 waits.
  const isCheap = sample || (tokens !== null && threshold !== null && tokens <= threshold);
  const isTyping = pendingTextCounts.typing > 0;

  return {
    search,
    sel,
    formKey,
    catalogue,
    categoryNames,
    chips,
    activeCount,
    moreCount: countMoreFilters(chips),
    /** True while a field contains text that isn't applied yet. */
    isTyping,
    blocked,
    isEstimating: estimate.isEstimating,
    tokens,
    sample,
    threshold,
    waitsForRun,
    shouldAutoRun: blocked === null && !isTyping && !waitsForRun && estimate.isCurrent && isCheap,
    reportPendingText,
    set: setFilter,
    setSimple: (filter: SimpleFilter, text: string) =>
      setFilter(SIMPLE_FILTER_FIELDS[filter], encodeSimpleFilter(filter, text)),
    // Keeps `formKey` as it is, so text being typed in a filter survives a new sort order or page
    // size.
    setSortAndSize: (change: Partial<Omit<FinderSearch, "sel">>) =>
      setSearch((current) => ({ ...current, ...change })),
    load: (query: Record<string, unknown>) => loadQuery(query, { needsReview: false }),
    loadForReview: (query: Record<string, unknown>) => loadQuery(query, { needsReview: true }),
    endReview: () => setWaitsForRun(false),
    clearAll() {
      setWaitsForRun(false);
      replaceSearch((current) => ({ ...current, sel: {} }));
    },
    removeKeys: (keys: readonly string[]) =>
      replaceSearch((current) => ({ ...current, sel: omitFilters(current.sel, keys) })),
    // Passing null clears the category. Names are added and never removed, so the chips can still
    // look up an earlier category by its id.
    pickCategory(category: KeepaCategoryMatch | null) {
      if (category) setCategoryNames((names) => ({ ...names, [category.id]: category.name }));
      replaceSearch((current) => ({
        ...current,
        sel: updateFilter(current.sel, SIMPLE_FILTER_FIELDS.category, category && [category.id]),
      }));
    },
  };
}
