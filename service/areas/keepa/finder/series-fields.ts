/** The fields that exist for every series: its current value, averages, changes, lows and highs. */

import type { KeepaUnit, SeriesUnit } from "#core/api/records/keepa.ts";
import { averagePastDays, getChangePct } from "#service/kernel/statistics.ts";
import type { Day } from "../days.ts";
import { getSeriesValues, PRICE_KEYS, SERIES, type Series } from "../series.ts";
import {
  addNote,
  createPastDaysReader,
  createPastRangeField,
  createRangeField,
  type Field,
  type FieldValue,
} from "./field.ts";

/**
 * How a series' values are converted for the finder: $12.50 becomes 1250 cents and a rating of 4.5
 * becomes 45. Filters must use these stored values. A unit that isn't listed here is treated as a
 * plain count.
 */
const STORED_UNITS: Partial<Record<SeriesUnit, [unit: KeepaUnit, factor: number]>> = {
  dollars: ["cents", 100],
  rating: ["rating", 10],
  rank: ["rank", 1],
};

const LONG_PERIODS = [30, 90, 180, 365];

/** A series' values in a period. Days without a value are left out. */
interface Period {
  /**
   * In the order of the days, but without their positions, because the gaps are gone.
   */
  values: number[];
  /** Null if the last day has no value. */
  latest: number | null;
  /**
   * Comes from `averagePastDays`, which also gets the days without a value.
   */
  average: number;
}

/**
 * Turns a calculation over a period into a reader for a field. It handles the gaps once, so that
 * the calculations below only see numbers, apart from `latest`.
 */
function createSeriesReader(series: Series, days: number, calculate: (period: Period) => FieldValue) {
  function calculateFromDays(pastDays: Day[]): FieldValue {
    const dailyValues = pastDays.map(series.getValue);
    const average = averagePastDays(dailyValues);
    // Without an average the field has no value, and `calculate` isn't called.
    if (average === null) return null;
    const values = dailyValues.filter((value) => value !== null);
    // `latest` is taken from the list that still has its gaps. For 20, 18 and a missing last day,
    // `values` is 20 and 18 but `latest` is null, not 18.
    return calculate({ values, latest: dailyValues.at(-1) ?? null, average });
  }
  // The other series need the offers of each day.
  const isCheap = series === SERIES.BUY_BOX_SHIPPING || series === SERIES.SALES;
  return createPastDaysReader(days, calculateFromDays, { isCheap });
}

function createSeriesFields(key: string, series: Series) {
  const { label } = series;
  const [unit, factor] = STORED_UNITS[series.unit] ?? ["count", 1];
  // Null and 0 are passed on as they are. Rounding is needed because 19.99 * 100 is slightly below
  // 1999 in floating point.
  const toStoredValue = (value: number | null) => value && Math.round(value * factor);
  const createReader = (days: number, calculate: (period: Period) => FieldValue) =>
    createSeriesReader(series, days, calculate);

  // Changes compare the last day with the average of the period: an average of $20 and a latest
  // price of $17 give a difference of -300 cents. Without a latest value there is no change, while
  // a percentage that can't be calculated counts as 0. A series is at its low if the latest value
  // equals the minimum, so a tie with an earlier day counts, and a missing latest value gives
  // false.
  return {
    current: [
      createRangeField(`current_${key}`, label, unit, (today) => toStoredValue(series.getValue(today))),
    ],
    averages: [7, ...LONG_PERIODS].map((days) =>
      createPastRangeField(
        `avg${days}_${key}`,
        `${label}, ${days}-day average`,
        unit,
        createReader(days, ({ average }) => toStoredValue(average)),
      ),
    ),
    changes: [7, 30, 90, 180].flatMap((days) =>
      [
        createPastRangeField(
          `deltaPercent${days}_${key}`,
          `${label} change vs ${days}-day average`,
          "percent",
          createReader(days, ({ average, latest }) =>
            latest === null ? null : getChangePct(average, latest) || 0,
          ),
        ),
        createPastRangeField(
          `delta${days}_${key}`,
          `${label} difference from ${days}-day average`,
          unit,
          createReader(days, ({ average, latest }) =>
            latest === null ? null : toStoredValue(latest - average),
          ),
        ),
      ].map((field) => addNote(field, "Negative if it's lower now")),
    ),
    extremes: LONG_PERIODS.flatMap((days): Field[] => [
      {
        name: `isLowest${days}_${key}`,
        label: `${label} at its ${days}-day low`,
        unit: "flag",
        kind: "flag",
        ...createReader(days, ({ values, latest }) => latest === Math.min(...values)),
      },
      createPastRangeField(
        `min${days}_${key}`,
        `${label}, lowest in ${days} days`,
        unit,
        createReader(days, ({ values }) => toStoredValue(Math.min(...values))),
      ),
      createPastRangeField(
        `max${days}_${key}`,
        `${label}, highest in ${days} days`,
        unit,
        createReader(days, ({ values }) => toStoredValue(Math.max(...values))),
      ),
    ]),
  };
}

/**
 * Created once when the module loads. The order of `SERIES` decides the order of the fields within
 * each group.
 */
const ALL_FIELDS = Object.entries(SERIES).map(([key, series]) => createSeriesFields(key, series));

/**
 * Each group gathers one kind of field across all series, so a series appears in every group.
 */
export const SERIES_GROUPS: Record<string, Field[]> = {
  "Current values": ALL_FIELDS.flatMap(({ current }) => current),
  "Historical averages": ALL_FIELDS.flatMap(({ averages }) => averages),
  "Price & rank changes": ALL_FIELDS.flatMap(({ changes }) => changes),
  "Historical lows": ALL_FIELDS.flatMap(({ extremes }) => extremes),
};

/**
 * The share of past days for which the series has no value: 24 values in 30 days give 100 - 2400 /
 * 30 = 20 percent.
 */
export const OUT_OF_STOCK_FIELDS = PRICE_KEYS.flatMap((key) =>
  [30, 90].map((days) =>
    createPastRangeField(
      `outOfStockPercentage${days}_${key}`,
      `${SERIES[key].label} out of stock (${days} days)`,
      "percent",
      createPastDaysReader(
        days,
        (past) => 100 - (100 * getSeriesValues(SERIES[key], past).length) / past.length,
      ),
    ),
  ),
);
