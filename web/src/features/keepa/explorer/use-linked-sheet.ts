import { useEffect, useEffectEvent } from "react";
import { type Location, useLocation } from "react-router";
import { sessionStore } from "#core/session/session-store.ts";
import { openKeepaSheet } from "../keepa-sheet-store.ts";

const reachedIn = new WeakMap<Location, number>();

/**
 * Opens the product that the address names. The address outlasts a change of workspace, but mustn't
 * spend the next one's tokens.
 */
export function useLinkedSheet(asin: string | null): void {
  const location = useLocation();
  const { generation } = sessionStore.use();
  useEffect(() => {
    if (!reachedIn.has(location)) reachedIn.set(location, generation);
  }, [location, generation]);

  const isAskedHere = useEffectEvent(() => reachedIn.get(location) === generation);
  useEffect(() => {
    if (isAskedHere()) openKeepaSheet(asin);
  }, [asin]);
}
