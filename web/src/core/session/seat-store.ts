import { createStore } from "#core/page/store.ts";
import { currentSeat, sessionStore, wasSessionCutOff } from "./session-store.ts";

/** State for as long as one person works in one workspace: an expired session leaves it alone, signing out ends it. */
export function createSeatStore<T>(initial: T) {
  const store = createStore(initial);
  let seat = currentSeat();
  sessionStore.subscribe(() => {
    if (wasSessionCutOff()) return;
    const now = currentSeat();
    // The workspace may be known only later.
    const isLeft = seat.workspaceId !== null && seat.workspaceId !== now.workspaceId;
    if (isLeft || seat.email !== now.email) store.set(initial);
    seat = now;
  });
  return store;
}
