import { useState } from "react";
import type { LeadFilterQuery, LeadStatus } from "#core/api/records/sourcing.ts";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import { type UrlFormat, useUrlState } from "#ui/hooks/use-url-state.ts";
import type { PageSize } from "#ui/table/model.ts";
import { toStage } from "../../lead-stages.ts";
import {
  hasLeadFilters,
  type LeadFilters,
  type LeadView,
  NEWEST_FIRST,
  NO_LEAD_FILTERS,
} from "./lead-filters.ts";
import { MAX_LEADS } from "./lead-pages.ts";

const SEARCH_WAIT_MS = 350;
const NO_SELECTION: ReadonlySet<string> = new Set();

const URL_FORMAT: UrlFormat<Pick<LeadView, "status">> = {
  read: (query) => ({ status: toStage(query.get("status")) }),
  write: ({ status }) => ({ status }),
};

export type LeadViewState = ReturnType<typeof useLeadView>;

/** The user's filters, sort order, page and selection. Only the stage is in the URL. */
export function useLeadView() {
  const [{ status }, setUrlState] = useUrlState({ status: null }, URL_FORMAT);
  const [localValues, setLocalValues] = useState({ q: "", sort: NEWEST_FIRST, filters: NO_LEAD_FILTERS });
  const [pageSize, setPageSize] = useState<PageSize>(25);
  const [selected, setSelected] = useState(NO_SELECTION);
  const { sort, filters } = localValues;
  const searchText = useDebouncedValue(localValues.q.trim(), SEARCH_WAIT_MS);

  // Go back to the first page when the list changes.
  const listKey = JSON.stringify([status, searchText, sort, pageSize, filters]);
  const [shownPage, setShownPage] = useState({ listKey, status, page: 0 });
  if (shownPage.listKey !== listKey) {
    setShownPage({ listKey, status, page: 0 });
    if (shownPage.status !== status) setSelected(NO_SELECTION);
  }

  function change({ status, ...others }: Partial<LeadView>) {
    setLocalValues((previous) => ({ ...previous, ...others }));
    if (status === undefined) return;
    setUrlState({ status });
    setSelected(NO_SELECTION);
  }

  const query: LeadFilterQuery = {
    status: filters.statuses.length > 0 ? filters.statuses : (status ?? undefined),
    q: searchText || undefined,
    tag: filters.tag || undefined,
    min_roi: filters.min_roi,
    eligibility: filters.eligibility,
  };
  const hasSearchOrFilters = searchText !== "" || hasLeadFilters(filters);

  return {
    values: { status, ...localValues },
    query,
    isFiltered: hasSearchOrFilters || status !== null,
    /** The stage, if it's the only filter. */
    onlyStage: hasSearchOrFilters ? null : status,
    /** The pipeline strip doesn't mark a stage if several are chosen. */
    pipelineStage: filters.statuses.length > 0 ? null : (status ?? ("all" as const)),
    paging: { page: shownPage.page, size: pageSize === "all" ? MAX_LEADS : pageSize },
    pageSize,
    setPageSize,
    setPage: (page: number) => setShownPage((previous) => ({ ...previous, page })),
    /** The `leadKey` of each selected lead, on all pages. */
    selected,
    setSelected,
    /**
     * Only deselects the leads that are selected now. If this is called after a slow request, leads selected since then
     * stay selected.
     */
    clearSelection: () =>
      setSelected((previous) => new Set([...previous].filter((key) => !selected.has(key)))),
    change,
    chooseStage: (stage: LeadStatus | "all") =>
      change({ status: stage === "all" ? null : stage, filters: { ...filters, statuses: [] } }),
    /** Choosing several stages replaces the single one. */
    setFilters(filters: LeadFilters) {
      const replacesStage = status !== null && filters.statuses.length > 0;
      change(replacesStage ? { filters, status: null } : { filters });
    },
    clear: () => change({ status: null, q: "", filters: NO_LEAD_FILTERS }),
  };
}
