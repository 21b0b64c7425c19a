import type { KeepaSeriesMap, SeriesUnit } from "#core/api/records/keepa.ts";
import type { SourcingSettings } from "#core/api/records/sourcing.ts";
import { pointsOf, readHistory } from "#service/areas/ip-risk/history.ts";
import { dayOf, iso } from "#service/kernel/clock.ts";
import { averageOfDays, statisticsOf } from "#service/kernel/statistics.ts";
import type { Offer, Product } from "#service/world/world.ts";
import { meanToCents } from "#shared/arithmetic.ts";
import { Day, type Reader } from "./days.ts";

export interface Series {
  label: string;
  unit: SeriesUnit;
  on(day: Day): number | null;
}

const lowestOf = (label: string, ...channels: Offer["fulfillment"][]): Series => ({
  label,
  unit: "dollars",
  on: ({ offers }) => offers.find(({ fulfillment }) => channels.includes(fulfillment))?.price ?? null,
});

/** The series that Keepa records for a product, under Keepa's names. */
export const SERIES = {
  BUY_BOX_SHIPPING: { label: "Buy Box", unit: "dollars", on: (day) => day.price },
  AMAZON: { label: "Amazon", unit: "dollars", on: (day) => (day.hasAmazon ? day.market.amazonPrice : null) },
  NEW: lowestOf("New (3rd party)", "FBA", "FBM"),
  NEW_FBA: lowestOf("New FBA", "FBA"),
  NEW_FBM: lowestOf("New FBM", "FBM"),
  USED: { label: "Used", unit: "dollars", on: ({ usedOffers }) => usedOffers[0]?.price ?? null },
  SALES: { label: "Sales rank", unit: "rank", on: (day) => day.rank },
  COUNT_NEW: { label: "New offers", unit: "count", on: ({ market }) => market.offerCount },
  COUNT_NEW_FBA: { label: "FBA offers", unit: "count", on: ({ market }) => market.fbaCount },
  COUNT_NEW_FBM: {
    label: "FBM offers",
    unit: "count",
    on: ({ market }) => market.offerCount - market.fbaCount,
  },
  COUNT_USED: { label: "Used offers", unit: "count", on: ({ usedOffers }) => usedOffers.length },
  RATING: { label: "Rating", unit: "rating", on: ({ market }) => market.rating },
  COUNT_REVIEWS: { label: "Review count", unit: "count", on: ({ market }) => market.reviewCount },
} satisfies Record<string, Series>;

export type SeriesKey = keyof typeof SERIES;

export const PRICE_KEYS = ["BUY_BOX_SHIPPING", "AMAZON", "NEW", "NEW_FBA", "NEW_FBM", "USED"] as const;

/** The Buy Box price for the condition that the member buys. Used offers have their own Buy Box. */
export const buyBoxFor = ({ analysis_condition }: SourcingSettings): Series =>
  analysis_condition === "used" ? SERIES.USED : SERIES.BUY_BOX_SHIPPING;

export const valuesOf = (series: Series, days: readonly Day[]) =>
  days.map(series.on).filter((value) => value !== null);

/** Returns null if the series has no values. */
export function seriesStatistics(series: Series, days: readonly Day[]) {
  const values = days.map(series.on);
  const figures = statisticsOf(values.filter((value) => value !== null));
  return figures && { average: meanToCents(averageOfDays(values)!), ...figures };
}

/**
 * Returns the points at which each series changed in the last `days` days. If `days` is 0, this covers the whole
 * history. A series that never had a value has no points.
 */
export function productHistory(
  reader: Reader,
  product: Product,
  keys: readonly SeriesKey[],
  days = 0,
): KeepaSeriesMap {
  const read = readHistory(reader.workspace.world, product, days, reader.now);
  // Count all offers here, including Amazon's.
  const history = { ...read, readings: read.readings.map((it) => ({ ...it, count: it.offerCount })) };
  const dayAt = new Map(history.readings.map(({ at }) => [at, new Day(reader, product, dayOf(at))]));
  return Object.fromEntries(
    keys.map((key) => {
      const { label, unit, on } = SERIES[key];
      const points = pointsOf(history, ({ at }) => on(dayAt.get(at)!), key === "COUNT_NEW");
      const hasValue = points.some(([, value]) => value !== null);
      return [key, { label, unit, points: hasValue ? points.map(([at, value]) => [iso(at), value]) : [] }];
    }),
  );
}
