import { useMemo, useSyncExternalStore } from "react";
import { MINUTE_MS } from "#shared/durations.ts";
import { formatRelativeTime } from "#shared/format.ts";

const readers = new Set<() => void>();
let timer: ReturnType<typeof setInterval> | undefined;

function tell(): void {
  for (const reader of readers) reader();
}

function tick(): void {
  clearInterval(timer);
  timer = undefined;
  if (readers.size === 0 || document.hidden) return;
  timer = setInterval(tell, MINUTE_MS);
}

function onVisibilityChange(): void {
  tick();
  if (!document.hidden) tell();
}

/**
 * Calls `reader` every minute, until the returned function is called. Pauses while the window is hidden, and calls
 * `reader` as soon as the window is visible again.
 */
function eachMinute(reader: () => void): () => void {
  if (readers.size === 0) document.addEventListener("visibilitychange", onVisibilityChange);
  readers.add(reader);
  if (!timer) tick();
  return () => {
    readers.delete(reader);
    if (readers.size > 0) return;
    document.removeEventListener("visibilitychange", onVisibilityChange);
    tick();
  };
}

/**
 * Returns the result of `read`, which depends on the current time. Calls it every minute, and rerenders the component
 * if the result has changed.
 */
export const useAsTimePasses = <Value extends string | number | boolean | null | undefined>(
  read: () => Value,
): Value => useSyncExternalStore(eachMinute, read);

/** Returns the start of the day in local time. Updates at midnight. */
export function useToday(): Date {
  const midnight = useAsTimePasses(() => new Date().setHours(0, 0, 0, 0));
  return useMemo(() => new Date(midnight), [midnight]);
}

/** Returns text such as "3 hours ago", and keeps it up to date. */
export const useAge = (time: string | null | undefined) => useAsTimePasses(() => formatRelativeTime(time));
