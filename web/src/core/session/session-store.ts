import { setAuthProvider } from "#core/api/client.ts";
import { setDataMode } from "#core/api/data-mode.ts";
import { desktopBridge } from "#core/api/desktop-bridge.ts";
import { readStorage, writeStorage } from "#core/page/storage.ts";
import { createStore } from "#core/page/store.ts";
import type { AuthState } from "#shared/ipc.ts";
import { sendLastWrites } from "./leaving.ts";

const WORKSPACE_KEY = "zq.desktop.org.v1";
/**
 * Earlier versions stored one workspace for the whole computer. This key contains the user who chose that workspace.
 */
const CHOOSER_KEY = "zq.desktop.org-chooser.v1";

interface SessionSnapshot {
  /** The last accepted state of the host's session, or null until there is one. */
  host: AuthState | null;
  /** The workspace that the user has chosen or last used on this computer. If it is null, the service decides. */
  workspaceId: string | null;
  /**
   * The workspace that the service has chosen. It isn't stored in `workspaceId`, because changing that would refetch
   * the user's record.
   */
  given?: string;
  /** Increases whenever the session or the workspace changes. */
  generation: number;
}

export const sessionStore = createStore<SessionSnapshot>({ host: null, workspaceId: null, generation: 0 });

export function workspaceInUse(): string | null {
  const { workspaceId, given } = sessionStore.get();
  return workspaceId ?? given ?? null;
}

export const currentSeat = () => ({
  email: sessionStore.get().host?.email ?? null,
  workspaceId: workspaceInUse(),
});

/** Each user has their own key, because several people may sign in on this computer. */
const keyFor = (host: AuthState | null) => `${WORKSPACE_KEY}:${host?.email ?? ""}`;

function lastUsed(host: AuthState): string | null {
  const isTheirs = [null, host.email].includes(readStorage(CHOOSER_KEY));
  return readStorage(keyFor(host)) ?? (isTheirs ? readStorage(WORKSPACE_KEY) : null);
}

/**
 * Sends this workspace with all requests from now on, even after a restart. Otherwise, the service would silently move
 * users to another workspace after they are removed, or after they switch workspaces on another computer.
 */
export function keepToWorkspace(given: string): void {
  if (workspaceInUse()) return;
  const state = sessionStore.get();
  writeStorage(keyFor(state.host), given);
  sessionStore.set({ ...state, given });
}

setAuthProvider({
  getToken: () => null,
  getOrganizationId: workspaceInUse,
  getGeneration: () => sessionStore.get().generation,
});

/** Follows the host's session until the page closes. Call it once, before the first render. */
export function followHostSession(): void {
  const { auth } = desktopBridge();
  auth.onChange(acceptHostState);
  auth.state().then(acceptHostState);
}

/** Accepts a state from the host, unless a newer one is known. Responses and events can arrive in the wrong order. */
export function acceptHostState(host: AuthState): boolean {
  const state = sessionStore.get();
  const { host: last } = state;
  if (last && host.generation < last.generation) return false;
  const generation = state.generation + 1;
  if (host.generation === last?.generation) sessionStore.set({ ...state, host });
  else if (host.signedIn) sessionStore.set({ host, workspaceId: lastUsed(host), generation });
  else sessionStore.set({ ...state, host, generation });
  return true;
}

/** Whether the session ended without the user signing out. */
export function wasSessionCutOff(): boolean {
  const { host } = sessionStore.get();
  return host !== null && !host.signedIn && host.endReason !== "signout";
}

let untoldRefusal: string | null = null;

/** Returns the workspace that the user has just lost access to, or null. Each loss is only reported once. */
export function takeRefusal(): string | null {
  const refusal = untoldRefusal;
  untoldRefusal = null;
  return refusal;
}

/** Switches to another workspace. The next request already uses it. */
export function chooseWorkspace(workspaceId: string | null, { refused = false } = {}): void {
  sendLastWrites();
  const { host, generation } = sessionStore.get();
  untoldRefusal = refused ? workspaceInUse() : null;
  setDataMode(null);
  writeStorage(keyFor(host), workspaceId);
  sessionStore.set({ host, workspaceId, generation: generation + 1 });
}

/**
 * Returns a function that checks whether the user and the workspace are still the same. Long-running work uses it to
 * stop silently if they aren't.
 */
export function rememberSession(): () => boolean {
  const { generation } = sessionStore.get();
  return () => generation === sessionStore.get().generation;
}
