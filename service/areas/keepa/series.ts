/*
 * Defines which figures Keepa records for a product and how to read each one from a `Day`.
 * Everything else works through `getValue`: lists of values, statistics, and the points of a
 * chart. A null means that the series had no value on that day, and callers rely on it being
 * distinct from 0. `getProductHistory` turns the recorded readings into days first and then
 * applies the requested series to them.
 */
import type { KeepaSeriesMap, SeriesUnit } from "#core/api/records/keepa.ts";
import type { SourcingSettings } from "#core/api/records/sourcing.ts";
import { buildPoints, readHistory } from "#service/areas/ip-risk/history.ts";
import { toIsoString, toUtcDay } from "#service/kernel/clock.ts";
import { averagePastDays, calculateStatistics } from "#service/kernel/statistics.ts";
import type { Offer, Product } from "#service/world/world.ts";
import { roundMeanToCents } from "#shared/arithmetic.ts";
import { Day, type MarketContext } from "./days.ts";

export interface Series {
  label: string;
  unit: SeriesUnit;
  /**
   * Must not use `this`, because it is passed to `map` and destructured without its object.
   */
  getValue(day: Day): number | null;
}

/**
 * Builds a series for the lowest price among the given fulfillment channels. Leaving out "AMZ" is
 * what keeps Amazon's own offer out of "New (3rd party)".
 */
const createLowestPriceSeries = (label: string, ...channels: Offer["fulfillment"][]): Series => ({
  label,
  unit: "dollars",
  // Takes the first matching offer, so it gives the lowest price only while `offers` is ordered
  // from cheapest to dearest.
  getValue: ({ offers }) => offers.find(({ fulfillment }) => channels.includes(fulfillment))?.price ?? null,
});

/** The series that Keepa records for a product, under Keepa's names. */
export const SERIES = {
  BUY_BOX_SHIPPING: { label: "Buy Box", unit: "dollars", getValue: (day) => day.price },
  AMAZON: {
    label: "Amazon",
    unit: "dollars",
    // Amazon's price counts only on days when it sells the product; on other days the series has a
    // gap.
    getValue: (day) => (day.hasAmazon ? day.market.amazonPrice : null),
  },
  NEW: createLowestPriceSeries("New (3rd party)", "FBA", "FBM"),
  NEW_FBA: createLowestPriceSeries("New FBA", "FBA"),
  NEW_FBM: createLowestPriceSeries("New FBM", "FBM"),
  USED: { label: "Used", unit: "dollars", getValue: ({ usedOffers }) => usedOffers[0]?.price ?? null },
  SALES: { label: "Sales rank", unit: "rank", getValue: (day) => day.rank },
  COUNT_NEW: { label: "New offers", unit: "count", getValue: ({ market }) => market.offerCount },
  COUNT_NEW_FBA: { label: "FBA offers", unit: "count", getValue: ({ market }) => market.fbaCount },
  COUNT_NEW_FBM: {
    label: "FBM offers",
    unit: "count",
    // FBM is whatever isn't FBA, so the two counts always add up to `COUNT_NEW`.
    getValue: ({ market }) => market.offerCount - market.fbaCount,
  },
  COUNT_USED: { label: "Used offers", unit: "count", getValue: ({ usedOffers }) => usedOffers.length },
  RATING: { label: "Rating", unit: "rating", getValue: ({ market }) => market.rating },
  COUNT_REVIEWS: { label: "Review count", unit: "count", getValue: ({ market }) => market.reviewCount },
} satisfies Record<string, Series>;

export type SeriesKey = keyof typeof SERIES;

/**
 * The series that get price statistics. The order here is also the order of the keys in that
 * result.
 */
export const PRICE_KEYS = ["BUY_BOX_SHIPPING", "AMAZON", "NEW", "NEW_FBA", "NEW_FBM", "USED"] as const;

/** The Buy Box price for the condition that the member buys. Used offers have their own Buy Box. */
export const getBuyBoxSeries = ({ analysis_condition }: SourcingSettings): Series =>
  analysis_condition === "used" ? SERIES.USED : SERIES.BUY_BOX_SHIPPING;

/**
 * Drops days without a value but keeps zeros. The result can be shorter than `days`, so its
 * positions no longer match them.
 */
export const getSeriesValues = (series: Series, days: readonly Day[]) =>
  days.map(series.getValue).filter((value) => value !== null);

/** Returns null if the series has no values. */
export function getSeriesStatistics(series: Series, days: readonly Day[]) {
  // Keeps the nulls at first, because the two calculations below need different input: the
  // statistics take only real values, while the average gets one entry per day, gaps included.
  const values = days.map(series.getValue);
  const statistics = calculateStatistics(values.filter((value) => value !== null));
  // The average is only reached if the statistics exist, which means that at least one day had a
  // value.
  return statistics && { average: roundMeanToCents(averagePastDays(values)!), ...statistics };
}

/**
 * Returns the points at which each series changed in the last `days` days. If `days` is 0, this covers the whole
 * history. A series that never had a value has no points.
 */
export function getProductHistory(
  context: MarketContext,
  product: Product,
  keys: readonly SeriesKey[],
  days = 0,
): KeepaSeriesMap {
  const recordedHistory = readHistory(context.workspace.world, product, days, context.now);
  // Count all offers here, including Amazon's.
  const history = {
    ...recordedHistory,
    readings: recordedHistory.readings.map((it) => ({ ...it, count: it.offerCount })),
  };
  // Creates one `Day` per reading and shares it among all requested series, so that more keys
  // don't mean more days to build. The lookup below can't miss, as it uses the times of the same
  // readings.
  const dayByTime = new Map(history.readings.map(({ at }) => [at, new Day(context, product, toUtcDay(at))]));
  return Object.fromEntries(
    keys.map((key) => {
      const { label, unit, getValue } = SERIES[key];
      const points = buildPoints(history, ({ at }) => getValue(dayByTime.get(at)!), {
        includeBlips: key === "COUNT_NEW",
      });
      // Null points stay as gaps as long as the series had a value at some point. If it never did,
      // the list is emptied, so the chart isn't given a line made of gaps.
      const hasValue = points.some(([, value]) => value !== null);
      return [
        key,
        { label, unit, points: hasValue ? points.map(([time, value]) => [toIsoString(time), value]) : [] },
      ];
    }),
  );
}
