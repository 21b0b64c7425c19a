type Key = readonly unknown[];

/** A table of query keys. A key called with fewer arguments ends there, and so matches all that begin with it. */
export function keyTable<const Table extends Record<string, Key | ((...values: never[]) => Key)>>(
  table: Table,
): Table {
  const trimmed = (key: Key) => key.slice(0, key.findLastIndex((part) => part !== undefined) + 1);
  const functions = Object.entries(table).flatMap(([name, key]) =>
    typeof key === "function" ? [[name, (...values: never[]) => trimmed(key(...values))]] : [],
  );
  return { ...table, ...Object.fromEntries(functions) };
}
