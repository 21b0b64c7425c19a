/*
 * Derives the aura layout's colors for one palette and theme. The surfaces come first, since each
 * other color is judged by its contrast with them. createScheme bundles them with the fitted
 * accent and some helpers, and each group of tokens is then derived from that bundle alone. Status
 * colors that are readable as they are get left out of the result, so their classic values stay in
 * force.
 */
import { fitAccent } from "./accent.ts";
import { CLASSIC_TOKENS, type TokenMap } from "./classic-tokens.ts";
import { contrastRatio, mixOver, type Oklch, oklchToHex, shiftOklch, withAlpha } from "./color.ts";
import { layerTokens } from "./layers.ts";
import type { Palette, ThemeName } from "./schemes.ts";
import { DARKER, type Direction, ensureContrast, LIGHTER, liftToContrast, stepUntil } from "./search.ts";
import { AURA_SURFACE_TOKENS, CONTRAST_TARGETS, getBorderTarget, LAYER_TARGETS } from "./targets.ts";

/** The contrast of the second line color relative to the first. */
const LINE_STEP = 1.25;

/** Returns the color tokens for the aura layout. */
export function deriveAuraTokens(palette: Palette, theme: ThemeName): TokenMap {
  const scheme = createScheme(palette, theme);
  const { hue, chroma, surfaces, pageColor, cardColor, isHighContrast, pickForTheme } = scheme;
  // A strongly tinted light color in dark themes and a dark one in light themes, so that lines
  // stand out from either kind of surface.
  const line: Oklch = [pickForTheme(0.92, 0.28), chroma * 2, hue];
  // Later spreads win when two groups set the same token, so the layer tokens have the last word.
  return {
    ...surfaces,
    ...deriveTextTokens(scheme),
    ...deriveAccentTokens(scheme),
    ...deriveChartTokens(scheme),
    ...deriveStatusTokens(scheme),
    ...layerTokens("au", pageColor, cardColor, surfaces["au-raised"], line, theme, isHighContrast),
  };
}

type AuraScheme = ReturnType<typeof createScheme>;

/** Returns the colors and functions that the groups of tokens share. */
function createScheme(palette: Palette, theme: ThemeName) {
  const isDark = theme === "dark";
  const colors = palette[theme];
  const pickForTheme = (inDark: number, inLight: number) => (isDark ? inDark : inLight);

  const surfaces = isDark ? deriveDarkSurfaces(palette) : deriveLightSurfaces(palette);
  const { "au-paper": pageColor, "au-card": cardColor } = surfaces;
  // Text can land on any of these surfaces, so they are the default backgrounds of
  // getReadableColor. A color with a narrower use passes its own list, which demands less of it.
  const allSurfaces = AURA_SURFACE_TOKENS.map((token) => surfaces[token]);
  // Colors move away from the surfaces to gain contrast: lighter in dark themes, darker in light
  // ones.
  const direction: Direction = isDark ? LIGHTER : DARKER;
  const getReadableColor = (color: Oklch, target: number, backgrounds: readonly string[] = allSurfaces) =>
    oklchToHex(liftToContrast(color, backgrounds, target, direction));

  // The fields from fitAccent come after the palette's own, so they replace those of the same
  // name. The groups must read the accent from this object and not from the palette.
  return {
    ...colors,
    ...fitAccent(colors.accent, pageColor, theme),
    theme,
    isDark,
    isHighContrast: palette.isHighContrast ?? false,
    surfaces,
    pageColor,
    cardColor,
    allSurfaces,
    direction,
    /** The contrast of chart series on a card. */
    seriesContrast: pickForTheme(4.5, 3),
    pickForTheme,
    getReadableColor,
  };
}

/**
 * The main text has its chroma capped, so a colorful scheme doesn't tint it strongly: a scheme
 * chroma of 0.03 gives 0.014 here, but 0.024 for the two weaker texts. The contrast targets fall
 * from one text to the next, which keeps their ranking.
 */
const deriveTextTokens = ({
  hue,
  chroma,
  isHighContrast,
  pickForTheme,
  getReadableColor,
}: AuraScheme): TokenMap => ({
  "au-ink": getReadableColor(
    [pickForTheme(0.94, 0.21), Math.min(chroma, 0.014), hue],
    isHighContrast ? 15 : 12,
  ),
  "au-ink-2": getReadableColor([pickForTheme(0.8, 0.44), chroma * 0.8, hue], isHighContrast ? 9 : 6.5),
  "au-ink-3": getReadableColor([pickForTheme(0.7, 0.52), chroma * 0.8, hue], isHighContrast ? 7 : 4.5),
});

