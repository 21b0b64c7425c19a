export type Order = "asc" | "desc";

export interface RowSort<Key extends string> {
  key: Key;
  order: Order;
}

/** Returns the sort order after a click on a column heading. Clicking the sorted column reverses its order. */
export const nextSort = <Key extends string>(
  now: RowSort<Key>,
  key: Key,
  first: Order = "desc",
): RowSort<Key> => ({
  key,
  order: key !== now.key ? first : now.order === "asc" ? "desc" : "asc",
});
