import { createStore } from "#core/page/store.ts";
import { getUserAndWorkspace, sessionStore, wasSessionCutOff } from "./session-store.ts";

/**
 * Creates a store that resets when the user signs out or switches to another workspace. An expired session doesn't
 * reset it.
 */
export function createWorkspaceStore<T>(initial: T) {
  const store = createStore(initial);
  let previous = getUserAndWorkspace();
  sessionStore.subscribe(() => {
    if (wasSessionCutOff()) return;
    const current = getUserAndWorkspace();
    // If no workspace was known before, the user hasn't left one.
    const hasLeftWorkspace = previous.workspaceId !== null && previous.workspaceId !== current.workspaceId;
    if (hasLeftWorkspace || previous.email !== current.email) store.set(initial);
    previous = current;
  });
  return store;
}
