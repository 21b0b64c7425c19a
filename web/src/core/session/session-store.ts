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
  authState: AuthState | null;
  /** The workspace that the user has chosen or last used on this computer. If it is null, the service decides. */
  workspaceId: string | null;
  /**
   * The workspace that the service has chosen. It isn't stored in `workspaceId`, because changing that would refetch
   * the user's record.
   */
  assignedWorkspaceId?: string;
  /** Increases whenever the session or the workspace changes. */
  generation: number;
}

export const sessionStore = createStore<SessionSnapshot>({
  authState: null,
  workspaceId: null,
  generation: 0,
});

export function getActiveWorkspaceId(): string | null {
  const { workspaceId, assignedWorkspaceId } = sessionStore.get();
  return workspaceId ?? assignedWorkspaceId ?? null;
}

export const getUserAndWorkspace = () => ({
  email: sessionStore.get().authState?.email ?? null,
  workspaceId: getActiveWorkspaceId(),
});

/** Each user has their own key, because several people may sign in on this computer. */
const getWorkspaceKey = (authState: AuthState | null) => `${WORKSPACE_KEY}:${authState?.email ?? ""}`;

function readLastWorkspace(authState: AuthState): string | null {
  const chooserEmail = readStorage(CHOOSER_KEY);
  const wasChosenByUser = chooserEmail === null || chooserEmail === authState.email;
  return readStorage(getWorkspaceKey(authState)) ?? (wasChosenByUser ? readStorage(WORKSPACE_KEY) : null);
}

/**
 * Sends this workspace with all requests from now on, even after a restart. Otherwise, the service would silently move
 * users to another workspace after they are removed, or after they switch workspaces on another computer.
 */
export function pinWorkspace(assignedWorkspaceId: string): void {
  if (getActiveWorkspaceId()) return;
  const state = sessionStore.get();
  writeStorage(getWorkspaceKey(state.authState), assignedWorkspaceId);
  sessionStore.set({ ...state, assignedWorkspaceId });
}

setAuthProvider({
  getToken: () => null,
  getOrganizationId: getActiveWorkspaceId,
  getGeneration: () => sessionStore.get().generation,
});

/** Follows the host's session until the page closes. Call it once, before the first render. */
export function followHostSession(): void {
  const { auth } = desktopBridge();
  auth.onChange(acceptHostState);
  auth.state().then(acceptHostState);
}

/** Accepts a state from the host, unless a newer one is known. Responses and events can arrive in the wrong order. */
export function acceptHostState(authState: AuthState): boolean {
  const state = sessionStore.get();
  const previousHostGeneration = state.authState?.generation ?? Number.NEGATIVE_INFINITY;
  if (authState.generation < previousHostGeneration) return false;
  const isSameSession = authState.generation === previousHostGeneration;
  const generation = state.generation + 1;
  if (isSameSession) sessionStore.set({ ...state, authState });
  else if (authState.signedIn)
    sessionStore.set({ authState, workspaceId: readLastWorkspace(authState), generation });
  else sessionStore.set({ ...state, authState, generation });
  return true;
}

/** Whether the session ended without the user signing out. */
export function wasSessionCutOff(): boolean {
  const { authState } = sessionStore.get();
  return authState !== null && !authState.signedIn && authState.endReason !== "signout";
}

let lostWorkspaceId: string | null = null;

/** Returns the workspace that the user has just lost access to, or null. Each loss is only reported once. */
export function takeLostWorkspaceId(): string | null {
  const workspaceId = lostWorkspaceId;
  lostWorkspaceId = null;
  return workspaceId;
}

/** Switches to another workspace. The next request already uses it. */
export function chooseWorkspace(
  workspaceId: string | null,
  { hasLostAccess = false }: { hasLostAccess?: boolean } = {},
): void {
  sendLastWrites();
  const { authState, generation } = sessionStore.get();
  lostWorkspaceId = hasLostAccess ? getActiveWorkspaceId() : null;
  setDataMode(null);
  writeStorage(getWorkspaceKey(authState), workspaceId);
  sessionStore.set({ authState, workspaceId, generation: generation + 1 });
}

/**
 * Returns a function that checks whether the user and the workspace are still the same. Long-running work uses it to
 * stop silently if they aren't.
 */
export function createSessionCheck(): () => boolean {
  const { generation } = sessionStore.get();
  return () => generation === sessionStore.get().generation;
}
