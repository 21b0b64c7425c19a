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
import { ensureContrast, liftToContrast, stepUntil } from "./search.ts";
import { CONTRAST_TARGETS, getBorderTarget, LAYER_TARGETS, SLEEK_SURFACE_TOKENS } from "./targets.ts";

const WHITE: Oklch = [1, 0, 0];
const STATUS_TOKENS = ["t-kelp", "t-coral", "t-amber", "t-sea", "t-ember"] as const;

/** Returns the color tokens for the sleek layout. */
export function deriveSleekTokens(palette: Palette, theme: ThemeName): TokenMap {
  const isDark = theme === "dark";
  const isHighContrast = palette.isHighContrast ?? false;
  const { hue, chroma, baseLightness, accent2, accent3, focus, ...values } = palette[theme];
  const pickForTheme = (inDark: number, inLight: number) => (isDark ? inDark : inLight);
  const toNeutral = (lightness: number, factor = 1) => oklchToHex([lightness, chroma * factor, hue]);

  const surfaces = isDark ? deriveDarkSurfaces(palette.dark) : deriveLightSurfaces(palette.light);
  const tokens: TokenMap = { ...surfaces, "t-panel-ground": surfaces["t-panel-fill"] };
  const panel = surfaces["t-panel-fill"];
  const allSurfaces = SLEEK_SURFACE_TOKENS.map((token) => surfaces[token]);
  const direction = isDark ? 1 : -1;
  const liftColor = (color: Oklch, target: number) => liftToContrast(color, allSurfaces, target, direction);
  const getReadableColor = (color: Oklch, target: number) => oklchToHex(liftColor(color, target));

  // Text
  tokens["t-moon"] = getReadableColor(
    [pickForTheme(0.94, 0.22), Math.min(chroma, 0.014), hue],
    isHighContrast ? 15 : 12,
  );
  tokens["t-mist"] = getReadableColor([pickForTheme(0.76, 0.45), chroma * 0.7, hue], isHighContrast ? 9 : 6);
  tokens["t-haze"] = getReadableColor(
    [pickForTheme(0.68, 0.52), chroma * 0.7, hue],
    isHighContrast ? 7 : 4.5,
  );

  // Lines
  const line: Oklch = [pickForTheme(0.92, 0.28), chroma * 2, hue];
  const lineWeight = isHighContrast ? 2 : 1;
  const toLineColor = (opacity: number, scale: number) =>
    withAlpha(line, roundThousandths(opacity * lineWeight * scale));
  const lineScale = stepUntil(
    1,
    (value) =>
      contrastRatio(toLineColor(pickForTheme(0.11, 0.1), value), panel) >=
      getBorderTarget(theme, isHighContrast),
    0.02,
  );
  tokens["t-veil"] = toLineColor(pickForTheme(0.09, 0.085), lineScale);
  tokens["t-veil-2"] = toLineColor(pickForTheme(0.13, 0.135), lineScale);
  tokens["t-panel-line"] = toLineColor(pickForTheme(0.11, 0.1), lineScale);
  tokens["t-panel-divider"] = toLineColor(pickForTheme(0.085, 0.075), lineScale);
  tokens["t-panel-edge"] = toLineColor(pickForTheme(0.08, 0.085), lineScale);
  tokens["t-glass-edge"] = toLineColor(pickForTheme(0.1, 0.09), lineScale);
  tokens["t-wash"] = withAlpha(line, pickForTheme(0.05, 0.035));
  tokens["t-wash-2"] = withAlpha(line, pickForTheme(0.08, 0.06));

  Object.assign(
    tokens,
    isDark ? deriveDarkRows(surfaces["t-sidebar"], isHighContrast) : deriveLightRows(surfaces["t-panel"]),
  );

  // Accent
  const darkTextColor = toNeutral(isDark ? Math.max(baseLightness, 0.16) : 0.2);
  const { accent, hover, textColor } = fitAccent(values.accent, darkTextColor, theme);
  const tintOpacity = isHighContrast ? 0.2 : pickForTheme(0.16, 0.1);
  tokens["t-lumen"] = oklchToHex(accent);
  tokens["t-lumen-2"] = hover;
  tokens["t-lumen-ink"] = textColor;
  tokens["t-lumen-soft"] = withAlpha(accent, tintOpacity);
  tokens["t-lumen-text"] = oklchToHex(
    liftToContrast(accent, allSurfaces, 4.5, direction, (color) => withAlpha(color, tintOpacity)),
  );
  tokens["t-glint"] = getReadableColor(focus ?? shiftOklch(accent, pickForTheme(0.03, 0)), 3);

  // Series and charts
  const firstSeries = liftColor(accent, 4.5);
  const secondSeries = liftColor(accent2, 4.5);
  tokens["t-series-1"] = tokens["t-chart-line"] = oklchToHex(firstSeries);
  tokens["t-series-2"] = tokens["t-chart-line-2"] = oklchToHex(secondSeries);
  tokens["t-series-3"] = tokens["t-mist"];
  tokens["t-series-5"] = toNeutral(isDark ? baseLightness + 0.17 : Math.min(baseLightness, 0.975) - 0.14);
  tokens["t-chart-line-3"] = toNeutral(pickForTheme(0.5, 0.8));
  tokens["t-chart-fill-top"] = withAlpha(firstSeries, pickForTheme(0.16, 0.12));
  tokens["t-chart-fill-2-top"] = withAlpha(secondSeries, pickForTheme(0.07, 0.05));
  tokens["t-chart-grid"] = withAlpha(line, pickForTheme(isHighContrast ? 0.1 : 0.06, 0.055));
  tokens["t-chart-axis"] = tokens["t-haze"];
  tokens["t-chart-cursor"] = withAlpha(line, pickForTheme(0.2, 0.15));
  tokens["t-chart-bar"] = withAlpha(firstSeries, 0.85);
  tokens["t-chart-bar-2"] = withAlpha(firstSeries, pickForTheme(0.32, 0.26));
  tokens["t-chart-tooltip"] = withAlpha(hexToOklch(surfaces["t-lift"]), pickForTheme(0.88, 0.9));
  tokens["t-chart-tooltip-edge"] = withAlpha(line, pickForTheme(0.12, 0.09));

  // Glass and ambience
  tokens["t-glass"] = withAlpha(hexToOklch(surfaces["t-panel"]), 0.72);
  tokens["t-glass-strong"] = withAlpha(hexToOklch(surfaces["t-lift"]), pickForTheme(0.84, 0.86));
  tokens["t-glass-solid"] = surfaces["t-lift"];
  tokens["t-liquid-tint"] = isDark
    ? withAlpha(hexToOklch(surfaces["t-abyss"]), 0.42)
    : withAlpha(hexToOklch(surfaces["t-panel"]), 0.12);
  tokens["t-liquid-solid"] = isDark ? toNeutral(baseLightness + 0.03) : surfaces["t-sidebar"];
  tokens["t-ambient-1"] = withAlpha(accent, isHighContrast ? 0 : pickForTheme(0.11, 0.15));
  tokens["t-ambient-2"] = withAlpha(accent2, isHighContrast ? 0 : pickForTheme(0.08, 0.11));
  tokens["t-ambient-3"] = withAlpha(accent3, isHighContrast ? 0 : pickForTheme(0.07, 0.09));

  // Replace the classic status colors that aren't readable on this scheme's backgrounds.
  for (const token of STATUS_TOKENS) {
    const classicColor = CLASSIC_TOKENS[theme][token]!;
    const color = ensureContrast(classicColor, allSurfaces, 4.5, direction);
    if (color === classicColor) continue;
    const { r, g, b } = parseColour(color);
    tokens[token] = color;
    tokens[`${token}-wash`] = `rgb(${r} ${g} ${b} / ${pickForTheme(0.1, 0.08)})`;
  }
  tokens["t-series-4"] = tokens["t-coral"] ?? (isDark ? CLASSIC_TOKENS.dark["t-coral"]! : "#c8443a");

  return {
    ...tokens,
    ...layerTokens("t", surfaces["t-abyss"], panel, surfaces["t-lift"], line, theme, isHighContrast),
  };
}

