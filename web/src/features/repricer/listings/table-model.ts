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
import { choicesFrom } from "#ui/controls/choices.ts";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { type FacetDef, type FacetValues, rangeOf } from "#ui/filter/facets.ts";
import type { SegmentedFilterItem } from "#ui/filter/segmented-filter.tsx";
import { BUY_BOX_STATUSES, CHANNELS, repricerMarketplaceName } from "../parts/vocabulary.ts";

export const REPRICER_PAGE_SIZE = 50;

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

const column = <Key extends string>(
  key: Key,
  label: string,
  traits: { sortKey?: string; right?: true; hidden?: true } = {},
) => ({ key, label, ...traits });

/** The first column can't be hidden. */
export const REPRICER_COLUMNS = [
  column("product", "Product", { sortKey: "title" }),
  column("sku", "SKU / ASIN", { sortKey: "sku" }),
  column("marketplace", "Marketplace", { hidden: true }),
  column("price", "Price", { sortKey: "price", right: true }),
  column("limits", "Min / max", { sortKey: "min", right: true }),
  column("buy_box", "Buy Box", { sortKey: "buy_box" }),
  column("inventory", "Stock", { sortKey: "quantity", right: true }),
  column("rank", "Sales rank", { sortKey: "rank", right: true, hidden: true }),
  column("competitors", "Competitors", { sortKey: "competitors", right: true }),
  column("strategy", "Strategy", { sortKey: "strategy" }),
  column("repricing", "Repricing", { sortKey: "enabled" }),
  column("hyperdrive", "Priority repricing", { hidden: true }),
  column("last_change", "Last change", { sortKey: "last_change" }),
  column("last_event", "Last competitor event", { sortKey: "last_event", hidden: true }),
  column("cost", "Unit cost", { right: true, hidden: true }),
  column("notes", "Notes", { hidden: true }),
];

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
  const bound = (typed: string) => (toNumberOrNull(typed) === null ? null : typed.trim());
  return {
    q: blankToNull(filters.q),
    ...{ channel, marketplace_id, fulfillment, buy_box, strategy_id, enabled, hyperdrive, has_cost },
    price_min: bound(filters.price_min),
    price_max: bound(filters.price_max),
    stock,
    sort: sort.key,
    dir: sort.dir,
    limit,
    offset,
  };
}

export function normalizeViewConfig(config: unknown): RepricerViewConfig {
  const { filters, sort, columns } = isRecord(config) ? config : {};
  const stored = { ...DEFAULT_REPRICER_FILTERS, ...(isRecord(filters) && filters) };
  const { key, dir } = isRecord(sort) ? sort : {};
  const text = (value: unknown) => String(value ?? "");
  return {
    filters: {
      ...stored,
      q: text(stored.q),
      price_min: text(stored.price_min),
      price_max: text(stored.price_max),
    },
    sort: { key: String(key ?? DEFAULT_REPRICER_SORT.key), dir: dir === "desc" ? dir : "asc" },
    columns: visibleRepricerColumns(Array.isArray(columns) ? columns : DEFAULT_REPRICER_COLUMNS),
  };
}

export const hasActiveRepricerFilters = (filters: RepricerFilters) =>
  Object.entries(filters).some(
    ([name, value]) => name in DEFAULT_REPRICER_FILTERS && value !== null && value !== "",
  );

const single = (id: string, label: string, labels: Record<string, string>): FacetDef => ({
  id,
  label,
  kind: "single",
  options: choicesFrom(labels),
});

const YES_NO_OPTIONS = { yes: "On", no: "Off" };

export const repricerFacetDefs = (
  marketplaces: readonly string[],
  strategies: readonly Strategy[],
): FacetDef[] => [
  { id: "channel", label: "Channel", kind: "single", options: CHANNELS },
  single("stock", "Stock", {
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
  single("enabled", "Repricing", YES_NO_OPTIONS),
  single("fulfillment", "Fulfillment", { FBA: "FBA", FBM: "FBM" }),
  single(
    "marketplace_id",
    "Marketplace",
    Object.fromEntries(marketplaces.map((id) => [id, repricerMarketplaceName(id)])),
  ),
  single("hyperdrive", "Priority repricing", YES_NO_OPTIONS),
  single("has_cost", "Unit cost", { yes: "Known", no: "Missing" }),
  { id: "price", label: "Price", kind: "range", unit: "money" },
];

const TEXT_FACETS = ["channel", "stock", "strategy_id", "fulfillment", "marketplace_id"] as const;
const YES_NO_FACETS = ["enabled", "hyperdrive", "has_cost"] as const;

export const toRepricerFacetValues = (filters: RepricerFilters): FacetValues => ({
  ...Object.fromEntries(TEXT_FACETS.map((name) => [name, filters[name]])),
  ...Object.fromEntries(
    YES_NO_FACETS.map((name) => [name, filters[name] === null ? null : filters[name] ? "yes" : "no"]),
  ),
  price: { min: filters.price_min, max: filters.price_max },
});

export function fromRepricerFacetValues(values: FacetValues, filters: RepricerFilters): RepricerFilters {
  const { min, max } = rangeOf(values.price);
  const next = { ...filters, price_min: min, price_max: max };
  for (const name of TEXT_FACETS) {
    const value = values[name];
    next[name] = typeof value === "string" && value ? value : null;
  }
  for (const name of YES_NO_FACETS)
    next[name] = values[name] === "yes" || (values[name] === "no" ? false : null);
  return next;
}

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
