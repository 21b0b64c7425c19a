import { z } from "zod";
import type { HistoryPoint, ProductHistory, SalesEstimate } from "#core/api/records/research.ts";
import { Day, lastDays } from "#service/areas/keepa/days.ts";
import { buyBoxFor, SERIES } from "#service/areas/keepa/series.ts";
import { settingsOf } from "#service/areas/sourcing/criteria.ts";
import { DAY, dayOf, iso } from "#service/kernel/clock.ts";
import { get } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";
import { catalogProduct, provenanceOf } from "./catalog.ts";
import { observationsOf } from "./observations.ts";
import { quirkOf } from "./quirks.ts";

/** Returns Keepa's daily data. Without Keepa, returns only the days on which the workspace looked up the product. */
function recordedDays(workspace: Workspace, product: Product, days: number): Day[] {
  const reader = { workspace, now: workspace.clock.now() };
  if (quirkOf(product) === "no-history") return [];
  if (workspace.hasKeepa) return lastDays(reader, product, days);
  const looked = observationsOf(workspace)
    .of(product.asin)
    .map(({ at }) => dayOf(at));
  return [...new Set(looked)]
    .filter((day) => day > dayOf(reader.now) - days)
    .map((day) => new Day(reader, product, day));
}

/**
 * Returns each change of a figure, and its last value. With `showsGaps`, null marks the start of each gap in the days.
 */
const changesOf = (days: Day[], showsGaps: boolean, figure: (day: Day) => number | null): HistoryPoint[] =>
  days
    .flatMap((day, i) => {
      const point = { t: iso(day.number * DAY), v: figure(day) };
      const isBeforeGap = showsGaps && (days[i + 1]?.number ?? 0) > day.number + 1;
      return isBeforeGap ? [point, { t: iso((day.number + 1) * DAY), v: null }] : point;
    })
    .filter(({ v }, i, all) => i === all.length - 1 || v !== all[i - 1]?.v);

export function salesEstimateOf(workspace: Workspace, product: Product, at: number): SalesEstimate {
  const provenance = provenanceOf(workspace, at);
  if (quirkOf(product) === "no-history") {
    const note = "Unknown source: no sales history is recorded for this ASIN";
    return {
      method: "unavailable",
      monthly_units: null,
      low: null,
      high: null,
      provenance: { ...provenance, status: "unknown", note },
    };
  }
  const units = workspace.world.market(product, at).monthlySales;
  const [method, spread, confidence, note] = workspace.hasKeepa
    ? (["rank_history", 1.25, "medium", "Estimated from changes in the sales rank."] as const)
    : (["rank_curve", 2, "low", "Estimated from the current sales rank only."] as const);
  return {
    method,
    monthly_units: units,
    low: Math.round(units / spread),
    high: Math.round(units * spread),
    provenance: {
      ...provenance,
      status: workspace.mode === "demo" ? "sample" : "estimated",
      confidence,
      note,
    },
  };
}

const range = z.object({ days: z.coerce.number().int().min(1).max(365).default(90) });

export const historyRoutes = [
  get("/products/:asin/history", "member", (member): ProductHistory => {
    const { workspace, params, query, now } = member;
    const days = recordedDays(workspace, catalogProduct(workspace, params.asin), query(range).days);
    const provenance = provenanceOf(workspace, now);
    const seriesOf = (figure: (day: Day) => number | null) => changesOf(days, workspace.hasKeepa, figure);
    return {
      series: {
        buy_box_price: seriesOf(buyBoxFor(settingsOf(member)).on),
        new_price: seriesOf(({ offers }) => offers[0]?.price ?? null),
        bsr: seriesOf(SERIES.SALES.on),
        offer_count: seriesOf(SERIES.COUNT_NEW.on),
      },
      provenance: workspace.hasKeepa
        ? { ...provenance, source: "Keepa" }
        : {
            ...provenance,
            status: "estimated",
            note: "Based only on the times your workspace looked up this product.",
          },
    };
  }),
];
