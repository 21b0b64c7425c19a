/** Tag names are case-insensitive. */
export const tagKey = (name: string) => name.toLowerCase();

export const hasTag = (names: readonly string[], name: string) =>
  names.some((other) => tagKey(other) === tagKey(name));

/** Removes duplicates, ignoring case. The first spelling wins. */
export const distinctTags = (names: readonly string[]) =>
  names.filter((name, i) => !hasTag(names.slice(0, i), name));
