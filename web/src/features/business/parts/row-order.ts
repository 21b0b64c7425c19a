export type SortOrder = "asc" | "desc";

export interface RowSort<Key extends string> {
  key: Key;
  order: SortOrder;
}

/** Returns the sort order after a click on a column heading. Clicking the sorted column reverses its order. */
export function nextSort<Key extends string>(
  current: RowSort<Key>,
  key: Key,
  initialOrder: SortOrder = "desc",
): RowSort<Key> {
  if (key !== current.key) return { key, order: initialOrder };
  return { key, order: current.order === "asc" ? "desc" : "asc" };
}
