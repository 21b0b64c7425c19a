type Key = readonly unknown[];

/**
 * Creates a table of query keys. A key that is called with fewer arguments is shorter, and matches all keys that start
 * with it.
 */
export function createKeyTable<const Table extends Record<string, Key | ((...values: never[]) => Key)>>(
  table: Table,
): Table {
  const trimKey = (key: Key) => key.slice(0, key.findLastIndex((part) => part !== undefined) + 1);
  const functions: Record<string, (...values: never[]) => Key> = {};
  for (const [name, key] of Object.entries(table))
    if (typeof key === "function") functions[name] = (...values) => trimKey(key(...values));
  return { ...table, ...functions };
}
