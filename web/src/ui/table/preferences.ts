import { isRecord } from "#core/api/api-error.ts";
import { readStorageJson, writeStorage } from "#core/page/storage.ts";
import { isTableDensity, type TableDensity } from "./density.ts";
import type { TableSort } from "./model.ts";

/** The user's settings for one table. Settings that the user never changed are absent. */
export interface TablePrefs {
  density?: TableDensity;
  /** The ids of the hidden columns. An empty list shows all columns, even those that are hidden by default. */
  hidden?: string[];
  order?: string[];
  /** Null keeps the rows in their original order. */
  sort?: TableSort | null;
}

export const tablePrefsKey = (tableId: string): string => `zq-table:${tableId}`;

export function parseTablePrefs(value: unknown, columnIds?: readonly string[]): TablePrefs {
  if (!isRecord(value)) return {};
  const { density, hidden, order, sort } = value;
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

const isTableSort = (value: unknown): value is TableSort =>
  isRecord(value) && typeof value.id === "string" && (value.dir === "asc" || value.dir === "desc");

export const readTablePrefs = (tableId: string, columnIds?: readonly string[]): TablePrefs =>
  parseTablePrefs(readStorageJson(tablePrefsKey(tableId)), columnIds);

/** Merges the changes into the saved settings. Undefined removes a setting. */
export function writeTablePrefs(tableId: string, changes: TablePrefs): void {
  writeStorage(tablePrefsKey(tableId), JSON.stringify({ ...readTablePrefs(tableId), ...changes }));
}
