import { fitAccent } from "./accent.ts";
import { CLASSIC_TOKENS, type TokenMap } from "./classic-tokens.ts";
import { contrastRatio, mixOver, type Oklch, oklchToHex, shiftOklch, withAlpha } from "./color.ts";
import { layerTokens } from "./layers.ts";
import type { Palette, ThemeName } from "./schemes.ts";
import { ensureContrast, liftToContrast, stepUntil } from "./search.ts";
import { AURA_SURFACE_TOKENS, borderTarget, CONTRAST_TARGETS, LAYER_TARGETS } from "./targets.ts";

/** The contrast of the second line color relative to the first. */
const LINE_STEP = 1.25;

/** Returns the color tokens for the aura layout. */
export function deriveAuraTokens(palette: Palette, theme: ThemeName): TokenMap {
  const dark = theme === "dark";
  const high = palette.high ?? false;
  const { hue, chroma, ground, accent2, accent3, focus, ...values } = palette[theme];
  const pick = (inDark: number, inLight: number) => (dark ? inDark : inLight);

  const surfaces = dark ? darkSurfaces(palette) : lightSurfaces(palette);
  const tokens: TokenMap = { ...surfaces };
  const { "au-paper": paper, "au-card": card } = surfaces;
  const all = AURA_SURFACE_TOKENS.map((token) => surfaces[token]);
  const direction = dark ? 1 : -1;
  const lifted = (color: Oklch, target: number, over: readonly string[] = all) =>
    oklchToHex(liftToContrast(color, over, target, direction));

  // Text
  tokens["au-ink"] = lifted([pick(0.94, 0.21), Math.min(chroma, 0.014), hue], high ? 15 : 12);
  tokens["au-ink-2"] = lifted([pick(0.8, 0.44), chroma * 0.8, hue], high ? 9 : 6.5);
  tokens["au-ink-3"] = lifted([pick(0.7, 0.52), chroma * 0.8, hue], high ? 7 : 4.5);

  // Accent
  const { accent, hover, ink } = fitAccent(values.accent, paper, theme);
  const iris = oklchToHex(accent);
  const soft = dark ? withAlpha(accent, 0.16) : mixOver(iris, card, 0.09);
  tokens["au-iris"] = iris;
  tokens["au-iris-hover"] = hover;
  tokens["au-on-iris"] = ink;
  tokens["au-iris-soft"] = soft;
  tokens["au-iris-text"] = oklchToHex(
    liftToContrast(shiftOklch(accent, pick(0.05, 0)), all, 4.5, direction, () => soft),
  );
  tokens["au-focus"] = lifted(focus ?? accent, 3, [paper, card, surfaces["au-well"]]);
  const wash = (opacity: number) => {
    const color = dark ? withAlpha(accent, opacity) : mixOver(iris, card, opacity);
    return `linear-gradient(${color}, ${color})`;
  };
  tokens["au-wash"] = wash(pick(0.09, 0.08));
  tokens["au-wash-strong"] = wash(pick(0.17, 0.15));

  // Charts
  const series = pick(4.5, 3);
  tokens["au-chart-1"] = lifted(accent, series, [card]);
  tokens["au-chart-2"] = lifted(accent2, series, [card]);
  tokens["au-chart-6"] = lifted(accent3, series, [card]);
  tokens["au-chart-5"] = oklchToHex([dark ? ground + 0.22 : Math.min(ground, 0.975) - 0.13, chroma, hue]);

  // Replace the classic status colors that aren't readable on this scheme's backgrounds.
  const ensure = (token: string, target: number, over: readonly string[]) => {
    const classic = CLASSIC_TOKENS[theme][token]!;
    const color = ensureContrast(classic, over, target, direction);
    if (color !== classic) tokens[token] = color;
  };
  for (const token of ["au-mint-text", "au-blush", "au-honey", "au-apricot-text"]) ensure(token, 4.5, all);
  ensure("au-azure", pick(4.5, 3), [paper, card]);
  for (const token of ["au-mint", "au-apricot"]) ensure(token, 3, [paper, card]);
  for (const token of ["au-chart-3", "au-chart-4"]) ensure(token, series, [card]);

  const line: Oklch = [pick(0.92, 0.28), chroma * 2, hue];
  return { ...tokens, ...layerTokens("au", paper, card, surfaces["au-raised"], line, theme, high) };
}

function darkSurfaces({ dark, high = false }: Palette) {
  const { hue, chroma, ground } = dark;
  const neutral = (lightness: number, factor = 1) => oklchToHex([lightness, chroma * factor, hue]);
  const over = (above: number, below: number) => contrastRatio(neutral(above), neutral(below));
  const { panelOnPage, raisedOnPanel, rowHover, selectedRow, selectedOverHovered } = CONTRAST_TARGETS.dark;

  const paper = ground + 0.01;
  const rail = paper + 0.014;
  const card = stepUntil(paper + 0.05, (value) => over(value, paper) >= panelOnPage);
  const raised = stepUntil(card + 0.02, (value) => over(value, card) >= raisedOnPanel);
  const well = stepUntil(
    Math.max(paper + 0.08, raised + 0.01),
    (value) => over(value, rail) >= rowHover && over(value, card) >= raisedOnPanel,
  );
  const well2 = stepUntil(
    well + 0.025,
    (value) => over(value, rail) >= selectedRow && over(value, well) >= selectedOverHovered,
  );
  const line = stepUntil(paper + 0.165, (value) => over(value, card) >= borderTarget("dark", high));
  const line2 = stepUntil(
    Math.max(paper + (high ? 0.32 : 0.235), line + 0.05),
    (value) => over(value, card) >= LINE_STEP * over(line, card),
  );
  const lineChroma = high ? 0.5 : 1;
  return {
    "au-paper": neutral(paper),
    "au-rail": neutral(rail),
    "au-card": neutral(card),
    "au-raised": neutral(raised),
    "au-well": neutral(well),
    "au-well-2": neutral(well2),
    "au-line": neutral(line, lineChroma),
    "au-line-2": neutral(line2, lineChroma),
  };
}

function lightSurfaces({ light, high = false }: Palette) {
  const { hue, chroma, ground } = light;
  const neutral = (lightness: number, factor = 1) => oklchToHex([lightness, chroma * factor, hue]);

  const start = Math.min(ground + 0.006, 0.985);
  const card = neutral(Math.max(0.997, start + 0.012), 0.25);
  const overCard = (lightness: number) => contrastRatio(neutral(lightness), card);
  const paper = stepUntil(start, (value) => overCard(value) >= LAYER_TARGETS.light.l1l0, -0.002);
  const line = stepUntil(
    paper - (high ? 0.2 : 0.055),
    (value) => overCard(value) >= borderTarget("light", high),
    -0.004,
  );
  const line2 = stepUntil(
    Math.min(paper - (high ? 0.32 : 0.115), line - 0.05),
    (value) => overCard(value) >= LINE_STEP * overCard(line),
    -0.004,
  );
  return {
    "au-paper": neutral(paper),
    "au-rail": neutral(paper - 0.012),
    "au-card": card,
    "au-raised": card,
    "au-well": neutral(paper - 0.02),
    "au-well-2": neutral(paper - 0.055),
    "au-line": neutral(line),
    "au-line-2": neutral(line2),
  };
}
