import type { ObservedGroupRow } from "#core/api/records/market.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { toNumberOrNull } from "#shared/format.ts";

export interface CategoryRollUp {
  products: number;
  avgPrice: number | null;
  avgOffers: number | null;
  amazonPct: number | null;
  /** The median of the rows' medians. If there are two in the middle, this is the higher one. */
  medianRank: number | null;
}

export function rollUpRows(rows: readonly ObservedGroupRow[]): CategoryRollUp {
  /** Weights each row by its number of products, and skips rows without the figure. */
  function average(figure: "avg_price" | "avg_offers" | "amazon_pct") {
    const known = rows.filter((row) => toNumberOrNull(row[figure]) !== null);
    const weight = sumOf(known, (row) => row.products);
    return weight > 0 ? sumOf(known, (row) => Number(row[figure]) * row.products) / weight : null;
  }
  const ranks = rows
    .map((row) => row.median_bsr)
    .filter((rank) => typeof rank === "number")
    .sort((a, b) => a - b);
  return {
    products: sumOf(rows, (row) => row.products),
    avgPrice: average("avg_price"),
    avgOffers: average("avg_offers"),
    amazonPct: average("amazon_pct"),
    medianRank: ranks[Math.floor(ranks.length / 2)] ?? null,
  };
}
