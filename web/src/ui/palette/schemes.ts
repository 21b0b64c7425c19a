/*
 * Holds the inputs from which the tokens of each palette are derived: for each theme, a neutral
 * hue, chroma and page lightness, plus accent colors. No final CSS color is stored here;
 * `tokensFor` finds a palette by its id and passes it to the derivation. The classic scheme has no
 * entry, because its tokens come from a separate derivation, so its texts are added by hand at the
 * end. The scheme ids are exported again from here, so code that needs the palettes can import
 * both from one module.
 */
import type { Oklch } from "./color.ts";
import { CLASSIC_PALETTE, type SchemeId } from "./scheme-ids.ts";

export * from "./scheme-ids.ts";

/**
 * Also the key of a palette's themes and of the contrast targets, so a new theme would need an
 * entry in each of them.
 */
export type ThemeName = "dark" | "light";

export interface PaletteTheme {
  /** The hue of the neutral surfaces. */
  hue: number;
  /**
   * The chroma of the neutral surfaces. At 0 they are pure greys and the hue has no effect, as in
   * the mono palette.
   */
  chroma: number;
  /** The lightness of the page. */
  baseLightness: number;
  /**
   * Oklch values are in the order lightness, chroma, hue: [0.8, 0.05, 248] is a light, slightly
   * tinted blue.
   */
  accent: Oklch;
  accent2: Oklch;
  accent3: Oklch;
  /**
   * Set only by mono, whose accents have no chroma: its focus color is yellow in the dark theme
   * and blue in the light one.
   */
  focus?: Oklch;
}

export interface Palette {
  /**
   * Excluding the classic id makes it a type error to add a palette for it. `tokensFor` handles
   * that scheme before it searches the palettes, so such an entry would have no effect on the
   * tokens.
   */
  id: Exclude<SchemeId, typeof CLASSIC_PALETTE>;
  label: string;
  description: string;
  /** Whether this is a high-contrast palette. */
  isHighContrast?: boolean;
  dark: PaletteTheme;
  light: PaletteTheme;
}

/**
 * The first three numbers are hue, chroma and lightness, the reverse of the order in an Oklch
 * value. They have the same type, so the compiler doesn't notice if they are swapped. There is no
 * parameter for `focus`; a palette that needs it spreads the result and adds it.
 */
const createTheme = (
  hue: number,
  chroma: number,
  baseLightness: number,
  accent: Oklch,
  accent2: Oklch,
  accent3: Oklch,
): PaletteTheme => ({ hue, chroma, baseLightness, accent, accent2, accent3 });

