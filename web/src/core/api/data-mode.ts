/*
 * Keeps one data mode for the whole page in a module variable, outside React. `setDataMode`
 * replaces it and calls the subscribers that `useDataMode` registers through
 * `useSyncExternalStore`, so components render again. The other functions are pure.
 */
import { useSyncExternalStore } from "react";
import type { DataMode } from "./records/account.ts";

export type { DataMode };

const DATA_MODES: readonly string[] = ["demo", "live", "connecting", "setup"] satisfies DataMode[];

let current: DataMode | null = null;
const subscribers = new Set<() => void>();

export function setDataMode(mode: DataMode | null): void {
  // Setting the same mode again notifies nobody.
  if (mode === current) return;
  current = mode;
  for (const notify of subscribers) notify();
}

function subscribe(notify: () => void) {
  subscribers.add(notify);
  return () => subscribers.delete(notify);
}

/** Returns the data mode of the chosen workspace, or null until a response has included it. */
export const useDataMode = (): DataMode | null => useSyncExternalStore(subscribe, () => current);

export const isDemoMode = (mode: DataMode | null | undefined, fallback: boolean): boolean =>
  mode ? mode === "demo" : fallback;

export function parseDataMode(raw: string | null | undefined): DataMode | null {
  const mode = raw?.trim().toLowerCase() ?? "";
  // `" Demo "` gives `demo`; unknown or missing text gives null.
  return DATA_MODES.includes(mode) ? (mode as DataMode) : null;
}

/**
 * The raw text counts only if `mode` is null or undefined.
 */
export const resolveDataMode = (
  mode: DataMode | null | undefined,
  raw: string | null | undefined,
): DataMode | null => mode ?? parseDataMode(raw);
