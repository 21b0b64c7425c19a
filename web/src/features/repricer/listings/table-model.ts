/*
 * Defines the filters, sort and columns of the listings table, and converts them between the
 * page's state, the service's query, the stored config of a view and the values of the filter bar.
 * The functions hold no state and return new objects. Throughout, null or an empty text means that
 * a filter is off, whereas false is a real choice, such as listings with repricing off.
 */
import { isRecord } from "#core/api/api-error.ts";
import type {
  BuyBoxStatus,
  RepricerDashboard,
  RepricerFilters,
  RepricerListingQuery,
  RepricerSort,
  RepricerViewConfig,
} from "#core/api/records/repricer.ts";
import type { Strategy } from "#core/api/records/repricer-strategies.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { toSelectOptions } from "#ui/controls/select-options.ts";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { type FacetDef, type FacetValues, toFacetRange } from "#ui/filter/facets.ts";
import type { SegmentedFilterItem } from "#ui/filter/segmented-filter.tsx";
import { BUY_BOX_STATUSES, CHANNELS, repricerMarketplaceName } from "../parts/vocabulary.ts";

export const REPRICER_PAGE_SIZE = 50;

/**
 * Lists every filter the page knows. `normalizeViewConfig` fills gaps from it, and
 * `hasActiveRepricerFilters` ignores names that aren't in it, so a new filter has to be added here
 * too.
 */
export const DEFAULT_REPRICER_FILTERS: RepricerFilters = {
  q: "",
  channel: null,
  marketplace_id: null,
  fulfillment: null,
  buy_box: null,
  strategy_id: null,
  enabled: null,
  hyperdrive: null,
  has_cost: null,
  price_min: "",
  price_max: "",
  stock: null,
};

export const DEFAULT_REPRICER_SORT: RepricerSort = { key: "sku", dir: "asc" };

/**
 * The type parameter keeps each key as a literal type instead of a plain string. A column without
 * a `sortKey` has no counterpart in the service's sorting, and `hidden` affects only the default
 * choice of columns.
 */
const createColumn = <Key extends string>(
  key: Key,
  label: string,
  options: { sortKey?: string; isNumeric?: true; hidden?: true } = {},
) => ({ key, label, ...options });

/** The first column can't be hidden. */
export const REPRICER_COLUMNS = [
  createColumn("product", "Product", { sortKey: "title" }),
  createColumn("sku", "SKU / ASIN", { sortKey: "sku" }),
  createColumn("marketplace", "Marketplace", { hidden: true }),
  createColumn("price", "Price", { sortKey: "price", isNumeric: true }),
  createColumn("limits", "Min / max", { sortKey: "min", isNumeric: true }),
  createColumn("buy_box", "Buy Box", { sortKey: "buy_box" }),
  createColumn("inventory", "Stock", { sortKey: "quantity", isNumeric: true }),
  createColumn("rank", "Sales rank", { sortKey: "rank", isNumeric: true, hidden: true }),
  createColumn("competitors", "Competitors", { sortKey: "competitors", isNumeric: true }),
  createColumn("strategy", "Strategy", { sortKey: "strategy" }),
  createColumn("repricing", "Repricing", { sortKey: "enabled" }),
  createColumn("hyperdrive", "Priority repricing", { hidden: true }),
  createColumn("last_change", "Last change", { sortKey: "last_change" }),
  createColumn("last_event", "Last competitor event", { sortKey: "last_event", hidden: true }),
  createColumn("cost", "Unit cost", { isNumeric: true, hidden: true }),
  createColumn("notes", "Notes", { hidden: true }),
];

/**
 * Used when a view has no stored columns. Hidden columns can still be shown if the user or a view
 * asks for them.
 */
export const DEFAULT_REPRICER_COLUMNS = REPRICER_COLUMNS.filter(({ hidden }) => !hidden).map(
  ({ key }) => key,
);

/** Returns the keys of the columns to show, in table order. */
export const visibleRepricerColumns = (keys: readonly unknown[]): string[] =>
  REPRICER_COLUMNS.map(({ key }) => key).filter((key) => key === "product" || keys.includes(key));

export function buildListingQuery(
  filters: RepricerFilters,
  sort: RepricerSort,
  limit: number,
  offset: number,
): RepricerListingQuery {
  const { channel, marketplace_id, fulfillment, buy_box, strategy_id, enabled, hyperdrive, has_cost, stock } =
    filters;
  // Drops a text that isn't a number, so that a half-typed or badly stored price doesn't reach the
  // service. Otherwise it sends the text itself, not the parsed number: " 90.50" becomes "90.50"
  // and keeps its last zero.
  const toPriceLimit = (text: string) => (toNumberOrNull(text) === null ? null : text.trim());
  return {
    q: blankToNull(filters.q),
    channel,
    marketplace_id,
    fulfillment,
    buy_box,
    strategy_id,
    enabled,
    hyperdrive,
    has_cost,
    price_min: toPriceLimit(filters.price_min),
    price_max: toPriceLimit(filters.price_max),
    stock,
    sort: sort.key,
    dir: sort.dir,
    limit,
    offset,
  };
}

/**
 * Accepts any stored value and fills in what is missing. For example, `{ filters: { enabled: true
 * } }` gets the other default filters, the sort by SKU in ascending order and the default columns.
 */
