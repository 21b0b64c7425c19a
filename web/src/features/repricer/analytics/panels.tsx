/*
 * Renders the panels of the analytics page, each from its own fields of the same response. Totals
 * are formatted in the currency of the surrounding provider, while product and activity rows use
 * their own, because one response can mix currencies. Where a formatter returns null, most figures
 * show an element that explains the gap, which keeps an unknown value apart from zero. Long lists
 * are shortened: products have a toggle for the rest, and the activity log has a fixed limit.
 */
import type { RepricerAnalytics } from "#core/api/records/repricer.ts";
import { clampPercent } from "#shared/arithmetic.ts";
import { formatCount, formatCurrency, formatDay, formatInteger, formatPercent } from "#shared/format.ts";
import { Link } from "#ui/controls/link.tsx";
import { BulletList } from "#ui/display/bullet-list.tsx";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { OneLineTitle } from "#ui/display/one-line-title.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { StatCell, StatGrid } from "#ui/display/stat-grid.tsx";
import { useMoneyFormatter } from "#ui/money/money-currency.tsx";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { ProgressBar } from "#ui/status/progress-bar.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { useFirstRows } from "#ui/table/first-rows.tsx";
import { type PlainColumn, PlainTable } from "#ui/table/plain-table.tsx";
import { UnknownCell } from "#ui/table/table.tsx";
import { DecisionStatusBadge, RepricerStockBadge } from "../parts/badges.tsx";
import { getListingPath, getTriggerLabel, repricerLabel, repricerMoney } from "../parts/vocabulary.ts";

/**
 * The log stops after this many entries and offers no button for the rest, unlike the products
 * table.
 */
const MAX_ACTIVITY_ROWS = 30;

/**
 * If posted_through is absent, the end date replaces it and the "Posted through" note stays
 * hidden. The dates are compared as text, which works because they start with the year:
 * "2024-02-08" sorts before "2024-02-10", so that pair shows the note.
 */
export function ResultsPanel({ start, end, posted_through = end, totals }: RepricerAnalytics) {
  const formatMoney = useMoneyFormatter();
  // Null means there were no observations. A share of 0 is a real result and still gets a progress
  // bar.
  const buyBoxShare = totals.buy_box_pct;
  const noSales = <UnknownValue why="No settled sales" />;
  // ROI and margin give this reason whenever they are missing. Estimated profit is more specific:
  // with 3 SKUs lacking a cost it names that number, and only with 0 does it fall back to missing
  // sales.
  const noCost = <UnknownValue why="Needs every sold unit's cost" />;
  // In the profit cell, Number turns null into 0, which isn't below zero, so an unknown profit
  // isn't coloured as a loss.
  return (
    <Panel
      title="Results"
      aria-label="Repricer results"
      description={`${start} – ${end} · repriced SKUs only`}
    >
      <StatGrid cols={4}>
        <StatCell
          label="Revenue"
          detail={posted_through < end && `Posted through ${formatDay(posted_through)}`}
        >
          {formatMoney(totals.revenue) ?? <UnknownValue why="No settled sales stored for this period" />}
        </StatCell>
        <StatCell label="Estimated profit">
          <span className={Number(totals.net_profit) < 0 ? "text-negative" : undefined}>
            {formatMoney(totals.net_profit) ??
              (totals.skus_missing_cost > 0 ? (
                <UnknownValue why={`${formatInteger(totals.skus_missing_cost)} SKU(s) sold without a cost`} />
              ) : (
                noSales
              ))}
          </span>
        </StatCell>
        <StatCell
          label="Buy Box share"
          detail={
            buyBoxShare !== null && (
              <ProgressBar
                aria-label="Buy Box share"
                value={clampPercent(buyBoxShare)}
                className="mt-2 max-w-40"
              />
            )
          }
        >
          {formatPercent(buyBoxShare) ?? <UnknownValue why="No competitor observations" />}
        </StatCell>
        <StatCell label="Price updates" detail={formatCount(totals.decisions, "decision")}>
          {formatInteger(totals.price_updates)}
        </StatCell>
        <StatCell label="ROI" size="sm">
          {formatPercent(totals.roi_pct) ?? noCost}
        </StatCell>
        <StatCell label="Margin" size="sm">
          {formatPercent(totals.margin_pct) ?? noCost}
        </StatCell>
        <StatCell label="Units" size="sm">
          {formatInteger(totals.units) ?? noSales}
        </StatCell>
        <StatCell label="Fees" size="sm" detail={`COGS ${formatMoney(totals.cogs) ?? "unknown"}`}>
          {formatMoney(totals.fees) ?? noSales}
        </StatCell>
      </StatGrid>
    </Panel>
  );
}

/**
 * Taken from the response type, so that the compiler checks the columns against any change to its
 * rows.
 */
type Product = RepricerAnalytics["products"][number];

/**
 * Builds a numeric column from a function that returns text or null. The class name follows the
 * reason, so a column that sets one must pass a reason too, as Profit does.
 */
const createFigureColumn = (
  header: string,
  cell: (product: Product) => string | null,
  reason = "Not reported",
  className?: string,
): PlainColumn<Product> => ({
  header,
  numeric: true,
  className,
  // Only a missing value becomes an unknown cell. A formatted zero stays, because 0 units is a
  // known figure.
  cell: (product) => cell(product) ?? <UnknownCell reason={reason} />,
});

/**
 * Given for both COGS and Profit, since profit can't be worked out without the cost of the goods.
 */
const NO_LOT_REASON = "A unit sold without a cost lot";

