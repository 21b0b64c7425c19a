import { type Location, useLocation } from "react-router";
import { sessionStore } from "./session-store.ts";

const reachedIn = new WeakMap<Location, number>();

/**
 * Whether somebody came to this address in this workspace. The address outlasts a change of workspace, but what it
 * runs by itself mustn't: the next one would pay for it.
 */
export function useReachedHere(): boolean {
  const location = useLocation();
  const { generation } = sessionStore.use();
  if (!reachedIn.has(location)) reachedIn.set(location, generation);
  return reachedIn.get(location) === generation;
}

/** For a choice that the address follows only once the page has changed. */
export function useReachHere(): () => void {
  const location = useLocation();
  return () => void reachedIn.set(location, sessionStore.get().generation);
}