export function normalizeViewConfig(config: unknown): RepricerViewConfig {
  const { filters, sort, columns } = isRecord(config) ? config : {};
  // Stored values override the defaults. If `filters` isn't a record, false is spread, which adds
  // nothing. Names that the page doesn't know stay in the result.
  const storedFilters = { ...DEFAULT_REPRICER_FILTERS, ...(isRecord(filters) && filters) };
  const { key, dir } = isRecord(sort) ? sort : {};
  // Later code trims the price texts, so a stored number such as 12 has to become "12", and null
  // or undefined an empty text.
  const toText = (value: unknown) => String(value ?? "");
  return {
    filters: {
      ...storedFilters,
      q: toText(storedFilters.q),
      price_min: toText(storedFilters.price_min),
      price_max: toText(storedFilters.price_max),
    },
    sort: { key: String(key ?? DEFAULT_REPRICER_SORT.key), dir: dir === "desc" ? dir : "asc" },
    columns: visibleRepricerColumns(Array.isArray(columns) ? columns : DEFAULT_REPRICER_COLUMNS),
  };
}

/**
 * A filter set to false counts as active. The check of the name skips unknown entries that a
 * stored view may have brought along, which the user could neither see nor clear.
 */
export const hasActiveRepricerFilters = (filters: RepricerFilters) =>
  Object.entries(filters).some(
    ([name, value]) => name in DEFAULT_REPRICER_FILTERS && value !== null && value !== "",
  );

const createSingleFacet = (id: string, label: string, labels: Record<string, string>): FacetDef => ({
  id,
  label,
  kind: "single",
  options: toSelectOptions(labels),
});

const YES_NO_OPTIONS = { yes: "On", no: "Off" };

/**
 * Apart from "price", each id must be a filter's name that is also in `TEXT_FACETS` or
 * `YES_NO_FACETS`, because the conversions below go through those two lists. Marketplaces and
 * strategies are passed in, as they differ between workspaces.
 */
export const repricerFacetDefs = (
  marketplaces: readonly string[],
  strategies: readonly Strategy[],
): FacetDef[] => [
  { id: "channel", label: "Channel", kind: "single", options: CHANNELS },
  createSingleFacet("stock", "Stock", {
    in_stock: "In stock",
    low: "Low (5 or fewer)",
    out_of_stock: "Out of stock",
    unknown: "Unknown",
  }),
  {
    id: "strategy_id",
    label: "Strategy",
    kind: "single",
    options: strategies.map(({ id, name, channel }) => ({
      value: id,
      label: channel === "walmart" ? `${name} (Walmart)` : name,
    })),
  },
  createSingleFacet("enabled", "Repricing", YES_NO_OPTIONS),
  createSingleFacet("fulfillment", "Fulfillment", { FBA: "FBA", FBM: "FBM" }),
  createSingleFacet(
    "marketplace_id",
    "Marketplace",
    Object.fromEntries(marketplaces.map((id) => [id, repricerMarketplaceName(id)])),
  ),
  createSingleFacet("hyperdrive", "Priority repricing", YES_NO_OPTIONS),
  createSingleFacet("has_cost", "Unit cost", { yes: "Known", no: "Missing" }),
  { id: "price", label: "Price", kind: "range", unit: "money" },
];

/**
 * Filters whose facet value is the filter's own value. `q` and `buy_box` are missing on purpose:
 * the search box and the segments set them.
 */
const TEXT_FACETS = ["channel", "stock", "strategy_id", "fulfillment", "marketplace_id"] as const;
const YES_NO_FACETS = ["enabled", "hyperdrive", "has_cost"] as const;

/**
 * Tests for null first, because false has to become "no" and not an empty facet.
 */
function toYesNo(value: boolean | null): "yes" | "no" | null {
  if (value === null) return null;
  return value ? "yes" : "no";
}

/**
 * Anything except "yes" and "no", including undefined for a facet without a value, turns the
 * filter off.
 */
const fromYesNo = (value: unknown): boolean | null =>
  value === "yes" || value === "no" ? value === "yes" : null;

export const toRepricerFacetValues = (filters: RepricerFilters): FacetValues => ({
  ...Object.fromEntries(TEXT_FACETS.map((name) => [name, filters[name]])),
  ...Object.fromEntries(YES_NO_FACETS.map((name) => [name, toYesNo(filters[name])])),
  price: { min: filters.price_min, max: filters.price_max },
});

/**
 * Starts from the current filters, so that `q` and `buy_box`, which have no facet, survive. The
 * facets are replaced as a whole: with only `stock: "low"` and `enabled: "no"` given, `stock` is
 * "low", `enabled` is false and `channel` becomes null, even if it was set before.
 */
export function fromRepricerFacetValues(values: FacetValues, filters: RepricerFilters): RepricerFilters {
  const { min, max } = toFacetRange(values.price);
  const next = { ...filters, price_min: min, price_max: max };
  for (const name of TEXT_FACETS) {
    const value = values[name];
    // An empty text becomes null too, so that these filters have a single value for "off".
    next[name] = typeof value === "string" && value ? value : null;
  }
  for (const name of YES_NO_FACETS) next[name] = fromYesNo(values[name]);
  return next;
}

/**
 * The null of "All" is the same value that an unset `buy_box` filter has, so this segment is
 * selected by default. Until the counts have loaded, the segments have labels but undefined
 * counts.
 */
export const buyBoxSegments = (
  counts?: RepricerDashboard["counts"],
): SegmentedFilterItem<BuyBoxStatus | null>[] => [
  { value: null, label: "All", count: counts?.all },
  ...(["winning", "not_winning", "suppressed", "unknown"] as const).map((value) => ({
    value,
    label: BUY_BOX_STATUSES[value].label,
    count: counts?.[value],
  })),
];
