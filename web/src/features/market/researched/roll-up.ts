import type { ObservedGroupRow } from "#core/api/records/market.ts";
import { sumBy } from "#shared/arithmetic.ts";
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
  function calculateAverage(field: "avg_price" | "avg_offers" | "amazon_pct") {
    const rowsWithValue = rows.filter((row) => toNumberOrNull(row[field]) !== null);
    const weight = sumBy(rowsWithValue, (row) => row.products);
    return weight > 0 ? sumBy(rowsWithValue, (row) => Number(row[field]) * row.products) / weight : null;
  }
  const ranks = rows
    .map((row) => row.median_bsr)
    .filter((rank) => typeof rank === "number")
    .sort((a, b) => a - b);
  return {
    products: sumBy(rows, (row) => row.products),
    avgPrice: calculateAverage("avg_price"),
    avgOffers: calculateAverage("avg_offers"),
    amazonPct: calculateAverage("amazon_pct"),
    medianRank: ranks[Math.floor(ranks.length / 2)] ?? null,
  };
}
