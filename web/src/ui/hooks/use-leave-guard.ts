import { createContext, useCallback, useContext, useLayoutEffect, useRef, useState } from "react";
import { type ClosingPart, registerUnsavedWork } from "#core/session/leaving.ts";
import { useLatestCallback } from "./use-latest-callback.ts";

/** Makes the browser ask before the window is closed or reloaded, until the returned function is called. */
function guardWindow(): () => void {
  const preventClosing = (event: Event) => event.preventDefault();
  window.addEventListener("beforeunload", preventClosing);
  return () => window.removeEventListener("beforeunload", preventClosing);
}

/**
 * While `isDirty` is true, the browser asks before closing the window. Use this for work that continues saving after
 * the user leaves the page, but would be lost if the window closed.
 */
export function useWindowGuard(isDirty: boolean): void {
  useLayoutEffect(() => (isDirty ? guardWindow() : undefined), [isDirty]);
}

/** Keeps a hidden tab's panel mounted, until the returned function is called. */
export const KeepMountedContext = createContext(() => () => {});

/** The sheet or panel around a component, if it can close while the page stays open. */
export const ClosingPartContext = createContext<ClosingPart | undefined>(undefined);

/**
 * For a part of the page that can close while the page stays open, such as a sheet or a details panel. Wrap its content
 * in `ClosingPartContext`, and call `confirmClose` before you close it. If links can close the part, pass `closesAt`.
 * It returns whether a link with this query string closes the part.
 */
export function useClosingPart(closesAt: ClosingPart["closesAt"] = () => false): ClosingPart {
  const outer = useContext(ClosingPartContext);
  const latestClosesAt = useLatestCallback(closesAt);
  const [part] = useState({ outer, closesAt: latestClosesAt });
  return part;
}

/**
 * While `isDirty` is true, the user is asked before leaving the page. The prompt refers to the work as `unsavedName`,
 * such as "your settings". If you navigate away yourself, for example after a save, call the returned function first.
 */
export function useLeaveGuard(isDirty: boolean, unsavedName: string, isSent?: () => boolean): () => void {
  const releaseGuards = useRef<() => void>(undefined);
  const keepMounted = useContext(KeepMountedContext);
  const closingPart = useContext(ClosingPartContext);
  useLayoutEffect(() => (isDirty ? keepMounted() : undefined), [isDirty, keepMounted]);
  useLayoutEffect(() => {
    if (!isDirty) return;
    const stopGuarding = registerUnsavedWork(unsavedName, closingPart, isSent);
    const releaseWindow = guardWindow();
    releaseGuards.current = () => {
      stopGuarding();
      releaseWindow();
    };
    return releaseGuards.current;
  }, [isDirty, unsavedName, closingPart, isSent]);
  return useCallback(() => releaseGuards.current?.(), []);
}
