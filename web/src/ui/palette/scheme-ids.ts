import { findKnownValue } from "../controls/select-options.ts";

// The names of the color schemes. They are in a separate module, because the first screen doesn't need the palettes.

/** The order in which the schemes are offered. */
// biome-ignore format: shorter on one line
export const PALETTE_ORDER = [
  "mono", "classic", "graphite", "midnight", "ocean", "forest", "sage", "desert", "terracotta", "plum", "rose", "arctic", "amber",
] as const;

export type SchemeId = (typeof PALETTE_ORDER)[number];

export const DEFAULT_PALETTE = "mono";
export const CLASSIC_PALETTE = "classic";

export const normalizePalette = (id: unknown): SchemeId =>
  findKnownValue(PALETTE_ORDER, id) ?? DEFAULT_PALETTE;
