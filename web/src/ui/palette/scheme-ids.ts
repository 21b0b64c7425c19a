import { oneOf } from "../controls/choices.ts";

// Apart from the palettes themselves, which the first screen does without.

/** The order in which the schemes are offered. */
// biome-ignore format: a line is enough
export const PALETTE_ORDER = [
  "mono", "classic", "graphite", "midnight", "ocean", "forest", "sage", "desert", "terracotta", "plum", "rose", "arctic", "amber",
] as const;

export type SchemeId = (typeof PALETTE_ORDER)[number];

export const DEFAULT_PALETTE = "mono";
export const CLASSIC_PALETTE = "classic";

export const normalizePalette = (id: unknown): SchemeId => oneOf(PALETTE_ORDER, id) ?? DEFAULT_PALETTE;
