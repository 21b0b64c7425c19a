import { useCallback, useEffect, useRef } from "react";
import { useReachedHere } from "#core/session/reached-here.ts";

/**
 * Runs once for each new key, but not for the one that stands there after a change of workspace. The function that
 * comes back notes the key of a run by hand, so that it starts no second one; called with null it forgets, so that
 * the same key runs again.
 */
export function useAutoRun(key: string | null, run: () => void, enabled = true) {
  const last = useRef(useReachedHere() ? null : key);
  useEffect(() => {
    if (!enabled || key === null || key === last.current) return;
    last.current = key;
    run();
  });
  return useCallback((ran: string | null) => {
    last.current = ran;
  }, []);
}
