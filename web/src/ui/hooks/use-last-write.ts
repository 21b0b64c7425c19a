import { useEffect } from "react";
import { beforeLeaving } from "#core/session/leaving.ts";
import { useLatestCallback } from "./use-latest-callback.ts";

/**
 * For a field that saves when it loses the focus. Also saves if the field is removed or the window closes, because the
 * browser doesn't fire a blur event in these cases.
 */
export function useLastWrite(write: () => void): void {
  const send = useLatestCallback(write);
  useEffect(() => {
    const stopGuarding = beforeLeaving(send);
    return () => {
      stopGuarding();
      send();
    };
  }, [send]);
}
