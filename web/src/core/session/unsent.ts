import { useMemo } from "react";
import { isRecord } from "../api/api-error.ts";
import { useAuth } from "./desktop-auth-context.tsx";
import { readStorageJson, writeStorage } from "./storage.ts";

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

/** Those of this person in this workspace. Null while it isn't known which one the service has opened. */
export function useUnsent(kind: "leads" | "boxes" | "items"): Unsent | null {
  const { session, me } = useAuth();
  const workspaceId = session?.organizationId ?? me?.organization_id;
  const key = session && workspaceId && `zq.unsent.v1:${kind}:${session.email}:${workspaceId}`;
  return useMemo(() => (key ? unsentUnder(key) : null), [key]);
}
