import { createStore } from "#core/page/store.ts";
import { currentSeat, sessionStore, wasSessionCutOff } from "./session-store.ts";

/**
 * Creates a store that lasts while a user works in a workspace. An expired session doesn't reset it, but signing out
 * does.
 */
export function createSeatStore<T>(initial: T) {
  const store = createStore(initial);
  let seat = currentSeat();
  sessionStore.subscribe(() => {
    if (wasSessionCutOff()) return;
    const now = currentSeat();
    // The workspace may only become known later.
    const isLeft = seat.workspaceId !== null && seat.workspaceId !== now.workspaceId;
    if (isLeft || seat.email !== now.email) store.set(initial);
    seat = now;
  });
  return store;
}
