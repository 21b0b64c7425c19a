import { useEffect } from "react";
import { desktopBridge } from "#core/api/desktop-bridge.ts";
import type { UpdateState } from "#shared/ipc.ts";
import { createStore } from "./store.ts";

const store = createStore<UpdateState | null>(null);
let following = false;

/** Takes over what an action of the updater answered, ahead of its event. */
export const acceptUpdateState: (state: UpdateState) => void = store.set;

/** The updater's state, live; null until the host has told it. */
export function useUpdateState(): UpdateState | null {
  useEffect(() => {
    if (following) return;
    following = true;
    const { updates } = desktopBridge();
    updates.onChange(acceptUpdateState);
    updates.state().then(acceptUpdateState, () => {});
  }, []);
  return store.use();
}
