/** Tag names are case-insensitive. */
export const getTagKey = (name: string) => name.toLowerCase();

export const hasTag = (names: readonly string[], name: string) =>
  names.some((other) => getTagKey(other) === getTagKey(name));

/** Removes duplicates, ignoring case. The first spelling wins. */
export const removeDuplicateTags = (names: readonly string[]) =>
  names.filter((name, i) => !hasTag(names.slice(0, i), name));
