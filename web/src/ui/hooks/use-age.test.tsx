/*
 * Renders a relative time with fake timers and a mocked `document.hidden`, and checks that the
 * text follows the clock only while the window is visible.
 */
import { act, render, screen } from "@testing-library/react";
import { expect, onTestFinished, test, vi } from "vitest";
import { RelativeTime } from "../display/relative-time.tsx";

const MINUTE = 60_000;

test("updates an age every minute, and when a hidden window is shown again", () => {
  vi.useFakeTimers({ now: Date.parse("2026-03-09T12:00:00Z") });
  onTestFinished(() => void vi.useRealTimers());
  const hidden = vi.spyOn(document, "hidden", "get").mockReturnValue(false);
  const setHidden = (isHidden: boolean) => {
    hidden.mockReturnValue(isHidden);
    act(() => void document.dispatchEvent(new Event("visibilitychange")));
  };
  const advanceTime = (ms: number) => act(() => vi.advanceTimersByTime(ms));

  const { unmount } = render(<RelativeTime timestamp="2026-03-09T11:00:00Z" />);
  screen.getByText("1 hour ago");
  advanceTime(60 * MINUTE);
  screen.getByText("2 hours ago");

  setHidden(true);
  advanceTime(24 * 60 * MINUTE);
  screen.getByText("2 hours ago");
  // No interval ran while the window was hidden, so only this event can refresh the text. It is
  // now 13:00 on the next day, 26 hours after the timestamp.
  setHidden(false);
  screen.getByText("yesterday");

  unmount();
  expect(vi.getTimerCount()).toBe(0);
});
