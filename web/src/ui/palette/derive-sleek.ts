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
import { borderTarget, CONTRAST_TARGETS, LAYER_TARGETS, SLEEK_SURFACE_TOKENS } from "./targets.ts";

const WHITE: Oklch = [1, 0, 0];
const STATUS_TOKENS = ["t-kelp", "t-coral", "t-amber", "t-sea", "t-ember"] as const;

/** Returns the color tokens for the sleek layout. */
export function deriveSleekTokens(palette: Palette, theme: ThemeName): TokenMap {
  const dark = theme === "dark";
  const high = palette.high ?? false;
  const { hue, chroma, ground, accent2, accent3, focus, ...values } = palette[theme];
  const pick = (inDark: number, inLight: number) => (dark ? inDark : inLight);
  const neutral = (lightness: number, factor = 1) => oklchToHex([lightness, chroma * factor, hue]);

  const surfaces = dark ? darkSurfaces(palette.dark) : lightSurfaces(palette.light);
  const tokens: TokenMap = { ...surfaces, "t-panel-ground": surfaces["t-panel-fill"] };
  const panel = surfaces["t-panel-fill"];
  const all = SLEEK_SURFACE_TOKENS.map((token) => surfaces[token]);
  const direction = dark ? 1 : -1;
  const lift = (color: Oklch, target: number) => liftToContrast(color, all, target, direction);
  const lifted = (color: Oklch, target: number) => oklchToHex(lift(color, target));

  // Text
  tokens["t-moon"] = lifted([pick(0.94, 0.22), Math.min(chroma, 0.014), hue], high ? 15 : 12);
  tokens["t-mist"] = lifted([pick(0.76, 0.45), chroma * 0.7, hue], high ? 9 : 6);
  tokens["t-haze"] = lifted([pick(0.68, 0.52), chroma * 0.7, hue], high ? 7 : 4.5);

  // Lines
  const line: Oklch = [pick(0.92, 0.28), chroma * 2, hue];
  const weight = high ? 2 : 1;
  const scaled = (opacity: number, scale: number) =>
    withAlpha(line, roundThousandths(opacity * weight * scale));
  const scale = stepUntil(
    1,
    (value) => contrastRatio(scaled(pick(0.11, 0.1), value), panel) >= borderTarget(theme, high),
    0.02,
  );
  tokens["t-veil"] = scaled(pick(0.09, 0.085), scale);
  tokens["t-veil-2"] = scaled(pick(0.13, 0.135), scale);
  tokens["t-panel-line"] = scaled(pick(0.11, 0.1), scale);
  tokens["t-panel-divider"] = scaled(pick(0.085, 0.075), scale);
  tokens["t-panel-edge"] = scaled(pick(0.08, 0.085), scale);
  tokens["t-glass-edge"] = scaled(pick(0.1, 0.09), scale);
  tokens["t-wash"] = withAlpha(line, pick(0.05, 0.035));
  tokens["t-wash-2"] = withAlpha(line, pick(0.08, 0.06));

  Object.assign(tokens, dark ? darkRows(surfaces["t-sidebar"], high) : lightRows(surfaces["t-panel"]));

  // Accent
  const darkInk = neutral(dark ? Math.max(ground, 0.16) : 0.2);
  const { accent, hover, ink } = fitAccent(values.accent, darkInk, theme);
  const tint = high ? 0.2 : pick(0.16, 0.1);
  tokens["t-lumen"] = oklchToHex(accent);
  tokens["t-lumen-2"] = hover;
  tokens["t-lumen-ink"] = ink;
  tokens["t-lumen-soft"] = withAlpha(accent, tint);
  tokens["t-lumen-text"] = oklchToHex(
    liftToContrast(accent, all, 4.5, direction, (color) => withAlpha(color, tint)),
  );
  tokens["t-glint"] = lifted(focus ?? shiftOklch(accent, pick(0.03, 0)), 3);

  // Series and charts
  const first = lift(accent, 4.5);
  const second = lift(accent2, 4.5);
  tokens["t-series-1"] = tokens["t-chart-line"] = oklchToHex(first);
  tokens["t-series-2"] = tokens["t-chart-line-2"] = oklchToHex(second);
  tokens["t-series-3"] = tokens["t-mist"];
  tokens["t-series-5"] = neutral(dark ? ground + 0.17 : Math.min(ground, 0.975) - 0.14);
  tokens["t-chart-line-3"] = neutral(pick(0.5, 0.8));
  tokens["t-chart-fill-top"] = withAlpha(first, pick(0.16, 0.12));
  tokens["t-chart-fill-2-top"] = withAlpha(second, pick(0.07, 0.05));
  tokens["t-chart-grid"] = withAlpha(line, pick(high ? 0.1 : 0.06, 0.055));
  tokens["t-chart-axis"] = tokens["t-haze"];
  tokens["t-chart-cursor"] = withAlpha(line, pick(0.2, 0.15));
  tokens["t-chart-bar"] = withAlpha(first, 0.85);
  tokens["t-chart-bar-2"] = withAlpha(first, pick(0.32, 0.26));
  tokens["t-chart-tooltip"] = withAlpha(hexToOklch(surfaces["t-lift"]), pick(0.88, 0.9));
  tokens["t-chart-tooltip-edge"] = withAlpha(line, pick(0.12, 0.09));

  // Glass and ambience
  tokens["t-glass"] = withAlpha(hexToOklch(surfaces["t-panel"]), 0.72);
  tokens["t-glass-strong"] = withAlpha(hexToOklch(surfaces["t-lift"]), pick(0.84, 0.86));
  tokens["t-glass-solid"] = surfaces["t-lift"];
  tokens["t-liquid-tint"] = dark
    ? withAlpha(hexToOklch(surfaces["t-abyss"]), 0.42)
    : withAlpha(hexToOklch(surfaces["t-panel"]), 0.12);
  tokens["t-liquid-solid"] = dark ? neutral(ground + 0.03) : surfaces["t-sidebar"];
  tokens["t-ambient-1"] = withAlpha(accent, high ? 0 : pick(0.11, 0.15));
  tokens["t-ambient-2"] = withAlpha(accent2, high ? 0 : pick(0.08, 0.11));
  tokens["t-ambient-3"] = withAlpha(accent3, high ? 0 : pick(0.07, 0.09));

  // Replace the classic status colors that aren't readable on this scheme's backgrounds.
  for (const token of STATUS_TOKENS) {
    const classic = CLASSIC_TOKENS[theme][token]!;
    const color = ensureContrast(classic, all, 4.5, direction);
    if (color === classic) continue;
    const { r, g, b } = parseColour(color);
    tokens[token] = color;
    tokens[`${token}-wash`] = `rgb(${r} ${g} ${b} / ${pick(0.1, 0.08)})`;
  }
  tokens["t-series-4"] = tokens["t-coral"] ?? (dark ? CLASSIC_TOKENS.dark["t-coral"]! : "#c8443a");

  return {
    ...tokens,
    ...layerTokens("t", surfaces["t-abyss"], panel, surfaces["t-lift"], line, theme, high),
  };
}

