/*
 * Holds the comparison's pure logic: reading ASINs from a URL or pasted text, describing a
 * comparison for saving, choosing the best profit and summarizing risks. Nothing here keeps state
 * or calls the service.
 */
import type { ProductAnalysis } from "#core/api/records/research.ts";
import type { SavedItemInput } from "#core/api/records/sourcing.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { splitAndTrim } from "#ui/controls/typed-text.ts";
import { isValidAsin } from "#ui/product/product-links.tsx";
import { normalizeRiskFlags } from "../risk-flags.ts";

/**
 * Uppercases before validating and removing duplicates, so two spellings of one ASIN become one
 * entry. The order is kept, and null gives an empty list.
 */
export const parseAsinParameter = (list: string | null): string[] => [
  ...new Set(splitAndTrim((list ?? "").toUpperCase(), ",").filter(isValidAsin)),
];

/**
 * Checks the shape only. The word boundaries keep a run of 11 characters from matching in part.
 * Without a match, the Set is built from null and is empty.
 */
export const extractAsins = (text: string): string[] => [
  ...new Set(text.toUpperCase().match(/\b[A-Z0-9]{10}\b/g)),
];

/** Sorts the products, so the same ones in another order count as the same comparison. */
export const toSavedComparison = (asins: readonly string[]): SavedItemInput => ({
  entity_type: "comparison",
  entity_key: asins.toSorted().join(","),
  label: `Comparison: ${asins.join(", ")}`,
  data: { asins },
  shared: false,
});

/**
 * Limited to the fields that the ranking reads, so callers can pass small objects.
 */
type PricedAnalysis = {
  quick_info: Pick<ProductAnalysis["quick_info"], "cost_price">;
  profit: Pick<ProductAnalysis["profit"], "net_profit">;
};

/** Returns the index of the most profitable product, or -1 if any profit is unknown or none is positive. */
export function findBestProfitIndex(analyses: readonly (PricedAnalysis | null | undefined)[]): number {
  // The profits keep the positions of the analyses, which lets indexOf return the right column. In
  // a tie, the first wins: [2, 5, 5] gives 1. An empty list gives -Infinity and thus -1.
  const profits: number[] = [];
  for (const analysis of analyses) {
    const hasCost = analysis?.quick_info.cost_price != null;
    const profit = hasCost ? toNumberOrNull(analysis.profit.net_profit) : null;
    if (profit === null) return -1;
    profits.push(profit);
  }
  const highestProfit = Math.max(...profits);
  return highestProfit > 0 ? profits.indexOf(highestProfit) : -1;
}

/**
 * Counts follow the fixed severity order and skip zeros; messages keep the order of the normalized
 * flags.
 */
export function summarizeRisks(flags: ProductAnalysis["risk_flags"]) {
  const riskFlags = normalizeRiskFlags(flags);
  const counts = (["critical", "warning", "info"] as const)
    .map((severity) => ({ severity, count: riskFlags.filter((flag) => flag.severity === severity).length }))
    .filter(({ count }) => count > 0);
  return { counts, messages: riskFlags.map(({ message }) => message) };
}
