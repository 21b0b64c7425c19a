/*
 * Tests the path from series points to a drawn time chart: grouping them into buckets, choosing an
 * axis range, marking what the line can't show, and formatting the numbers. Most model tests use
 * daily points and run the real steps in sequence, so their expected values depend on bucket size
 * and axis rounding together. Others pass hand-made buckets or rows to a single step. The
 * component tests render the chart and read its legend buttons through their pressed and disabled
 * states.
 */
import { fireEvent, render, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { DAY_MS } from "#shared/durations.ts";
import type { SeriesPoint } from "./chart-series.ts";
import { formatAxisTick, formatSeriesValue, type SeriesUnit } from "./series-format.ts";
import { type ChartSeries, TimeSeriesChart } from "./time-series-chart.tsx";
import { createChartData, createValueAxes, findExtremes } from "./time-series-model.ts";

/**
 * The index becomes the day since the epoch, so the points fall on round bucket starts. A null is
 * a gap.
 */
const toDailyPoints = (values: (number | null)[]): SeriesPoint[] =>
  values.map((value, day) => [day * DAY_MS, value]);
const createSeries = (points: SeriesPoint[], overrides: Partial<ChartSeries> = {}): ChartSeries => ({
  key: "a",
  label: "A",
  points,
  ...overrides,
});

/**
 * Follows the order that the steps need: the rows set the axis range, and that range then limits
 * the extremes found in the buckets. The points must cover some time, or there is no chart data to
 * destructure.
 */
function plotSeries(series: ChartSeries) {
  const { buckets, rows } = createChartData([series])!;
  const [axis] = createValueAxes([series], () => true, rows);
  return { axis: axis!, extremes: findExtremes(buckets, series.key, axis!.domain) };
}

test("marks a spike at the edge instead of stretching the axis", () => {
  // The 999 is less than 1% of the values, so the upper quantile stays at 22 and the spike counts
  // as an outlier. The low of 20 is day 69's value, which still held when day 70 began.
  const prices = Array.from({ length: 150 }, (_, day) => (day === 70 ? 999 : 20 + (day % 3)));
  const { axis, extremes } = plotSeries(createSeries(toDailyPoints(prices), { unit: "dollars" }));
  expect(axis.domain!.max).toBeLessThan(30);
  expect(extremes).toEqual([
    { t: 70 * DAY_MS, low: 20, high: axis.domain!.max, isAbove: true, isBelow: false },
  ]);
});

test("limits values beyond the axis to the edge of the plot", () => {
  // The low of 800 and the high of 999 both exceed 30, so the two are clamped to the same edge.
  const bucket = { t: 0, price: 900, "price~lo": 800, "price~hi": 999 };
  expect(findExtremes([bucket], "price", { min: 10, max: 30 })).toMatchObject([{ low: 30, high: 30 }]);
});

test("shows a value that lasts for less than a bucket", () => {
  const hour = DAY_MS / 24;
  // Over 30 days a bucket lasts six hours, so the bucket of day 10 starts and ends at 20 and only
  // its high knows of the 24. The lasting step to 26 gets no mark, because the line itself covers
  // it.
  const points: SeriesPoint[] = [
    [0, 20],
    [10 * DAY_MS + hour, 24],
    [10 * DAY_MS + 2 * hour, 20],
    [20 * DAY_MS, 26],
    [30 * DAY_MS, 26],
  ];
  expect(plotSeries(createSeries(points)).extremes).toEqual([
    { t: 10 * DAY_MS, low: 20, high: 24, isAbove: false, isBelow: false },
  ]);
});

test("starts the axis at zero if counts get close to it", () => {
  const getAxisMin = (values: number[]) =>
    plotSeries(createSeries(toDailyPoints(values), { unit: "count" })).axis.domain!.min;
  // Zero is included if the lowest count is below 40% of the highest: 3 is below 4, but 5 isn't.
  expect(getAxisMin([3, 10, 6])).toBe(0);
  expect(getAxisMin([5, 10, 6])).toBeGreaterThan(0);
});

test("starts buckets at round times, and adds a row at the end of the axis", () => {
  // One point covers no time, so the range comes from the two limits. It ends 5 ms into a bucket,
  // which therefore starts at day 30.
  const { rows, bucketMs, getBucketStart } = createChartData([createSeries([[5, 1]])], 5, 30 * DAY_MS + 5)!;
  expect([rows[0]!.t, rows.at(-1)!.t, bucketMs]).toEqual([0, 30 * DAY_MS + 5, DAY_MS / 4]);
  expect(getBucketStart(30 * DAY_MS + 5)).toBe(30 * DAY_MS);
});

test("uses a change at the very end as the newest value, but ignores a gap there", () => {
  // The third point lies exactly at the end of the range, where a null must leave the 4 in place.
  const getNewestRow = (value: number | null) =>
    createChartData([createSeries(toDailyPoints([3, 4, value]))])!.rows.at(-1);
  expect([getNewestRow(5), getNewestRow(null)]).toMatchObject([
    { t: 2 * DAY_MS, a: 5 },
    { t: 2 * DAY_MS, a: 4 },
  ]);
});

test("draws nothing for a single value", () => {
  const { container } = render(<TimeSeriesChart ariaLabel="Price" series={[createSeries([[0, 5]])]} />);
  expect(container.innerHTML).toBe("");
});

test("toggles series in the legend, but never hides the last one", () => {
  // The values are all null, but the points still cover a day, and each series gets a button.
  const keys = ["a", "b", "c", "d"];
  render(
    <TimeSeriesChart
      ariaLabel="Prices"
      series={keys.map((key) => createSeries(toDailyPoints([null, null]), { key, label: key }))}
    />,
  );
  const getButtons = () => screen.getAllByRole<HTMLButtonElement>("button");
  // Falls back to the attribute for a DOM that doesn't have the `ariaPressed` property.
  const getPressedStates = () =>
    getButtons().map((button) => `${button.ariaPressed ?? button.getAttribute("aria-pressed")}`);
  expect(getPressedStates()).toEqual(["true", "true", "true", "false"]);
  fireEvent.click(getButtons()[0]!);
  fireEvent.click(getButtons()[1]!);
  // Only "c" is still on, so its button is locked until "d" is switched on.
  expect(getButtons().map(({ disabled }) => disabled)).toEqual([false, false, true, false]);
  fireEvent.click(getButtons()[3]!);
  expect(getPressedStates()).toEqual(["false", "false", "true", "true"]);
  expect(getButtons()[2]!.disabled).toBe(false);
});

test("shows another series if the selected one has no values anymore", () => {
  const createChart = (emptyKey?: string) => (
    <TimeSeriesChart
      ariaLabel="Prices"
      series={["a", "b", "c"].map((key) =>
        createSeries(key === emptyKey ? [] : toDailyPoints([1, 2]), {
          key,
          label: key,
          defaultOn: key === "b",
        }),
      )}
    />
  );
  // Rerendering keeps the state of the mounted chart, so "b" is still the selected series when its
  // points disappear. Its button goes too, and "a" takes over.
  const { rerender } = render(createChart());
  rerender(createChart("b"));
  expect(screen.getAllByRole("button").map((button) => button.getAttribute("aria-pressed"))).toEqual([
    "true",
    "false",
  ]);
});

// The last two columns are the full text and the axis tick. Ticks shorten thousands except for
// counts, can keep a decimal that the full text rounds away, and are blank for rank 0.
test.each<[SeriesUnit, number, string, string]>([
  ["dollars", 1234.5, "$1,234.50", "$1.2K"],
  ["dollars", 12.5, "$12.50", "$12.50"],
  ["dollars", 20, "$20.00", "$20"],
  ["rank", 12_345.4, "#12,345", "#12.3K"],
  ["rank", 0, "#0", ""],
  ["count", 1500, "1,500", "1,500"],
  ["percent", 12.34, "12.3%", "12.34%"],
  ["rating", 4.46, "4.5", "4.46"],
  ["number", 15_000, "15,000", "15K"],
])("formats %s: %d", (unit, value, full, short) => {
  expect([formatSeriesValue(value, unit), formatAxisTick(value, unit)]).toEqual([full, short]);
});

// In the first case the single 3 is an outlier, so the ticks would run from 1.98 to 2.02 before
// they are widened to whole steps. In the second, a step of 2.5 is rounded down to 2.
test.each([
  { from: 2, to: 3, at: 199, ticks: [1, 2, 3] },
  { from: 0, to: 9, at: 100, ticks: [0, 2, 4, 6, 8, 10] },
])("uses whole steps on an axis of counts from $from to $to", ({ from, to, at, ticks }) => {
  const rows = Array.from({ length: 200 }, (_, t) => ({ t, offers: t < at ? from : to }));
  const [axis] = createValueAxes(
    [{ key: "offers", label: "Offers", unit: "count", points: [] }],
    () => true,
    rows,
  );
  expect(axis?.domain?.ticks).toEqual(ticks);
});
