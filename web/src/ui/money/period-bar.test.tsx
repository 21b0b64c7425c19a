/*
 * Checks the period bar together with the rules for chart steps, with today fixed at April 10,
 * 2024. The bar is driven through its visible controls, and the tests look at what it passes to
 * its callbacks. Many cases run in both layouts, because sleek and aura differ in their initial
 * custom dates, their messages and the controls they show.
 */
import { fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { chooseLayout } from "../layout/store.ts";
import { PeriodBar } from "./period-bar.tsx";
import { allowedChartSteps, defaultChartStep, type ProfitPeriod, periodDayCount } from "./profit-period.ts";

/**
 * The expected day counts and default dates below depend on this day.
 */
const NOW = new Date("2024-04-10T09:00:00Z");

// Only Date is faked; real timers keep running, so code that waits for them isn't stalled.
beforeEach(() => vi.useFakeTimers({ now: NOW, toFake: ["Date"] }));
afterEach(() => void vi.useRealTimers());

const createCustomPeriod = (start?: string, end?: string): ProfitPeriod => ({ preset: "custom", start, end });

// Both ends of a period count. The year to date is 31 + 29 + 31 + 10 = 101 days, and the quarter
// began on April 1, so it equals the month to date. Short periods lose the coarse steps and long
// ones lose "day". A reversed period has no day count, and then no step is ruled out.
test.each<[ProfitPeriod, number | null, string, string]>([
  [{ preset: "today" }, 1, "day", "day"],
  [{ preset: "30d" }, 30, "day week", "day"],
  [{ preset: "mtd" }, 10, "day week", "day"],
  [{ preset: "qtd" }, 10, "day week", "day"],
  [{ preset: "ytd" }, 101, "day week month", "week"],
  [{ preset: "last_year" }, 365, "day week month", "week"],
  [createCustomPeriod("2023-01-01", "2024-05-14"), 500, "week month", "month"],
  [createCustomPeriod("2024-03-05", "2024-03-01"), null, "day week month", "day"],
])("the chart steps for %j", (period, days, steps, defaultStep) => {
  expect(periodDayCount(period)).toBe(days);
  expect(allowedChartSteps(period).join(" ")).toBe(steps);
  expect(defaultChartStep(period)).toBe(defaultStep);
});

type Props = Partial<Parameters<typeof PeriodBar>[0]>;

/**
 * The layout has to be chosen before rendering, because the bar reads it while it renders. onRange
 * is only a mock, so the bar keeps showing the range it was given, whatever is clicked.
 */
function renderBar(layout: "sleek" | "aura", range: ProfitPeriod, props: Props = {}) {
  chooseLayout(layout);
  const onRange = vi.fn();
  render(<PeriodBar range={range} onRange={onRange} {...props} />);
  return onRange;
}

const choose = (name: string) => fireEvent.click(screen.getByRole("radio", { name }), { button: 0 });

test("choosing a preset removes the custom dates", () => {
  const onRange = renderBar("sleek", createCustomPeriod("2024-03-01", "2024-03-15"));
  choose("90D");
  expect(onRange).toHaveBeenLastCalledWith({ preset: "90d" });
});

// A previous end without a start matters only in aura: 30 days up to March 31 begin on March 2.
// Sleek drops it and counts back from today, which gives March 12 to April 10.
test.each([
  ["sleek", undefined, "2024-03-12", "2024-04-10"],
  ["sleek", "2024-03-31", "2024-03-12", "2024-04-10"],
  ["aura", undefined, "2024-03-12", "2024-04-10"],
  ["aura", "2024-03-31", "2024-03-02", "2024-03-31"],
] as const)(
  "in %s, a new custom period covers 30 days (previous end: %s)",
  (layout, previousEnd, start, end) => {
    const onRange = renderBar(layout, { preset: "7d", end: previousEnd });
    choose("Custom");
    expect(onRange).toHaveBeenLastCalledWith(createCustomPeriod(start, end));
  },
);

// A reversed period is an error in both layouts. A missing date is an error in sleek but only a
// hint in aura, so the role changes while the message stays the same.
test.each([
  ["sleek", "2024-03-31", "2024-03-01", "alert", /on or before/],
  ["aura", "2024-03-31", "2024-03-01", "alert", /on or before/],
  ["sleek", undefined, "2024-03-01", "alert", /both a start/],
  ["aura", undefined, "2024-03-01", "status", /both a start/],
] as const)("in %s, shows a message for the dates from %s to %s", (layout, start, end, role, message) => {
  renderBar(layout, createCustomPeriod(start, end));
  expect(screen.getByRole(role).textContent).toMatch(message);
  // The fields are marked invalid exactly when the message is an alert.
  expect(screen.getByLabelText("From").getAttribute("aria-invalid") === "true").toBe(role === "alert");
});

test("clearing a date removes it from the period", () => {
  const onRange = renderBar("sleek", createCustomPeriod("2024-03-01", "2024-03-15"));
  fireEvent.change(screen.getByLabelText("From"), { target: { value: "" } });
  expect(onRange).toHaveBeenLastCalledWith(createCustomPeriod(undefined, "2024-03-15"));
});

test("typing a year changes the period only once", () => {
  const onRange = renderBar("sleek", createCustomPeriod("2024-03-01", "2024-03-15"));
  const field = screen.getByLabelText<HTMLInputElement>("From");
  // These are the years a date field reports while someone types a year that starts with 202.
  for (const year of ["0002", "0020", "0202"]) {
    fireEvent.change(field, { target: { value: `${year}-03-01` } });
    // The field must keep what was typed although the period hasn't changed; otherwise the next
    // digit would start from the old date.
    expect(field.value).toBe(`${year}-03-01`);
  }
  expect(onRange).not.toHaveBeenCalled();
  fireEvent.change(field, { target: { value: "2023-03-01" } });
  expect(onRange).toHaveBeenCalledExactlyOnceWith(createCustomPeriod("2023-03-01", "2024-03-15"));
});

test("offers the comparison, and the chart granularities that fit the period", () => {
  const onCompare = vi.fn();
  const onGranularity = vi.fn();
  renderBar("sleek", { preset: "30d" }, { compare: "none", onCompare, granularity: "day", onGranularity });
  fireEvent.change(screen.getByLabelText("Compare with"), { target: { value: "last_year" } });
  expect(onCompare).toHaveBeenCalledExactlyOnceWith("last_year");
  // A 30-day period is too short for monthly steps, but the option stays visible.
  expect(screen.getByRole<HTMLButtonElement>("radio", { name: "Monthly" }).disabled).toBe(true);
  choose("Weekly");
  expect(onGranularity).toHaveBeenLastCalledWith("week");
});

// A handler without a value means that the page supports the choice but has none yet.
test("only aura shows choices that have no value yet", () => {
  const props = { onCompare: vi.fn(), onGranularity: vi.fn() };
  renderBar("sleek", { preset: "30d" }, props);
  expect(screen.queryByLabelText("Compare with")).toBeNull();
  renderBar("aura", { preset: "30d" }, props);
  expect(screen.getByLabelText<HTMLSelectElement>("Compare with").value).toBe("previous");
  // Aura calls this control "Granularity", while sleek calls it "Chart step".
  expect(screen.getByRole("radiogroup", { name: "Granularity" })).toBeTruthy();
});
