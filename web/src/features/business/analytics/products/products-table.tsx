/*
 * Shows profit per SKU in a table that is searched and sorted in the browser. Typed text passes
 * through a deferred copy into the filter, the matches are sorted, and the result feeds a memoized
 * table body. Header clicks change the sort and go through the same step. Each row draws its
 * figures from the shared column list and gets its buttons and menu from one action set.
 */
import { Copy, Search } from "lucide-react";
import { useDeferredValue, useMemo, useState } from "react";
import type { ProductProfitRow } from "#core/api/records/business.ts";
import { getProductPageLink } from "#frame/navigation/page-links.ts";
import { formatCount, formatInteger, joinWithDots, toNumberOrNull } from "#shared/format.ts";
import { copyToClipboard } from "#ui/clipboard.ts";
import { filterByText } from "#ui/controls/typed-text.ts";
import { FilterSearch } from "#ui/filter/filter-search.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { OpenOnAmazonMenuItem } from "#ui/product/product-links.tsx";
import { type RowActionSet, RowActions, RowButtons } from "#ui/table/row-actions.tsx";
import { sortMissingLast } from "#ui/table/sort-missing-last.ts";
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { TableRows } from "#ui/table/table-rows.tsx";
import { ArrowLink } from "../../parts/arrow-link.tsx";
import { ProductLine } from "../../parts/product-line.tsx";
import { nextSort, type RowSort } from "../../parts/row-order.ts";
import { formatFigure, isBelowZero } from "../profit-format.ts";
import { PRODUCT_PROFIT_COLUMNS, type ProductColumn } from "./product-columns.ts";

/**
 * The SKU is the row key, so it has to be unique within the rows; an ASIN can be missing.
 */
const getSku = (row: ProductProfitRow) => row.seller_sku;

export function ProductProfitTable({
  rows,
  isOutdated,
}: {
  rows: readonly ProductProfitRow[];
  /**
   * True while the rows still belong to the previously chosen period. The table is then dimmed and
   * marked busy but remains usable.
   */
  isOutdated: boolean;
}) {
  const [searchText, setSearchText] = useState("");
  // Starts with the most profitable products.
  const [sort, setSort] = useState<RowSort<ProductColumn["key"]>>({ key: "net_profit", order: "desc" });
  // Lets the input update at once while the rows follow in a less urgent render.
  const deferredSearch = useDeferredValue(searchText);
  // Depends on the deferred text, not on the typed one, so a keystroke alone neither filters nor
  // sorts again.
  const visibleRows = useMemo(() => {
    const matchingRows = filterByText(rows, deferredSearch, (row) => [row.seller_sku, row.asin, row.title]);
    // Values are converted to numbers first, since amounts sent as text would sort "9" above "10".
    // Missing ones become null and are left to sortMissingLast.
    return sortMissingLast(matchingRows, (row) => toNumberOrNull(row[sort.key]), sort.order);
  }, [rows, deferredSearch, sort]);
  // React skips an element that is identical to the one from the last render. Keeping it here
  // spares all rows a render when just the input text has changed.
  const tableBody = useMemo(() => <ProductRows rows={visibleRows} />, [visibleRows]);

  // The empty message spans 10 columns: the 8 figure columns plus the product and the action
  // column. It tells an empty period from a search without matches by the unfiltered rows, and
  // quotes the deferred text because that is what the rows were filtered by.
  return (
    <Panel
      flush
      title="Profit per product"
      description="Each SKU in the period: units, revenue, net profit, margin, ROI and returns."
      aria-busy={isOutdated || undefined}
      className="transition-opacity aria-busy:opacity-60"
      actions={
        <>
          <span className="text-ink-3 text-label sleek:hidden">
            {formatInteger(visibleRows.length)} of {formatCount(rows.length, "SKU")}
          </span>
          <div className="w-72 @max-3xl:w-58">
            <FilterSearch
              label="Search products"
              placeholder="Search SKU, ASIN or title"
              value={searchText}
              onChange={setSearchText}
            />
          </div>
        </>
      }
    >
      <Table density="regular" stickyHeader aria-label="Profit per product">
        <TableHeader>
          <TableRow>
            <TableHead className="w-full in-data-snug:min-w-40 min-w-112">Product</TableHead>
            {PRODUCT_PROFIT_COLUMNS.map(({ key, label, priority }) => (
              <TableHead
                key={key}
                numeric
                priority={priority}
                sort={key === sort.key ? sort.order : null}
                onSort={() => setSort(nextSort(sort, key))}
              >
                {label}
              </TableHead>
            ))}
            <TableHead resizable={false} sticky="end">
              <span className="sr-only">Open</span>
            </TableHead>
          </TableRow>
        </TableHeader>
        {visibleRows.length > 0 ? (
          tableBody
        ) : (
          <TableBody>
            <TableRow>
              <TableCell
                colSpan={PRODUCT_PROFIT_COLUMNS.length + 2}
                className="whitespace-normal py-10 text-center text-ink-2"
              >
                {rows.length === 0
                  ? "No products with posted sales in this period. Sync your Amazon account or pick a longer period."
                  : `No products match “${deferredSearch}”. Search by seller SKU, ASIN or a word from the title.`}
              </TableCell>
            </TableRow>
          </TableBody>
        )}
      </Table>
    </Panel>
  );
}

