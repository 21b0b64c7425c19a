import { useEffect } from "react";

const unsavedChanges = new Map<symbol, string>();

/**
 * While `dirty` is true, the user is warned that changing the layout would discard this work. The warning refers to it
 * as `label`.
 */
export function useUnsavedChanges(dirty: boolean, label: string): void {
  useEffect(() => {
    if (!dirty) return;
    const token = Symbol(label);
    unsavedChanges.set(token, label);
    return () => {
      unsavedChanges.delete(token);
    };
  }, [dirty, label]);
}

/** Returns the label of each unsaved change once, with the oldest first. */
export const listUnsavedChanges = (): string[] => [...new Set(unsavedChanges.values())];
