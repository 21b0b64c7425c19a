/** Returns a copy of the set, with the keys either added or removed. */
export function addOrRemoveKeys(
  set: Iterable<string>,
  keys: readonly string[],
  shouldAdd: boolean,
): Set<string> {
  const next = new Set(set);
  for (const key of keys) {
    if (shouldAdd) next.add(key);
    else next.delete(key);
  }
  return next;
}
