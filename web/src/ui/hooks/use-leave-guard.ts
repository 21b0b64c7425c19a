import { createContext, useCallback, useContext, useLayoutEffect, useRef, useState } from "react";
import { type ClosingPart, guardLeaving } from "#core/session/leaving.ts";
import { useLatestCallback } from "./use-latest-callback.ts";

/** Makes the browser ask before the window is closed or reloaded, until the returned function is called. */
function holdWindow(): () => void {
  const hold = (event: Event) => event.preventDefault();
  window.addEventListener("beforeunload", hold);
  return () => window.removeEventListener("beforeunload", hold);
}

/**
 * While `dirty` is true, the browser asks before closing the window. Use this for work that continues saving after the
 * user leaves the page, but would be lost if the window closed.
 */
export function useHeldWindow(dirty: boolean): void {
  useLayoutEffect(() => (dirty ? holdWindow() : undefined), [dirty]);
}

/** Keeps a hidden tab's panel mounted, until the returned function is called. */
export const KeptForWork = createContext(() => () => {});

/** The sheet or panel around a component, if it can close while the page stays open. */
export const InClosingPart = createContext<ClosingPart | undefined>(undefined);

/**
 * For a part of the page that can close while the page stays open, such as a sheet or a details panel. Wrap its content
 * in `InClosingPart`, and ask `mayClose` before you close it. If links can close the part, pass `closesAt`. It returns
 * whether a link with this query string closes the part.
 */
export function useClosingPart(closesAt: ClosingPart["closesAt"] = () => false): ClosingPart {
  const outer = useContext(InClosingPart);
  const newest = useLatestCallback(closesAt);
  const [part] = useState({ outer, closesAt: newest });
  return part;
}

/**
 * While `dirty` is true, the user is asked before leaving the page. The prompt refers to the work as `what`, such as
 * "your settings". If you navigate away yourself, for example after a save, call the returned function first.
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
