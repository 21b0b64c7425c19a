export type Order = "asc" | "desc";

export interface RowSort<Key extends string> {
  key: Key;
  order: Order;
}

/** A press on the sorted column turns it round. */
export const nextSort = <Key extends string>(
  now: RowSort<Key>,
  key: Key,
  first: Order = "desc",
): RowSort<Key> => ({
  key,
  order: key !== now.key ? first : now.order === "asc" ? "desc" : "asc",
});

/** The rows of which one text holds what was typed. */
export function matching<Row>(rows: readonly Row[], typed: string, textsOf: (row: Row) => (string | null)[]) {
  const needle = typed.trim().toLowerCase();
  return needle
    ? rows.filter((row) => textsOf(row).some((text) => text?.toLowerCase().includes(needle)))
    : rows;
}
