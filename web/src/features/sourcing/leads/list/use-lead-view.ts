import { useState } from "react";
import type { LeadFilterQuery, LeadStatus } from "#core/api/records/sourcing.ts";
import { type AddressForm, useAddressState } from "#ui/hooks/use-address-state.ts";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import type { PageSize } from "#ui/table/model.ts";
import { withKeys } from "#ui/with-keys.ts";
import { toStage } from "../../lead-stages.ts";
import {
  hasLeadFilters,
  type LeadFilters,
  type LeadView,
  NEWEST_FIRST,
  NO_LEAD_FILTERS,
} from "./lead-filters.ts";
import { MOST_LEADS } from "./lead-pages.ts";

const SEARCH_WAIT_MS = 350;
const NONE: ReadonlySet<string> = new Set();

const ADDRESS: AddressForm<Pick<LeadView, "status">> = {
  read: (query) => ({ status: toStage(query.get("status")) }),
  write: ({ status }) => ({ status }),
};

export type LeadViewState = ReturnType<typeof useLeadView>;

/** The user's filters, sort order, page and selection. Only the stage is in the URL. */
export function useLeadView() {
  const [{ status }, setAddress] = useAddressState({ status: null }, ADDRESS);
  const [own, setOwn] = useState({ q: "", sort: NEWEST_FIRST, filters: NO_LEAD_FILTERS });
  const [pageSize, setPageSize] = useState<PageSize>(25);
  const [selected, setSelected] = useState(NONE);
  const { sort, filters } = own;
  const searched = useDebouncedValue(own.q.trim(), SEARCH_WAIT_MS);

  const question = JSON.stringify([status, searched, sort, pageSize, filters]);
  const [place, setPlace] = useState({ question, status, page: 0 });
  if (place.question !== question) {
    setPlace({ question, status, page: 0 });
    if (place.status !== status) setSelected(NONE);
  }

  function change({ status, ...others }: Partial<LeadView>) {
    setOwn((now) => ({ ...now, ...others }));
    if (status === undefined) return;
    setAddress({ status });
    setSelected(NONE);
  }

  const query: LeadFilterQuery = {
    status: filters.statuses.length > 0 ? filters.statuses : (status ?? undefined),
    q: searched || undefined,
    tag: filters.tag || undefined,
    min_roi: filters.min_roi,
    eligibility: filters.eligibility,
  };
  const isNarrowed = searched !== "" || hasLeadFilters(filters);

  return {
    values: { status, ...own },
    query,
    isFiltered: isNarrowed || status !== null,
    /** The stage, if it's the only filter. */
    onlyStage: isNarrowed ? null : status,
    /** The pipeline strip doesn't mark a stage if several are chosen. */
    stripValue: filters.statuses.length > 0 ? null : (status ?? ("all" as const)),
    paging: { page: place.page, size: pageSize === "all" ? MOST_LEADS : pageSize },
    pageSize,
    setPageSize,
    setPage: (page: number) => setPlace((now) => ({ ...now, page })),
    /** The `leadKey` of each selected lead, on all pages. */
    selected,
    setSelected,
    /**
     * Only deselects the leads that are selected now. If this is called after a slow request, leads selected since then
     * stay selected.
     */
    clearSelection: () => setSelected((now) => withKeys(now, [...selected], false)),
    change,
    chooseStage: (stage: LeadStatus | "all") =>
      change({ status: toStage(stage), filters: { ...filters, statuses: [] } }),
    setFilters: (filters: LeadFilters) =>
      change({ filters, ...(status && filters.statuses.length > 0 && { status: null }) }),
    clear: () => change({ status: null, q: "", filters: NO_LEAD_FILTERS }),
  };
}
