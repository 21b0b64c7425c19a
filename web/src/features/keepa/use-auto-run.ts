import { useCallback, useEffect, useRef } from "react";

/**
 * Calls `run` once for each new key. After a manual run, pass its key to the returned function, so that it doesn't run
 * again automatically. Pass null to let the last key run again.
 */
export function useAutoRun(key: string | null, run: () => void, enabled = true) {
  const lastKey = useRef<string | null>(null);
  useEffect(() => {
    if (!enabled || key === null || key === lastKey.current) return;
    lastKey.current = key;
    run();
  });
  return useCallback((newKey: string | null) => {
    lastKey.current = newKey;
  }, []);
}
