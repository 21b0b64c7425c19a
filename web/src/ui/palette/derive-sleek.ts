/*
 * Derives the sleek layout's colors for one palette and theme. The surfaces are settled first,
 * because the text, accent, lines and charts are all fitted to them. createScheme passes them on
 * with the fitted accent and the helpers, and each group builds its tokens from there. Many of
 * these tokens are translucent, so their opacity is searched or chosen per theme instead of their
 * lightness. Classic status colors that are already readable are left out, apart from the one that
 * a chart series needs.
 */
import { fitAccent } from "./accent.ts";
import { CLASSIC_TOKENS, type TokenMap } from "./classic-tokens.ts";
import {
  compositeOver,
  contrastRatio,
  hexToOklch,
  type Oklch,
  oklchToHex,
  parseColour,
  roundThousandths,
  shiftOklch,
  withAlpha,
} from "./color.ts";
import { layerTokens } from "./layers.ts";
import type { Palette, PaletteTheme, ThemeName } from "./schemes.ts";
import { DARKER, type Direction, ensureContrast, LIGHTER, liftToContrast, stepUntil } from "./search.ts";
import { CONTRAST_TARGETS, getBorderTarget, LAYER_TARGETS, SLEEK_SURFACE_TOKENS } from "./targets.ts";

const WHITE: Oklch = [1, 0, 0];
const STATUS_TOKENS = ["t-kelp", "t-coral", "t-amber", "t-sea", "t-ember"] as const;

/** Returns the color tokens for the sleek layout. */
export function deriveSleekTokens(palette: Palette, theme: ThemeName): TokenMap {
  const scheme = createScheme(palette, theme);
  const { surfaces, isDark, isHighContrast, line } = scheme;
  const panel = surfaces["t-panel-fill"];
  // Kept in a variable because the charts reuse two of the text colors for a series and the axis.
  const textTokens = deriveTextTokens(scheme);
  // Light and dark rows follow different rules: dark ones are searched against the sidebar, while
  // light ones are mostly fixed.
  return {
    ...surfaces,
    "t-panel-ground": panel,
    ...textTokens,
    ...deriveLineTokens(scheme),
    ...(isDark
      ? deriveDarkRows(surfaces["t-sidebar"], isHighContrast)
      : deriveLightRows(surfaces["t-panel"])),
    ...deriveAccentTokens(scheme),
    ...deriveChartTokens(scheme, textTokens),
    ...deriveGlassTokens(scheme),
    ...deriveStatusTokens(scheme),
    ...layerTokens("t", surfaces["t-abyss"], panel, surfaces["t-lift"], line, theme, isHighContrast),
  };
}

type SleekScheme = ReturnType<typeof createScheme>;

/** Returns the colors and functions that the groups of tokens share. */
function createScheme(palette: Palette, theme: ThemeName) {
  const isDark = theme === "dark";
  const colors = palette[theme];
  const { hue, chroma, baseLightness } = colors;
  const pickForTheme = (inDark: number, inLight: number) => (isDark ? inDark : inLight);
  const toNeutral = (lightness: number) => oklchToHex([lightness, chroma, hue]);

  // The two functions return slightly different sets of tokens; t-field-fill, for example, exists
  // only for light themes. Code that serves both themes can read only the tokens they share.
  const surfaces = isDark ? deriveDarkSurfaces(palette.dark) : deriveLightSurfaces(palette.light);
  const allSurfaces = SLEEK_SURFACE_TOKENS.map((token) => surfaces[token]);
  const direction: Direction = isDark ? LIGHTER : DARKER;
  // Returns Oklch, for callers that go on to add an opacity. getReadableColor gives the same color
  // as hex.
  const liftColor = (color: Oklch, target: number) => liftToContrast(color, allSurfaces, target, direction);
  const getReadableColor = (color: Oklch, target: number) => oklchToHex(liftColor(color, target));

  const line: Oklch = [pickForTheme(0.92, 0.28), chroma * 2, hue];
  // The dark candidate for text on the accent. In dark themes it follows the page color but isn't
  // darker than 0.16, so a base of 0.1 gives 0.16 and a base of 0.2 stays as it is.
  const darkTextColor = toNeutral(isDark ? Math.max(baseLightness, 0.16) : 0.2);
  // The result of fitAccent must follow the palette's colors, because its fields replace theirs,
  // and the token groups expect the fitted accent.
  return {
    ...colors,
    ...fitAccent(colors.accent, darkTextColor, theme),
    theme,
    isDark,
    isHighContrast: palette.isHighContrast ?? false,
    surfaces,
    allSurfaces,
    direction,
    line,
    pickForTheme,
    toNeutral,
    liftColor,
    getReadableColor,
  };
}

