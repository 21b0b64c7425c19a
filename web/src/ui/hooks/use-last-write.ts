import { useEffect } from "react";
import { beforeLeaving } from "#core/session/leaving.ts";
import { useLatestCallback } from "./use-latest-callback.ts";

/** For a field that saves when it is left: one that goes with the focus in it, or with the window, gets no blur. */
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
