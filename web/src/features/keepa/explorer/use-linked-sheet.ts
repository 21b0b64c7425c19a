import { useEffect, useEffectEvent } from "react";
import { type Location, useLocation } from "react-router";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { openKeepaSheet } from "../keepa-sheet-store.ts";

const reachedIn = new WeakMap<Location, string | null | undefined>();

/**
 * Opens the product that the address names. The address outlasts a change of workspace, but mustn't
 * spend the next one's tokens.
 */
export function useLinkedSheet(asin: string | null): void {
  const location = useLocation();
  const workspace = useAuth().session?.organizationId;
  useEffect(() => {
    if (!reachedIn.has(location)) reachedIn.set(location, workspace);
  }, [location, workspace]);

  const isAskedHere = useEffectEvent(() => reachedIn.get(location) === workspace);
  useEffect(() => {
    if (isAskedHere()) openKeepaSheet(asin);
  }, [asin]);
}