/**
 * Has no TokenMap annotation, so the compiler knows the exact keys and deriveChartTokens can read
 * them without an assertion. The cap on chroma keeps the main text nearly neutral in colorful
 * schemes.
 */
const deriveTextTokens = ({ hue, chroma, isHighContrast, pickForTheme, getReadableColor }: SleekScheme) => ({
  "t-moon": getReadableColor(
    [pickForTheme(0.94, 0.22), Math.min(chroma, 0.014), hue],
    isHighContrast ? 15 : 12,
  ),
  "t-mist": getReadableColor([pickForTheme(0.76, 0.45), chroma * 0.7, hue], isHighContrast ? 9 : 6),
  "t-haze": getReadableColor([pickForTheme(0.68, 0.52), chroma * 0.7, hue], isHighContrast ? 7 : 4.5),
});

function deriveLineTokens({ theme, isHighContrast, surfaces, line, pickForTheme }: SleekScheme): TokenMap {
  const lineWeight = isHighContrast ? 2 : 1;
  // High contrast doubles each opacity before the search begins, so the panel line in dark starts
  // at 0.22 instead of 0.11.
  const toLineColor = (opacity: number, scale: number) =>
    withAlpha(line, roundThousandths(opacity * lineWeight * scale));
  // Finds one factor for all the lines by testing the panel line alone. Scaling them together
  // keeps their relative strength: a factor of 1.2 turns 0.11 into 0.132 and 0.09 into 0.108.
  const lineScale = stepUntil(
    1,
    (value) =>
      contrastRatio(toLineColor(pickForTheme(0.11, 0.1), value), surfaces["t-panel-fill"]) >=
      getBorderTarget(theme, isHighContrast),
    0.02,
  );
  // The two washes are fills and not lines, so they aren't scaled.
  return {
    "t-veil": toLineColor(pickForTheme(0.09, 0.085), lineScale),
    "t-veil-2": toLineColor(pickForTheme(0.13, 0.135), lineScale),
    "t-panel-line": toLineColor(pickForTheme(0.11, 0.1), lineScale),
    "t-panel-divider": toLineColor(pickForTheme(0.085, 0.075), lineScale),
    "t-panel-edge": toLineColor(pickForTheme(0.08, 0.085), lineScale),
    "t-glass-edge": toLineColor(pickForTheme(0.1, 0.09), lineScale),
    "t-wash": withAlpha(line, pickForTheme(0.05, 0.035)),
    "t-wash-2": withAlpha(line, pickForTheme(0.08, 0.06)),
  };
}

function deriveAccentTokens(scheme: SleekScheme): TokenMap {
  const { accent, hover, textColor, focus, allSurfaces, direction, pickForTheme } = scheme;
  // Shared by the soft background and the test of the accent text, so the two must keep using the
  // same value.
  const tintOpacity = scheme.isHighContrast ? 0.2 : pickForTheme(0.16, 0.1);
  // The callback makes a tint from the color it is given, so the background changes along with the
  // text color while that is being lifted.
  const accentText = liftToContrast(accent, allSurfaces, 4.5, direction, (color) =>
    withAlpha(color, tintOpacity),
  );
  // The focus color prefers the palette's own. Without one, it starts from the accent, slightly
  // lighter in dark themes.
  return {
    "t-lumen": oklchToHex(accent),
    "t-lumen-2": hover,
    "t-lumen-ink": textColor,
    "t-lumen-soft": withAlpha(accent, tintOpacity),
    "t-lumen-text": oklchToHex(accentText),
    "t-glint": scheme.getReadableColor(focus ?? shiftOklch(accent, pickForTheme(0.03, 0)), 3),
  };
}

function deriveChartTokens(scheme: SleekScheme, textTokens: ReturnType<typeof deriveTextTokens>): TokenMap {
  const { isDark, baseLightness, surfaces, line, pickForTheme, toNeutral, liftColor } = scheme;
  // Both series must reach 4.5 on all the surfaces, not just on a panel. They stay in Oklch
  // because the fills and bars below are translucent versions of them.
  const firstSeries = liftColor(scheme.accent, 4.5);
  const secondSeries = liftColor(scheme.accent2, 4.5);
  // The fifth series is a neutral placed relative to the page. In light themes the base is capped
  // first, so 0.99 gives 0.975 - 0.14 = 0.835. The tooltip takes its color back from the hex
  // surface, since withAlpha needs Oklch.
  return {
    "t-chart-line": oklchToHex(firstSeries),
    "t-series-1": oklchToHex(firstSeries),
    "t-chart-line-2": oklchToHex(secondSeries),
    "t-series-2": oklchToHex(secondSeries),
    "t-series-3": textTokens["t-mist"],
    "t-series-5": toNeutral(isDark ? baseLightness + 0.17 : Math.min(baseLightness, 0.975) - 0.14),
    "t-chart-line-3": toNeutral(pickForTheme(0.5, 0.8)),
    "t-chart-fill-top": withAlpha(firstSeries, pickForTheme(0.16, 0.12)),
    "t-chart-fill-2-top": withAlpha(secondSeries, pickForTheme(0.07, 0.05)),
    "t-chart-grid": withAlpha(line, pickForTheme(scheme.isHighContrast ? 0.1 : 0.06, 0.055)),
    "t-chart-axis": textTokens["t-haze"],
    "t-chart-cursor": withAlpha(line, pickForTheme(0.2, 0.15)),
    "t-chart-bar": withAlpha(firstSeries, 0.85),
    "t-chart-bar-2": withAlpha(firstSeries, pickForTheme(0.32, 0.26)),
    "t-chart-tooltip": withAlpha(hexToOklch(surfaces["t-lift"]), pickForTheme(0.88, 0.9)),
    "t-chart-tooltip-edge": withAlpha(line, pickForTheme(0.12, 0.09)),
  };
}

