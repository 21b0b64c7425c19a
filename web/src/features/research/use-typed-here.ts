import { useEffect, useState } from "react";
import { useLocation } from "react-router";
import type { createSeatStore } from "#core/session/seat-store.ts";

/** The typed values, by history entry. Back restores them, and a new link starts fresh. */
type ByEntry<Typed> = ReturnType<typeof createSeatStore<Record<string, Typed>>>;

/** Like `useState`, but Back and Forward restore what was typed. */
export function useTypedHere<Typed>(byEntry: ByEntry<Typed>, first: () => NoInfer<Typed>) {
  const { key } = useLocation();
  const [typed, setTyped] = useState<Typed>(() => byEntry.get()[key] ?? first());
  useEffect(() => byEntry.set({ ...byEntry.get(), [key]: typed }), [byEntry, key, typed]);
  return [typed, setTyped] as const;
}
