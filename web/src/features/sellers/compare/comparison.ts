import type { KeepaSellerProfile, SellerComparison } from "#core/api/records/sellers.ts";
import { compareSellersLink } from "#frame/navigation/page-links.ts";
import { formatDateTime, formatInteger } from "#shared/format.ts";
import { fbaText } from "../entity-format.ts";
import { isSellerIdOrLink, sellerIdFromInput, splitEntries } from "../seller-search.ts";

export const MAX_COMPARED_SELLERS = 5;

export const canCompare = ({ length }: readonly string[]) => length >= 2 && length <= MAX_COMPARED_SELLERS;

const tidied = (ids: readonly string[]) => ids.map((id) => id.trim().toUpperCase()).filter(Boolean);

export const idsInAddress = (text: string | null) => tidied(text?.split(",") ?? []);

export const comparePageLink = (ids: readonly string[]) =>
  compareSellersLink([...new Set(tidied(ids))].slice(0, MAX_COMPARED_SELLERS));

export const sellerIdsFromText = (text: string) =>
  splitEntries(text.toLowerCase())
    .filter(isSellerIdOrLink)
    .map((entry) => sellerIdFromInput(entry).toUpperCase());

export type ComparedSeller = SellerComparison["sellers"][number];

export interface CompareRow {
  label: string;
  text(seller: ComparedSeller): string | null | undefined;
  /** Only set for rows in which the highest figure is the best. */
  figure?(seller: ComparedSeller): number | null | undefined;
}

const fact = (
  label: string,
  textOf: (profile: KeepaSellerProfile) => string | null | undefined,
): CompareRow => ({
  label,
  text: ({ keepa }) => keepa && textOf(keepa),
});

type Ranked = "rating_pct" | "rating_count" | "ratings_30d" | "storefront_asins" | "buybox_new_rate";

const ranked = (label: string, field: Ranked, unit = ""): CompareRow => ({
  ...fact(label, (profile) => formatInteger(profile[field])?.concat(unit)),
  figure: ({ keepa }) => keepa?.[field],
});

const SELLER_COMPARE_GROUPS: { title: string; rows: CompareRow[] }[] = [
  {
    title: "Seller profile",
    rows: [
      fact("Country", ({ country }) => country),
      ranked("Positive rating", "rating_pct", "%"),
      ranked("Lifetime ratings", "rating_count"),
      ranked("Ratings, last 30 days", "ratings_30d"),
      fact("Uses FBA", ({ has_fba = null }) => (has_fba === null ? null : fbaText(has_fba))),
      ranked("Products Keepa lists for them", "storefront_asins"),
      ranked("Buy Box ownership", "buybox_new_rate", "%"),
      fact("Average Buy Box competitors", ({ avg_buybox_competitors }) => avg_buybox_competitors?.toFixed(1)),
      fact("Top brands", ({ top_brands }) => top_brands?.join(", ")),
      fact("Known to Keepa since", ({ tracked_since }) => formatDateTime(tracked_since)),
    ],
  },
  {
    title: "Your Seller Tracking",
    rows: [
      {
        label: "Products in your Seller Tracking",
        text: (seller) => formatInteger(seller.tracked_storefront_asins),
      },
    ],
  },
];

/** Leaves out rows and groups in which no seller has a value. */
export const shownGroups = (sellers: readonly ComparedSeller[]) =>
  SELLER_COMPARE_GROUPS.map(({ title, rows }) => ({
    title,
    rows: rows.filter((row) => sellers.some(row.text)),
  })).filter(({ rows }) => rows.length > 0);

/** Returns the indexes of the sellers with the highest figure, or none if all known figures are equal. */
export function highestValueSellers(row: CompareRow, sellers: readonly ComparedSeller[]): Set<number> {
  const figures = sellers.map((seller) => row.figure?.(seller));
  const known = new Set(figures.filter((figure) => typeof figure === "number"));
  const highest = Math.max(...known);
  return new Set(known.size < 2 ? [] : figures.flatMap((figure, place) => (figure === highest ? place : [])));
}
