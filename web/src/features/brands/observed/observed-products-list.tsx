/*
 * Shows the observed products of a brand beside an inspector, and owns the filters, the sort key
 * and the selected product that its parts share. On each render the products are filtered, then
 * sorted, and the resulting rows go to the table. The filter bar gets the unfiltered products, so
 * its choices don't shrink as filters are set. The table reports a product through onCheck, which
 * fills the inspector, and closing the inspector sets the selection back to null.
 */
import { type ReactNode, useState } from "react";
import type { ObservedBrandProduct } from "#core/api/records/brands.ts";
import { Panel } from "#ui/page/panel.tsx";
import { SplitView } from "#ui/page/split-view.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { EligibilityFeesInspector } from "./eligibility-fees-inspector.tsx";
import { filterProducts, hasActiveFilters, NO_PRODUCT_FILTERS, sortProducts } from "./observed-products.ts";
import { ObservedProductsTable } from "./observed-products-table.tsx";
import { ProductFilterBar } from "./product-filter-bar.tsx";

const MAX_COMPACT_ROWS = 8;

interface ObservedProductsListProps {
  brand: string;
  products: readonly ObservedBrandProduct[];
  /** Shows only the best products, without filters. */
  compact?: boolean;
  title?: string;
  actions?: ReactNode;
}

export function ObservedProductsList({
  brand,
  products,
  compact = false,
  title = "Products",
  actions,
}: ObservedProductsListProps) {
  // In compact mode the filter bar isn't rendered, so the filters and the sort key keep these
  // starting values.
  const [filters, setFilters] = useState(NO_PRODUCT_FILTERS);
  const [sort, setSort] = useState("opportunity");
  // Store the product itself, so that its details stay open when a filter hides its row.
  const [selectedProduct, setSelectedProduct] = useState<ObservedBrandProduct | null>(null);
  // The cut must come last: slicing before the sort would keep the first eight products instead of
  // the best eight. An undefined end keeps all rows.
  const rows = sortProducts(filterProducts(products, filters), sort).slice(
    0,
    compact ? MAX_COMPACT_ROWS : undefined,
  );
  // With 40 products of which 12 pass the filters, this reads "12 of 40 products match". Equal
  // lengths mean that nothing was left out.
  const countText =
    rows.length === products.length
      ? `${rows.length} products`
      : `${rows.length} of ${products.length} products match`;

  // The inspector is keyed by ASIN, so React mounts a new one for another product instead of
  // carrying over the state of the last.
  return (
    <>
      {!compact && (
        <ProductFilterBar
          products={products}
          filters={filters}
          onFilters={setFilters}
          sort={sort}
          onSort={setSort}
        />
      )}
      <SplitView
        storageKey="brand-products-check"
        defaultWidth={380}
        inspectorLabel="Eligibility & fees"
        caption={<span className="tabular-nums">{selectedProduct?.asin}</span>}
        onClose={() => setSelectedProduct(null)}
        inspector={
          selectedProduct && <EligibilityFeesInspector key={selectedProduct.asin} product={selectedProduct} />
        }
        list={
          <Panel
            flush
            title={title}
            actions={actions}
            description={!compact && rows.length > 0 && `${countText}. Right-click a row for its actions.`}
          >
            {rows.length > 0 ? (
              <ObservedProductsTable
                brand={brand}
                rows={rows}
                compact={compact}
                selectedAsin={selectedProduct?.asin}
                onCheck={setSelectedProduct}
              />
            ) : (
              <NoProducts isFiltered={hasActiveFilters(filters)} />
            )}
          </Panel>
        }
      />
    </>
  );
}

/**
 * Tells an empty result caused by filters from a brand without products, because the user has to
 * do something different in each case.
 */
const NoProducts = ({ isFiltered }: { isFiltered: boolean }) =>
  isFiltered ? (
    <EmptyState title="No products match these filters">Clear the filters to see every product.</EmptyState>
  ) : (
    <EmptyState title="No products observed">Run brand research to observe this brand's listings.</EmptyState>
  );
