import { useQuery } from "@tanstack/react-query";
import { useCallback, useMemo, useState } from "react";
import { keepaApi, keepaKeys } from "#core/api/operations/keepa.ts";
import type { KeepaCategoryMatch, KeepaFinderSelection, KeepaFinderValue } from "#core/api/records/keepa.ts";
import { countMoreFilters, finderChips } from "../finder-chips.ts";
import { FIRST_SEARCH, type FinderSearch, withLoaded, withoutKeys, withValue } from "../finder-search.ts";
import { encodeSimpleFilter, SIMPLE_FILTER_FIELDS, type SimpleFilter } from "../finder-simple-filters.ts";
import { useKeepaStatus } from "../use-keepa-status.ts";
import type { TextState } from "./editors/use-filter-text.ts";
import { useFinderEstimate } from "./use-finder-estimate.ts";

export interface FinderStart {
  initialSelection?: KeepaFinderSelection;
  initialCategoryName?: KeepaCategoryMatch;
}

export type ProductFinder = ReturnType<typeof useProductFinder>;
export type SetFilter = (key: string, value: KeepaFinderValue | null) => void;

/** The state of the Product Finder: its filters, what the search would cost, and whether it can run. */
export function useProductFinder({ initialSelection = {}, initialCategoryName: first }: FinderStart) {
  const [search, setSearch] = useState<FinderSearch>({ ...FIRST_SEARCH, sel: initialSelection });
  const [categoryNames, setCategoryNames] = useState(first ? { [first.id]: first.name } : {});
  /** Increasing this recreates the inputs, which clears what was typed in them. */
  const [formKey, setFormKey] = useState(0);
  /** Users review pasted filters first, so nothing runs until they press Run. */
  const [waitsForRun, setWaitsForRun] = useState(false);
  const [texts, setTexts] = useState<Record<TextState, number>>({ typing: 0, refused: 0 });
  const status = useKeepaStatus().data;
  const catalogue = useQuery({ queryKey: keepaKeys.fields, queryFn: keepaApi.fields, staleTime: Infinity });
  const estimate = useFinderEstimate(search);
  const { sel } = search;

  const set: SetFilter = useCallback(
    (key, value) => setSearch((now) => ({ ...now, sel: withValue(now.sel, key, value) })),
    [],
  );
  const markText = useCallback((state: TextState) => {
    const count = (step: number) => setTexts((now) => ({ ...now, [state]: now[state] + step }));
    count(1);
    return () => count(-1);
  }, []);

  function replace(change: (now: FinderSearch) => FinderSearch): void {
    setSearch(change);
    setFormKey((key) => key + 1);
  }

  function load(query: Record<string, unknown>, waits: boolean): void {
    setWaitsForRun(waits);
    replace((now) => withLoaded(now, query));
  }

  const chips = useMemo(
    () => finderChips(sel, { fields: catalogue.data?.groups.flatMap(({ fields }) => fields), categoryNames }),
    [sel, catalogue.data, categoryNames],
  );
  const activeCount = Object.keys(sel).length;

  function whyBlocked(): string | null {
    if (texts.refused > 0) {
      return "Fix the highlighted filters: enter a number (or a comma-separated list of whole numbers), or clear it.";
    }
    if (status?.available === false) return status.reason || "Keepa isn't switched on for this workspace";
    if (activeCount === 0) return "Set at least one filter to run the finder.";
    return estimate.errors?.join("; ") ?? null;
  }
  const blocked = whyBlocked();
  const sample = status?.sample ?? false;
  const threshold = status?.confirm_above_tokens ?? null;
  const { tokens } = estimate;
  const isCheap = sample || (tokens !== null && threshold !== null && tokens <= threshold);
  const isTyping = texts.typing > 0;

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
    pricing: estimate.pricing,
    tokens,
    sample,
    threshold,
    waitsForRun,
    runsByItself: blocked === null && !isTyping && !waitsForRun && estimate.isCurrent && isCheap,
    markText,
    set,
    setSimple: (filter: SimpleFilter, text: string) =>
      set(SIMPLE_FILTER_FIELDS[filter], encodeSimpleFilter(filter, text)),
    arrange: (change: Partial<Omit<FinderSearch, "sel">>) => setSearch((now) => ({ ...now, ...change })),
    load: (query: Record<string, unknown>) => load(query, false),
    loadForReview: (query: Record<string, unknown>) => load(query, true),
    endReview: () => setWaitsForRun(false),
    clearAll() {
      setWaitsForRun(false);
      replace((now) => ({ ...now, sel: {} }));
    },
    removeKeys: (keys: readonly string[]) => replace((now) => ({ ...now, sel: withoutKeys(now.sel, keys) })),
    pickCategory(category: KeepaCategoryMatch | null) {
      if (category) setCategoryNames((names) => ({ ...names, [category.id]: category.name }));
      replace((now) => ({
        ...now,
        sel: withValue(now.sel, SIMPLE_FILTER_FIELDS.category, category && [category.id]),
      }));
    },
  };
}
