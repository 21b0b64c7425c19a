/*
 * Holds the rules of a seller comparison: which IDs can be compared, how they get into and out of
 * the address, and which rows the table shows. IDs are trimmed and put in upper case on the way in
 * and out, so the same seller is written one way. Each row is described by a text function and,
 * where a higher figure is better, a number function. The text decides whether a row is visible,
 * and the number decides who is marked as highest.
 */
import type { KeepaSellerProfile, SellerComparison } from "#core/api/records/sellers.ts";
import { compareSellersLink } from "#frame/navigation/page-links.ts";
import { formatDateTime, formatInteger } from "#shared/format.ts";
import { fbaText } from "../entity-format.ts";
import { isSellerIdOrLink, sellerIdFromInput, splitEntries } from "../seller-search.ts";

export const MAX_COMPARED_SELLERS = 5;

export const canCompare = ({ length }: readonly string[]) => length >= 2 && length <= MAX_COMPARED_SELLERS;

/**
 * Drops entries that are empty after trimming, so " a1,,b2" split at the commas gives A1 and B2.
 */
const normalizeIds = (ids: readonly string[]) => ids.map((id) => id.trim().toUpperCase()).filter(Boolean);

export const parseIdsParameter = (text: string | null) => normalizeIds(text?.split(",") ?? []);

/**
 * Normalizes before removing duplicates, so "a1" and "A1 " count as one seller. The cut to five
 * comes last and keeps the first ones.
 */
export const comparePageLink = (ids: readonly string[]) =>
  compareSellersLink([...new Set(normalizeIds(ids))].slice(0, MAX_COMPARED_SELLERS));

/** Converts the text to lowercase first, because `sellerIdFromInput` only finds lowercase parameters in links. */
export const sellerIdsFromText = (text: string) =>
  splitEntries(text.toLowerCase())
    .filter(isSellerIdOrLink)
    .map((entry) => sellerIdFromInput(entry).toUpperCase());

export type ComparedSeller = SellerComparison["sellers"][number];

export interface CompareRow {
  label: string;
  /**
   * Passed to some() as a bare function by getVisibleGroups, so an implementation can't rely on
   * this. Null, undefined and empty text all count as no value.
   */
  getText(seller: ComparedSeller): string | null | undefined;
  /** Only set for rows in which the highest figure is the best. */
  getFigure?(seller: ComparedSeller): number | null | undefined;
}

/**
 * Guards against a missing profile, so that the field formatters can take one for granted.
 */
const createProfileRow = (
  label: string,
  formatField: (profile: KeepaSellerProfile) => string | null | undefined,
): CompareRow => ({
  label,
  getText: ({ keepa }) => keepa && formatField(keepa),
});

type RankedField = "rating_pct" | "rating_count" | "ratings_30d" | "storefront_asins" | "buybox_new_rate";

/**
 * Adds the unit only if the number could be formatted, so a missing figure stays missing instead
 * of turning into a lone "%".
 */
const createRankedRow = (label: string, field: RankedField, unit = ""): CompareRow => ({
  ...createProfileRow(label, (profile) => formatInteger(profile[field])?.concat(unit)),
  // Ranking uses the raw number, so 98.2 beats 97.6 however the two are displayed.
  getFigure: ({ keepa }) => keepa?.[field],
});

/**
 * The order here is the order on the page. A row made with createProfileRow has no getFigure and
 * therefore gets no highest mark.
 */
const SELLER_COMPARE_GROUPS: { title: string; rows: CompareRow[] }[] = [
  {
    title: "Seller profile",
    rows: [
      createProfileRow("Country", ({ country }) => country),
      createRankedRow("Positive rating", "rating_pct", "%"),
      createRankedRow("Lifetime ratings", "rating_count"),
      createRankedRow("Ratings, last 30 days", "ratings_30d"),
      createProfileRow("Uses FBA", ({ has_fba = null }) => (has_fba === null ? null : fbaText(has_fba))),
      createRankedRow("Products Keepa lists for them", "storefront_asins"),
      createRankedRow("Buy Box ownership", "buybox_new_rate", "%"),
      createProfileRow("Average Buy Box competitors", ({ avg_buybox_competitors }) =>
        avg_buybox_competitors?.toFixed(1),
      ),
      createProfileRow("Top brands", ({ top_brands }) => top_brands?.join(", ")),
      createProfileRow("Known to Keepa since", ({ tracked_since }) => formatDateTime(tracked_since)),
    ],
  },
  {
    title: "Your Seller Tracking",
    rows: [
      {
        label: "Products in your Seller Tracking",
        getText: (seller) => formatInteger(seller.tracked_storefront_asins),
      },
    ],
  },
];

/** Leaves out rows and groups in which no seller has a value. */
export const getVisibleGroups = (sellers: readonly ComparedSeller[]) =>
  SELLER_COMPARE_GROUPS.map(({ title, rows }) => ({
    title,
    rows: rows.filter((row) => sellers.some(row.getText)),
  })).filter(({ rows }) => rows.length > 0);

/** Returns the indexes of the sellers with the highest figure, or none if all known figures are equal. */
export function highestValueSellers(row: CompareRow, sellers: readonly ComparedSeller[]): Set<number> {
  const figures = sellers.map((seller) => row.getFigure?.(seller));
  const knownFigures = new Set(figures.filter((figure) => typeof figure === "number"));
  const indexes = new Set<number>();
  // For 12, 12 and 7 the known figures are 12 and 7, so positions 0 and 1 are marked. For 12 and
  // null there is one known figure and nothing to rank. Leaving here also keeps Math.max from
  // running on an empty set.
  if (knownFigures.size < 2) return indexes;
  const highest = Math.max(...knownFigures);
  for (const [index, figure] of figures.entries()) if (figure === highest) indexes.add(index);
  return indexes;
}
