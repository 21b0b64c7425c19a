/** Describes the filters of a search in words. */
import type { KeepaFinderField, KeepaFinderSelection, KeepaFinderValue } from "#core/api/records/keepa.ts";
import { formatDecimal, formatInteger, plural } from "#shared/format.ts";
import {
  amazonFilterState,
  CORE_SIMPLE_FILTERS,
  dollarsText,
  poundsText,
  SIMPLE_FILTER_FIELDS,
} from "./finder-simple-filters.ts";
import { formatKeepaValue } from "./keepa-values.ts";

interface FinderChip {
  /** Removing the chip removes all of these filters. */
  keys: string[];
  label: string;
  advanced: boolean;
}

type Named = Pick<KeepaFinderField, "label" | "unit">;

interface Names {
  fields?: readonly KeepaFinderField[];
  categoryNames?: Partial<Record<number, string>>;
}

/** Labels for the presets' fields until the catalog has loaded. */
const FINDER_FALLBACK_LABELS = new Map<string, Named>([
  ["current_COUNT_NEW", { label: "New offers", unit: "count" }],
  ["current_SALES", { label: "Sales rank", unit: "rank" }],
  ["deltaPercent90_BUY_BOX_SHIPPING", { label: "Buy Box change vs 90-day average", unit: "percent" }],
  ["deltaPercent30_BUY_BOX_SHIPPING", { label: "Buy Box change vs 30-day average", unit: "percent" }],
  ["buyBoxStatsAmazon90", { label: "Amazon's Buy Box share (90 days)", unit: "percent" }],
  ["isLowest90_BUY_BOX_SHIPPING", { label: "Buy Box at its 90-day low", unit: "flag" }],
]);
const UNNAMED: Named = { label: "Advanced filter", unit: "count" };

const NO_FILTERS = ["sort", "perPage", "page"];

function formatFinderValue(unit: string, value: number): string {
  if (unit === "cents") return `${value < 0 ? "-" : ""}$${dollarsText(Math.abs(value))}`;
  if (unit === "percent") return `${value}%`;
  if (unit === "grams") return `${poundsText(value)} lb`;
  return (
    (unit === "count" || unit === "rank" ? formatDecimal(value, 3) : null) ?? formatKeepaValue(unit, value)
  );
}

const boundText = (unit: string, value?: KeepaFinderValue) =>
  typeof value === "number" ? formatFinderValue(unit, value) : null;

function simpleChips(sel: KeepaFinderSelection, { categoryNames = {} }: Names): FinderChip[] {
  const { priceMin, priceMax, soldMin, topPctMax, fbaMax, amazon, category, brands, weightMaxLb } =
    SIMPLE_FILTER_FIELDS;
  const chip = (keys: string[], label?: string | null) => (label ? [{ keys, label, advanced: false }] : []);
  const ofNumber = (key: string, words: (value: number) => string) =>
    chip([key], typeof sel[key] === "number" ? words(sel[key]) : null);
  const ofList = (key: string, start: string, nameOf: (item: string | number) => string = String) =>
    chip(
      [key],
      Array.isArray(sel[key]) && sel[key].length > 0 ? `${start}: ${sel[key].map(nameOf).join(", ")}` : null,
    );
  const categoryName = (id: string | number) => categoryNames[Number(id)] ?? `#${id}`;

  const min = boundText("cents", sel[priceMin]);
  const max = boundText("cents", sel[priceMax]);
  const price = min && max ? `${min}–${max}` : min ? `at least ${min}` : max && `up to ${max}`;
  return [
    ...chip(
      [priceMin, priceMax].filter((key) => key in sel),
      price && `Buy Box ${price}`,
    ),
    ...ofNumber(soldMin, (count) => `Bought in past month: ${formatInteger(count)}+`),
    ...ofNumber(topPctMax, (share) => `Sales rank in the top ${share}% of its category`),
    ...ofNumber(fbaMax, (count) => `At most ${count} FBA ${plural(count, "seller")}`),
    ...chip([amazon], { no: "Amazon not selling", yes: "Amazon selling", "": null }[amazonFilterState(sel)]),
    ...ofList(category, "Category", categoryName),
    ...ofList("rootCategory", "Category", categoryName),
    ...ofList(brands, "Brand"),
    ...ofNumber(weightMaxLb, (grams) => `Package up to ${formatFinderValue("grams", grams)}`),
  ];
}

function advancedLabel({ label, unit }: Named, base: string, own: KeepaFinderSelection): string {
  const low = boundText(unit, own[`${base}_gte`]);
  const high = boundText(unit, own[`${base}_lte`]);
  if (low || high)
    return `${label}: ${low && high ? `${low} to ${high}` : low ? `at least ${low}` : `up to ${high}`}`;
  const [value] = Object.values(own);
  if (value === true) return unit === "flag" ? label : `${label}: yes`;
  return `${label}: ${value === false ? "no" : [value].flat().join(", ")}`;
}

/** Simple filters come first, then the others in the order in which they were set. */
export function finderChips(sel: KeepaFinderSelection, names: Names = {}): FinderChip[] {
  const simple = simpleChips(sel, names);
  const told = [...NO_FILTERS, SIMPLE_FILTER_FIELDS.amazon, ...simple.flatMap(({ keys }) => keys)];
  const others = Object.entries(sel).filter(([key]) => !told.includes(key));
  const advanced = Array.from(
    Map.groupBy(others, ([key]) => key.replace(/_[gl]te$/, "")),
    ([base, own]) => {
      const named =
        names.fields?.find(({ name }) => name === base) ?? FINDER_FALLBACK_LABELS.get(base) ?? UNNAMED;
      return {
        keys: own.map(([key]) => key),
        label: advancedLabel(named, base, Object.fromEntries(own)),
        advanced: true,
      };
    },
  );
  return [...simple, ...advanced];
}

const CORE_KEYS: readonly string[] = CORE_SIMPLE_FILTERS.map((filter) => SIMPLE_FILTER_FIELDS[filter]);

/** How many of the filters are under "More filters". */
export const countMoreFilters = (chips: readonly FinderChip[]) =>
  chips.filter(({ advanced, keys }) => advanced || keys.some((key) => !CORE_KEYS.includes(key))).length;
