/*
 * Ties the filters, the request and the results of the observed sellers view together. Debounced
 * filters become a query, `useSellerList` loads a page of it, and the result decides between an
 * error, a skeleton, the table or an empty message. The selected seller is kept here as an ID and
 * passed down as a row, so the table and the details work from the same data. The filters stay
 * above all of these states, so a search can be changed even after an error.
 */
import { PanelRight, Store } from "lucide-react";
import { type ReactNode, useState } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { ObservedSellerRow } from "#core/api/records/sellers.ts";
import { sellerLink } from "#frame/navigation/page-links.ts";
import { isInvalidNumber } from "#ui/controls/typed-number.ts";
import { useListFilters } from "#ui/hooks/use-list.ts";
import { Panel } from "#ui/page/panel.tsx";
import { SplitView } from "#ui/page/split-view.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { RowActionSet } from "#ui/table/row-actions.tsx";
import { SellersPager } from "../parts/list-controls.tsx";
import { isFiltered, TYPING_DELAY_MS, useSellerList } from "../parts/use-seller-list.ts";
import { OBSERVED_COLUMNS } from "./observed-columns.tsx";
import { ObservedFilters } from "./observed-filters.tsx";
import { ObservedSellerDetail } from "./observed-seller-detail.tsx";
import {
  getObservedName,
  NO_FILTERS,
  OBSERVED_DEFAULTS,
  toObservedSellersQuery,
} from "./observed-sellers.ts";

const OBSERVED_SELLERS_TITLE = "Sellers competing on your products";
/**
 * Used when the response has no coverage note of its own.
 */
const OBSERVED_SELLERS_DEFAULT_NOTE =
  "A seller appears on the products whose offer lists this workspace fetched. Amazon has no API that lists a seller's whole storefront, and returns at most 20 offers per product.";

export function ObservedSellersTab() {
  const filters = useListFilters(OBSERVED_DEFAULTS, {
    typedFilters: ["search", "brand"],
    delayMs: TYPING_DELAY_MS,
  });
  // Both the query and its validity check read the debounced values. Checking `values` instead
  // could enable or disable a query built from older text.
  const query = toObservedSellersQuery(filters.debouncedValues);
  const isQueryValid = !isInvalidNumber(filters.debouncedValues.minProducts);
  const list = useSellerList(filters, {
    // If the filter is invalid, this query is disabled, so the previous results stay on screen.
    queryKey: qk.sellers(isQueryValid ? query : {}),
    queryFn: () => endpoints.sellers(query),
    enabled: isQueryValid,
  });
  // Only the ID is stored, so the details show the newest row after each load. Nothing clears the
  // ID when its seller drops out of the results: the details close because no row matches, and
  // they reopen if a later filter brings the seller back.
  const [selectedId, setSelectedId] = useState<string | null>(null);
  const rows = list.data?.items ?? [];
  const note = <ObservedCoverageNote note={list.data?.coverage_note} />;

  // The order of the checks matters. `rows` is also empty before any data arrives, so loading is
  // tested first; otherwise the "No sellers" messages would show before the answer is known.
  return (
    <div className="grid gap-4">
      <ObservedFilters filters={filters} list={list} />
      {list.error ? (
        <ErrorState dataName="the observed sellers" error={list.error} onRetry={list.retry} />
      ) : list.loading ? (
        <Panel flush title={OBSERVED_SELLERS_TITLE}>
          <TableSkeleton rows={6} />
        </Panel>
      ) : rows.length > 0 ? (
        <ObservedList
          rows={rows}
          selectedRow={rows.find(({ seller_id }) => seller_id === selectedId)}
          onSelect={setSelectedId}
          refetching={list.updating && isQueryValid}
          footer={
            <div className="grid gap-2">
              <SellersPager list={list} />
              {note}
            </div>
          }
        />
      ) : (
        <Panel title={OBSERVED_SELLERS_TITLE} footer={note}>
          {isFiltered(filters.values, NO_FILTERS) ? (
            <EmptyState title="No sellers match these filters">
              Clear the filters to see every observed seller.
            </EmptyState>
          ) : (
            <EmptyState title="No sellers observed yet">
              Sellers appear once your workspace checks Amazon offer lists: research a product, run brand
              research on the Brands page, or let Seller Tracking run.
            </EmptyState>
          )}
        </Panel>
      )}
    </div>
  );
}

interface ObservedListProps {
  rows: ObservedSellerRow[];
  /**
   * Must be an object taken from `rows`, because the table marks the current row by comparing
   * references. It's undefined when nothing is selected or the selected seller isn't on this page.
   */
  selectedRow: ObservedSellerRow | undefined;
  /**
   * Null closes the details.
   */
  onSelect: (sellerId: string | null) => void;
  /**
   * The caller keeps this false while the minimum is invalid, because the old rows then stay
   * without a new request.
   */
  refetching: boolean;
  footer: ReactNode;
}

function ObservedList({ rows, selectedRow, onSelect, refetching, footer }: ObservedListProps) {
  function getRowActions(row: ObservedSellerRow): RowActionSet {
    // The menu and the icon button share this action. The button adds a name that includes the
    // seller, so that screen readers can tell the buttons of different rows apart.
    const detailsAction = {
      label: "Show details",
      icon: PanelRight,
      onSelect: () => onSelect(row.seller_id),
    };
    return {
      heading: getObservedName(row),
      menu: [detailsAction, { label: "Open seller research", icon: Store, href: sellerLink(row.seller_id) }],
      buttons: [
        {
          ...detailsAction,
          name: `Show details for ${getObservedName(row)}`,
          title: "Details",
          iconOnly: true,
        },
      ],
    };
  }

  // Opening a row always selects it, but focusing one selects it only while details are already
  // shown. Moving through the table therefore updates an open inspector and never opens a closed
  // one. The `key` on the details remounts them for each seller, so state inside, such as that of
  // the save button, doesn't carry over to the next one.
  return (
    <SplitView
      storageKey="sellers.observed"
      defaultWidth={360}
      inspectorLabel={selectedRow ? `${getObservedName(selectedRow)}: details` : "Seller details"}
      onClose={() => onSelect(null)}
      inspector={selectedRow && <ObservedSellerDetail key={selectedRow.seller_id} row={selectedRow} />}
      list={
        <Panel flush title={OBSERVED_SELLERS_TITLE} footer={footer}>
          <DataTable
            id="observed-sellers"
            frame="none"
            caption="Observed sellers"
            noun="seller"
            rows={rows}
            rowKey={({ seller_id }) => seller_id}
            columns={OBSERVED_COLUMNS}
            refetching={refetching}
            rowActions={getRowActions}
            rowProps={(row) => ({ "aria-current": row === selectedRow || undefined })}
            onRowOpen={({ seller_id }) => onSelect(seller_id)}
            onRowFocus={({ seller_id }) => selectedRow && onSelect(seller_id)}
          />
        </Panel>
      }
    />
  );
}

/**
 * `||` also replaces an empty note with the default text.
 */
const ObservedCoverageNote = ({ note }: { note?: string }) => (
  <p role="note">
    <strong className="font-medium text-ink-2">Observed offers, not complete storefronts.</strong>{" "}
    {note || OBSERVED_SELLERS_DEFAULT_NOTE} Seller names aren't available from Amazon's API; names shown come
    from Seller Tracking.
  </p>
);
