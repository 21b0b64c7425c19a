/*
 * Lists the products that tracked sellers offer, with the details of the selected one beside the
 * list. Two modes share the code: all observed offers, or those first seen in the last 30 days.
 * Filters and sort order go into the request, so the endpoint does the filtering, and the rows
 * shown are the rows returned. The selection is kept as a whole record and matched to the current
 * rows by key, which lets the details follow new data and also outlast a filter that hides the
 * row. The seller filter belongs to the parent; the rest is state of the list.
 */
import { useEffect, useRef, useState } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { OfferWatchProduct } from "#core/api/records/alerts.ts";
import { researchLink } from "#frame/navigation/page-links.ts";
import { formatCount } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { FilterSearch } from "#ui/filter/filter-search.tsx";
import { useListFilters, useListQuery } from "#ui/hooks/use-list.ts";
import { useWindowKeys } from "#ui/keyboard/page-keys.ts";
import { isCovered } from "#ui/overlay/overlays.ts";
import { getRowNavigation, SplitView } from "#ui/page/split-view.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { FilteredPanel } from "./filtered-panel.tsx";
import { FilterSelect, type SellerFilterProps, SellerSelect } from "./parts.tsx";
import { OfferWatchProductDetail } from "./product-detail.tsx";
import { getOfferKey, ProductsTable } from "./products-table.tsx";

/**
 * Each sort is the starting order of its mode and must be one of the sort options below, or the
 * select would have no matching entry. The empty text is a title followed by a body.
 */
const MODES = {
  new: {
    title: "Newly observed products (30 days)",
    sort: "first_observed",
    empty: [
      "No newly observed products",
      "Products a tracked seller starts offering after its first check appear here. The first check is a baseline, so it never fills this list.",
    ],
  },
  observed: {
    title: "Offers seen",
    sort: "last_observed",
    empty: [
      "No products observed yet",
      "Tracked sellers appear here once a check finds them among the offers on a product you monitor. Add products in the seller activity alert, or save them to a watchlist or your leads.",
    ],
  },
};
/**
 * Has the same order of title and body as the empty texts above, since both are unpacked by the
 * same line.
 */
const NO_MATCH = ["No products match these filters", "Clear the filters to see every product."];
/**
 * The keys are sent to the endpoint as they are, and the options appear in this order. The
 * "current" key is also the default, which the filter check and the Clear button rely on.
 */
const STATE_OPTIONS = Object.entries({
  current: "Observed or confirming",
  observed: "Observed",
  missing: "Confirming",
  not_observed: "No longer observed",
  all: "All",
});
const SORT_OPTIONS = Object.entries({
  last_observed: "Last observed",
  first_observed: "First observed",
  price: "Lowest price",
  offers: "Most offers",
  title: "Title",
});

