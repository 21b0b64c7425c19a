/** Tag names are case-insensitive. */
export const getTagKey = (name: string) => name.toLowerCase();

export const isSameTag = (a: string, b: string) => getTagKey(a) === getTagKey(b);

export const hasTag = (names: readonly string[], name: string) =>
  names.some((other) => isSameTag(other, name));

/** Removes duplicates, ignoring case. The first spelling wins. */
export const removeDuplicateTags = (names: readonly string[]) =>
  names.filter((name, i) => !hasTag(names.slice(0, i), name));