// biome-ignore format: easier to read as a table
export const PALETTES: readonly Palette[] = [
  {
    id: "graphite", label: "Graphite", description: "Cool greys with a steel-blue primary",
    dark: createTheme(250, 0.008, 0.17, [0.8, 0.05, 248], [0.7, 0.035, 200], [0.76, 0.05, 80]),
    light: createTheme(250, 0.006, 0.962, [0.4, 0.04, 255], [0.56, 0.04, 200], [0.6, 0.06, 80]),
  },
  {
    id: "midnight", label: "Midnight", description: "Deep navy with a periwinkle primary",
    dark: createTheme(268, 0.042, 0.19, [0.72, 0.14, 274], [0.8, 0.09, 225], [0.8, 0.1, 320]),
    light: createTheme(268, 0.016, 0.966, [0.5, 0.19, 272], [0.58, 0.12, 230], [0.56, 0.14, 320]),
  },
  {
    id: "ocean", label: "Ocean", description: "Blue-green depths with a cyan primary",
    dark: createTheme(228, 0.036, 0.19, [0.78, 0.12, 205], [0.72, 0.12, 252], [0.82, 0.09, 170]),
    light: createTheme(222, 0.016, 0.966, [0.5, 0.1, 222], [0.55, 0.13, 258], [0.58, 0.09, 180]),
  },
  {
    id: "forest", label: "Forest", description: "Pine green with an emerald primary",
    dark: createTheme(165, 0.028, 0.185, [0.76, 0.12, 165], [0.83, 0.1, 110], [0.76, 0.08, 215]),
    light: createTheme(155, 0.016, 0.962, [0.46, 0.09, 165], [0.58, 0.1, 115], [0.55, 0.07, 215]),
  },
  {
    id: "sage", label: "Sage", description: "Soft grey-green with a muted sage primary",
    dark: createTheme(135, 0.014, 0.2, [0.8, 0.065, 140], [0.78, 0.06, 65], [0.75, 0.05, 210]),
    light: createTheme(120, 0.016, 0.958, [0.47, 0.06, 145], [0.58, 0.08, 60], [0.56, 0.05, 215]),
  },
  {
    id: "desert", label: "Desert", description: "Warm sand with a sunlit gold primary",
    dark: createTheme(70, 0.018, 0.2, [0.82, 0.11, 80], [0.74, 0.1, 42], [0.74, 0.06, 205]),
    light: createTheme(80, 0.024, 0.958, [0.5, 0.09, 66], [0.56, 0.12, 42], [0.55, 0.06, 205]),
  },
  {
    id: "terracotta", label: "Terracotta", description: "Fired clay with a burnt-orange primary",
    dark: createTheme(38, 0.024, 0.19, [0.7, 0.15, 40], [0.8, 0.09, 75], [0.72, 0.07, 185]),
    light: createTheme(50, 0.018, 0.96, [0.52, 0.15, 38], [0.6, 0.1, 72], [0.52, 0.06, 192]),
  },
  {
    id: "plum", label: "Plum", description: "Dusky violet with an orchid primary",
    dark: createTheme(322, 0.034, 0.185, [0.74, 0.14, 325], [0.78, 0.1, 272], [0.8, 0.08, 30]),
    light: createTheme(322, 0.016, 0.964, [0.48, 0.16, 326], [0.52, 0.13, 276], [0.6, 0.1, 30]),
  },
  {
    id: "rose", label: "Rose", description: "Blush neutrals with a rose primary",
    dark: createTheme(355, 0.022, 0.19, [0.78, 0.12, 352], [0.8, 0.08, 40], [0.76, 0.08, 300]),
    light: createTheme(5, 0.014, 0.968, [0.54, 0.17, 356], [0.62, 0.11, 40], [0.52, 0.12, 300]),
  },
  {
    id: "arctic", label: "Arctic", description: "Polar night and snow with a frost-blue primary",
    dark: createTheme(258, 0.03, 0.27, [0.8, 0.07, 215], [0.72, 0.08, 252], [0.8, 0.07, 160]),
    light: createTheme(258, 0.016, 0.955, [0.52, 0.09, 248], [0.58, 0.07, 215], [0.55, 0.07, 165]),
  },
  {
    id: "amber", label: "Amber", description: "Teal-slate and cream with an amber primary",
    dark: createTheme(220, 0.045, 0.25, [0.74, 0.14, 85], [0.66, 0.13, 248], [0.68, 0.11, 185]),
    light: createTheme(90, 0.032, 0.966, [0.52, 0.11, 78], [0.55, 0.13, 248], [0.56, 0.1, 185]),
  },
  {
    id: "mono", label: "Mono", description: "Pure black and white, high contrast", isHighContrast: true,
    dark: { ...createTheme(0, 0, 0, [1, 0, 0], [0.78, 0, 0], [0.6, 0, 0]), focus: [0.88, 0.17, 95] },
    light: { ...createTheme(0, 0, 1, [0, 0, 0], [0.5, 0, 0], [0.7, 0, 0]), focus: [0.5, 0.22, 262] },
  },
];

/**
 * Maps each scheme id to one of its texts. The compiler can't check that the result is complete:
 * an id in `PALETTE_ORDER` without a palette would have an undefined text. The keys follow the
 * order of `PALETTES`, with mono last, so menus need `PALETTE_ORDER` for their order.
 */
const getSchemeTexts = (field: "label" | "description", classicText: string) =>
  Object.fromEntries([
    [CLASSIC_PALETTE, classicText],
    ...PALETTES.map((palette) => [palette.id, palette[field]]),
  ]);

export const PALETTE_LABELS: Record<SchemeId, string> = getSchemeTexts("label", "Classic");
export const PALETTE_DESCRIPTIONS: Record<SchemeId, string> = getSchemeTexts(
  "description",
  "The original look",
);
