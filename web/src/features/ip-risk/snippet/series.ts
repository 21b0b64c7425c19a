/*
 * Turns the series of a snippet into the short list that a small chart draws, with display labels
 * and parsed points. Series without a single known value are dropped first, then the selection
 * follows the roles sent with the data or, if there are none, the series' order and keys.
 */
import type { IpRiskSnippet } from "#core/api/records/ip-risk.ts";
import { type Point, parsePoints } from "./step-points.ts";

const SNIPPET_SERIES_LABELS: Partial<Record<string, string>> = {
  third_party: "Third-party sellers",
  amazon: "Amazon selling",
  buy_box_price: "Buy Box price",
  new_fba: "New FBA offers",
  new_fbm: "New FBM offers",
  sales_rank: "Sales rank",
};

export interface SnippetSeries {
  key: string;
  label: string;
  unit: string;
  role: "primary" | "context";
  points: Point[];
}

export const isFlag = ({ unit }: SnippetSeries) => unit === "flag";

/** Picks the few series that fit in a small chart. If the service doesn't send their roles, this guesses them. */
export function pickSnippetSeries(snippet: IpRiskSnippet): SnippetSeries[] {
  const seriesWithData = snippet.series
    .map(
      ({ key, label, unit, role, points }): SnippetSeries => ({
        key,
        unit,
        label: SNIPPET_SERIES_LABELS[key] ?? label,
        role: role ?? "context",
        points: parsePoints(points),
      }),
    )
    .filter(({ points }) => points.some(([, value]) => value !== null));

  // This tests the unfiltered series, so roles count as sent even if the series carrying them had
  // no data. All primary and flag series are then kept, but only the first other one.
  if (snippet.series.some(({ role }) => role)) {
    const contextSeries = seriesWithData.find((series) => series.role !== "primary" && !isFlag(series));
    return seriesWithData.filter(
      (series) => series.role === "primary" || isFlag(series) || series === contextSeries,
    );
  }
  const [first, ...others] = seriesWithData.filter((series) => !isFlag(series));
  // With sales_rank, new_fba and buy_box_price in that order, sales_rank becomes primary,
  // buy_box_price is added and new_fba is left out. A flag series is added only if it is 1 at some
  // point.
  return [
    first && { ...first, role: "primary" as const },
    others.find(({ key }) => key === "buy_box_price"),
    seriesWithData.find((series) => isFlag(series) && series.points.some(([, value]) => value === 1)),
  ].filter((series) => series !== undefined);
}
