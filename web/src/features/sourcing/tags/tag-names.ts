/** Tag names are compared without regard to letter case. */
export const tagKey = (name: string) => name.toLowerCase();

export const hasTag = (names: readonly string[], name: string) =>
  names.some((other) => tagKey(other) === tagKey(name));

/** Each name once, as it was first spelled. */
export const distinctTags = (names: readonly string[]) =>
  names.filter((name, i) => !hasTag(names.slice(0, i), name));
