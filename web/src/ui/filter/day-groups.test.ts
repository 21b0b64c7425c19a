/*
 * Checks the headings and item counts that groupByDay gives for a fixed time, including unreadable
 * and missing times.
 */
import { expect, test } from "vitest";
import { groupByDay } from "./day-groups.ts";

/**
 * Five minutes after midnight, so a time only six minutes earlier must already count as yesterday.
 */
const now = new Date(2025, 2, 10, 0, 5);
const toLocalIso = (...time: [number, number, number, number?, number?]) => new Date(...time).toISOString();
const TODAY = toLocalIso(2025, 2, 10);
const YESTERDAY = toLocalIso(2025, 2, 9, 23, 59);

test.each([
  [
    [TODAY, TODAY, YESTERDAY, "soon", "2025-01-05"],
    ["Today-0 2", "Yesterday-1 1", "Unknown date-2 1", "Jan 5, 2025-3 1"],
  ],
  [
    [TODAY, YESTERDAY, TODAY],
    ["Today-0 1", "Yesterday-1 1", "Today-2 1"],
  ],
  [[null, undefined, ""], ["Unknown date-0 3"]],
])("groups %j as %j", (times, expected) => {
  const groups = groupByDay(times, (time) => time, now);
  expect(groups.map(({ key, items }) => `${key} ${items.length}`)).toEqual(expected);
});
