import type { AuthState, Seat } from "#shared/ipc.ts";
import { setAuthProvider } from "../api/client.ts";
import { setDataMode } from "../api/data-mode.ts";
import { desktopBridge } from "../api/desktop-bridge.ts";
import { sendLastWrites } from "./leaving.ts";
import { readStorage, writeStorage } from "./storage.ts";
import { createStore } from "./store.ts";

const WORKSPACE_KEY = "zq.desktop.org.v1";
/** The address of who chose it: others may sign in on this computer. */
const CHOOSER_KEY = "zq.desktop.org-chooser.v1";

interface SessionSnapshot {
  /** The last accepted state of the host's session; null until one arrived. */
  host: AuthState | null;
  /** The last choice on this computer; null where it isn't known whose it is. */
  choice: { workspaceId: string | null; email: string | null };
  /** The chosen one. Others than its chooser begin where the service puts them. */
  workspaceId: string | null;
  /** The one that the service gave somebody who has chosen none. They go on in it after signing in again. */
  given?: { workspaceId: string; email: string | null };
  /** Rises whenever the session or the workspace changes. */
  generation: number;
}

const stored = { workspaceId: readStorage(WORKSPACE_KEY) || null, email: readStorage(CHOOSER_KEY) };

export const sessionStore = createStore<SessionSnapshot>({
  host: null,
  choice: stored,
  workspaceId: stored.workspaceId,
  generation: 0,
});

export function workspaceInUse(): string | null {
  const { host, workspaceId, given } = sessionStore.get();
  return workspaceId ?? (given && given.email === host?.email ? given.workspaceId : null);
}

export const currentSeat = (): Seat => ({
  email: sessionStore.get().host?.email ?? null,
  workspaceId: workspaceInUse(),
});

function storeWorkspace(workspaceId: string | null, email: string | null): void {
  writeStorage(WORKSPACE_KEY, workspaceId || null);
  writeStorage(CHOOSER_KEY, email);
}

/**
 * Requests name it from now on, also after the next start. Else the service would move somebody who is removed, or has
 * chosen another one on another computer, on to the next one, unseen.
 */
export function keepToWorkspace(workspaceId: string): void {
  if (workspaceInUse()) return;
  const state = sessionStore.get();
  const email = state.host?.email ?? null;
  sessionStore.set({ ...state, given: { workspaceId, email } });
  if (!readStorage(WORKSPACE_KEY)) storeWorkspace(workspaceId, email);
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
  const { host: last, generation, workspaceId, ...kept } = sessionStore.get();
  if (last && host.generation < last.generation) return false;
  const changed = host.generation !== last?.generation;
  const { choice } = kept;
  const isTheirs = choice.email === null || choice.email === host.email;
  sessionStore.set({
    ...kept,
    host,
    workspaceId: host.signedIn ? (isTheirs ? choice.workspaceId : null) : workspaceId,
    generation: changed ? generation + 1 : generation,
  });
  return true;
}

/** Nobody is signed in, and not by their own wish. */
export function wasSessionCutOff(): boolean {
  const { host } = sessionStore.get();
  return host !== null && !host.signedIn && host.endReason !== "signout";
}

interface Refusal {
  workspaceId: string | null;
  /** Whether this person had it: it may be somebody else's choice that is left on this computer. */
  wasTheirs: boolean;
}

let untoldRefusal: Refusal | null = null;

/** What forced the last change of workspace on the person, if anything did; it says so once. */
export function takeRefusal(): Refusal | null {
  const refusal = untoldRefusal;
  untoldRefusal = null;
  return refusal;
}

/** The very next request carries the new workspace. */
export function chooseWorkspace(workspaceId: string | null, { refused = false } = {}): void {
  sendLastWrites();
  const { host, generation, choice, workspaceId: chosen } = sessionStore.get();
  const wasTheirs = !chosen || choice.email === host?.email;
  untoldRefusal = refused ? { workspaceId: workspaceInUse(), wasTheirs } : null;
  setDataMode(null);
  const email = (workspaceId && host?.email) || null;
  storeWorkspace(workspaceId, email);
  sessionStore.set({ host, choice: { workspaceId, email }, workspaceId, generation: generation + 1 });
}

/**
 * Work that goes on for a while asks the answer whether the person and the workspace it began with are still
 * there, and ends silently when not.
 */
export function rememberSession(): () => boolean {
  const { generation } = sessionStore.get();
  return () => generation === sessionStore.get().generation;
}
