import { useEffect, useState } from "react";
import { useLocation } from "react-router";
import type { createWorkspaceStore } from "#core/session/workspace-store.ts";

/** The typed values, by history entry. Back restores them, and a new link starts fresh. */
type HistoryStore<Value> = ReturnType<typeof createWorkspaceStore<Record<string, Value>>>;

/** Like `useState`, but Back and Forward restore what was typed. */
export function useHistoryState<State>(store: HistoryStore<State>, createInitial: () => NoInfer<State>) {
  const { key } = useLocation();
  const [value, setValue] = useState<State>(() => store.get()[key] ?? createInitial());
  useEffect(() => store.set({ ...store.get(), [key]: value }), [store, key, value]);
  return [value, setValue] as const;
}
