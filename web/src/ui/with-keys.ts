/** A copy of the set that has these keys, or lacks them. */
export function withKeys(set: Iterable<string>, keys: readonly string[], present: boolean): Set<string> {
  const next = new Set(set);
  for (const key of keys) next[present ? "add" : "delete"](key);
  return next;
}
