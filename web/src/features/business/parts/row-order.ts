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

/** What is unknown is never ranked: it follows in both orders. Equal rows stay as they came. */
export function ranked<Row>(
  rows: readonly Row[],
  pick: (row: Row) => string | number | null,
  order: Order,
): Row[] {
  const sign = order === "asc" ? 1 : -1;
  return rows
    .map((row) => ({ row, value: pick(row) }))
    .sort(({ value: a }, { value: b }) => {
      if (a === null || b === null) return Number(a === null) - Number(b === null);
      return sign * (typeof a === "string" ? a.localeCompare(String(b)) : a - Number(b));
    })
    .map(({ row }) => row);
}

/** The rows of which one text holds what was typed. */
export function matching<Row>(rows: readonly Row[], typed: string, textsOf: (row: Row) => (string | null)[]) {
  const needle = typed.trim().toLowerCase();
  return needle
    ? rows.filter((row) => textsOf(row).some((text) => text?.toLowerCase().includes(needle)))
    : rows;
}
