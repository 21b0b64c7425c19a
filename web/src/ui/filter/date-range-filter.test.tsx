/*
 * Tests the date filter through its button and popover, as a user would operate it. Each test
 * checks what `onChange` receives or which label the button shows.
 */
import { act, fireEvent, render, screen } from "@testing-library/react";
import { expect, onTestFinished, test, vi } from "vitest";
import { MINUTE_MS } from "#shared/durations.ts";
import { ANY_DATE, type DateRange, presetDateRange } from "./date-range.ts";
import { DateRangeFilter } from "./date-range-filter.tsx";

/**
 * Renders the filter and opens its popover. `value` stays as passed, because `onChange` is a mock
 * that doesn't feed the new range back.
 */
function openFilter(value: DateRange) {
  const onChange = vi.fn();
  render(<DateRangeFilter label="Created" value={value} onChange={onChange} />);
  fireEvent.click(screen.getByRole("button", { name: /^Created: / }));
  const type = (name: string, text: string) =>
    fireEvent.change(screen.getByLabelText(name), { target: { value: text } });
  const apply = () => fireEvent.submit(screen.getByRole("form", { name: "Custom range" }));
  return { onChange, type, apply };
}

test("choosing a preset applies it and closes the picker", () => {
  const { onChange } = openFilter(presetDateRange("30d"));
  expect(screen.getByRole("button", { name: "Last 30 days", pressed: true })).toBeTruthy();
  fireEvent.click(screen.getByRole("button", { name: "Last 7 days" }));
  expect(onChange).toHaveBeenCalledWith(presetDateRange("7d"));
  expect(screen.queryByRole("dialog")).toBeNull();
});

test("applies a typed range only if it's valid", () => {
  const { onChange, type, apply } = openFilter(ANY_DATE);
  expect(screen.queryByRole("button", { name: "Any date" })).toBeNull();
  // Applying two empty fields shows no error and picks nothing, but it counts as a submission.
  // From then on, errors appear while typing, so the next alert needs no second click.
  apply();
  expect(screen.queryByRole("alert")).toBeNull();
  type("From", "2025-3-1");
  expect(screen.getByRole("alert").textContent).toBe("Enter the start as YYYY-MM-DD.");
  apply();
  expect(onChange).not.toHaveBeenCalled();
  // The space before the date is trimmed, and the empty end becomes null.
  type("From", " 2025-03-01");
  apply();
  expect(onChange).toHaveBeenCalledWith({ from: "2025-03-01", to: null });
});

// The button to clear is only offered because the range has a start.
test("a range can be cleared", () => {
  const { onChange } = openFilter({ from: "2025-03-01", to: null });
  fireEvent.click(screen.getByRole("button", { name: "Any date" }));
  expect(onChange).toHaveBeenCalledWith(ANY_DATE);
});

test("shows the dates of a range that is no longer the last 7 days", () => {
  // 30 seconds before midnight on March 11, as months count from 0. Seven days including that day
  // start on March 5.
  vi.useFakeTimers({ now: new Date(2026, 2, 11, 23, 59, 30) });
  onTestFinished(() => void vi.useRealTimers());
  render(<DateRangeFilter value={presetDateRange("7d")} onChange={() => {}} />);
  screen.getByRole("button", { name: "Date: Last 7 days" });
  // A minute later it's March 12. The range still ends on March 11, so it no longer matches the
  // preset and its dates are shown instead.
  act(() => void vi.advanceTimersByTime(MINUTE_MS));
  screen.getByRole("button", { name: "Date: Mar 5 – Mar 11" });
});
