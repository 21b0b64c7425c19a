import { useMemo } from "react";
import { isRecord } from "#core/api/api-error.ts";
import { readStorageJson, writeStorage } from "#core/page/storage.ts";
import { sessionStore, workspaceInUse } from "./session-store.ts";

/** Automatically saved edits that the service may not have yet. They survive closing the window and signing out. */
export interface Unsent {
  ids(): string[];
  /** The stored value can be anything, so the caller has to check it. */
  get(id: string): unknown;
  /** Null removes the edit. */
  set(id: string, edit: object | null): void;
}

function unsentUnder(key: string): Unsent {
  const all = () => {
    const stored = readStorageJson(key);
    return isRecord(stored) ? stored : {};
  };
  return {
    ids: () => Object.keys(all()),
    get: (id) => all()[id],
    set(id, edit) {
      const { [id]: _, ...others } = all();
      const next = edit ? { ...others, [id]: edit } : others;
      writeStorage(key, Object.keys(next).length > 0 ? JSON.stringify(next) : null);
    },
  };
}

/** Like `useUnsent`, but only keeps the edits in memory. Use it until the user and the workspace are known. */
export function unsentInMemory(): Unsent {
  const edits = new Map<string, object>();
  return {
    ids: () => [...edits.keys()],
    get: (id) => edits.get(id),
    set: (id, edit) => void (edit ? edits.set(id, edit) : edits.delete(id)),
  };
}

const KINDS = ["leads", "boxes"] as const;
type Kind = (typeof KINDS)[number];

function keyOf(kind: Kind): string | null {
  const { host } = sessionStore.get();
  const workspaceId = workspaceInUse();
  return host?.signedIn && workspaceId ? `zq.unsent.v1:${kind}:${host.email ?? ""}:${workspaceId}` : null;
}

/** Returns the unsent edits of this user in this workspace, or null until the workspace is known. */
export function useUnsent(kind: Kind): Unsent | null {
  sessionStore.use();
  const key = keyOf(kind);
  return useMemo(() => (key ? unsentUnder(key) : null), [key]);
}

export const hasUnsentEdits = (): boolean =>
  KINDS.some((kind) => {
    const key = keyOf(kind);
    return key !== null && unsentUnder(key).ids().length > 0;
  });
