/*
 * Keeps one density setting per device and works out the row density of a table from it. A choice
 * goes to local storage, and stays in memory only if storage didn't keep it. Reading therefore
 * asks the memory first.
 */
import { useSyncExternalStore } from "react";
import { readStorage, writeStorage } from "#core/page/storage.ts";
import { createStore } from "#core/page/store.ts";
import type { LayoutStyle } from "../layout/layouts.ts";
import { useLayoutStyle } from "../layout/store.ts";

export type TableDensity = "compact" | "regular" | "comfortable";
/** "auto" uses the layout's default. */
export type DensitySetting = TableDensity | "auto";

export const DENSITY_LABELS: Record<DensitySetting, string> = {
  auto: "Layout default",
  compact: "Compact",
  regular: "Regular",
  comfortable: "Comfortable",
};

/** In pixels. */
export const DENSITY_ROW_HEIGHTS: Record<TableDensity, number> = {
  compact: 32,
  regular: 40,
  comfortable: 52,
};

/**
 * Checks own properties only, so that a stored "toString" doesn't pass as a density.
 */
export const isTableDensity = (value: unknown): value is TableDensity =>
  typeof value === "string" && Object.hasOwn(DENSITY_ROW_HEIGHTS, value);

const STORAGE_KEY = "zq-density";
/** The chosen density, if it couldn't be stored. */
const unsavedSetting = createStore<DensitySetting | null>(null);

function readDensitySetting(): DensitySetting {
  // Null, "auto" and unknown text all fail the check below and give "auto".
  const setting = unsavedSetting.get() ?? readStorage(STORAGE_KEY);
  return isTableDensity(setting) ? setting : "auto";
}

export function setDensitySetting(setting: DensitySetting): void {
  const text = setting === "auto" ? null : setting;
  writeStorage(STORAGE_KEY, text);
  // Reads the value back to find out whether the write worked. A successful save also clears an
  // older unsaved choice, which would otherwise hide the new one.
  const isStored = readStorage(STORAGE_KEY) === text;
  unsavedSetting.set(isStored ? null : setting);
}

function subscribe(notify: () => void): () => void {
  // The browser sends this event for changes made in other tabs. The key is null when the whole
  // storage was cleared.
  const onStorage = ({ key }: StorageEvent) => (key === STORAGE_KEY || key === null) && notify();
  const unsubscribe = unsavedSetting.subscribe(notify);
  window.addEventListener("storage", onStorage);
  return () => {
    unsubscribe();
    window.removeEventListener("storage", onStorage);
  };
}

/** Returns the density setting for all tables on this device. A table's own setting overrides it. */
export const useDensitySetting = (): DensitySetting => useSyncExternalStore(subscribe, readDensitySetting);

export function resolveDensity(
  density: DensitySetting,
  style: LayoutStyle,
  isDataTable: boolean,
): TableDensity {
  // An explicit density wins over the layout. Only "auto" depends on the style and the kind of
  // table.
  if (density !== "auto") return density;
  return style === "tide" && isDataTable ? "compact" : "regular";
}

/** Returns the density to use for a table without its own setting. */
export function useResolvedDensity(isDataTable = false): TableDensity {
  const [style] = useLayoutStyle();
  return resolveDensity(useDensitySetting(), style, isDataTable);
}
