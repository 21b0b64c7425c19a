import { useEffect } from "react";
import type {
  ListingImport,
  ListingList,
  ListingStatusFilter,
  OfferFulfillment,
} from "#core/api/records/listings.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { FilterBar } from "#ui/filter/filter-bar.tsx";
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import { useListFilters } from "#ui/hooks/use-list.ts";
import { Panel } from "#ui/page/panel.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState, NoMatches } from "#ui/status/states.tsx";
import { useListingPermissions } from "../../data/permissions.ts";
import { useListing, useListings } from "../../data/queries.ts";
import { LISTING_STATUSES } from "../../parts/statuses.ts";
import { type Choosing, pageQuery, RowsWithDetail, useChosenRows } from "../chosen-rows.tsx";
import { ListingDetail } from "./listing-detail.tsx";
import { LISTINGS_TABLE } from "./listings-table.tsx";

interface Filters {
  status: ListingStatusFilter | null;
  fulfillment: OfferFulfillment | null;
  search: string;
}

const NO_FILTERS: Filters = { status: null, fulfillment: null, search: "" };
const LISTING_STATUS_FILTERS = ["buyable", "discoverable", "inactive", "unknown"] as const;
const FULFILLMENTS = ([null, "FBA", "FBM"] as const).map((value) => ({ value, label: value ?? "All" }));

/** Listings that need attention also have one of the other statuses, so "All" doesn't count them again. */
function statusChoices(counts: ListingList["counts"] = {}) {
  const all = sumOf(LISTING_STATUS_FILTERS, (status) => counts[status] ?? Number.NaN);
  return [
    { value: null, label: "All", count: Number.isNaN(all) ? undefined : all },
    ...LISTING_STATUS_FILTERS.map((value) => ({
      value,
      label: LISTING_STATUSES[value].label,
      count: counts[value],
    })),
    { value: "needs_attention" as const, label: "Needs attention", count: counts.needs_attention },
  ];
}

export function ListingsTab({
  onLastImport,
  ...choosing
}: Choosing & { onLastImport: (last: ListingImport | null) => void }) {
  const { canDraft } = useListingPermissions();
  const { values, asked, set, setPage, clear } = useListFilters(NO_FILTERS, {
    typed: ["search"],
    waitMs: 350,
  });
  const list = useListings({
    status: asked.status,
    fulfillment: asked.fulfillment,
    q: blankToNull(asked.search),
    ...pageQuery(asked.page),
  });
  const state = useChosenRows({ list, page: values.page, onPage: setPage, ...choosing }, useListing);
  const { shown } = state;
  const isFiltered =
    [list.shown, asked].some(({ status, fulfillment }) => status || fulfillment) ||
    Boolean(list.shown.q || values.search);

  const lastImport = list.answer?.last_import;
  useEffect(() => {
    if (lastImport !== undefined) onLastImport(lastImport);
  }, [lastImport, onLastImport]);

  return (
    <div className="grid gap-3">
      {(isFiltered || list.answer?.total !== 0) && (
        <FilterBar
          label="Listing filters"
          search={{
            value: values.search,
            onChange: (search) => set({ search }),
            placeholder: "Search SKU, ASIN or title",
            label: "Search listings",
          }}
          onClear={clear}
          segments={
            <SegmentedFilter
              label="Status"
              items={statusChoices(list.answer?.counts)}
              value={values.status}
              onChange={(status) => set({ status })}
            />
          }
        >
          <SegmentedFilter
            label="Fulfillment"
            items={FULFILLMENTS}
            value={values.fulfillment}
            onChange={(fulfillment) => set({ fulfillment })}
          />
        </FilterBar>
      )}
      {state.loading ? (
        <TableSkeleton rows={8} />
      ) : list.error ? (
        <ErrorState error={list.error} thing="your listings" onRetry={list.retry} />
      ) : !state.isEmpty ? (
        <RowsWithDetail
          id="listings"
          noun="listing"
          table={LISTINGS_TABLE}
          state={state}
          detail={
            shown && <ListingDetail key={shown.id} listing={shown} onClose={() => choosing.onChoose(null)} />
          }
          detailLabel={shown ? `Listing ${shown.sku}` : "Listing detail"}
          caption={shown && `SKU ${shown.sku} · ASIN ${shown.asin ?? "unknown"}`}
        />
      ) : isFiltered ? (
        <Panel>
          <NoMatches onClear={clear}>No listings match these filters.</NoMatches>
        </Panel>
      ) : (
        <EmptyState
          title="No listings stored yet"
          actions={
            <LinkButton size="sm" href="/listings/new" variant="secondary">
              Create an offer
            </LinkButton>
          }
        >
          Import your listings from Amazon to see them here with their status and issues, or create a new
          offer.
          {!canDraft && " Importing needs an analyst, admin or owner."}
        </EmptyState>
      )}
    </div>
  );
}
