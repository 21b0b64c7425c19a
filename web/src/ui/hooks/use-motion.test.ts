/*
 * Checks the count's start, middle and end by moving faked animation frames and a faked clock by
 * hand.
 */
import { act, renderHook } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { useCountUp } from "./use-motion.ts";

const setMotionAllowed = (matches: boolean) =>
  vi.stubGlobal("matchMedia", () => ({ matches, addEventListener() {}, removeEventListener() {} }));

beforeEach(() => {
  vi.useFakeTimers({ toFake: ["requestAnimationFrame", "cancelAnimationFrame", "performance"] });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("with reduced motion, shows the final value immediately", () => {
  setMotionAllowed(false);
  expect(renderHook(() => useCountUp(1200)).result.current).toBe(1200);
});

test("an interrupted count starts again from the last value it finished on", () => {
  setMotionAllowed(true);
  const { result, rerender } = renderHook(({ value }) => useCountUp(value), { initialProps: { value: 100 } });
  expect(result.current).toBe(0);
  // Half of 900 ms gives about 87, because the count slows down towards its end.
  act(() => vi.advanceTimersByTime(450));
  expect(result.current).toBeGreaterThan(50);

  rerender({ value: 50 });
  // The interrupted count never finished, so this one starts from 0 again and has reached about 5.
  // Starting from 87 would fail here.
  act(() => vi.advanceTimersByTime(32));
  expect(result.current).toBeLessThan(10);
  act(() => vi.advanceTimersByTime(900));
  expect(result.current).toBe(50);
});
