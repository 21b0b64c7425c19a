/*
 * Holds the rules for comparing products side by side: which price histories can be charted, which
 * figures are listed, and which direction counts as better. Two pure functions apply them to
 * loaded data: one picks the number to highlight in a row, the other turns the products into chart
 * lines keyed by ASIN.
 */
import type { KeepaComparison, KeepaRow, KeepaSeriesMap } from "#core/api/records/keepa.ts";
import type { KeepaFigureName } from "../rows/keepa-figures.ts";

export const KEEPA_COMPARE_MEASURES = [
  {
    key: "BUY_BOX_SHIPPING",
    tab: "Buy Box",
    title: "Buy Box price history (incl. shipping)",
    short: "Buy Box",
  },
  { key: "NEW", tab: "Lowest new price", title: "Lowest new price history (3rd-party)", short: "lowest new" },
] as const;

type CompareMeasure = (typeof KEEPA_COMPARE_MEASURES)[number];

interface CompareRow {
  label: string;
  figure: KeepaFigureName;
  /**
   * Without a direction, `findBestValue` marks nothing, as for "Buy Box now".
   */
  better?: "low" | "high";
}

export const KEEPA_COMPARE_ROWS: readonly CompareRow[] = [
  { label: "Buy Box now", figure: "buy_box" },
  { label: "90-day average", figure: "buy_box_avg_90d" },
  { label: "Volatility (90 days)", figure: "volatility_90d_pct", better: "low" },
  { label: "Sales rank", figure: "bsr", better: "low" },
  { label: "Bought / month", figure: "monthly_sold", better: "high" },
  { label: "Offers", figure: "offers", better: "low" },
  { label: "Amazon present (90 days)", figure: "amazon_presence_90d_pct", better: "low" },
  { label: "Competition score", figure: "competition_score", better: "high" },
];

/** Returns the best value in a row, or undefined if there is no difference to highlight. */
export function findBestValue(
  products: readonly Partial<KeepaRow>[],
  { figure, better }: Omit<CompareRow, "label">,
) {
  // The set merges equal values, so its size counts distinct ones: `[5000, 5000]` gives 1 and no
  // highlight, `[2, 7, 7]` gives 2 and, for "high", 7. The loose comparison drops null and
  // undefined but keeps 0.
  const values = new Set(products.map((product) => product[figure]).filter((value) => value != null));
  if (!better || values.size < 2) return undefined;
  return better === "low" ? Math.min(...values) : Math.max(...values);
}

/** Returns a chart line for each product, and a note that lists the products without this history. */
export function buildComparisonChart({ items }: KeepaComparison, { key, short }: CompareMeasure) {
  const series: KeepaSeriesMap = {};
  const keys: string[] = [];
  const missingAsins: string[] = [];
  for (const { summary, series: productSeries } of items) {
    const { asin, title } = summary;
    // A series without points counts as missing, just like an absent one.
    if (productSeries[key]?.points.length) {
      series[asin] = { ...productSeries[key], label: `${asin} ${title?.slice(0, 30) ?? ""} · ${short}` };
      keys.push(asin);
    } else missingAsins.push(asin);
  }
  // This is `false`, not an empty string, when no product is missing.
  const note =
    missingAsins.length > 0 &&
    `No ${short} history from Keepa for ${missingAsins.join(", ")}: not drawn, rather than shown as a different price.`;
  return { series, keys, note };
}
