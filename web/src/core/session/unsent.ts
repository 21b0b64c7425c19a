import { useMemo } from "react";
import { isRecord } from "#core/api/api-error.ts";
import { readStorageJson, writeStorage } from "#core/page/storage.ts";
import { sessionStore, workspaceInUse } from "./session-store.ts";

/** Edits that save themselves, for as long as the service may not have them. They outlast window and session. */
export interface Unsent {
  ids(): string[];
  /** Whatever the storage holds: the reader checks it. */
  get(id: string): unknown;
  /** Null forgets it. */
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

/** For a page that doesn't know yet whose edits they are. */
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

/** Those of this person in this workspace. Null while it isn't known which one the service has opened. */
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
