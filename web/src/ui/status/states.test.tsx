/*
 * Checks which notice and action `ErrorState` shows for an API error. `renderError` builds the
 * error from a status and a detail and renders it with otherwise fixed props, so the differences
 * between the table's cases come from the error alone. The last test follows the countdown after a
 * 429 on fake timers.
 */
import { act, fireEvent, render, screen } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { afterEach, expect, test, vi } from "vitest";
import { toApiError } from "#core/api/api-error.ts";
import { ErrorState } from "./states.tsx";

// Runs even if a test fails halfway, so the fake clock can't affect the next one.
afterEach(() => vi.useRealTimers());

const renderError = (status: number, detail?: unknown, retryAfter?: string, onRetry = vi.fn()) => {
  render(
    <MemoryRouter>
      <ErrorState
        error={toApiError(status, { detail }, retryAfter)}
        onRetry={onRetry}
        dataName="your plan"
        recordType="upload"
        back={{ href: "/listings/bulk", label: "All uploads" }}
      />
    </MemoryRouter>,
  );
  return onRetry;
};

// The last value is the label of the only button or link, or null for none. `onRetry` and `back`
// are passed in each case, so null also shows that the notice leaves them out.
test.each([
  ["no access to a demo action", 403, { code: "demo_workspace" }, "You don't have access to this", null],
  ["a missing source", 424, { capability: "keepa" }, "Connection needed: Keepa", "Go to Integrations"],
  ["a setup code, whatever the status", 424, { code: "writer_disabled" }, "Not set up yet", "Open Settings"],
  ["a refusal", 422, "Too many rows", "This couldn't be done", null],
  ["a temporary error", 503, undefined, "Couldn't load your plan", "Try again"],
  ["a permanent error", 503, { retryable: false }, "This couldn't be done", null],
  ["a missing record", 404, undefined, "This upload doesn't exist or was deleted", "All uploads"],
  [
    "a second factor",
    401,
    "MULTI-FACTOR AUTHENTICATION REQUIRED.",
    "Multi-factor authentication required",
    "Sign in again",
  ],
])("%s", (_name, status, detail, title, action) => {
  renderError(status, detail);
  expect(screen.getByText(title)).toBeDefined();
  const actions = [...screen.queryAllByRole("button"), ...screen.queryAllByRole("link")];
  expect(actions.map((element) => element.textContent)).toEqual(action ? [action] : []);
});

test("the retry button waits as long as the service asks", () => {
  vi.useFakeTimers();
  const onRetry = renderError(429, undefined, "2");
  const button = screen.getByRole<HTMLButtonElement>("button");
  expect([button.textContent, button.disabled]).toEqual(["Retry in 2s", true]);
  // Each second needs its own `act`, because the next timer is only set once React has rendered
  // the new count.
  act(() => vi.advanceTimersByTime(1000));
  expect(button.textContent).toBe("Retry in 1s");
  act(() => vi.advanceTimersByTime(1000));
  expect([button.textContent, button.disabled]).toEqual(["Retry", false]);
  // Reaching zero only enables the button. The retry itself takes a click.
  expect(onRetry).not.toHaveBeenCalled();
  fireEvent.click(button);
  expect(onRetry).toHaveBeenCalledOnce();
});