/**
 * Money is formatted with the currency of its row, so a USD product and a CAD product can stand in
 * the same table. Refunds spreads the helper's result to add a priority, which the helper has no
 * parameter for.
 */
const PRODUCT_COLUMNS: PlainColumn<Product>[] = [
  {
    header: "Product",
    className: "w-full in-data-snug:min-w-32 min-w-64 max-w-0",
    // Without a settings_id there is no listing page to open, so the link leads to the repricer's
    // main page. The SKU replaces a null or empty title, and the second line adds the ASIN only if
    // there is one.
    cell: ({ settings_id, title, sku, asin }) => (
      <>
        <Link
          href={settings_id ? getListingPath(settings_id) : "/repricer"}
          className="font-medium text-ink hover:underline"
        >
          <OneLineTitle>{title || sku}</OneLineTitle>
        </Link>
        <span className="block truncate text-ink-3 text-meta">{asin ? `${sku} · ${asin}` : sku}</span>
      </>
    ),
  },
  createFigureColumn("Units", (it) => formatInteger(it.units)),
  createFigureColumn("Revenue", (it) => formatCurrency(it.revenue, it.currency)),
  createFigureColumn("Fees", (it) => formatCurrency(it.fees, it.currency)),
  { ...createFigureColumn("Refunds", (it) => formatCurrency(it.refunds, it.currency)), priority: "medium" },
  createFigureColumn("COGS", (it) => formatCurrency(it.cogs, it.currency), NO_LOT_REASON),
  createFigureColumn(
    "Profit",
    (it) => formatCurrency(it.net_profit, it.currency),
    NO_LOT_REASON,
    "font-medium text-ink",
  ),
  createFigureColumn("ROI", (it) => formatPercent(it.roi_pct), "Unknown cost"),
  createFigureColumn("Price updates", (it) => formatInteger(it.price_updates)),
  createFigureColumn("Buy Box", (it) => formatPercent(it.buy_box_pct), "No observations"),
];

/**
 * The number of products shown before the toggle is used.
 */
const VISIBLE_PRODUCTS = 15;

/**
 * A component of its own, so that the hook runs only when there are products. Inside the panel it
 * would have to run for the empty message too, because hooks can't be called conditionally.
 */
function ProductsTable({ products }: Pick<RepricerAnalytics, "products">) {
  const { visibleRows, toggleButton } = useFirstRows(products, VISIBLE_PRODUCTS, "mx-panel my-3");
  return (
    <>
      <PlainTable caption="Product performance" columns={PRODUCT_COLUMNS} rows={visibleRows} />
      {toggleButton}
    </>
  );
}

export const ProductsPanel = ({ products }: RepricerAnalytics) => (
  <Panel
    title="Products"
    description="Sales, fees and profit per SKU (same ledger and FIFO as Profit Analytics)."
    flush={products.length > 0}
  >
    {products.length === 0 ? (
      <EmptyState title="No sales in this period">
        Sales appear after your Amazon transactions or settlements are synced.
      </EmptyState>
    ) : (
      <ProductsTable products={products} />
    )}
  </Panel>
);

/**
 * The position is the key, so when a new entry arrives at the front, React reuses each row for
 * different data; rows should therefore hold no state of their own. Each item spans all five
 * columns and lays out its parts on them as a subgrid, which lines up prices and badges across
 * rows. A latency of 0 is shown, and only null is left out.
 */
export const ActivityPanel = ({ activity }: RepricerAnalytics) => (
  <Panel
    title="Pricing activity log"
    description="The latest price decisions with a new price (sent or not)."
    bodyClassName="text-copy"
  >
    {activity.length === 0 ? (
      <p className="text-ink-2">No price changes in this period.</p>
    ) : (
      <ul className="grid grid-cols-[auto_auto_auto_auto_minmax(0,1fr)] gap-x-3">
        {[...activity.slice(0, MAX_ACTIVITY_ROWS).entries()].map(([index, it]) => (
          <li
            key={index}
            className="col-span-full grid grid-cols-subgrid items-center border-rule py-1.5 not-first:border-t"
          >
            <RelativeTime timestamp={it.at} className="text-ink-3" />
            <span title={it.sku} className="max-w-40 truncate">
              {it.sku}
            </span>
            <span className="text-right">
              {repricerMoney(it.old_price, it.currency)} → {repricerMoney(it.new_price, it.currency)}
            </span>
            <DecisionStatusBadge status={it.status} />
            <span className="text-ink-3 text-meta">
              {getTriggerLabel(it.trigger)} · {repricerLabel(it.reason_code)}
              {it.latency_ms !== null && ` · ${formatInteger(it.latency_ms)} ms`}
            </span>
          </li>
        ))}
      </ul>
    )}
  </Panel>
);

/**
 * The statuses are listed here and not read from the response, which fixes their order. A status
 * that is missing, or a missing inventory, shows as 0.
 */
export const InventoryPanel = ({ inventory }: RepricerAnalytics) => (
  <Panel title="Inventory" description="Stock status of the listings in this view.">
    <KeyValueList>
      {(["in_stock", "low", "out_of_stock", "unknown"] as const).map((status) => (
        <KeyValueRow key={status} label={<RepricerStockBadge status={status} />}>
          {formatInteger(inventory?.[status] ?? 0)}
        </KeyValueRow>
      ))}
    </KeyValueList>
  </Panel>
);

/**
 * Without notes this returns false, which React renders as nothing, so no title appears above an
 * empty list.
 */
export const NotesPanel = ({ notes }: RepricerAnalytics) =>
  notes.length > 0 && (
    <Panel title="About these figures">
      <BulletList items={notes} className="text-copy text-ink-2" />
    </Panel>
  );
