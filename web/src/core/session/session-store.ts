import { setAuthProvider } from "#core/api/client.ts";
import { setDataMode } from "#core/api/data-mode.ts";
import { desktopBridge } from "#core/api/desktop-bridge.ts";
import { readStorage, writeStorage } from "#core/page/storage.ts";
import { createStore } from "#core/page/store.ts";
import type { AuthState } from "#shared/ipc.ts";
import { sendLastWrites } from "./leaving.ts";

const WORKSPACE_KEY = "zq.desktop.org.v1";
/** Earlier versions kept one workspace for the whole computer, and here whose it was. */
const CHOOSER_KEY = "zq.desktop.org-chooser.v1";

interface SessionSnapshot {
  /** The last accepted state of the host's session; null until one arrived. */
  host: AuthState | null;
  /** The one chosen, or last used at this computer. Null for who has none, and begins where the service puts them. */
  workspaceId: string | null;
  /** Where the service put them. Apart, as the person's record would be read again under another id. */
  given?: string;
  /** Rises whenever the session or the workspace changes. */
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

/** Each person has one: others may sign in on this computer. */
const keyFor = (host: AuthState | null) => `${WORKSPACE_KEY}:${host?.email ?? ""}`;

function lastUsed(host: AuthState): string | null {
  const isTheirs = [null, host.email].includes(readStorage(CHOOSER_KEY));
  return readStorage(keyFor(host)) ?? (isTheirs ? readStorage(WORKSPACE_KEY) : null);
}

/**
 * Requests name it from now on, also after the next start. Else the service would move somebody who is removed, or has
 * chosen another one on another computer, on to the next one, unseen.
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

/** Follows the host's session for the rest of the page's life. Called once, before anything is drawn. */
export function followHostSession(): void {
  const { auth } = desktopBridge();
  auth.onChange(acceptHostState);
  auth.state().then(acceptHostState);
}

/** Takes over a state of the host unless a newer one is known: answers and events may overtake each other. */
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

/** Nobody is signed in, and not by their own wish. */
export function wasSessionCutOff(): boolean {
  const { host } = sessionStore.get();
  return host !== null && !host.signedIn && host.endReason !== "signout";
}

let untoldRefusal: string | null = null;

/** The workspace that was closed to the person at the last change, if one was; it says so once. */
export function takeRefusal(): string | null {
  const refusal = untoldRefusal;
  untoldRefusal = null;
  return refusal;
}

/** The very next request carries the new workspace. */
export function chooseWorkspace(workspaceId: string | null, { refused = false } = {}): void {
  sendLastWrites();
  const { host, generation } = sessionStore.get();
  untoldRefusal = refused ? workspaceInUse() : null;
  setDataMode(null);
  writeStorage(keyFor(host), workspaceId);
  sessionStore.set({ host, workspaceId, generation: generation + 1 });
}

/**
 * Work that goes on for a while asks the answer whether the person and the workspace it began with are still
 * there, and ends silently when not.
 */
export function rememberSession(): () => boolean {
  const { generation } = sessionStore.get();
  return () => generation === sessionStore.get().generation;
}
