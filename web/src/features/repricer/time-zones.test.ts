/*
 * Pins down time conversion where it is hardest: skipped and repeated hours, half-typed input, and
 * schedules whose weekday shifts with the zone.
 */
import { expect, test } from "vitest";
import { localInputToUtc, localTimeAsUtc, migrateLegacySchedule, utcToLocalInput } from "./time-zones.ts";

const NEW_YORK = "America/New_York";
/**
 * A fixed winter instant, so New York is five hours behind UTC whenever the tests run.
 */
const JANUARY = Date.parse("2025-01-15T12:00Z");

// 02:30 is skipped in New York on that March day and becomes 03:30 there, or 07:30 UTC. The
// repeated 01:30 in November takes its first occurrence.
test.each([
  [NEW_YORK, "2024-03-10T02:30", "2024-03-10T07:30:00Z"],
  [NEW_YORK, "2024-11-03T01:30", "2024-11-03T05:30:00Z"],
  [NEW_YORK, "2024-07-01T06:00:45", "2024-07-01T10:00:00Z"],
  ["Europe/London", "2024-10-27T01:30", "2024-10-27T00:30:00Z"],
  ["Australia/Lord_Howe", "2024-10-06T02:15", "2024-10-05T15:45:00Z"],
  ["Pacific/Apia", "2011-12-30T10:00", "2011-12-30T20:00:00Z"],
  [NEW_YORK, "2024-7-1T06:00", null],
])("in %s, %s is %s", (zone, wallTime, instant) => {
  expect(localInputToUtc(wallTime, zone)).toBe(instant);
});

test("keeps a half-typed year as typed", () => {
  expect(utcToLocalInput(localInputToUtc("0002-07-01T06:00", NEW_YORK), NEW_YORK)).toBe("0002-07-01T06:00");
});

test("converts a time of day to UTC with today's offset", () => {
  expect([NEW_YORK, "Asia/Kolkata"].map((zone) => localTimeAsUtc("06:00", zone, JANUARY))).toEqual([
    "11:00 UTC",
    "00:30 UTC",
  ]);
});

// 02:00 UTC is 21:00 the day before in New York, so days 0 and 4 become 6 and 3, then are sorted.
test.each([
  [NEW_YORK, "02:00", [0, 4], "21:00", [3, 6]],
  ["Asia/Tokyo", "20:00", [0, 6], "05:00", [0, 1]],
  ["Europe/Berlin", null, [2], "07:00", [2]],
])(
  "converts the time and weekdays of an old schedule to %s",
  (timezone, time_utc, days, time_local, weekdays) => {
    expect(migrateLegacySchedule({ kind: "weekly", time_utc, weekdays: days }, timezone, JANUARY)).toEqual({
      kind: "weekly",
      time_local,
      timezone,
      time_utc: null,
      weekdays,
    });
  },
);
