/*
 * Turns the shared column definitions of the repricer into table columns for listing rows. The
 * definitions give the order, labels and sorting, while a map from column key to render function
 * supplies the content of each cell. Missing data is shown as an explained unknown or a warning
 * rather than as a zero or a blank. On a narrow table the SKU column disappears and the product
 * cell shows the SKU instead.
 */
import { ExternalLink } from "lucide-react";
import type { ReactNode } from "react";
import type { RepricerListingRow } from "#core/api/records/repricer.ts";
import { formatInteger } from "#shared/format.ts";
import { Link } from "#ui/controls/link.tsx";
import { OneLineTitle } from "#ui/display/one-line-title.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { ProductThumbnail } from "#ui/product/product-thumbnail.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { UnknownCell } from "#ui/table/table.tsx";
import { BuyBoxBadge, DecisionStatusBadge, OnOffStatus, RepricerStockBadge } from "../parts/badges.tsx";
import {
  getChannelName,
  getListingPath,
  productPageUrl,
  repricerMarketplaceName,
  repricerMoney,
} from "../parts/vocabulary.ts";
import { REPRICER_COLUMNS } from "./table-model.ts";

const NOTE_CLASS = "block text-ink-3 text-meta";
const WARNING_CLASS = "block text-meta text-warning";
/** A narrow table shows the SKU under the title instead of in its own column, even when sorted by SKU. */
const HIDDEN_IF_NARROW = "@max-[66rem]/table:hidden!";

/**
 * Shows the SKU only below the width at which the separate SKU column appears, so the two 66rem
 * limits have to change together.
 */
function ProductCell({ row }: { row: RepricerListingRow }) {
  // The link to the store's page is left out when there is no URL.
  const url = productPageUrl(row.channel, row.asin, row.marketplace_id);
  const storeName = getChannelName(row.channel);
  // Uses `||` so that an empty title also falls back to the SKU, and the link to the listing
  // always has a text.
  const title = row.title || row.sku;
  return (
    <div className="flex items-center gap-2.5">
      <ProductThumbnail src={row.image_url} />
      <div className="grid min-w-0">
        <Link
          href={getListingPath(row.settings_id)}
          data-by-key
          className="font-medium text-ink hover:underline"
        >
          <OneLineTitle>{title}</OneLineTitle>
        </Link>
        <span className="flex min-w-0 items-center gap-2 text-ink-3 text-meta">
          {row.channel === "walmart" ? storeName : (row.fulfillment ?? "Fulfillment unknown")}
          {url && (
            <Link
              href={url}
              target="_blank"
              rel="noreferrer"
              aria-label={`Open ${row.asin} on ${storeName}`}
              className="inline-flex shrink-0 items-center gap-0.5 hover:text-ink hover:underline"
            >
              <ExternalLink aria-hidden="true" className="size-3" />
              <span className={HIDDEN_IF_NARROW}>{storeName}</span>
            </Link>
          )}
          <span title={row.sku} className="truncate @min-[66rem]/table:hidden">
            {row.sku}
          </span>
        </span>
      </div>
    </div>
  );
}

/**
 * Typed by the column keys, so a column added to the definitions needs a renderer here as well.
 */
