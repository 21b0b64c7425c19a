/** The most common filters. Each sets one of Keepa's fields, in that field's unit. */
import type { KeepaFinderSelection, KeepaFinderValue } from "#core/api/records/keepa.ts";
import { isInvalidNumber, removeSigns } from "#ui/controls/typed-number.ts";
import { type FilterKind, parseFilterNumber } from "./filter-number.ts";
import { formatKeepaValue, parseKeepaValue } from "./keepa-values.ts";

export const GRAMS_PER_POUND = 453.59237;

export const SIMPLE_FILTER_FIELDS = {
  priceMin: "current_BUY_BOX_SHIPPING_gte",
  priceMax: "current_BUY_BOX_SHIPPING_lte",
  soldMin: "monthlySold_gte",
  topPctMax: "salesRankTopPct_lte",
  fbaMax: "offerCountFBA_lte",
  amazon: "availabilityAmazon",
  category: "categories_include",
  brands: "brand",
  weightMaxLb: "packageWeight_lte",
} as const;

export type SimpleFilter = keyof typeof SIMPLE_FILTER_FIELDS;

/** The filters on the first panel. */
export const CORE_SIMPLE_FILTERS: readonly SimpleFilter[] = [
  "priceMin",
  "priceMax",
  "soldMin",
  "topPctMax",
  "fbaMax",
  "amazon",
];

const FILTER_KINDS: Partial<Record<SimpleFilter, FilterKind>> = {
  priceMin: "price",
  priceMax: "price",
  soldMin: "count",
  fbaMax: "count",
};

/** Keepa's codes for how soon Amazon ships. -1 means that Amazon has no offer. */
const AMAZON_AVAILABILITY_CODES: Partial<Record<string, number[]>> = { no: [-1], yes: [0, 1, 3, 4] };

export const formatDollars = (cents: number) => formatKeepaValue("cents", cents).replace(/\.00$/, "");
export const formatPounds = (grams: number) => String(Math.round((10 * grams) / GRAMS_PER_POUND) / 10);

/**
 * Splits names at commas, and numbers at spaces too. Returns null for an empty list, or if a number isn't an integer.
 */
export function parseListField(kind: string, text: string): string[] | number[] | null {
  const parts = text
    .split(kind === "text_list" ? "," : /[\s,]/)
    .map((part) => part.trim())
    .filter(Boolean);
  if (parts.length === 0) return null;
  if (kind === "text_list") return parts;
  const numbers = parts.map(Number);
  return numbers.every(Number.isInteger) ? numbers : null;
}

/** Converts a filter's text to the value that Keepa expects. Returns null if the filter has to be removed. */
export function encodeSimpleFilter(filter: SimpleFilter, text: string): KeepaFinderValue | null {
  if (filter === "amazon") return AMAZON_AVAILABILITY_CODES[text] ?? null;
  if (filter === "brands") return parseListField("text_list", text);
  if (filter === "category")
    return Number.isInteger(Number(text)) && Number(text) > 0 ? [Number(text)] : null;

  const number = parseFilterNumber(text, FILTER_KINDS[filter]);
  if (number === null || number < 0) return null;
  if (filter === "priceMin" || filter === "priceMax") return parseKeepaValue("cents", String(number));
  if (filter === "topPctMax") return number > 100 ? null : number;
  return Math.round(filter === "weightMaxLb" ? number * GRAMS_PER_POUND : number);
}

/** Returns true if the text is invalid. In that case, it stays in its field, so that the user can correct it. */
export function isInvalidFilterText(filter: SimpleFilter, text: string): boolean {
  if (filter === "brands") return false;
  // A sign without a number, such as "$", counts as empty.
  const isEmpty = !/[\w%]/.test(text);
  const kind = FILTER_KINDS[filter];
  const numberText = kind === "count" ? removeSigns(text, ".") : text;
  return (
    isInvalidNumber(numberText.replace(/[$k]/gi, "")) || (!isEmpty && parseFilterNumber(text, kind) === null)
  );
}

export function amazonFilterState({ availabilityAmazon: codes }: KeepaFinderSelection): "no" | "yes" | "" {
  if (!Array.isArray(codes) || codes.length === 0) return "";
  if (codes.length === 1 && codes[0] === -1) return "no";
  return codes.every((code) => typeof code === "number" && code >= 0) ? "yes" : "";
}

export function simpleFilterText(filter: SimpleFilter, selection: KeepaFinderSelection): string {
  const value = selection[SIMPLE_FILTER_FIELDS[filter]];
  if (filter === "amazon") return amazonFilterState(selection);
  if (filter === "brands") return Array.isArray(value) ? value.join(", ") : "";
  if (filter === "category") return Array.isArray(value) ? String(value[0] ?? "") : "";
  if (typeof value !== "number") return "";
  if (filter === "priceMin" || filter === "priceMax") return formatDollars(value);
  return filter === "weightMaxLb" ? formatPounds(value) : String(value);
}
