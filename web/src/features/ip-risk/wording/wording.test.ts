/*
 * Checks the wording helpers for figures, findings and times, together with the vocabulary and
 * list filter they are used alongside. Most cases are tables of input and exact expected text, so
 * a change in punctuation, rounding or order fails here.
 */
import { expect, test } from "vitest";
import type { IpRiskCategory, IpRiskEventType, IpRiskMetrics } from "#core/api/records/ip-risk.ts";
import { ipRiskHiddenMessage, splitByIpRiskFilter } from "../list-filter.ts";
import { IP_RISK_TEXTS, ipRiskCategoryLabel, ipRiskWindowLabel } from "../vocabulary.ts";
import { describeObservedStay, eventFigures, eventSummary } from "./figures.ts";
import { ipRiskFindingSections } from "./finding-sections.ts";
import { describeTiming } from "./times.ts";

test.each<[IpRiskEventType, IpRiskMetrics, string]>([
  [
    "seller_drop",
    { before: 8, after: 2, lost_pct: 75, days: 3, exits: 5 },
    "8 → 2 sellers, −75% in 3 days · Sellers left 5",
  ],
  ["amazon_entry", { before: 0, after: 1 }, "0 → 1"],
  ["oscillation", { hours: 3 }, "Over 3 hours"],
  ["seller_return", { gained_pct: 1234.56, days: 1, hours: 24 }, "+1,234.6% in 1 day"],
  ["seller_drop", { before: 4, after: null, family: "x", note: "" }, "Before 4"],
  [
    "buy_box_shift",
    { top_share_pct: 41.25, median_days: 1, was_amazon: false },
    "Top share 41.3% · Median stay 1 day · Was amazon No",
  ],
  ["stockout", {}, ""],
])("summarizes %s with %j as %j", (type, values, summary) => {
  // The rows cover a full drop, an Amazon change without the word "sellers", a duration on its
  // own, days winning over hours, skipped null, hidden and empty values, labels derived from keys,
  // and no values at all, which gives an empty string.
  expect(eventSummary({ type, values })).toBe(summary);
});

test("hours have their own label when there are also days", () => {
  // The values are given in a different order from the expected figures, which shows that the
  // order doesn't come from the input. Equal counts still produce a change figure.
  const figures = eventFigures({
    type: "seller_drop",
    values: { hours: 12, days: 0.5, after: 6, before: 6 },
  });
  expect(figures.map(({ label, value }) => `${label} ${value}`)).toEqual([
    "Sellers 6 → 6",
    "Over 0.5 days",
    "Hours 12 hours",
  ]);
});

test.each([
  [0.001, "May 1, 2024 10:20 UTC and May 1, 2024 16:05 UTC (at most 1 minute)"],
  [5.75, "May 1, 2024 10:20 UTC and May 1, 2024 16:05 UTC (at most 6 hours)"],
  [40, "May 1, 2024 10:20 UTC and May 1, 2024 16:05 UTC (at most 2 days)"],
  [50, "May 1, 2024 and May 1, 2024 (at most 2 days)"],
])("describes a period of %d hours in UTC", (max_hours, text) => {
  // The first bound has no offset and is expected to be read as UTC, while 18:05+02:00 becomes
  // 16:05 UTC. The bounds stay the same in each row, so max_hours alone decides the rounding and
  // whether clock times appear.
  expect(describeTiming({ after: "2024-05-01T10:20:00", by: "2024-05-01T18:05+02:00", max_hours })).toBe(
    `Between ${text}`,
  );
});

test.each([
  [null, "right", "active", "Unknown"],
  [2.5, null, "active", "2.5 days"],
  [3, "right", "unknown", "≥ 3 days (still listed at the end)"],
  [1, "both", "active", "≥ 1 day (the whole history, still active)"],
] as const)("describes a stay of %j days that is cut off at %j", (observed_days, censoring, status, text) => {
  expect(describeObservedStay({ observed_days, censoring, status })).toBe(text);
});

test("findings keep their order, and missing sections are skipped", () => {
  const createFinding = (level: string) => ({ level, label: "", summary: "" });
  // The input lists regating first, yet seller_exit must come out first. The level "novel" has no
  // tone and so falls back to neutral.
  const rows = ipRiskFindingSections({
    findings: { regating: createFinding("novel"), seller_exit: createFinding("none") },
  });
  expect(rows.map(({ key, tone, details }) => [key, tone, details])).toEqual([
    ["seller_exit", "pass", []],
    ["regating", "neutral", []],
  ]);
});

test("has default texts for what the service leaves out", () => {
  // A label of only spaces must count as missing, and a category that isn't known must still give
  // a readable text.
  expect([ipRiskCategoryLabel("moderate", "  "), ipRiskCategoryLabel("novel")]).toEqual([
    "Moderate seller-exit anomaly",
    "Unknown",
  ]);
  expect([null, 45].map(ipRiskWindowLabel)).toEqual(["All history", "45 days"]);
  expect(IP_RISK_TEXTS.confirm(1200, 1200)).toMatch(/about 1,200 Keepa tokens\.$/);
  // The upper limit is mentioned only when it differs from the base cost, as the two calls with
  // 1,200 and 1,500 show.
  expect(IP_RISK_TEXTS.confirm(1200, 1500)).toMatch(/\(up to 1,500 with first-time seller names\)\.$/);
});

test("a list hides products by category, but never unchecked ones", () => {
  const createRow = (category: IpRiskCategory) => ({ ip_risk_summary: { category, category_label: "" } });
  // The null summary stands for a product that hasn't been checked.
  const rows = [createRow("high"), createRow("elevated"), createRow("moderate"), { ip_risk_summary: null }];
  const hidden = (["flag", "hide_high", "hide_elevated"] as const).map(
    (filter) => splitByIpRiskFilter(rows, filter).hidden,
  );
  // "flag" hides nothing, "hide_high" hides the first row and "hide_elevated" the first two. The
  // moderate and unchecked rows are never hidden.
  expect(hidden).toEqual([[], rows.slice(0, 1), rows.slice(0, 2)]);
  expect(ipRiskHiddenMessage(1234, "hide_elevated")).toBe(
    "1234 products with a strong seller-exit anomaly hidden by your settings",
  );
});
