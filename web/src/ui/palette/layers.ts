/*
 * Builds the tokens of the layers in and above a panel from colors that the caller has already
 * chosen. Solid layers are pushed lighter or darker until they reach a ratio from `LAYER_TARGETS`,
 * and lines keep their color but get more opaque until they do. Those searches stop after a fixed
 * number of steps, so an unreachable target gives the last color tried, not an error.
 */
import type { TokenMap } from "./classic-tokens.ts";
import { contrastRatio, hexToOklch, mixOver, type Oklch, withAlpha } from "./color.ts";
import type { ThemeName } from "./schemes.ts";
import { alphaForContrast, DARKER, LIGHTER, pushToContrast } from "./search.ts";
import { LAYER_TARGETS } from "./targets.ts";

/**
 * Returns the tokens for everything in and above a panel: recessed areas, bands, lines, edges and floating
 * elements.
 */
export function layerTokens(
  prefix: "t" | "au",
  page: string,
  panel: string,
  floating: string,
  lineColor: Oklch,
  theme: ThemeName,
  isHighContrast = false,
): TokenMap {
  const isDark = theme === "dark";
  const targets = LAYER_TARGETS[theme];
  // Halfway between the page and the panel: black over #161616 gives #0b0b0b. It is darkened
  // further only if it is too close to the panel.
  const recess = mixOver(page, panel, 0.5);
  // Where color and reference are the same, the search starts at a ratio of 1 and moves away just
  // far enough to be visible.
  return {
    [`${prefix}-l2`]:
      contrastRatio(recess, panel) >= targets.recessOnPanel
        ? recess
        : pushToContrast(recess, panel, targets.recessOnPanel, DARKER),
    [`${prefix}-l3-head`]: pushToContrast(
      floating,
      floating,
      targets.floatingHeader,
      isDark ? LIGHTER : DARKER,
    ),
    [`${prefix}-l3-glass`]: withAlpha(hexToOklch(floating), isDark ? 0.9 : 0.88),
    [`${prefix}-l3-edge`]: alphaForContrast(
      lineColor,
      isDark ? [floating] : [floating, panel],
      targets.floatingEdge,
      isDark ? 0.08 : 0.06,
    ),
    [`${prefix}-l1-edge`]: isDark
      ? alphaForContrast(
          lineColor,
          [panel],
          isHighContrast ? targets.highContrastPanelEdge : targets.panelEdge,
          0.05,
        )
      : withAlpha(lineColor, 0),
    [`${prefix}-rule`]: alphaForContrast(lineColor, [panel, floating], targets.rule, isDark ? 0.05 : 0.04),
    [`${prefix}-band`]: isDark
      ? pushToContrast(panel, panel, targets.band, LIGHTER)
      : pushToContrast(mixOver(page, panel, 0.3), panel, targets.band, DARKER),
  };
}
