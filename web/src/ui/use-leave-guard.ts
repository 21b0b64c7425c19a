import { useCallback, useLayoutEffect, useRef } from "react";
import { guardLeaving } from "#core/session/leaving.ts";

/**
 * While dirty, every way out of the page asks first and names `what`, such as "your settings". A page that
 * leaves by itself, after saving or deleting, calls the returned function right before.
 */
export function useLeaveGuard(dirty: boolean, what: string): () => void {
  const release = useRef<() => void>(undefined);
  useLayoutEffect(() => {
    if (!dirty) return;
    const holdWindow = (event: Event) => event.preventDefault();
    const unguard = guardLeaving(what);
    window.addEventListener("beforeunload", holdWindow);
    release.current = () => {
      unguard();
      window.removeEventListener("beforeunload", holdWindow);
    };
    return release.current;
  }, [dirty, what]);
  return useCallback(() => release.current?.(), []);
}
