import { createContext, useCallback, useContext, useLayoutEffect, useRef } from "react";
import { guardLeaving } from "#core/session/leaving.ts";

/** Makes closing or reloading the window ask first, until the returned function is called. */
function holdWindow(): () => void {
  const hold = (event: Event) => event.preventDefault();
  window.addEventListener("beforeunload", hold);
  return () => window.removeEventListener("beforeunload", hold);
}

/** For work that is still saved when its page is left, but not when the window goes. */
export function useHeldWindow(dirty: boolean): void {
  useLayoutEffect(() => (dirty ? holdWindow() : undefined), [dirty]);
}

/** What a look at another tab would take away stays until the returned function is called. */
export const KeptForWork = createContext(() => () => {});

/**
 * While dirty, every way out of the page asks first and names `what`, such as "your settings". A page that
 * leaves by itself, after saving or deleting, calls the returned function right before.
 */
export function useLeaveGuard(dirty: boolean, what: string): () => void {
  const release = useRef<() => void>(undefined);
  const keep = useContext(KeptForWork);
  useLayoutEffect(() => (dirty ? keep() : undefined), [dirty, keep]);
  useLayoutEffect(() => {
    if (!dirty) return;
    const unguard = guardLeaving(what);
    const releaseWindow = holdWindow();
    release.current = () => {
      unguard();
      releaseWindow();
    };
    return release.current;
  }, [dirty, what]);
  return useCallback(() => release.current?.(), []);
}
