import { isRecord } from "#core/api/api-error.ts";
import type { SellerFinderQuery } from "#core/api/records/sellers.ts";
import { normalizeAsin } from "#features/listings/offer-terms.ts";
import { formatCount } from "#shared/format.ts";
import { parseLimit } from "#ui/controls/typed-number.ts";
import { splitAndTrim } from "#ui/controls/typed-text.ts";

export type SellerInputKind = "empty" | "asins" | "sellers" | "name";

const SELLER_ID = /^A[A-Z\d]{9,20}$/i;
const STOREFRONT_LINK = /\bamazon\.[a-z].*(seller=|\/sp\?|\/shops\/)/i;
const SELLER_PARAMETER = /[?&](?:seller|me|merchant|smid)=([A-Za-z\d]+)/;
const LINK_TO_SELLER = /\bamazon\.[a-z.]+\/.*[?&](seller|me|merchant|smid)=/i;
/** Finds the seller ID in a shop's short URL, or in the URL of a search that is limited to one seller. */
const OTHER_SELLER_LINK = /\bamazon\.[a-z.]+\/(?:shops\/|.*p_6(?::|%3A))(A[A-Z\d]{9,20})\b/i;

export const splitEntries = (text: string) => splitAndTrim(text, /[\s,]+/);

/** Splits a list of names, which can contain spaces. */
export const splitLines = (text: string) => splitAndTrim(text, /[\n,]/);

/** Parses "1,250" as 1250 and "97.6%" as 98. Returns null for blank or invalid text. */
export function parseWholeNumber(text: string): number | null {
  const number = parseLimit(text);
  return number === undefined ? null : Math.round(number);
}

export const parseAsin = (text: string) => /^[A-Z\d]{10}$/.exec(text.trim().toUpperCase())?.[0];

export const isSellerIdOrLink = (entry: string) =>
  SELLER_ID.test(entry.trim()) || LINK_TO_SELLER.test(entry) || OTHER_SELLER_LINK.test(entry);

export function classifySellerInput(entries: readonly string[]): SellerInputKind {
  if (entries.length === 0) return "empty";
  if (entries.every(normalizeAsin)) return "asins";
  return entries.every((entry) => isSellerIdOrLink(entry) || STOREFRONT_LINK.test(entry))
    ? "sellers"
    : "name";
}

/** Returns the seller ID from a link or an ID. Any other text is returned trimmed. */
export function sellerIdFromInput(text: string): string {
  const entry = text.trim();
  const linkMatch = SELLER_PARAMETER.exec(entry) ?? OTHER_SELLER_LINK.exec(entry);
  if (linkMatch) return linkMatch[1]!.toUpperCase();
  return SELLER_ID.test(entry) ? entry.toUpperCase() : entry;
}

const LOOKUP_LIMIT = 100;

interface LookupSizeCheck {
  ok: boolean;
  message: string;
}

export function checkLookupSize({ length }: readonly string[]): LookupSizeCheck {
  if (length <= LOOKUP_LIMIT) {
    return { ok: true, message: `${formatCount(length, "seller")} · up to ${LOOKUP_LIMIT} per lookup` };
  }
  return {
    ok: false,
    message: `You entered ${length} sellers and one lookup takes up to ${LOOKUP_LIMIT}. Remove ${length - LOOKUP_LIMIT}, or look them up in two goes. No lookup ran.`,
  };
}

const isString = (value: unknown) => typeof value === "string";
const isInteger = (value: unknown): value is number => Number.isInteger(value);

const parseBoolean = (value: unknown) => (typeof value === "boolean" ? value : undefined);
const parseNumber = (value: unknown) =>
  typeof value === "number" && Number.isFinite(value) ? value : undefined;
const createListParser =
  <T>(isValid: (value: unknown) => value is T) =>
  (value: unknown) => {
    const validItems = Array.isArray(value) ? value.filter(isValid) : [];
    return validItems.length > 0 ? validItems : undefined;
  };

/**
 * Returns the valid part of each value in a stored search. Don't change the order, because the keys of saved searches
 * depend on it.
 */
const FIELD_PARSERS: {
  [Key in keyof Required<SellerFinderQuery>]: (value: unknown) => SellerFinderQuery[Key];
} = {
  search: (value) => (isString(value) && value ? value : undefined),
  brands: createListParser(isString),
  primary_brand: createListParser(isString),
  root_categories: createListParser(isInteger),
  countries: createListParser(isString),
  has_fba: parseBoolean,
  active_only: parseBoolean,
  min_rating: parseNumber,
  min_rating_count: parseNumber,
  min_ratings_30d: parseNumber,
  min_storefront: parseNumber,
  max_storefront: parseNumber,
  min_buybox_rate: parseNumber,
  max_with_amazon: parseNumber,
  competitors_of: createListParser(isString),
  sort: (value) => (isString(value) ? value : undefined),
  order: (value) => (value === "asc" || value === "desc" ? value : undefined),
  per_page: (value) => (value === 50 || value === 100 ? value : undefined),
};

function buildQuery(getValue: (key: keyof SellerFinderQuery) => unknown): SellerFinderQuery {
  const entries = (Object.keys(FIELD_PARSERS) as (keyof SellerFinderQuery)[]).map((key) => [
    key,
    getValue(key),
  ]);
  return Object.fromEntries(entries.filter(([, value]) => value !== undefined));
}

/** Leaves out values that only apply to one run of the search, such as the page number. */
export const pickSellerFinderQuery = (search: SellerFinderQuery) => buildQuery((key) => search[key]);

export const sellerFinderSavedData = (search: SellerFinderQuery) => ({
  scope: "sellers",
  source: "keepa",
  v: 1,
  query: pickSellerFinderQuery(search),
});

/** Reads a search from a saved item or a link, and leaves out invalid values. */
export const readSellerFinderQuery = (value: unknown): SellerFinderQuery | null =>
  isRecord(value) ? buildQuery((key) => FIELD_PARSERS[key](value[key])) : null;

export const sellerFinderLink = (query: SellerFinderQuery) =>
  `/sellers?tab=discover&finder=${encodeURIComponent(JSON.stringify(query))}`;

export function parseSellerFinderParam(text: string | null | undefined): SellerFinderQuery | null {
  try {
    return readSellerFinderQuery(JSON.parse(text ?? ""));
  } catch {
    return null;
  }
}
