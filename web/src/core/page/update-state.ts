import { useEffect } from "react";
import { desktopBridge } from "#core/api/desktop-bridge.ts";
import type { UpdateState } from "#shared/ipc.ts";
import { createStore } from "./store.ts";

const store = createStore<UpdateState | null>(null);
let isSubscribed = false;

/** Applies the state that an updater action has returned, without waiting for the event. */
export const acceptUpdateState: (state: UpdateState) => void = store.set;

/** Returns the updater's current state, or null until the host has responded. */
export function useUpdateState(): UpdateState | null {
  useEffect(() => {
    if (isSubscribed) return;
    isSubscribed = true;
    const { updates } = desktopBridge();
    updates.onChange(acceptUpdateState);
    updates.state().then(acceptUpdateState, () => {});
  }, []);
  return store.use();
}
