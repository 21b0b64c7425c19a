import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import { useAutoRun } from "../use-auto-run.ts";

/**
 * Runs when the inputs have stood still for a while. The function that comes back runs at once, in place of that, as
 * somebody who pressed a button wants it.
 */
export function useSettledRun(
  inputs: unknown,
  delayMs: number,
  run: (isPressed: boolean) => void,
  enabled: boolean,
) {
  const key = JSON.stringify(inputs);
  const isSettled = useDebouncedValue(key, delayMs) === key;
  const markRun = useAutoRun(key, () => run(false), enabled && isSettled);
  return () => {
    markRun(key);
    run(true);
  };
}
