/*
 * Tests how presets become dates, how dates are matched and labeled, and how typed days are
 * checked. The functions take the current time as an argument, so most tests pass a fixed one. The
 * last test instead changes the clock and the time zone, to check the default dates of two other
 * forms.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { InventoryRow } from "#core/api/records/inventory.ts";
import type { ShipmentPlan } from "#core/api/records/shipments.ts";
import { getInitialBuyCost } from "#features/inventory/inspector/buy-cost-form.ts";
import { toFreightValues } from "#features/shipments/confirm/freight-values.ts";
import {
  type DateRangePreset,
  dateRangeLabel,
  matchDateRangePreset,
  parseCalendarDay,
  presetDateRange,
  validateDateRange,
} from "./date-range.ts";

/**
 * Without a zone, the text is read as local time. So late in the day, code that took the UTC date
 * would get the wrong day in zones behind UTC.
 */
const toLateEvening = (day: string) => new Date(`${day}T23:30`);

// The day itself counts: February 25 to March 3 is 4 + 3 = 7 days.
test.each<[string, DateRangePreset, string, string]>([
  ["2025-03-03", "7d", "2025-02-25", "2025-03-03"],
  ["2025-03-03", "30d", "2025-02-02", "2025-03-03"],
  ["2025-03-03", "90d", "2024-12-04", "2025-03-03"],
  ["2025-05-15", "mtd", "2025-05-01", "2025-05-15"],
  ["2025-05-15", "qtd", "2025-04-01", "2025-05-15"],
  ["2025-05-15", "ytd", "2025-01-01", "2025-05-15"],
  ["2025-05-15", "last_year", "2024-01-01", "2024-12-31"],
])("on %s, the preset %s is %s to %s", (today, preset, from, to) => {
  expect(presetDateRange(preset, toLateEvening(today))).toEqual({ from, to });
});

// Several presets can cover the same days, and the shortest period wins. January 1 alone is also
// the month, quarter and year to date, but matches "today".
test.each([
  ["2025-01-01", "2025-01-01", "today"],
  ["2025-04-15", "2025-04-01", "mtd"],
  ["2025-05-15", "2025-05-02", "custom"],
])("on %s, the days since %s match the preset %s", (today, from, preset) => {
  expect(matchDateRangePreset({ from, to: today }, toLateEvening(today))).toBe(preset);
});

// The year is left out if the whole range is in the current year, here 2025. Text that isn't a
// date is shown as it is, and the other date then keeps its year.
test.each([
  ["2025-03-01", "2025-03-09", "Mar 1 – Mar 9"],
  ["2024-12-20", "2025-01-05", "Dec 20, 2024 – Jan 5, 2025"],
  ["2025-03-01", "2025-03-01", "Mar 1"],
  ["2025-03-01", null, "From Mar 1"],
  [null, "2024-03-09", "Until Mar 9, 2024"],
  ["soon", "2025-03-09", "soon – Mar 9, 2025"],
  [null, null, "Any order date"],
])("shows %s to %s as %s", (from, to, label) => {
  expect(dateRangeLabel({ from, to }, "Any order date", toLateEvening("2025-08-20"))).toBe(label);
});

// A plain `Date` would turn February 29, 2023 into March 1, so such days must give null.
test("parses only days that exist", () => {
  expect(parseCalendarDay(" 2024-02-29 ")).toEqual(new Date(2024, 1, 29));
  for (const text of ["2023-02-29", "2024-13-01", "2024-3-01", "2024-03-01T00:00", ""])
    expect(parseCalendarDay(text)).toBeNull();
});

// If both sides are wrong, only the start is reported. An empty side is valid and leaves the range
// open.
test.each([
  ["2025-3-1", "nonsense", "Enter the start as YYYY-MM-DD."],
  ["", "2025-02-30", "Enter the end as YYYY-MM-DD."],
  ["2025-03-10", "2025-03-01", "The start is after the end."],
  [" 2025-03-10 ", "", undefined],
])("the error for %j to %j is %s", (from, to, message) => {
  expect(validateDateRange(from, to)).toBe(message);
});

// Runs even after a failed test, so a fake clock or time zone can't leak into the next one.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

// The buy cost uses the UTC day, but the shipment uses the local day after today. In Berlin it's
// already 00:30 on March 9, so these are March 8 and March 10. In Los Angeles it's still the
// evening of March 8, so both are March 9.
test.each([
  ["Europe/Berlin", "2026-03-08T23:30:00Z", "2026-03-08", "2026-03-10"],
  ["America/Los_Angeles", "2026-03-09T02:00:00Z", "2026-03-09", "2026-03-09"],
])("in %s at %s, a new buy cost is dated %s and a shipment is ready on %s", (zone, now, bought, tomorrow) => {
  vi.stubEnv("TZ", zone);
  vi.useFakeTimers({ now: new Date(now) });
  // An empty record has no dates of its own, so both forms fall back to their defaults.
  expect(getInitialBuyCost({} as InventoryRow).acquired_on).toBe(bought);
  expect(toFreightValues({} as ShipmentPlan).ready_to_ship).toBe(tomorrow);
});
