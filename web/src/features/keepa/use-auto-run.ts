import { useCallback, useEffect, useRef } from "react";

/**
 * Runs once for each new key. The function that it returns notes the key of a run by hand, so that this key starts no
 * second one. Called with null, it forgets the last key, which then runs again.
 */
export function useAutoRun(key: string | null, run: () => void, enabled = true) {
  const last = useRef<string | null>(null);
  useEffect(() => {
    if (!enabled || key === null || key === last.current) return;
    last.current = key;
    run();
  });
  return useCallback((ran: string | null) => {
    last.current = ran;
  }, []);
}
