import { useLocation } from "react-router";
import { sessionStore } from "./session-store.ts";
import { createStore } from "./store.ts";

/** By the keys of the history's entries: Back leads to the same one. */
const reachedIn = createStore<Record<string, number>>({});

function reach(key: string): void {
  reachedIn.set({ ...reachedIn.get(), [key]: sessionStore.get().generation });
}

/**
 * Whether somebody came to this address in this workspace. The address outlasts a change of workspace, but what it
 * runs by itself mustn't: the next one would pay for it.
 */
export function useReachedHere(): boolean {
  const { key } = useLocation();
  const { generation } = sessionStore.use();
  if (!(key in reachedIn.get())) reach(key);
  return reachedIn.get()[key] === generation;
}

/** For a choice that the address follows only once the page has changed. */
export function useReachHere(): () => void {
  const { key } = useLocation();
  return () => reach(key);
}
