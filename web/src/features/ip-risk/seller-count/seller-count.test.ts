/*
 * Pins down how the seller count chart turns events and step readings into marks, rows and axis
 * ticks. The mark tests share one list of events with tiny millisecond times and pass `Number` as
 * the scale, so expected positions equal the input times. The other tests build their own
 * readings, because they depend on day lengths or on particular counts.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { IpRiskEventType, StepPoints } from "#core/api/records/ip-risk.ts";
import { DAY_MS } from "#shared/durations.ts";
import { createSellerCountModel, getCountTicks, getLocalTimeTicks } from "./chart-model.ts";
import { flaggedMomentMarks } from "./moment-marks.ts";

const toIsoString = (ms: number) => new Date(ms).toISOString();
const createEvent = (start: number, end: number, type: IpRiskEventType = "seller_drop") => ({
  id: `e${end}`,
  type,
  at: toIsoString(end),
  start: toIsoString(start),
  end: toIsoString(end),
});
/**
 * Labels number the events in this order. The stockout holds number 2 even while it isn't marked,
 * so the labels go from 1 to 3–4.
 */
const EVENTS = [
  createEvent(0, 100),
  createEvent(150, 200, "stockout"),
  createEvent(280, 300),
  createEvent(290, 320),
  createEvent(340, 640),
  { ...createEvent(0, 1), at: "soon" },
];

test("moments close together share a label, context events aren't marked, and the longest period isn't shaded", () => {
  const { numberLabels, bands, hidden, lines } = flaggedMomentMarks(EVENTS, undefined, Number, [0, 1000]);
  expect(numberLabels.map(({ text }) => text)).toEqual(["1", "3–4", "5"]);
  expect(lines).toHaveLength(4);
  // 280–300 and 290–320 overlap, so they are shaded as one band.
  expect(bands).toEqual([
    [0, 100],
    [280, 320],
  ]);
  // Counts the stockout and the event whose time can't be read.
  expect(hidden).toBe(2);
});

test("a context event is marked while the chart is zoomed to it", () => {
  expect(flaggedMomentMarks(EVENTS, "e200", Number, [120, 250])).toMatchObject({
    active: [150, 200],
    lines: [{ number: 2, active: true }],
    bands: [],
    hidden: 1,
  });
});

test("a zoomed chart shows exactly its period, and reads an extra day on each side", () => {
  // Mixes an ISO string and a millisecond time, since a series may contain both.
  const series: StepPoints = [
    [toIsoString(0), 7],
    [30 * DAY_MS, 2],
  ];
  const [from, to] = [10 * DAY_MS, 12 * DAY_MS];
  const { rows, domain } = createSellerCountModel(
    { series, amazon_series: [] },
    { id: "", title: "", from, to },
  )!;
  expect(domain).toEqual([from, to]);
  // There is no reading on day 9, so the first row carries on the 7 that was set at time 0.
  expect([rows[0], rows.at(-1)]).toMatchObject([{ t: from - DAY_MS, third: 7 }, { t: to + DAY_MS }]);
  expect(createSellerCountModel({ series: [[5, 3]], amazon_series: [] }, null)?.rows).toEqual([
    { t: 5, third: 3 },
  ]);
  expect(createSellerCountModel({ series: [], amazon_series: [] }, null)).toBeNull();
});

test("the count axis fits the visible counts, in whole numbers", () => {
  const counts: [number, number][] = [
    [0, 6],
    [20, 2],
    [50, 41],
    [51, 2],
  ];
  // At 10 the count is still 6 from the reading at 0, and the 41 at 50 is out of view, so the axis
  // ends at 8.
  expect(getCountTicks(counts, [10, 49])).toEqual([0, 2, 4, 6, 8]);
  expect(getCountTicks(counts, [0, 60]).at(-1)).toBe(50);
  for (let count = 0; count < 200; count++) {
    expect(getCountTicks([[0, count]], [0, 1]).filter((tick) => !Number.isInteger(tick))).toEqual([]);
  }
});

test("ticks are at midnight in the user's time zone, even when the clocks change", () => {
  vi.stubEnv("TZ", "America/Los_Angeles");
  // Registered before the assertions, so the time zone is restored even if one of them fails.
  onTestFinished(() => void vi.unstubAllEnvs());
  const { ticks, format } = getLocalTimeTicks([
    new Date(2026, 2, 6, 20).getTime(),
    new Date(2026, 2, 9, 20).getTime(),
  ]);
  // The middle day has only 23 hours here. Adding 24 hours to each midnight would put the last
  // tick at 1 AM.
  expect(ticks).toEqual([7, 8, 9].map((day) => new Date(2026, 2, day).getTime()));
  expect(ticks.map(format)).toEqual(["Mar 7", "Mar 8", "Mar 9"]);
});
