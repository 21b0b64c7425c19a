import { singleSpaced } from "#ui/controls/typed-text.ts";

/** Brand names with the same key belong to the same brand. */
export const normalizeBrandKey = (name: string) => singleSpaced(name).toLowerCase();
