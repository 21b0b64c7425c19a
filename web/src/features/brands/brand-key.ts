import { singleSpaced } from "#ui/controls/typed-text.ts";

/** What makes two spellings one brand. */
export const normalizeBrandKey = (name: string) => singleSpaced(name).toLowerCase();