function darkSurfaces({ hue, chroma, ground }: PaletteTheme) {
  const neutral = (lightness: number) => oklchToHex([lightness, chroma, hue]);
  const { panelOnPage, raisedOnPanel } = CONTRAST_TARGETS.dark;
  const above = (start: number, below: number, target: number) =>
    stepUntil(start, (lightness) => contrastRatio(neutral(lightness), neutral(below)) >= target);
  const panel = above(ground + 0.025, ground, panelOnPage);
  const raised = above(panel + 0.035, panel, raisedOnPanel);
  return {
    "t-abyss": neutral(ground),
    "t-basin": neutral(ground + 0.6 * (panel - ground)),
    "t-panel-fill": neutral(panel),
    "t-panel": neutral(panel + 0.01),
    "t-panel-2": neutral(panel + 0.025),
    "t-lift": neutral(raised),
    "t-tide": neutral(raised + 0.015),
    "t-swell": neutral(raised + 0.04),
    "t-spray": neutral(raised + 0.09),
    "t-sidebar": neutral(panel + 0.01),
    "t-sidebar-rail": neutral(ground + 0.012),
    "t-ink-inv": neutral(ground),
  };
}

function lightSurfaces({ hue, chroma, ground }: PaletteTheme) {
  const neutral = (lightness: number, factor = 1) => oklchToHex([lightness, chroma * factor, hue]);
  const panelOver = (lightness: number) => neutral(Math.min(1, Math.max(lightness + 0.03, 0.997)), 0.3);
  const page =
    ground > 0.99
      ? stepUntil(
          ground,
          (lightness) => contrastRatio(panelOver(ground), neutral(lightness)) >= LAYER_TARGETS.light.l1l0,
          -0.002,
        )
      : ground;
  const panel = panelOver(page);
  const well = Math.min(page, 0.975);
  return {
    "t-abyss": neutral(page),
    "t-basin": panel,
    "t-panel-fill": panel,
    "t-panel": panel,
    "t-panel-2": panel,
    "t-lift": panel,
    "t-ink-inv": panel,
    "t-field-fill": panel,
    "t-tide": neutral(well - 0.025),
    "t-swell": neutral(well - 0.04),
    "t-spray": neutral(well - 0.09),
    "t-sidebar": neutral(Math.min(1, ground + 0.012), 0.6),
    "t-sidebar-rail": neutral(Math.min(ground, 0.975) - 0.012),
  };
}

function darkRows(sidebar: string, high: boolean): TokenMap {
  const { rowHover, selectedRow, selectedOverHovered } = CONTRAST_TARGETS.dark;
  const white = (opacity: number) => withAlpha(WHITE, roundThousandths(opacity));
  const hover = white(stepUntil(0.05, (value) => contrastRatio(white(value), sidebar) >= rowHover, 0.005));
  const hovered = compositeOver(hover, sidebar);
  const on = white(
    stepUntil(
      high ? 0.16 : 0.1,
      (value) =>
        contrastRatio(white(value), sidebar) >= selectedRow &&
        contrastRatio(compositeOver(white(value), sidebar), hovered) >= selectedOverHovered,
      0.005,
    ),
  );
  return { "t-row-on": on, "t-tab-active": on, "t-row-hover": hover };
}

const lightRows = (panel: string): TokenMap => ({
  "t-row-on": "rgb(255 255 255 / 0.95)",
  "t-row-hover": "rgb(0 0 0 / 0.045)",
  "t-tab-active": panel,
});
