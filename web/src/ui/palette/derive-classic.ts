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
import type { ThemeName } from "./schemes.ts";
import { alphaForContrast, ensureContrast, pushToContrast, stepUntil } from "./search.ts";
import { borderTarget, CONTRAST_TARGETS, SLEEK_SURFACE_TOKENS } from "./targets.ts";

const WHITE: Oklch = [1, 0, 0];
const BLACK: Oklch = [0, 0, 0];

const SLEEK_TEXT_TOKENS = [
  ...["t-moon", "t-mist", "t-haze", "t-series-1", "t-series-2"],
  ...["t-kelp", "t-coral", "t-amber", "t-sea", "t-ember"],
];

/** Returns the original colors of the classic scheme, with the layers derived from them. */
export function classicBase(theme: ThemeName): TokenMap {
  const tokens = CLASSIC_TOKENS[theme];
  return { ...tokens, ...classicLayers(tokens, theme) };
}

function classicLayers(tokens: TokenMap, theme: ThemeName): TokenMap {
  const ink = theme === "dark" ? WHITE : BLACK;
  const of = (token: string) => tokens[token]!;
  return {
    ...layerTokens("t", of("t-abyss"), of("t-panel-fill"), of("t-lift"), ink, theme, false),
    ...layerTokens("au", of("au-paper"), of("au-card"), of("au-raised"), ink, theme, false),
  };
}

/** Returns the tokens that must change to give the classic scheme the same contrast as the other schemes. */
export function deriveClassicTokens(theme: ThemeName): TokenMap {
  const base = classicBase(theme);
  const tokens = theme === "dark" ? adjustDark(base) : adjustLight(base);
  return Object.fromEntries(Object.entries(tokens).filter(([token, value]) => value !== base[token]));
}

function adjustLight(base: TokenMap): TokenMap {
  const of = (token: string) => base[token]!;
  const surfaces = SLEEK_SURFACE_TOKENS.map(of);
  return {
    "t-panel-line": panelLine(of("t-panel-line"), of("t-panel-fill"), "light"),
    "t-series-2": ensureContrast(of("t-series-2"), surfaces, 4.5, -1),
    "au-line": pushWhenShort(of("au-line"), of("au-card"), borderTarget("light", false), -1),
  };
}

function adjustDark(base: TokenMap): TokenMap {
  const { panelOnPage, raisedOnPanel, selectedOverHovered } = CONTRAST_TARGETS.dark;
  const tokens = { ...base };
  const of = (token: string) => tokens[token]!;

  const designed = of("t-panel-fill");
  const panel = pushWhenShort(designed, of("t-abyss"), panelOnPage, 1);
  tokens["t-panel-line"] = panelLine(of("t-panel-line"), panel, "dark");
  tokens["t-row-on"] = selectedRow(of("t-row-on"), of("t-row-hover"), of("t-sidebar"));
  tokens["t-panel-fill"] = panel;
  tokens["t-lift"] = pushWhenShort(of("t-lift"), panel, raisedOnPanel, 1);
  const risen = hexToOklch(panel)[0] - hexToOklch(designed)[0];
  for (const token of ["t-panel", "t-panel-2", "t-tide"])
    tokens[token] = oklchToHex(shiftOklch(hexToOklch(of(token)), risen));
  const surfaces = SLEEK_SURFACE_TOKENS.map(of);
  for (const token of SLEEK_TEXT_TOKENS) tokens[token] = ensureContrast(of(token), surfaces, 4.5, 1);

  tokens["au-card"] = pushWhenShort(of("au-card"), of("au-paper"), panelOnPage, 1);
  tokens["au-raised"] = pushWhenShort(of("au-raised"), of("au-card"), raisedOnPanel, 1);
  tokens["au-well-2"] = pushWhenShort(of("au-well-2"), of("au-well"), selectedOverHovered, 1);
  tokens["au-line"] = pushWhenShort(of("au-line"), of("au-card"), borderTarget("dark", false), 1);

  return { ...tokens, ...classicLayers(tokens, "dark") };
}

function pushWhenShort(color: string, reference: string, target: number, direction: 1 | -1): string {
  return contrastRatio(color, reference) >= target
    ? color
    : pushToContrast(color, reference, target, direction);
}

function panelLine(line: string, panel: string, theme: ThemeName): string {
  const target = borderTarget(theme, false);
  if (contrastRatio(line, panel) >= target) return line;
  return alphaForContrast(theme === "dark" ? WHITE : BLACK, [panel], target, parseColour(line).a);
}

function selectedRow(on: string, hover: string, sidebar: string): string {
  const { selectedRow, selectedOverHovered } = CONTRAST_TARGETS.dark;
  const white = (opacity: number) => withAlpha(WHITE, roundThousandths(opacity));
  const hovered = compositeOver(hover, sidebar);
  return white(
    stepUntil(
      parseColour(on).a,
      (opacity) =>
        contrastRatio(white(opacity), sidebar) >= selectedRow &&
        contrastRatio(compositeOver(white(opacity), sidebar), hovered) >= selectedOverHovered,
      0.005,
    ),
  );
}
