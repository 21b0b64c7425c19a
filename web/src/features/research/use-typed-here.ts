import { useEffect, useState } from "react";
import { useLocation } from "react-router";
import type { createSeatStore } from "#core/session/seat-store.ts";

/** By the keys of the history's entries: Back leads to the same one, a new link begins anew. */
type ByEntry<Typed> = ReturnType<typeof createSeatStore<Record<string, Typed>>>;

/** The state of a page that has nothing to save: Back and Forward find there what was typed. */
export function useTypedHere<Typed>(byEntry: ByEntry<Typed>, first: () => NoInfer<Typed>) {
  const { key } = useLocation();
  const [typed, setTyped] = useState<Typed>(() => byEntry.get()[key] ?? first());
  useEffect(() => byEntry.set({ ...byEntry.get(), [key]: typed }), [byEntry, key, typed]);
  return [typed, setTyped] as const;
}
