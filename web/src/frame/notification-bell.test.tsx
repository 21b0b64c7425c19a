/*
 * Checks the bell's label, its badge and its polling with a mocked summary request for each plane.
 * Real timers and the original functions are restored after each test.
 */
import { act, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { endpoints } from "#core/api/endpoints.ts";
import { renderFramePart } from "./frame-test-kit.tsx";
import { NotificationBell } from "./notification-bell.tsx";

afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

/**
 * An `Error` in place of a count makes that plane's request fail.
 */
const mockSummaries = (amazon: number | Error, keepa: number | Error) =>
  vi.spyOn(endpoints, "notificationSummary").mockImplementation(async (plane) => {
    const unread = plane === "keepa" ? keepa : amazon;
    if (typeof unread !== "number") throw unread;
    return { all: { total: unread, unread }, groups: {} };
  });

// A failed plane is left out, so the other's 3 still shows. The counts are added, and the label
// gives the exact 120 while the badge stops at `99+`. With nothing unread, there is no badge.
test.each([
  [3, new Error("Down"), "Notifications: 3 unread", "3"],
  [100, 20, "Notifications: 120 unread", "99+"],
  [0, 0, "Notifications", ""],
])("with %s and %s unread, the label is %j", async (amazon, keepa, label, badge) => {
  mockSummaries(amazon, keepa);
  renderFramePart(<NotificationBell />);
  expect((await screen.findByRole("link", { name: label })).textContent).toBe(badge);
});

test("refetches the summaries every minute, but not while the window is hidden", async () => {
  vi.useFakeTimers();
  const summaryRequest = mockSummaries(1, 1);
  renderFramePart(<NotificationBell />);
  await act(() => vi.advanceTimersByTimeAsync(60_000));
  // Two planes, each requested once at the start and once after 60 seconds, make four requests.
  expect(summaryRequest).toHaveBeenCalledTimes(4);
  // React Query reads `visibilityState` before each interval refetch, so three more minutes add no
  // requests.
  vi.spyOn(document, "visibilityState", "get").mockReturnValue("hidden");
  await act(() => vi.advanceTimersByTimeAsync(180_000));
  expect(summaryRequest).toHaveBeenCalledTimes(4);
});