function deriveAccentTokens(scheme: AuraScheme): TokenMap {
  const { accent, hover, textColor, focus, isDark, pageColor, cardColor, pickForTheme } = scheme;
  const accentHex = oklchToHex(accent);
  // Dark themes use a translucent tint, which adapts to the surface below it. Light themes mix the
  // tint into the card color beforehand, so it is opaque.
  const softAccent = isDark ? withAlpha(accent, 0.16) : mixOver(accentHex, cardColor, 0.09);
  // The callback ignores its argument, because the soft accent is made from the accent itself and
  // stays the same while the text color is being lifted.
  const accentText = liftToContrast(
    shiftOklch(accent, pickForTheme(0.05, 0)),
    scheme.allSurfaces,
    4.5,
    scheme.direction,
    () => softAccent,
  );
  // A gradient between two equal colors is a flat fill, but CSS treats it as an image, so it can
  // be layered over a background color.
  const createWash = (opacity: number) => {
    const color = isDark ? withAlpha(accent, opacity) : mixOver(accentHex, cardColor, opacity);
    return `linear-gradient(${color}, ${color})`;
  };
  // The focus color falls back to the accent if the palette has none. It needs a contrast of only
  // 3, and only against the page, the cards and the wells.
  return {
    "au-iris": accentHex,
    "au-iris-hover": hover,
    "au-on-iris": textColor,
    "au-iris-soft": softAccent,
    "au-iris-text": oklchToHex(accentText),
    "au-focus": scheme.getReadableColor(focus ?? accent, 3, [
      pageColor,
      cardColor,
      scheme.surfaces["au-well"],
    ]),
    "au-wash": createWash(pickForTheme(0.09, 0.08)),
    "au-wash-strong": createWash(pickForTheme(0.17, 0.15)),
  };
}

function deriveChartTokens(scheme: AuraScheme): TokenMap {
  const { hue, chroma, baseLightness, isDark, cardColor, seriesContrast, getReadableColor } = scheme;
  // The neutral series is placed relative to the page without a contrast search. The cap keeps it
  // visible in very light schemes: a base of 0.99 counts as 0.975 and gives 0.845.
  const neutralLightness = isDark ? baseLightness + 0.22 : Math.min(baseLightness, 0.975) - 0.13;
  return {
    "au-chart-1": getReadableColor(scheme.accent, seriesContrast, [cardColor]),
    "au-chart-2": getReadableColor(scheme.accent2, seriesContrast, [cardColor]),
    "au-chart-6": getReadableColor(scheme.accent3, seriesContrast, [cardColor]),
    "au-chart-5": oklchToHex([neutralLightness, chroma, hue]),
  };
}

/** Replaces the classic status colors that aren't readable on this scheme's backgrounds. */
function deriveStatusTokens(scheme: AuraScheme): TokenMap {
  const { theme, pageColor, cardColor, allSurfaces, direction, seriesContrast, pickForTheme } = scheme;
  const tokens: TokenMap = {};
  // Records a token only if its color had to change. The token must exist in the classic table,
  // since the lookup asserts it.
  const ensureReadable = (token: string, target: number, backgrounds: readonly string[]) => {
    const classicColor = CLASSIC_TOKENS[theme][token]!;
    const color = ensureContrast(classicColor, backgrounds, target, direction);
    if (color !== classicColor) tokens[token] = color;
  };
  for (const token of ["au-mint-text", "au-blush", "au-honey", "au-apricot-text"])
    ensureReadable(token, 4.5, allSurfaces);
  ensureReadable("au-azure", pickForTheme(4.5, 3), [pageColor, cardColor]);
  for (const token of ["au-mint", "au-apricot"]) ensureReadable(token, 3, [pageColor, cardColor]);
  // These two series are drawn on cards only, and share the target of the accent series.
  for (const token of ["au-chart-3", "au-chart-4"]) ensureReadable(token, seriesContrast, [cardColor]);
  return tokens;
}

