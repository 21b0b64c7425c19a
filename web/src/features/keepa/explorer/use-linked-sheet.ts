/*
 * Opens the sheet when the linked ASIN changes; the effect event reads the current session flag
 * without making a change of that flag rerun the effect.
 */
import { useEffect, useEffectEvent } from "react";
import { useReachedHere } from "#core/session/reached-here.ts";
import { openKeepaSheet } from "../keepa-sheet-store.ts";

/** Opens the product that the address names. */
export function useLinkedSheet(asin: string | null): void {
  const isReachedHere = useReachedHere();
  const open = useEffectEvent((named: string | null) => {
    if (isReachedHere) openKeepaSheet(named);
  });
  useEffect(() => open(asin), [asin]);
}
