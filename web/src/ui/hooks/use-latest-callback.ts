import { useCallback, useInsertionEffect, useRef } from "react";

/** A function that stays the same and always does what the newest `callback` does. Not for use while drawing. */
export function useLatestCallback<Args extends unknown[], Result>(callback: (...args: Args) => Result) {
  const newest = useRef(callback);
  useInsertionEffect(() => {
    newest.current = callback;
  });
  return useCallback((...args: Args) => newest.current(...args), []);
}
