import { useEffect } from "react";

const unsaved = new Map<symbol, string>();

/** While dirty, the work under this label is named before a switch of the layout discards it. */
export function useUnsavedChanges(dirty: boolean, label: string): void {
  useEffect(() => {
    if (!dirty) return;
    const token = Symbol(label);
    unsaved.set(token, label);
    return () => {
      unsaved.delete(token);
    };
  }, [dirty, label]);
}

/** The distinct labels in the order in which the work began. */
export const listUnsavedChanges = (): string[] => [...new Set(unsaved.values())];
