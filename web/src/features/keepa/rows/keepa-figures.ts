import type { KeepaRow } from "#core/api/records/keepa.ts";
import { formatCurrency, formatDecimal, formatInteger } from "#shared/format.ts";
import { formatBoughtCount } from "../monthly-sales.ts";

type Figure = number | null | undefined;

/** The service has already rounded the value. */
export const percentText = (value: Figure) => (typeof value === "number" ? `${value}%` : null);

export const scoreText = (value: Figure) => (typeof value === "number" ? `${value}/100` : null);

const NO_HISTORY = "Not enough history";

export const KEEPA_FIGURES = {
  buy_box: { text: formatCurrency, unknown: "No Buy Box offer observed" },
  buy_box_avg_90d: { text: formatCurrency, unknown: NO_HISTORY },
  volatility_90d_pct: { text: percentText, unknown: NO_HISTORY },
  bsr: { text: formatInteger, unknown: "No sales rank" },
  monthly_sold: { text: formatBoughtCount, unknown: "Amazon shows no bought-in-past-month figure" },
  offers: { text: formatInteger, unknown: "Keepa returned no offer count" },
  amazon_presence_90d_pct: { text: percentText, unknown: NO_HISTORY },
  competition_score: { text: formatDecimal, unknown: "Not enough data to score" },
} satisfies Partial<Record<keyof KeepaRow, { text: (value: Figure) => string | null; unknown: string }>>;

export type KeepaFigureName = keyof typeof KEEPA_FIGURES;

export const keepaFigure = (name: KeepaFigureName, value: Figure) => ({
  value: KEEPA_FIGURES[name].text(value),
  unknown: KEEPA_FIGURES[name].unknown,
});
