/** Sorts rows, with missing values last in both directions. */
export function sortMissingLast<Row>(
  rows: readonly Row[],
  getValue: (row: Row) => string | number | null | undefined,
  dir: "asc" | "desc",
  compareTexts = (a: string, b: string) => a.localeCompare(b),
): Row[] {
  const sign = dir === "asc" ? 1 : -1;
  return rows
    .map((row) => ({ row, value: getValue(row) ?? null }))
    .sort(({ value: a }, { value: b }) => {
      if (a === null || b === null) return Number(a === null) - Number(b === null);
      return sign * (typeof a === "string" ? compareTexts(a, String(b)) : a - Number(b));
    })
    .map(({ row }) => row);
}

/** Compares two strings by their character codes, so that the order doesn't depend on the language. */
export const compareCharacterCodes = (a: string, b: string) => Number(a > b) - Number(a < b);
