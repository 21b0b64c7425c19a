/*
 * Lists the sellers the workspace has found, with filters, sorting and paging. The filter state
 * feeds two paths: the controls show the current values at once, while the request is built from
 * the debounced ones. The list result then decides what appears under the filter bar: an error,
 * the table, a skeleton or one of two empty messages. A connection error is handled first and
 * replaces the whole tab, filter bar included.
 */
import { isRecord, needsConnection } from "#core/api/api-error.ts";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { ensureFullStop } from "#shared/format.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { FilterBar } from "#ui/filter/filter-bar.tsx";
import { FilterChoice } from "#ui/filter/filter-choice.tsx";
import { type ListFilters, useListFilters } from "#ui/hooks/use-list.ts";
import { Panel } from "#ui/page/panel.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { FilterInput, SellerCount, SellersPager } from "../parts/list-controls.tsx";
import { isFiltered, type SellerList, TYPING_DELAY_MS, useSellerList } from "../parts/use-seller-list.ts";
import { SellerProfilesTable } from "../table/seller-profiles-table.tsx";
import { DIRECTORY_DEFAULTS, DIRECTORY_SORTS, NO_FILTERS, toDirectoryQuery } from "./directory-filters.ts";

const TITLE = "Sellers database";
const SELLERS_DATABASE_ABOUT =
  "Every seller this workspace found through Keepa: search, filter and sort them here without spending tokens. Profiles refresh when you open or look a seller up again.";

/**
 * Chooses the content in a fixed order: error, rows, loading, filtered but empty, empty. Loading
 * has to come before the empty messages, or the first load would claim that there are no sellers.
 */
export function SellersDatabaseTab() {
  // Names the two free-text filters, search and brand, as the typed ones and gives the delay for
  // them.
  const filters = useListFilters(DIRECTORY_DEFAULTS, {
    typedFilters: ["search", "brand"],
    delayMs: TYPING_DELAY_MS,
  });
  // Built from the debounced values, and used for both the cache key and the request, so a cached
  // result belongs to the filters it was fetched with.
  const query = toDirectoryQuery(filters.debouncedValues);
  const list = useSellerList(filters, {
    queryKey: qk.sellerDirectory(query),
    queryFn: () => endpoints.sellerDirectory(query),
    retry: false,
  });
  // Has to come before the general error state, which would offer a retry where this panel gives
  // the reason and another way forward.
  if (needsConnection(list.error)) return <UnavailablePanel detail={list.error.detail} />;

  // No data yet counts as no rows, so the first load falls through to the panel with the skeleton.
  // In the last branch the current values are compared with NO_FILTERS, which has no sort, so a
  // changed order isn't a filter there.
  const rows = list.data?.items ?? [];
  return (
    <div className="grid gap-4">
      <DirectoryFilterBar filters={filters} list={list} />
      {list.error ? (
        <ErrorState dataName="your sellers database" error={list.error} onRetry={list.retry} />
      ) : rows.length > 0 ? (
        <SellerProfilesTable
          rows={rows}
          caption={TITLE}
          description={SELLERS_DATABASE_ABOUT}
          refetching={list.updating}
          footer={<SellersPager list={list} />}
        />
      ) : (
        <Panel title={TITLE} description={SELLERS_DATABASE_ABOUT}>
          {list.loading ? (
            <TableSkeleton rows={6} />
          ) : isFiltered(filters.values, NO_FILTERS) ? (
            <EmptyState title="No sellers match these filters">
              Clear the filters to see every seller you've found.
            </EmptyState>
          ) : (
            <EmptyState title="Your sellers database is empty">
              Sellers appear here once you look them up or find them in Discover (Keepa). Searching this list
              spends no tokens.
            </EmptyState>
          )}
        </Panel>
      )}
    </div>
  );
}

/**
 * Each name is a key of the filter values, used both to read the text and to write it back. The
 * const assertion keeps the names as literals, so a name that isn't a filter fails the type check.
 */
const NUMBER_FILTERS = [
  { name: "minRating", label: "Minimum rating", placeholder: "Min rating %" },
  { name: "minRatings", label: "Minimum ratings", placeholder: "Min ratings" },
  { name: "minStorefront", label: "Storefront ASINs from", placeholder: "ASINs from" },
  { name: "maxStorefront", label: "Storefront ASINs to", placeholder: "ASINs to" },
] as const;

/**
 * Takes the filter state from the tab instead of creating its own, so the bar and the list work on
 * the same values.
 */
interface DirectoryFilterBarProps {
  filters: ListFilters<typeof DIRECTORY_DEFAULTS>;
  list: SellerList;
}

/**
 * Shows the immediate values, not the debounced ones, so typing isn't held up by the delay. Number
 * filters stay plain text here and are parsed when the request is built.
 */
const DirectoryFilterBar = ({ filters: { values, set }, list }: DirectoryFilterBarProps) => (
  <FilterBar
    label="Filter the sellers database"
    search={{
      label: "Search the sellers database",
      placeholder: "Name or seller ID",
      value: values.search,
      // Passes just the changed filter, as do the other controls; clearing passes all of
      // NO_FILTERS at once.
      onChange: (search) => set({ search }),
    }}
    onClear={() => set(NO_FILTERS)}
    actions={<SellerCount list={list} />}
    // The nine controls need their own line, below the search and the count.
    className="[&_[role=group][aria-label=Filters]]:order-last [&_[role=group][aria-label=Filters]]:basis-full"
  >
    <FilterChoice
      label="Sort the sellers database"
      options={DIRECTORY_SORTS}
      value={values.sort}
      onChange={(sort) => set({ sort })}
    />
    <FilterInput
      label="Country"
      placeholder="Country (US)"
      maxLength={2}
      value={values.country}
      onChange={(country) => set({ country })}
    />
    <FilterInput label="Brand" value={values.brand} onChange={(brand) => set({ brand })} />
    {NUMBER_FILTERS.map(({ name, ...inputProps }) => (
      <FilterInput
        key={name}
        {...inputProps}
        inputMode="numeric"
        value={values[name]}
        onChange={(text) => set({ [name]: text })}
      />
    ))}
    <FilterChoice
      label="FBA"
      options={[
        ["any", "Any FBA"],
        ["yes", "Uses FBA"],
        ["no", "No FBA"],
      ]}
      value={values.fba}
      onChange={(fba) => set({ fba })}
    />
    <FilterChoice
      label="Tracking"
      options={[
        ["any", "Tracked or not"],
        ["yes", "Tracked"],
        ["no", "Not tracked"],
      ]}
      value={values.tracked}
      onChange={(tracked) => set({ tracked })}
    />
  </FilterBar>
);

/**
 * The error detail has no known shape, so its reason is shown only if it is a string in a record.
 * Otherwise that part renders nothing and the sentences around it still read correctly.
 */
const UnavailablePanel = ({ detail }: { detail: unknown }) => (
  <Panel title="Sellers you've found">
    <EmptyState
      title="No sellers found yet"
      actions={
        <LinkButton href="/competitors" size="sm">
          Open Seller Tracking
        </LinkButton>
      }
    >
      Sellers you look up or find appear here once finding sellers is available for this workspace.{" "}
      {isRecord(detail) && typeof detail.reason === "string" && ensureFullStop(detail.reason)} Meanwhile you
      can track the sellers you already know in Seller Tracking.
    </EmptyState>
  </Panel>
);
