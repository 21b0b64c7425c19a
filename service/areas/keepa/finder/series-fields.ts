/** The fields that exist for every series: its current value, averages, changes, lows and highs. */

import type { KeepaUnit, SeriesUnit } from "#core/api/records/keepa.ts";
import { averageOfDays, changePct } from "#service/kernel/statistics.ts";
import type { Day } from "../days.ts";
import { PRICE_KEYS, SERIES, type Series, valuesOf } from "../series.ts";
import { type Field, type FieldValue, lookingBack, noted, pastRange, range } from "./field.ts";

const STORED: Partial<Record<SeriesUnit, [unit: KeepaUnit, factor: number]>> = {
  dollars: ["cents", 100],
  rating: ["rating", 10],
  rank: ["rank", 1],
};

function fieldsOf(key: string, series: Series) {
  const { label } = series;
  const [unit, factor] = STORED[series.unit] ?? ["count", 1];
  const stored = (value: number | null) => value && Math.round(value * factor);
  const over = (
    days: number,
    read: (seen: { values: number[]; now: number | null; average: number }) => FieldValue,
  ) =>
    lookingBack(
      days,
      (past: Day[]) => {
        const all = past.map(series.on);
        const average = averageOfDays(all);
        const values = all.filter((value) => value !== null);
        return average === null ? null : read({ values, now: all.at(-1) ?? null, average });
      },
      series === SERIES.BUY_BOX_SHIPPING || series === SERIES.SALES,
    );
  const LONG = [30, 90, 180, 365];

  return {
    current: [range(`current_${key}`, label, unit, (today) => stored(series.on(today)))],
    averages: [7, ...LONG].map((days) =>
      pastRange(
        `avg${days}_${key}`,
        `${label}, ${days}-day average`,
        unit,
        over(days, ({ average }) => stored(average)),
      ),
    ),
    changes: [7, 30, 90, 180].flatMap((days) =>
      [
        pastRange(
          `deltaPercent${days}_${key}`,
          `${label} change vs ${days}-day average`,
          "percent",
          over(days, ({ average, now }) => (now === null ? null : changePct(average, now) || 0)),
        ),
        pastRange(
          `delta${days}_${key}`,
          `${label} difference from ${days}-day average`,
          unit,
          over(days, ({ average, now }) => (now === null ? null : stored(now - average))),
        ),
      ].map((field) => noted(field, "Negative if it's lower now")),
    ),
    extremes: LONG.flatMap((days): Field[] => [
      {
        name: `isLowest${days}_${key}`,
        label: `${label} at its ${days}-day low`,
        unit: "flag",
        kind: "flag",
        ...over(days, ({ values, now }) => now === Math.min(...values)),
      },
      pastRange(
        `min${days}_${key}`,
        `${label}, lowest in ${days} days`,
        unit,
        over(days, ({ values }) => stored(Math.min(...values))),
      ),
      pastRange(
        `max${days}_${key}`,
        `${label}, highest in ${days} days`,
        unit,
        over(days, ({ values }) => stored(Math.max(...values))),
      ),
    ]),
  };
}

const ALL = Object.entries(SERIES).map(([key, series]) => fieldsOf(key, series));

export const SERIES_GROUPS: Record<string, Field[]> = {
  "Current values": ALL.flatMap(({ current }) => current),
  "Historical averages": ALL.flatMap(({ averages }) => averages),
  "Price & rank changes": ALL.flatMap(({ changes }) => changes),
  "Historical lows": ALL.flatMap(({ extremes }) => extremes),
};

export const OUT_OF_STOCK_FIELDS = PRICE_KEYS.flatMap((key) =>
  [30, 90].map((days) =>
    pastRange(
      `outOfStockPercentage${days}_${key}`,
      `${SERIES[key].label} out of stock (${days} days)`,
      "percent",
      lookingBack(days, (past) => 100 - (100 * valuesOf(SERIES[key], past).length) / past.length),
    ),
  ),
);