function deriveDarkSurfaces({ hue, chroma, baseLightness }: PaletteTheme) {
  const toNeutral = (lightness: number) => oklchToHex([lightness, chroma, hue]);
  const { panelOnPage, raisedOnPanel } = CONTRAST_TARGETS.dark;
  const findLightness = (start: number, below: number, target: number) =>
    stepUntil(start, (lightness) => contrastRatio(toNeutral(lightness), toNeutral(below)) >= target);
  const panelLightness = findLightness(baseLightness + 0.025, baseLightness, panelOnPage);
  const raisedLightness = findLightness(panelLightness + 0.035, panelLightness, raisedOnPanel);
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
  const getPanelColor = (lightness: number) => toNeutral(Math.min(1, Math.max(lightness + 0.03, 0.997)), 0.3);
  const pageLightness =
    baseLightness > 0.99
      ? stepUntil(
          baseLightness,
          (lightness) =>
            contrastRatio(getPanelColor(baseLightness), toNeutral(lightness)) >=
            LAYER_TARGETS.light.panelOnPage,
          -0.002,
        )
      : baseLightness;
  const panelColor = getPanelColor(pageLightness);
  const recessLightness = Math.min(pageLightness, 0.975);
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

function deriveDarkRows(sidebar: string, isHighContrast: boolean): TokenMap {
  const { rowHover, selectedRow, selectedOverHovered } = CONTRAST_TARGETS.dark;
  const toWhite = (opacity: number) => withAlpha(WHITE, roundThousandths(opacity));
  const hover = toWhite(
    stepUntil(0.05, (value) => contrastRatio(toWhite(value), sidebar) >= rowHover, 0.005),
  );
  const hovered = compositeOver(hover, sidebar);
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

const deriveLightRows = (panel: string): TokenMap => ({
  "t-row-on": "rgb(255 255 255 / 0.95)",
  "t-row-hover": "rgb(0 0 0 / 0.045)",
  "t-tab-active": panel,
});
