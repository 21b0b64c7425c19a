import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import { useAutoRun } from "../use-auto-run.ts";

/**
 * Calls `run` once the inputs haven't changed for a while. The returned function calls it immediately, for example when
 * the user presses a button.
 */
export function useDebouncedRun(
  inputs: unknown,
  delayMs: number,
  run: (start: { isUserStarted: boolean }) => void,
  enabled: boolean,
) {
  const key = JSON.stringify(inputs);
  const isSettled = useDebouncedValue(key, delayMs) === key;
  const markAsRun = useAutoRun(key, () => run({ isUserStarted: false }), enabled && isSettled);
  return () => {
    markAsRun(key);
    run({ isUserStarted: true });
  };
}