const CELLS: Record<(typeof REPRICER_COLUMNS)[number]["key"], (row: RepricerListingRow) => ReactNode> = {
  product: (row) => <ProductCell row={row} />,
  sku: ({ sku, asin }) => (
    <>
      <span title={sku} className="block max-w-32 truncate @7xl/main:max-w-44">
        {sku}
      </span>
      <span className={NOTE_CLASS}>{asin ?? "No ASIN"}</span>
    </>
  ),
  marketplace: (row) => repricerMarketplaceName(row.marketplace_id),
  // The notes under the price are independent: a listing in manual mode with an unknown outcome
  // shows both. Neither appears while the current price is null.
  price: (row) =>
    row.current_price === null ? (
      <UnknownCell reason="No price stored yet" />
    ) : (
      <>
        <span className="font-medium text-ink">{repricerMoney(row.current_price, row.currency)}</span>
        {row.mode === "manual" && (
          <span className={WARNING_CLASS}>Fixed {repricerMoney(row.manual_price, row.currency)}</span>
        )}
        {row.price_state === "unknown" && (
          <span className={`${WARNING_CLASS} whitespace-normal`}>Outcome unknown</span>
        )}
      </>
    ),
  // "Not set" appears only when both limits are missing. With just one of them, the range is still
  // shown and the missing side is left to `repricerMoney`.
  limits: ({ min_price, max_price, limits_source, currency }) =>
    min_price === null && max_price === null ? (
      <span title="Set a min and a max before repricing" className="text-warning">
        Not set
      </span>
    ) : (
      <span title={`Source: ${limits_source}`} className="@max-[66rem]/table:whitespace-normal">
        {repricerMoney(min_price, currency)}&nbsp;– {repricerMoney(max_price, currency)}
      </span>
    ),
  buy_box: (row) => <BuyBoxBadge status={row.buy_box_status} observedAt={row.buy_box_observed_at} />,
  // A quantity of 0 is a known value and is shown; only null counts as unknown, and that hides the
  // inbound amount too. With 12 in stock and 30 inbound the cell reads 12 and "+30 inbound", while
  // an inbound of 0 or null adds no line. The badge is skipped for ordinary stock and for an
  // unknown status.
  inventory: ({ inventory: { quantity, inbound, status } }) =>
    quantity === null ? (
      <UnknownCell reason="Stock unknown: sync inventory or import listings" />
    ) : (
      <>
        <span className="flex items-center justify-end gap-1.5">
          {status !== "in_stock" && status !== "unknown" && <RepricerStockBadge status={status} />}
          {formatInteger(quantity)}
        </span>
        {Boolean(inbound) && <span className={NOTE_CLASS}>+{formatInteger(inbound)} inbound</span>}
      </>
    ),
  rank: ({ sales_rank, sales_rank_category }) =>
    sales_rank === null ? (
      <UnknownCell reason="No stored Amazon sales rank" />
    ) : (
      <span title={sales_rank_category ?? undefined}>#{formatInteger(sales_rank)}</span>
    ),
  // Relies on `formatInteger` giving null or undefined for a missing count. `??` keeps a formatted
  // 0, so "no competitors" stays distinct from "no data".
  competitors: (row) =>
    formatInteger(row.competitor_count) ?? <UnknownCell reason="No competitor data yet" />,
  // A maven strategy gets a second line for its note, so its name is cut to one line; other names
  // may take two. The full name stays available in the tooltip.
  strategy: ({ strategy_name, strategy_kind }) =>
    strategy_name ? (
      <>
        <span
          title={strategy_name}
          className={mergeClasses(
            "max-w-56 whitespace-normal in-data-snug:max-w-32 @7xl/main:min-w-30",
            strategy_kind === "maven" ? "line-clamp-1 break-all" : "line-clamp-2",
          )}
        >
          {strategy_name}
        </span>
        {strategy_kind === "maven" && <span className={NOTE_CLASS}>Profit optimiser</span>}
      </>
    ) : (
      <UnknownCell reason="No strategy assigned" />
    ),
  repricing: (row) => <OnOffStatus isOn={row.enabled} />,
  hyperdrive: (row) => <OnOffStatus isOn={row.hyperdrive} />,
  // The time and the badge come from separate fields, so "Never" can stand above the status of a
  // decision that didn't change the price.
  last_change: (row) => (
    <span className="flex flex-col">
      <RelativeTime timestamp={row.last_price_change_at} fallback={<MutedText>Never</MutedText>} />
      {row.last_decision && <DecisionStatusBadge status={row.last_decision.status} />}
    </span>
  ),
  last_event: (row) => (
    <RelativeTime timestamp={row.last_competitor_event_at} fallback={<MutedText>None yet</MutedText>} />
  ),
  // Compares with null, so a cost of 0 is shown as an amount and not as missing.
  cost: ({ unit_cost, currency }) =>
    unit_cost === null ? <span className="text-warning">Missing</span> : repricerMoney(unit_cost, currency),
  // An empty note is treated like a missing one.
  notes: ({ notes }) =>
    notes ? (
      <span className="line-clamp-2 w-48 whitespace-normal">{notes}</span>
    ) : (
      <UnknownCell reason="No note" />
    ),
};

/** The table has ten columns, so smaller gaps leave more room for the titles. */
const NARROW_GAPS = "@max-7xl/main:[--cell-x:6px] @max-7xl/main:[--handle-room:6px]";

/**
 * Columns not listed here get an undefined priority, which leaves the choice to the table.
 */
const PRIORITIES: Partial<Record<string, "low" | "medium">> = {
  competitors: "low",
  strategy: "medium",
  last_change: "medium",
};

/**
 * Keeps the order of the definitions. The product column can't be hidden, because it identifies
 * the row and links to the listing, and it is the only one given explicit widths, between 188 and
 * 352.
 */
export const LISTING_COLUMNS = REPRICER_COLUMNS.map(
  ({ key, label, sortKey, isNumeric }): DataTableColumn<RepricerListingRow> => {
    // Goes on both the cell and its header, so the SKU column vanishes as a whole on a narrow
    // table. The product column doesn't receive it and so keeps the normal gaps.
    const className = mergeClasses(NARROW_GAPS, key === "sku" && HIDDEN_IF_NARROW);
    return {
      id: key,
      header: label,
      cell: CELLS[key],
      numeric: isNumeric,
      sortable: sortKey !== undefined,
      priority: PRIORITIES[key],
      hideable: key !== "product",
      ...(key === "product"
        ? { width: 352, minWidth: 188, maxWidth: 352 }
        : { className, headerClassName: className }),
    };
  },
);
