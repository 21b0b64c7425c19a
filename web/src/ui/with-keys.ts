/** Returns a copy of the set, with the keys either added or removed. */
export function withKeys(set: Iterable<string>, keys: readonly string[], present: boolean): Set<string> {
  const next = new Set(set);
  for (const key of keys) next[present ? "add" : "delete"](key);
  return next;
}
