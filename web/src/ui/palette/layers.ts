import type { TokenMap } from "./classic-tokens.ts";
import { contrastRatio, hexToOklch, mixOver, type Oklch, withAlpha } from "./color.ts";
import type { ThemeName } from "./schemes.ts";
import { alphaForContrast, pushToContrast } from "./search.ts";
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
  ink: Oklch,
  theme: ThemeName,
  high: boolean,
): TokenMap {
  const dark = theme === "dark";
  const target = LAYER_TARGETS[theme];
  const recess = mixOver(page, panel, 0.5);
  return {
    [`${prefix}-l2`]:
      contrastRatio(recess, panel) >= target.l2l1 ? recess : pushToContrast(recess, panel, target.l2l1, -1),
    [`${prefix}-l3-head`]: pushToContrast(floating, floating, target.l3Head, dark ? 1 : -1),
    [`${prefix}-l3-glass`]: withAlpha(hexToOklch(floating), dark ? 0.9 : 0.88),
    [`${prefix}-l3-edge`]: alphaForContrast(
      ink,
      dark ? [floating] : [floating, panel],
      target.l3Edge,
      dark ? 0.08 : 0.06,
    ),
    [`${prefix}-l1-edge`]: dark
      ? alphaForContrast(ink, [panel], high ? target.l1EdgeHigh : target.l1Edge, 0.05)
      : withAlpha(ink, 0),
    [`${prefix}-rule`]: alphaForContrast(ink, [panel, floating], target.rule, dark ? 0.05 : 0.04),
    [`${prefix}-band`]: dark
      ? pushToContrast(panel, panel, target.band, 1)
      : pushToContrast(mixOver(page, panel, 0.3), panel, target.band, -1),
  };
}