/**
 * Without an ASIN the open button, the research link and "Copy ASIN" drop out as falsy entries,
 * while "Copy SKU" stays.
 */
function getActions({ seller_sku: sku, asin }: ProductProfitRow): RowActionSet {
  // The empty fallback never reaches the user, because the entries that use this link require an
  // ASIN.
  const href = getProductPageLink(asin ?? "");
  return {
    heading: sku,
    menuLabel: `Actions for ${sku}`,
    buttons: [
      asin && (
        <ArrowLink
          key="open"
          href={href}
          aria-label={`Open ${asin} in Product Research`}
          className="@max-5xl/table:hidden"
        >
          Open
        </ArrowLink>
      ),
    ],
    menu: [
      asin && { label: "Open in Product Research", icon: Search, href },
      { label: "Copy SKU", icon: Copy, onSelect: () => copyToClipboard(sku, "SKU") },
      asin && { label: "Copy ASIN", icon: Copy, onSelect: () => copyToClipboard(asin, "ASIN") },
      <OpenOnAmazonMenuItem key="amazon" asin={asin} />,
    ],
  };
}

/**
 * RowActions wraps the whole table row, so the buttons in the last cell take their actions from it
 * instead of from props. A product without a title is named by its SKU.
 */
const ProductRows = ({ rows }: { rows: readonly ProductProfitRow[] }) => (
  <TableRows rows={rows} rowKey={getSku}>
    {(row, rowProps) => (
      <RowActions actions={getActions(row)}>
        <TableRow {...rowProps}>
          <TableCell className="max-w-0 py-1.5">
            <ProductLine
              image={row.image ?? null}
              name={row.title ?? row.seller_sku}
              detail={joinWithDots(row.asin, row.seller_sku, row.brand)}
              className="aura:**:data-[slot=product-thumbnail]:size-10"
            />
          </TableCell>
          {PRODUCT_PROFIT_COLUMNS.map((column) => (
            <FigureCell key={column.key} row={row} column={column} />
          ))}
          <TableCell sticky="end">
            <RowButtons />
          </TableCell>
        </TableRow>
      </RowActions>
    )}
  </TableRows>
);

/**
 * A figure that can't be formatted shows as "Unknown" with a reason, never as 0. For net profit
 * the reason is a missing buy cost, for other columns a value that wasn't reported.
 */
function FigureCell({
  row,
  column: { key, kind, priority },
}: {
  row: ProductProfitRow;
  column: ProductColumn;
}) {
  const text = formatFigure(kind, row[key], row.currency);
  const isProfit = key === "net_profit";
  if (text === null) {
    return (
      <TableCell
        numeric
        priority={priority}
        title={isProfit ? "Needs a buy cost for this SKU" : "Amazon didn't report this value"}
        className="text-ink-3"
      >
        Unknown
      </TableCell>
    );
  }
  // Worked out for every column but applied to net profit alone. Whatever isn't below zero gets
  // the positive tone.
  const tone = isBelowZero(row[key]) ? "text-negative" : "text-positive";
  return (
    <TableCell numeric priority={priority} className={isProfit ? `font-medium ${tone}` : undefined}>
      {text}
    </TableCell>
  );
}
