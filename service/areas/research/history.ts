/*
 * Builds the daily price, rank and offer series for the history route, and estimates a product's
 * monthly sales. The route gets its days from `getRecordedDays`, then runs `getChanges` over the
 * same days for each series. `workspace.hasKeepa` decides where the days come from, whether gaps
 * are marked, how wide the sales range is and what the provenance says. With the simulated fault
 * "no-history", the series are empty and the estimate has null figures.
 */
import { z } from "zod";
import type { HistoryPoint, ProductHistory, SalesEstimate } from "#core/api/records/research.ts";
import { Day, getLastDays } from "#service/areas/keepa/days.ts";
import { getBuyBoxSeries, SERIES } from "#service/areas/keepa/series.ts";
import { getMemberSettings } from "#service/areas/sourcing/criteria.ts";
import { DAY, toIsoString, toUtcDay } from "#service/kernel/clock.ts";
import { get } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";
import { createProvenance, requireProduct } from "./catalog.ts";
import { getObservations } from "./observations.ts";
import { getSimulatedFault } from "./simulated-faults.ts";

/** Returns Keepa's daily data. Without Keepa, returns only the days on which the workspace looked up the product. */
function getRecordedDays(workspace: Workspace, product: Product, days: number): Day[] {
  const reader = { workspace, now: workspace.clock.now() };
  if (getSimulatedFault(product) === "no-history") return [];
  if (workspace.hasKeepa) return getLastDays(reader, product, days);
  const lookupDays = getObservations(workspace)
    .getByAsin(product.asin)
    .map(({ at }) => toUtcDay(at));
  // The observations come oldest first and the set keeps that order, so the days ascend, which
  // `getChanges` needs to find gaps. Several lookups on one day count once. If `days` is 1, only
  // today passes the filter.
  return [...new Set(lookupDays)]
    .filter((day) => day > toUtcDay(reader.now) - days)
    .map((day) => new Day(reader, product, day));
}

/**
 * Returns each change of a figure, and its last value. With `showsGaps`, null marks the start of each gap in the days.
 */
function getChanges(days: Day[], showsGaps: boolean, getFigure: (day: Day) => number | null): HistoryPoint[] {
  const points: HistoryPoint[] = [];
  for (const [i, day] of days.entries()) {
    points.push({ t: toIsoString(day.dayNumber * DAY), v: getFigure(day) });
    const nextDay = days[i + 1];
    // The null goes on the first day without data: after days 10 and 11, with day 14 next, it is
    // on day 12.
    if (showsGaps && nextDay && nextDay.dayNumber > day.dayNumber + 1)
      points.push({ t: toIsoString((day.dayNumber + 1) * DAY), v: null });
  }
  // Compares each point with the one before it in the unfiltered list. If days 10, 11 and 14 all
  // have the value 5 and day 12 is null, only day 11 is dropped. The first point stays even if
  // it's null, because null differs from undefined.
  return points.filter(({ v }, i) => {
    const hasChanged = v !== points[i - 1]?.v;
    const isLast = i === points.length - 1;
    return hasChanged || isLast;
  });
}

const RANK_HISTORY_METHOD = {
  method: "rank_history",
  rangeFactor: 1.25,
  confidence: "medium",
  note: "Estimated from changes in the sales rank.",
} as const;
const CURRENT_RANK_METHOD = {
  method: "rank_curve",
  rangeFactor: 2,
  confidence: "low",
  note: "Estimated from the current sales rank only.",
} as const;

export function estimateSales(workspace: Workspace, product: Product, at: number): SalesEstimate {
  const provenance = createProvenance(workspace, at);
  if (getSimulatedFault(product) === "no-history") {
    const note = "Unknown source: no sales history is recorded for this ASIN";
    return {
      method: "unavailable",
      monthly_units: null,
      low: null,
      high: null,
      provenance: { ...provenance, status: "unknown", note },
    };
  }
  // Both methods use the same monthly figure and differ only in range and labels: 100 units give
  // 80 to 125 with Keepa, and 50 to 200 without.
  const units = workspace.world.getMarket(product, at).monthlySales;
  const { method, rangeFactor, confidence, note } = workspace.hasKeepa
    ? RANK_HISTORY_METHOD
    : CURRENT_RANK_METHOD;
  return {
    method,
    monthly_units: units,
    low: Math.round(units / rangeFactor),
    high: Math.round(units * rangeFactor),
    provenance: {
      ...provenance,
      status: workspace.mode === "demo" ? "sample" : "estimated",
      confidence,
      note,
    },
  };
}

const historyFields = z.object({ days: z.coerce.number().int().min(1).max(365).default(90) });

export const historyRoutes = [
  get("/products/:asin/history", "member", (member): ProductHistory => {
    const { workspace, params, parseQuery, now } = member;
    const days = getRecordedDays(
      workspace,
      requireProduct(workspace, params.asin),
      parseQuery(historyFields).days,
    );
    const provenance = createProvenance(workspace, now);
    // Without Keepa, the days between lookups are expected to be missing, so they aren't marked as
    // gaps.
    const getSeries = (getFigure: (day: Day) => number | null) =>
      getChanges(days, workspace.hasKeepa, getFigure);
    const buyBoxSeries = getBuyBoxSeries(getMemberSettings(member));
    return {
      series: {
        buy_box_price: getSeries(buyBoxSeries.getValue),
        new_price: getSeries(({ offers }) => offers[0]?.price ?? null),
        bsr: getSeries(SERIES.SALES.getValue),
        offer_count: getSeries(SERIES.COUNT_NEW.getValue),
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
