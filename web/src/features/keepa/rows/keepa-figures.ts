/*
 * Defines, for each Keepa figure, how it's formatted and what to say if it's missing. Formatters
 * return null for a missing value, which the display components replace with the reason.
 */
import type { KeepaRow } from "#core/api/records/keepa.ts";
import { formatCurrency, formatDecimal, formatInteger } from "#shared/format.ts";
import { formatBoughtCount } from "../monthly-sales.ts";

type Figure = number | null | undefined;

/** The service has already rounded the value. */
export const percentText = (value: Figure) => (typeof value === "number" ? `${value}%` : null);

/**
 * Checks the type rather than truthiness, so a score of 0 is shown as "0/100".
 */
export const formatScore = (value: Figure) => (typeof value === "number" ? `${value}/100` : null);

const NO_HISTORY = "Not enough history";

/**
 * Using "satisfies" checks the names against the row type but keeps the exact keys, from which the
 * name type below is derived.
 */
export const KEEPA_FIGURES = {
  buy_box: { format: formatCurrency, unknownReason: "No Buy Box offer observed" },
  buy_box_avg_90d: { format: formatCurrency, unknownReason: NO_HISTORY },
  volatility_90d_pct: { format: percentText, unknownReason: NO_HISTORY },
  bsr: { format: formatInteger, unknownReason: "No sales rank" },
  monthly_sold: { format: formatBoughtCount, unknownReason: "Amazon shows no bought-in-past-month figure" },
  offers: { format: formatInteger, unknownReason: "Keepa returned no offer count" },
  amazon_presence_90d_pct: { format: percentText, unknownReason: NO_HISTORY },
  competition_score: { format: formatDecimal, unknownReason: "Not enough data to score" },
} satisfies Partial<
  Record<keyof KeepaRow, { format: (value: Figure) => string | null; unknownReason: string }>
>;

export type KeepaFigureName = keyof typeof KEEPA_FIGURES;

/**
 * Returns the reason even if there is a value; it's up to the display to ignore it.
 */
export const formatKeepaFigure = (name: KeepaFigureName, value: Figure) => ({
  value: KEEPA_FIGURES[name].format(value),
  unknownReason: KEEPA_FIGURES[name].unknownReason,
});
