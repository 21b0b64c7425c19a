import { createStore } from "#core/page/store.ts";
import { currentSeat, sessionStore, wasSessionCutOff } from "./session-store.ts";

/**
 * Creates a store that resets when the user signs out or switches to another workspace. An expired session doesn't
 * reset it.
 */
export function createSeatStore<T>(initial: T) {
  const store = createStore(initial);
  let seat = currentSeat();
  sessionStore.subscribe(() => {
    if (wasSessionCutOff()) return;
    const now = currentSeat();
    // If no workspace was known before, the user hasn't left one.
    const isLeft = seat.workspaceId !== null && seat.workspaceId !== now.workspaceId;
    if (isLeft || seat.email !== now.email) store.set(initial);
    seat = now;
  });
  return store;
}
