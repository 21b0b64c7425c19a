import { readStorageJson, writeStorage } from "#core/session/storage.ts";
import { isTableDensity, type TableDensity } from "./density.ts";
import type { TableSort } from "./model.ts";

/** What a person chose for one table. An absent field was never chosen. */
export interface TablePrefs {
  density?: TableDensity;
  /** An empty list shows everything, also what the page hides by default. */
  hidden?: string[];
  order?: string[];
  /** Null is the rows' own order. */
  sort?: TableSort | null;
}

export const tablePrefsKey = (tableId: string): string => `zq-table:${tableId}`;

export function parseTablePrefs(value: unknown, columnIds?: readonly string[]): TablePrefs {
  if (typeof value !== "object" || value === null) return {};
  const { density, hidden, order, sort } = value as Record<string, unknown>;
  const isKnown = (id: string) => !columnIds || columnIds.includes(id);
  const prefs: TablePrefs = {};
  if (isTableDensity(density)) prefs.density = density;
  if (isTextList(hidden)) prefs.hidden = hidden.filter(isKnown);
  if (isTextList(order)) prefs.order = order.filter(isKnown);
  if (sort === null) prefs.sort = null;
  else if (isTableSort(sort) && isKnown(sort.id)) prefs.sort = { id: sort.id, dir: sort.dir };
  return prefs;
}

const isTextList = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((entry) => typeof entry === "string");

function isTableSort(value: unknown): value is TableSort {
  if (typeof value !== "object" || value === null) return false;
  const { id, dir } = value as Record<string, unknown>;
  return typeof id === "string" && (dir === "asc" || dir === "desc");
}

export const readTablePrefs = (tableId: string, columnIds?: readonly string[]): TablePrefs =>
  parseTablePrefs(readStorageJson(tablePrefsKey(tableId)), columnIds);

/** Lays the given fields over the stored ones; a field given as undefined goes. */
export function writeTablePrefs(tableId: string, changes: TablePrefs): void {
  writeStorage(tablePrefsKey(tableId), JSON.stringify({ ...readTablePrefs(tableId), ...changes }));
}