/** Starts with a planned lightness for each surface, and raises it until the contrast with its neighbors is enough. */
function deriveDarkSurfaces({ dark, isHighContrast = false }: Palette) {
  const { hue, chroma, baseLightness } = dark;
  const toNeutral = (lightness: number, factor = 1) => oklchToHex([lightness, chroma * factor, hue]);
  // Compares the rounded hex colors, not the exact lightness values, so the targets hold for the
  // colors that are returned.
  const getContrast = (above: number, below: number) => contrastRatio(toNeutral(above), toNeutral(below));
  const { panelOnPage, raisedOnPanel, rowHover, selectedRow, selectedOverHovered } = CONTRAST_TARGETS.dark;

  // The order matters from here on: each lightness is both the starting point and the reference
  // for later ones, so raising the card also pushes up the surfaces above it.
  const pageLightness = baseLightness + 0.01;
  const sidebarLightness = pageLightness + 0.014;
  const cardLightness = stepUntil(
    pageLightness + 0.05,
    (value) => getContrast(value, pageLightness) >= panelOnPage,
  );
  const raisedLightness = stepUntil(
    cardLightness + 0.02,
    (value) => getContrast(value, cardLightness) >= raisedOnPanel,
  );
  // Serves as a hovered row on the sidebar and as a well on a card, so it must stand out from
  // both. If the card had to rise to 0.06 above the page, raised surfaces start at 0.08 and this
  // one at 0.09, not at the planned 0.08.
  const recessLightness = stepUntil(
    Math.max(pageLightness + 0.08, raisedLightness + 0.01),
    (value) =>
      getContrast(value, sidebarLightness) >= rowHover && getContrast(value, cardLightness) >= raisedOnPanel,
  );
  // A selected row must differ from the sidebar and also from a hovered row, or hovering would
  // look like selecting.
  const deepRecessLightness = stepUntil(
    recessLightness + 0.025,
    (value) =>
      getContrast(value, sidebarLightness) >= selectedRow &&
      getContrast(value, recessLightness) >= selectedOverHovered,
  );
  const lineLightness = stepUntil(
    pageLightness + 0.165,
    (value) => getContrast(value, cardLightness) >= getBorderTarget("dark", isHighContrast),
  );
  // Measured relative to the first line, so the two stay distinct even if that one had to be
  // raised. If the first has a contrast of 1.4 on the card, this one needs 1.75.
  const strongLineLightness = stepUntil(
    Math.max(pageLightness + (isHighContrast ? 0.32 : 0.235), lineLightness + 0.05),
    (value) => getContrast(value, cardLightness) >= LINE_STEP * getContrast(lineLightness, cardLightness),
  );
  const lineChroma = isHighContrast ? 0.5 : 1;
  return {
    "au-paper": toNeutral(pageLightness),
    "au-rail": toNeutral(sidebarLightness),
    "au-card": toNeutral(cardLightness),
    "au-raised": toNeutral(raisedLightness),
    "au-well": toNeutral(recessLightness),
    "au-well-2": toNeutral(deepRecessLightness),
    "au-line": toNeutral(lineLightness, lineChroma),
    "au-line-2": toNeutral(strongLineLightness, lineChroma),
  };
}

/**
 * Starts with a planned lightness for the page and its lines, and lowers it until the contrast with cards is enough.
 */
function deriveLightSurfaces({ light, isHighContrast = false }: Palette) {
  const { hue, chroma, baseLightness } = light;
  const toNeutral = (lightness: number, factor = 1) => oklchToHex([lightness, chroma * factor, hue]);

  const start = Math.min(baseLightness + 0.006, 0.985);
  // Fixed before the search and based on the planned page, so the card doesn't darken along with
  // the page. A base of 0.97 gives a start of 0.976 and a card at 0.997.
  const cardColor = toNeutral(Math.max(0.997, start + 0.012), 0.25);
  const getCardContrast = (lightness: number) => contrastRatio(toNeutral(lightness), cardColor);
  const pageLightness = stepUntil(
    start,
    (value) => getCardContrast(value) >= LAYER_TARGETS.light.panelOnPage,
    -0.002,
  );
  const lineLightness = stepUntil(
    pageLightness - (isHighContrast ? 0.2 : 0.055),
    (value) => getCardContrast(value) >= getBorderTarget("light", isHighContrast),
    -0.004,
  );
  // Starts from whichever is darker, the planned value or a step below the first line, in case the
  // search has already darkened that line past its plan.
  const strongLineLightness = stepUntil(
    Math.min(pageLightness - (isHighContrast ? 0.32 : 0.115), lineLightness - 0.05),
    (value) => getCardContrast(value) >= LINE_STEP * getCardContrast(lineLightness),
    -0.004,
  );
  // The rail and the wells keep fixed distances from the final page lightness, so they move with
  // it. Raised surfaces share the card color.
  return {
    "au-paper": toNeutral(pageLightness),
    "au-rail": toNeutral(pageLightness - 0.012),
    "au-card": cardColor,
    "au-raised": cardColor,
    "au-well": toNeutral(pageLightness - 0.02),
    "au-well-2": toNeutral(pageLightness - 0.055),
    "au-line": toNeutral(lineLightness),
    "au-line-2": toNeutral(strongLineLightness),
  };
}