/** Derives the colors of glass, and of the glow behind the page. */
function deriveGlassTokens(scheme: SleekScheme): TokenMap {
  const { isDark, isHighContrast, surfaces, pickForTheme } = scheme;
  // High contrast sets the glow to opacity 0 but keeps its tokens. Leaving them out would let the
  // classic value of t-ambient-1 show through.
  return {
    "t-glass": withAlpha(hexToOklch(surfaces["t-panel"]), 0.72),
    "t-glass-strong": withAlpha(hexToOklch(surfaces["t-lift"]), pickForTheme(0.84, 0.86)),
    "t-glass-solid": surfaces["t-lift"],
    "t-liquid-tint": isDark
      ? withAlpha(hexToOklch(surfaces["t-abyss"]), 0.42)
      : withAlpha(hexToOklch(surfaces["t-panel"]), 0.12),
    "t-liquid-solid": isDark ? scheme.toNeutral(scheme.baseLightness + 0.03) : surfaces["t-sidebar"],
    "t-ambient-1": withAlpha(scheme.accent, isHighContrast ? 0 : pickForTheme(0.11, 0.15)),
    "t-ambient-2": withAlpha(scheme.accent2, isHighContrast ? 0 : pickForTheme(0.08, 0.11)),
    "t-ambient-3": withAlpha(scheme.accent3, isHighContrast ? 0 : pickForTheme(0.07, 0.09)),
  };
}

/** Replaces the classic status colors that aren't readable on this scheme's backgrounds. */
function deriveStatusTokens({ theme, isDark, allSurfaces, direction, pickForTheme }: SleekScheme): TokenMap {
  // Filled only with colors that had to change, so the lookup after the loop can tell whether
  // coral was replaced.
  const tokens: TokenMap = {};
  for (const token of STATUS_TOKENS) {
    const classicColor = CLASSIC_TOKENS[theme][token]!;
    const color = ensureContrast(classicColor, allSurfaces, 4.5, direction);
    if (color === classicColor) continue;
    // The wash is rebuilt from the new color so that the two match. A status color that stays
    // classic gets no wash token here.
    const { r, g, b } = parseColour(color);
    tokens[token] = color;
    tokens[`${token}-wash`] = `rgb(${r} ${g} ${b} / ${pickForTheme(0.1, 0.08)})`;
  }
  // Must run after the loop. Uses the replaced coral if there is one, and otherwise a fixed color,
  // which in light themes differs from the classic coral.
  tokens["t-series-4"] = tokens["t-coral"] ?? (isDark ? CLASSIC_TOKENS.dark["t-coral"]! : "#c8443a");
  return tokens;
}

function deriveDarkSurfaces({ hue, chroma, baseLightness }: PaletteTheme) {
  const toNeutral = (lightness: number) => oklchToHex([lightness, chroma, hue]);
  const { panelOnPage, raisedOnPanel } = CONTRAST_TARGETS.dark;
  // Takes lightness values and compares the colors they produce, so the scheme's own tint counts
  // toward the contrast.
  const findLightness = (start: number, below: number, target: number) =>
    stepUntil(start, (lightness) => contrastRatio(toNeutral(lightness), toNeutral(below)) >= target);
  // The raised surface is planned from the panel that was found, not from the planned one, so a
  // panel that had to rise takes it along.
  const panelLightness = findLightness(baseLightness + 0.025, baseLightness, panelOnPage);
  const raisedLightness = findLightness(panelLightness + 0.035, panelLightness, raisedOnPanel);
  // The basin lies 60 percent of the way from the page to the panel: with a page at 0.15 and a
  // panel at 0.18, it is at 0.168. The other surfaces keep fixed distances from the page, the
  // panel or the raised surface.
  return {
    "t-abyss": toNeutral(baseLightness),
    "t-basin": toNeutral(baseLightness + 0.6 * (panelLightness - baseLightness)),
    "t-panel-fill": toNeutral(panelLightness),
    "t-panel": toNeutral(panelLightness + 0.01),
    "t-panel-2": toNeutral(panelLightness + 0.025),
    "t-lift": toNeutral(raisedLightness),
    "t-tide": toNeutral(raisedLightness + 0.015),
    "t-swell": toNeutral(raisedLightness + 0.04),
    "t-spray": toNeutral(raisedLightness + 0.09),
    "t-sidebar": toNeutral(panelLightness + 0.01),
    "t-sidebar-rail": toNeutral(baseLightness + 0.012),
    "t-ink-inv": toNeutral(baseLightness),
  };
}

