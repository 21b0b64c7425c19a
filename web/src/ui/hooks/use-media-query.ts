/*
 * Reads the browser's current answer during render, so no stored copy can go stale.
 */
import { useCallback, useSyncExternalStore } from "react";

/** Whether the window matches a media query. */
export function useMediaQuery(query: string): boolean {
  // Stays the same until `query` changes; otherwise React would resubscribe after each render.
  const subscribe = useCallback(
    (notify: () => void) => {
      const list = window.matchMedia(query);
      list.addEventListener("change", notify);
      return () => list.removeEventListener("change", notify);
    },
    [query],
  );
  return useSyncExternalStore(subscribe, () => window.matchMedia(query).matches);
}
