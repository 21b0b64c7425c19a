/*
 * Shows the stored listings as a filterable, paged table with the selected listing's details next
 * to it. Filter values go from useListFilters into the useListings query, its result goes through
 * useSelectableRows, and the resulting state drives both RowsContent and RowsWithDetail. The
 * selection itself belongs to the parent and arrives as props. The latest import that comes with
 * the list is reported upwards through onLastImportChange.
 */
import { useEffect } from "react";
import type {
  ListingImport,
  ListingList,
  ListingStatusFilter,
  OfferFulfillment,
} from "#core/api/records/listings.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { FilterBar } from "#ui/filter/filter-bar.tsx";
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import { useListFilters } from "#ui/hooks/use-list.ts";
import { Panel } from "#ui/page/panel.tsx";
import { EmptyState, NoMatches } from "#ui/status/states.tsx";
import { useListingPermissions } from "../../data/permissions.ts";
import { useListing, useListings } from "../../data/queries.ts";
import { LISTING_STATUSES } from "../../parts/statuses.ts";
import {
  getPageQuery,
  RowsContent,
  RowsWithDetail,
  type SelectionProps,
  useSelectableRows,
} from "../rows-with-detail.tsx";
import { ListingDetail } from "./listing-detail.tsx";
import { LISTINGS_TABLE } from "./listings-table.tsx";

/**
 * For status and fulfillment, null means that the filter is off. The search is an empty string
 * when off, because it is the value of a text field, and blankToNull converts it for the query.
 */
interface Filters {
  status: ListingStatusFilter | null;
  fulfillment: OfferFulfillment | null;
  search: string;
}

const NO_FILTERS: Filters = { status: null, fulfillment: null, search: "" };
const LISTING_STATUS_FILTERS = ["buyable", "discoverable", "inactive", "unknown"] as const;
/**
 * The null option comes first and gets the label "All"; the others use their value as the label.
 */
const FULFILLMENT_OPTIONS = ([null, "FBA", "FBM"] as const).map((value) => ({
  value,
  label: value ?? "All",
}));

/** Listings that need attention also have one of the other statuses, so "All" doesn't count them again. */
function getStatusOptions(counts: ListingList["counts"] = {}) {
  // Without this check a missing count would be added as 0 and "All" would show a total that is
  // too low. With counts of 5, 2, 1 and 0 it shows 8; if one of the four is undefined, as before
  // the first load, it shows no count. A count of 0 is a known count.
  const hasAllCounts = LISTING_STATUS_FILTERS.every((status) => counts[status] !== undefined);
  const total = sumBy(LISTING_STATUS_FILTERS, (status) => counts[status] ?? 0);
  return [
    { value: null, label: "All", count: hasAllCounts ? total : undefined },
    ...LISTING_STATUS_FILTERS.map((value) => ({
      value,
      label: LISTING_STATUSES[value].label,
      count: counts[value],
    })),
    { value: "needs_attention" as const, label: "Needs attention", count: counts.needs_attention },
  ];
}

export function ListingsTab({
  onLastImportChange,
  ...selection
}: SelectionProps & { onLastImportChange: (last: ListingImport | null) => void }) {
  // values follows the controls at once, while debouncedValues holds back typed search text for
  // 350 ms, so that a request isn't sent for every key press. The controls must show values, or
  // typing would lag.
  const { values, debouncedValues, set, setPage, clear } = useListFilters(NO_FILTERS, {
    typedFilters: ["search"],
    delayMs: 350,
  });
  // The page counts from 0: page 2 gives an offset of 100 with a limit of 50.
  const list = useListings({
    status: debouncedValues.status,
    fulfillment: debouncedValues.fulfillment,
    q: blankToNull(debouncedValues.search),
    ...getPageQuery(debouncedValues.page),
  });
  // useListing is passed as a hook, not called here. useSelectableRows calls it on every render,
  // with null when no separate fetch is needed.
  const state = useSelectableRows({ list, page: values.page, onPage: setPage, ...selection }, useListing);
  // Its id is also the key of ListingDetail, so choosing another listing remounts the details, and
  // a SKU typed to confirm a deletion can't carry over to the next listing.
  const { selectedRow } = state;
  const { shownFilters } = list;
  const hasShownFilters = Boolean(shownFilters.status || shownFilters.fulfillment || shownFilters.q);
  // The search is read from values, not debouncedValues, so typed text counts as a filter before
  // its request starts.
  const hasNewFilters = Boolean(debouncedValues.status || debouncedValues.fulfillment || values.search);
  // Joins the filters behind the list on screen with those just chosen, so the view stays in its
  // filtered form while one set replaces the other. It keeps the filter bar in place when nothing
  // matches, and it decides whether an empty list offers to clear the filters or to import
  // listings.
  const isFiltered = hasShownFilters || hasNewFilters;

  const lastImport = list.data?.last_import;
  useEffect(() => {
    // undefined means that the list has no data yet, so nothing is reported. null is passed on, as
    // the parent's callback accepts it.
    if (lastImport !== undefined) onLastImportChange(lastImport);
  }, [lastImport, onLastImportChange]);

  // The filter bar is hidden only if no filter is set and the total is known to be 0. While the
  // list loads, the total is undefined, so the bar is already there.
  return (
    <div className="grid gap-3">
      {(isFiltered || list.data?.total !== 0) && (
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
              items={getStatusOptions(list.data?.counts)}
              value={values.status}
              onChange={(status) => set({ status })}
            />
          }
        >
          <SegmentedFilter
            label="Fulfillment"
            items={FULFILLMENT_OPTIONS}
            value={values.fulfillment}
            onChange={(fulfillment) => set({ fulfillment })}
          />
        </FilterBar>
      )}
      <RowsContent
        state={state}
        dataName="your listings"
        skeletonRows={8}
        empty={isFiltered ? <NoMatchingListings onClear={clear} /> : <NoListings />}
      >
        <RowsWithDetail
          id="listings"
          noun="listing"
          table={LISTINGS_TABLE}
          state={state}
          detail={
            selectedRow && (
              <ListingDetail
                key={selectedRow.id}
                listing={selectedRow}
                onClose={() => selection.onSelect(null)}
              />
            )
          }
          detailLabel={selectedRow ? `Listing ${selectedRow.sku}` : "Listing detail"}
          caption={selectedRow && `SKU ${selectedRow.sku} · ASIN ${selectedRow.asin ?? "unknown"}`}
        />
      </RowsContent>
    </div>
  );
}

const NoMatchingListings = ({ onClear }: { onClear: () => void }) => (
  <Panel>
    <NoMatches onClear={onClear}>No listings match these filters.</NoMatches>
  </Panel>
);

/**
 * Shown only if no filter is active. The link to create an offer appears for every role, and the
 * sentence about roles is added for users who can't draft.
 */
function NoListings() {
  const { canDraft } = useListingPermissions();
  return (
    <EmptyState
      title="No listings stored yet"
      actions={
        <LinkButton size="sm" href="/listings/new" variant="secondary">
          Create an offer
        </LinkButton>
      }
    >
      Import your listings from Amazon to see them here with their status and issues, or create a new offer.
      {!canDraft && " Importing needs an analyst, admin or owner."}
    </EmptyState>
  );
}