function deriveLightSurfaces({ hue, chroma, baseLightness }: PaletteTheme) {
  const toNeutral = (lightness: number, factor = 1) => oklchToHex([lightness, chroma * factor, hue]);
  // Panels are at least 0.997 light and never above 1, with less tint than the page. A page at
  // 0.95 gives 0.997, and one at 0.98 gives 1, which is pure white.
  const getPanelColor = (lightness: number) => toNeutral(Math.min(1, Math.max(lightness + 0.03, 0.997)), 0.3);
  // A nearly white page must be darker than planned, or its panels wouldn't stand out.
  const isNearlyWhite = baseLightness > 0.99;
  // The search starts at the planned lightness and steps down. With a base above 0.99 the panel it
  // is compared with is pure white, so the contrast can only come from a darker page.
  const pageLightness = isNearlyWhite
    ? stepUntil(
        baseLightness,
        (lightness) =>
          contrastRatio(getPanelColor(baseLightness), toNeutral(lightness)) >=
          LAYER_TARGETS.light.panelOnPage,
        -0.002,
      )
    : baseLightness;
  const panelColor = getPanelColor(pageLightness);
  // Caps the starting point of the recessed surfaces, so they remain visible on very light pages:
  // a page at 0.985 counts as 0.975 and gives 0.95 for t-tide.
  const recessLightness = Math.min(pageLightness, 0.975);
  // The sidebar and its rail follow the base lightness, so they don't move when the search darkens
  // the page.
  return {
    "t-abyss": toNeutral(pageLightness),
    "t-basin": panelColor,
    "t-panel-fill": panelColor,
    "t-panel": panelColor,
    "t-panel-2": panelColor,
    "t-lift": panelColor,
    "t-ink-inv": panelColor,
    "t-field-fill": panelColor,
    "t-tide": toNeutral(recessLightness - 0.025),
    "t-swell": toNeutral(recessLightness - 0.04),
    "t-spray": toNeutral(recessLightness - 0.09),
    "t-sidebar": toNeutral(Math.min(1, baseLightness + 0.012), 0.6),
    "t-sidebar-rail": toNeutral(Math.min(baseLightness, 0.975) - 0.012),
  };
}

/**
 * Hover has to be settled first, because the selected row is compared with it. Both are white
 * overlays whose opacity rises in steps of 0.005 until the targets are met.
 */
function deriveDarkRows(sidebar: string, isHighContrast: boolean): TokenMap {
  const { rowHover, selectedRow, selectedOverHovered } = CONTRAST_TARGETS.dark;
  const toWhite = (opacity: number) => withAlpha(WHITE, roundThousandths(opacity));
  const hover = toWhite(
    stepUntil(0.05, (value) => contrastRatio(toWhite(value), sidebar) >= rowHover, 0.005),
  );
  const hovered = compositeOver(hover, sidebar);
  // The second check composites the row over the sidebar first, since contrastRatio would
  // otherwise paint it on top of the hovered color. High contrast only raises the starting
  // opacity; the targets are the same.
  const selected = toWhite(
    stepUntil(
      isHighContrast ? 0.16 : 0.1,
      (value) =>
        contrastRatio(toWhite(value), sidebar) >= selectedRow &&
        contrastRatio(compositeOver(toWhite(value), sidebar), hovered) >= selectedOverHovered,
      0.005,
    ),
  );
  return { "t-row-on": selected, "t-tab-active": selected, "t-row-hover": hover };
}

/**
 * Selection lightens a row with nearly opaque white, while hover darkens it slightly, so the two
 * differ in direction and not just in strength. The active tab takes the opaque panel color.
 */
const deriveLightRows = (panel: string): TokenMap => ({
  "t-row-on": "rgb(255 255 255 / 0.95)",
  "t-row-hover": "rgb(0 0 0 / 0.045)",
  "t-tab-active": panel,
});
