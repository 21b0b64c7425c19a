import { useEffect } from "react";
import { onBeforeLeave } from "#core/session/leaving.ts";
import { useLatestCallback } from "./use-latest-callback.ts";

/**
 * For a field that saves when it loses the focus. Also saves if the field is removed or the window closes, because the
 * browser doesn't fire a blur event in these cases.
 */
export function useSaveOnLeave(save: () => void): void {
  const latestSave = useLatestCallback(save);
  useEffect(() => {
    const stopGuarding = onBeforeLeave(latestSave);
    return () => {
      stopGuarding();
      latestSave();
    };
  }, [latestSave]);
}
