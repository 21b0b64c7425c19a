/*
 * Checks the formatters against fixed results, mostly through one table of function, arguments and
 * expected value. Separate tests cover what depends on the time zone or the current time: they
 * stub the TZ variable or pass a fixed "now", so the results don't depend on the computer.
 */
import { afterEach, describe, expect, test, vi } from "vitest";
import * as format from "./format.ts";

/**
 * Several rows pin down rounding. 12.35 is stored slightly below its decimal value, so it becomes
 * "12.3%", while 0.125 is exact and rounds up to "0.13%". `Math.round` takes -2.5 up to -2. Values
 * that round to zero lose their minus sign. 1,048,575 bytes are one short of a megabyte, so they
 * are still shown in KB, as "1024.0 KB".
 */
const cases: [run: (...args: never[]) => unknown, args: unknown[], expected: unknown][] = [
  [format.formatCurrency, [-1234.5], "-$1,234.50"],
  [format.formatCurrency, ["12.5"], "$12.50"],
  [format.formatCurrency, [-0.001], "$0.00"],
  [format.formatCurrency, [1234.5, "CAD"], "CA$1,234.50"],
  [format.formatCurrency, [1234.5, "JPY"], "¥1,235"],
  [format.formatCurrency, [5, null], "$5.00"],
  [format.formatCurrency, [5, "US dollars"], "¤5.00"],
  [format.formatCurrency, ["1,000"], null],
  [format.formatCurrency, [Number.POSITIVE_INFINITY], null],
  [format.formatCurrency, [" "], null],
  [format.formatPercent, [0.125, 2], "0.13%"],
  [format.formatPercent, [12.35], "12.3%"],
  [format.formatPercent, [-4], "-4.0%"],
  [format.formatPercent, [-0.01], "0.0%"],
  [format.formatInteger, [1234.5], "1,235"],
  [format.formatInteger, [-2.5], "-2"],
  [format.formatInteger, [-0.2], "0"],
  [format.formatDecimal, [1234.56], "1,234.6"],
  [format.formatDecimal, [3], "3"],
  [format.formatDate, ["2024-03-05"], "Mar 5, 2024"],
  [format.formatDate, ["soon"], null],
  [format.formatDateTime, [new Date(2024, 2, 5, 15, 7).getTime()], "Mar 5, 2024, 3:07 PM"],
  [format.formatDateTimeLong, [new Date(2024, 2, 5, 15, 7).getTime()], "March 5, 2024 at 3:07 PM"],
  [format.formatDateTime, [null], null],
  [format.humanizeLabel, ["margin_pct"], "Margin %"],
  [format.humanizeLabel, ["buy_box_price"], "Buy box price"],
  [format.formatBytes, [512], "512 B"],
  [format.formatBytes, [1_048_575], "1024.0 KB"],
  [format.formatBytes, [5 * 1024 ** 3], "5120.0 MB"],
  [format.isAsin, [" b0abc12345 "], true],
  [format.isAsin, ["1234567890"], false],
  [format.isAsin, ["B0ABC1234"], false],
  [format.ensureFullStop, [" a "], "a."],
  [format.ensureFullStop, ["a!"], "a!"],
  [format.ensureFullStop, [" "], ""],
  [format.ensureFullStop, [null], ""],
];

for (const [run, args, expected] of cases) {
  test(`${run.name}(${args.join(", ")}) is ${expected}`, () => {
    const result = run(...(args as never[]));
    // Replace the narrow space that some versions of the locale data put before AM and PM.
    expect(typeof result === "string" ? result.replace(/\u202f/g, " ") : result).toBe(expected);
  });
}

afterEach(() => vi.unstubAllEnvs());

test("uses the computer's current time zone", () => {
  for (const [zone, time] of [
    ["Pacific/Kiritimati", "Mar 6, 2024, 12:00 AM"],
    ["America/Los_Angeles", "Mar 5, 2024, 2:00 AM"],
  ]) {
    // The formatters are cached across both rounds, so the second zone also shows that a cached
    // one doesn't hold on to the first. 10:00 UTC is midnight of the next day at UTC+14 and 2 AM
    // at UTC-8.
    vi.stubEnv("TZ", zone);
    expect(format.formatDateTime("2024-03-05T10:00:00Z")?.replace("\u202f", " ")).toBe(time);
    // A bare date means local midnight. Read as midnight in UTC, it would be March 4 in Los
    // Angeles.
    expect(format.formatDate("2024-03-05")).toBe("Mar 5, 2024");
    expect(format.formatDay("2024-03-05")).toBe("Mar 5");
  }
});

describe("times from the service", () => {
  const now = Date.parse("2024-03-05T10:00:00Z");
  const DAY = 86_400;

  // The unit is chosen before rounding: 3599 seconds are below an hour, so they are shown as 60
  // minutes. Halves round up, towards the future: -90 seconds are -1.5 minutes and give 1 minute
  // ago, but 90 seconds give 2 minutes. 364 days are still below the year's limit and make 12.1
  // months.
  test.each([
    [-44, "just now"],
    [-45, "1 minute ago"],
    [-90, "1 minute ago"],
    [90, "in 2 minutes"],
    [-3599, "60 minutes ago"],
    [-DAY, "yesterday"],
    [-30 * DAY, "last month"],
    [-364 * DAY, "12 months ago"],
    [-365 * DAY, "last year"],
  ])("%d seconds from now are shown as %s", (seconds, expected) => {
    expect(format.formatRelativeTime(new Date(now + seconds * 1000).toISOString(), now)).toBe(expected);
  });

  test("are in UTC unless they have a time zone", () => {
    // The spaces must be trimmed before "Z" is added, or the time couldn't be recognized as one
    // without a zone.
    expect(format.parseServerTime(" 2024-03-05T10:00:00 ")).toBe(now);
    expect(format.parseServerTime("2024-03-05T10:00:00.000Z")).toBe(now);
    expect(format.parseServerTime("2024-03-05T12:00:00+0200")).toBe(now);
    expect(format.parseServerTime("2024-03-05T12:00:00+02:00")).toBe(now);
    expect(format.formatRelativeTime("never")).toBeNull();
  });
});
