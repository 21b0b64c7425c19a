/*
 * Checks how `buildHistoryChart` assigns axes, picks the emphasized series and limits the time
 * span, using one small history.
 */
import { expect, test } from "vitest";
import type { KeepaSeriesMap } from "#core/api/records/keepa.ts";
import { buildHistoryChart } from "./keepa-history.ts";

const [FIRST, LAST] = ["2025-01-01T00:00:00Z", "2025-03-04T00:00:00Z"];
/**
 * `BUY_BOX_SHIPPING` has no points and `NEW` is absent, so both must be left out of a chart that
 * asks for them.
 */
const HISTORY: KeepaSeriesMap = {
  USED: { label: "Used", unit: "dollars", points: [[FIRST, 9]] },
  SALES: {
    label: "Rank",
    unit: "rank",
    points: [
      [FIRST, 50],
      [LAST, 40],
    ],
  },
  BUY_BOX_SHIPPING: { label: "Buy Box", unit: "dollars", points: [] },
};

test("next to a price, the rank uses the right axis, reversed", () => {
  expect(buildHistoryChart(HISTORY, ["BUY_BOX_SHIPPING", "USED", "NEW", "SALES"], null)).toMatchObject({
    series: [
      { key: "USED", axis: "left", defaultOn: false },
      { label: "Rank (lower is better)", axis: "right", defaultOn: true },
    ],
    primary: "SALES",
    reverseLeft: false,
    reverseRight: true,
  });
});

// A series drawn alone also keeps its plain label, without the "lower is better" hint.
test("without a price, the rank uses the left axis", () => {
  expect(buildHistoryChart(HISTORY, ["SALES"], null)).toMatchObject({
    series: [{ label: "Rank", axis: "left" }],
    reverseLeft: true,
  });
});

// Thirty days before March 4 is February 2. `USED` has a single point, so its span is zero and
// there is no chart.
test("a range ends at the latest observation and never starts before the first", () => {
  expect(buildHistoryChart(HISTORY, ["SALES"], 30)?.start).toBe(Date.parse("2025-02-02"));
  expect(buildHistoryChart(HISTORY, ["SALES"], 365)?.start).toBe(Date.parse(FIRST));
  expect(buildHistoryChart(HISTORY, ["USED"], 30)).toBeNull();
  expect(buildHistoryChart(HISTORY, ["NEW"], null)).toBeNull();
});
