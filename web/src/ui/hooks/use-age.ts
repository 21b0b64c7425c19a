import { useMemo, useSyncExternalStore } from "react";
import { MINUTE_MS } from "#shared/durations.ts";
import { formatRelativeTime } from "#shared/format.ts";

const listeners = new Set<() => void>();
let timer: ReturnType<typeof setInterval> | undefined;

function notifyListeners(): void {
  for (const listener of listeners) listener();
}

function restartTimer(): void {
  clearInterval(timer);
  timer = undefined;
  if (listeners.size === 0 || document.hidden) return;
  timer = setInterval(notifyListeners, MINUTE_MS);
}

function onVisibilityChange(): void {
  restartTimer();
  if (!document.hidden) notifyListeners();
}

/**
 * Calls `listener` every minute, until the returned function is called. Pauses while the window is hidden, and calls
 * `listener` as soon as the window is visible again.
 */
function subscribeToMinutes(listener: () => void): () => void {
  if (listeners.size === 0) document.addEventListener("visibilitychange", onVisibilityChange);
  listeners.add(listener);
  if (!timer) restartTimer();
  return () => {
    listeners.delete(listener);
    if (listeners.size > 0) return;
    document.removeEventListener("visibilitychange", onVisibilityChange);
    restartTimer();
  };
}

/**
 * Returns the result of `read`, which depends on the current time. Calls it every minute, and rerenders the component
 * if the result has changed.
 */
export const useTimeBasedValue = <Value extends string | number | boolean | null | undefined>(
  read: () => Value,
): Value => useSyncExternalStore(subscribeToMinutes, read);

/** Returns the start of the day in local time. Updates at midnight. */
export function useToday(): Date {
  const midnight = useTimeBasedValue(() => new Date().setHours(0, 0, 0, 0));
  return useMemo(() => new Date(midnight), [midnight]);
}

/** Returns text such as "3 hours ago", and keeps it up to date. */
export const useAge = (time: string | null | undefined) => useTimeBasedValue(() => formatRelativeTime(time));
