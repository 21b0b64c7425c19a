import { useCallback, useInsertionEffect, useRef } from "react";

/**
 * Returns a function that stays the same between renders, but always calls the latest `callback`. Don't call it while
 * rendering.
 */
export function useLatestCallback<Args extends unknown[], Result>(callback: (...args: Args) => Result) {
  const latest = useRef(callback);
  useInsertionEffect(() => {
    latest.current = callback;
  });
  return useCallback((...args: Args) => latest.current(...args), []);
}
