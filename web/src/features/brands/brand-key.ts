import { collapseSpaces } from "#ui/controls/typed-text.ts";

/** Returns a key for comparing brand names. Names with the same key belong to the same brand. */
export const normalizeBrandKey = (name: string) => collapseSpaces(name).toLowerCase();
