/*
 * Reads the system's motion setting and lets a number count towards its target only while motion
 * is allowed. The setting is an effect dependency of the count, so a change to it stops a running
 * count or starts a new one.
 */
import { useEffect, useRef, useState, useSyncExternalStore } from "react";
import { clamp } from "#shared/arithmetic.ts";

const getMotionQuery = () => globalThis.matchMedia?.("(prefers-reduced-motion: no-preference)");

function subscribe(notify: () => void) {
  const query = getMotionQuery();
  query?.addEventListener("change", notify);
  return () => query?.removeEventListener("change", notify);
}

/** False if the system is set to reduce motion. */
export const isMotionAllowed = () => getMotionQuery()?.matches ?? false;
export const useMotionAllowed = () => useSyncExternalStore(subscribe, isMotionAllowed);

/** Counts up to `value`. The numbers in between have decimals, so round or format them. */
export function useCountUp(value: number | null, duration = 900): number | null {
  const isAnimated = useMotionAllowed() && typeof requestAnimationFrame === "function";
  const [displayed, setDisplayed] = useState(0);
  const lastFinished = useRef(0);

  useEffect(() => {
    if (!isAnimated || value === null) {
      // Recorded here too, so that a later count starts from the value on screen. Null counts as
      // 0.
      lastFinished.current = value ?? 0;
      setDisplayed(lastFinished.current);
      return;
    }
    const from = lastFinished.current;
    const start = performance.now();
    const step = (now: number) => {
      const progress = clamp((now - start) / duration, 0, 1);
      // An interrupted count never gets here and so leaves the starting point unchanged.
      if (progress === 1) lastFinished.current = value;
      else frame = requestAnimationFrame(step);
      // Half way through the time, 1 - 0.5³ = 0.875 of the distance is covered.
      const easedProgress = 1 - (1 - progress) ** 3;
      setDisplayed(progress === 1 ? value : from + (value - from) * easedProgress);
    };
    let frame = requestAnimationFrame(step);
    return () => cancelAnimationFrame(frame);
  }, [value, duration, isAnimated]);

  return isAnimated && value !== null ? displayed : value;
}
