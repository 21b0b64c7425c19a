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

/** Calls until the returned function is called; a hidden window rests, and catches up as it is shown. */
export function eachMinute(reader: () => void): () => void {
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

/** What `read` makes of the present time. A minute in which that changes redraws the component. */
export const useAsTimePasses = <Value extends string | number | boolean | null | undefined>(
  read: () => Value,
): Value => useSyncExternalStore(eachMinute, read);

/** The start of this computer's day. */
export function useToday(): Date {
  const midnight = useAsTimePasses(() => new Date().setHours(0, 0, 0, 0));
  return useMemo(() => new Date(midnight), [midnight]);
}

/** "3 hours ago", for as long as that is true. */
export const useAge = (time: string | null | undefined) => useAsTimePasses(() => formatRelativeTime(time));
