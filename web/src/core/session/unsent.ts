import { useMemo } from "react";
import { isRecord } from "#core/api/api-error.ts";
import { readStorageJson, writeStorage } from "#core/page/storage.ts";
import { getActiveWorkspaceId, sessionStore } from "./session-store.ts";

/** Automatically saved edits that the service may not have yet. They survive closing the window and signing out. */
export interface UnsentEdits {
  listIds(): string[];
  /** The stored value can be anything, so the caller has to check it. */
  get(id: string): unknown;
  /** Null removes the edit. */
  set(id: string, edit: object | null): void;
}

function createStoredEdits(key: string): UnsentEdits {
  const readAll = () => {
    const stored = readStorageJson(key);
    return isRecord(stored) ? stored : {};
  };
  return {
    listIds: () => Object.keys(readAll()),
    get: (id) => readAll()[id],
    set(id, edit) {
      const { [id]: _, ...others } = readAll();
      const next = edit ? { ...others, [id]: edit } : others;
      writeStorage(key, Object.keys(next).length > 0 ? JSON.stringify(next) : null);
    },
  };
}

/** Like `useUnsentEdits`, but only keeps the edits in memory. Use it until the user and the workspace are known. */
export function createInMemoryEdits(): UnsentEdits {
  const edits = new Map<string, object>();
  return {
    listIds: () => [...edits.keys()],
    get: (id) => edits.get(id),
    set: (id, edit) => void (edit ? edits.set(id, edit) : edits.delete(id)),
  };
}

const KINDS = ["leads", "boxes"] as const;
type EditKind = (typeof KINDS)[number];

function getStorageKey(kind: EditKind): string | null {
  const { authState } = sessionStore.get();
  const workspaceId = getActiveWorkspaceId();
  return authState?.signedIn && workspaceId
    ? `zq.unsent.v1:${kind}:${authState.email ?? ""}:${workspaceId}`
    : null;
}

/** Returns the unsent edits of this user in this workspace, or null until the workspace is known. */
export function useUnsentEdits(kind: EditKind): UnsentEdits | null {
  sessionStore.use();
  const key = getStorageKey(kind);
  return useMemo(() => (key ? createStoredEdits(key) : null), [key]);
}

export const hasUnsentEdits = (): boolean =>
  KINDS.some((kind) => {
    const key = getStorageKey(kind);
    return key !== null && createStoredEdits(key).listIds().length > 0;
  });