export function OfferWatchProductsList({
  mode,
  ...sellerFilter
}: SellerFilterProps & { mode: keyof typeof MODES }) {
  // The controls show the immediate values, while the request uses the debounced ones. Search is
  // the only filter marked as typed, with a delay of 250 ms, so typing a word doesn't send a
  // request for each letter.
  const {
    values,
    debouncedValues,
    set: setFilters,
  } = useListFilters(
    { search: "", state: "current", sort: MODES[mode].sort },
    { typedFilters: ["search"], delayMs: 250 },
  );
  // The "new" mode has no status select, so it asks for every state: a product that appeared 10
  // days ago and has since gone is still listed. Its 30 days must match the title in the mode
  // table. At most 500 rows are requested, and the count above the list is that of the rows
  // returned.
  const query = {
    competitor_id: sellerFilter.sellerId,
    state: mode === "new" ? "all" : debouncedValues.state,
    newly_observed_days: mode === "new" ? 30 : null,
    q: blankToNull(debouncedValues.search),
    sort: debouncedValues.sort,
    limit: 500,
  };
  const list = useListQuery(query, {
    queryKey: qk.competitorProducts(query),
    queryFn: () => endpoints.competitorProducts(query),
  });
  const rows = list.data ?? [];
  // The sort order isn't counted, as it can't hide a product. Using the immediate values makes the
  // Clear button appear with the first letter typed.
  const isFiltered = values.search !== "" || sellerFilter.sellerId !== null || values.state !== "current";
  const [emptyTitle, emptyBody] = isFiltered ? NO_MATCH : MODES[mode].empty;

  // Keep the selected product open, even if the filters no longer include it.
  const [lastSelected, selectProduct] = useState<OfferWatchProduct | null>(null);
  // Null while nothing is selected, and then no row matches it.
  const selectedKey = lastSelected && getOfferKey(lastSelected);
  const findRow = (key: string | null) => rows.find((row) => getOfferKey(row) === key);
  // Takes the row from the latest data if there is one, so a refresh updates the open details, and
  // otherwise the record from when it was selected. With no rows at all the details close, but the
  // selection is kept and they open again when rows return.
  const selected = rows.length > 0 ? (findRow(selectedKey) ?? lastSelected) : null;

  const containerRef = useRef<HTMLDivElement>(null);
  // The effect depends on this flag and not on the product, so the page scrolls when the details
  // open but stays put when the user moves from one product to the next.
  const isOpen = selected !== null;
  // Scroll past the checks panel to make room for the details.
  useEffect(() => {
    // A top edge above zero means that the list starts below the top of the window: at 300 it
    // scrolls up, at -50 the user is already past that point and nothing moves.
    if (isOpen && containerRef.current && containerRef.current.getBoundingClientRect().top > 0)
      containerRef.current.scrollIntoView();
  }, [isOpen]);
  // Escape closes the details first, then the sheet around them.
  useWindowKeys(
    (event) => {
      // Leaves the key alone if no details are open or if another overlay covers the list, because
      // that overlay should close first. Listening in the capture phase puts this ahead of
      // handlers that wait for the event to bubble.
      if (event.key !== "Escape" || !selected || isCovered(containerRef.current)) return;
      event.preventDefault();
      selectProduct(null);
    },
    { capture: true },
  );

  const filters = (
    <>
      <FilterSearch
        label="Search products"
        placeholder="Search ASIN, title or brand"
        value={values.search}
        onChange={(search) => setFilters({ search })}
      />
      <SellerSelect {...sellerFilter} />
      {mode === "observed" && (
        <FilterSelect
          label="Status"
          value={values.state}
          options={STATE_OPTIONS}
          onChange={(state) => setFilters({ state })}
        />
      )}
      <FilterSelect
        label="Sort products"
        value={values.sort}
        options={SORT_OPTIONS}
        onChange={(sort) => setFilters({ sort })}
      />
      {isFiltered && (
        <Button
          type="button"
          variant="ghost"
          onClick={() => {
            // Restores the defaults that the filter check compares with. The sort order stays as
            // chosen.
            setFilters({ search: "", state: "current" });
            // The seller is held by the parent, so it needs its own call, and clearing it here
            // also clears it for the other views.
            sellerFilter.onSellerChange(null);
          }}
        >
          Clear
        </Button>
      )}
    </>
  );

  // The order matters. An error comes before any data, and missing data before the row count,
  // because the rows are an empty list until the first response and would otherwise show the empty
  // text during loading.
  function renderContent() {
    if (list.error) return <ErrorState dataName="the products" error={list.error} onRetry={list.retry} />;
    if (!list.data) return <TableSkeleton rows={5} />;
    if (rows.length === 0) return <EmptyState title={emptyTitle}>{emptyBody}</EmptyState>;
    return <ProductsTable rows={rows} mode={mode} selectedKey={selectedKey} onSelect={selectProduct} />;
  }

  // Row navigation gets the keys in the order of the table, so stepping through products follows
  // what is on screen, and a key without a row clears the selection. The details are keyed by
  // offer, so each product gets a fresh instance and nothing from the previous one lingers.
  return (
    <div ref={containerRef} className="scroll-mt-32 aura:scroll-mt-24">
      <SplitView
        storageKey="known-asin-products"
        defaultWidth={380}
        inspectorLabel={selected?.title || selected?.asin || "Product"}
        caption={selected?.asin}
        fullPageHref={selected ? researchLink(selected.asin, "amazon_research") : undefined}
        onClose={() => selectProduct(null)}
        {...getRowNavigation(rows.map(getOfferKey), selectedKey, (key) =>
          selectProduct(findRow(key) ?? null),
        )}
        inspector={selected && <OfferWatchProductDetail key={selectedKey} product={selected} />}
        list={
          <FilteredPanel
            title={MODES[mode].title}
            count={
              rows.length > 0
                ? `${formatCount(rows.length, "product")} · select one for its detail`
                : undefined
            }
            filters={filters}
          >
            {renderContent()}
          </FilteredPanel>
        }
      />
    </div>
  );
}
