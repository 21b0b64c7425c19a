import { createContext, useCallback, useContext, useLayoutEffect, useRef, useState } from "react";
import { type ClosingPart, guardLeaving } from "#core/session/leaving.ts";
import { useLatestCallback } from "./use-latest-callback.ts";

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

/** The part that its content stands in. */
export const InClosingPart = createContext<ClosingPart | undefined>(undefined);

/**
 * For what closes alone, such as a sheet or the details beside a list: its content goes into `InClosingPart`, and
 * whoever closes it asks `mayClose`. What hangs on the page's query says when a link closes it.
 */
export function useClosingPart(closesAt: ClosingPart["closesAt"] = () => false): ClosingPart {
  const outer = useContext(InClosingPart);
  const newest = useLatestCallback(closesAt);
  const [part] = useState({ outer, closesAt: newest });
  return part;
}

/**
 * While dirty, every way out of the page asks first and names `what`, such as "your settings". A page that
 * leaves by itself, after saving or deleting, calls the returned function right before.
 */
export function useLeaveGuard(dirty: boolean, what: string, isSent?: () => boolean): () => void {
  const release = useRef<() => void>(undefined);
  const keep = useContext(KeptForWork);
  const part = useContext(InClosingPart);
  useLayoutEffect(() => (dirty ? keep() : undefined), [dirty, keep]);
  useLayoutEffect(() => {
    if (!dirty) return;
    const unguard = guardLeaving(what, part, isSent);
    const releaseWindow = holdWindow();
    release.current = () => {
      unguard();
      releaseWindow();
    };
    return release.current;
  }, [dirty, what, part, isSent]);
  return useCallback(() => release.current?.(), []);
}
