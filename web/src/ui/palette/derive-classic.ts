/*
 * Provides the classic scheme in two forms: its own colors completed with layers, and the few
 * tokens that must change to reach the contrast targets. The second form starts from the first,
 * adjusts one theme and returns only the differences. An adjustment keeps a color that already
 * meets its target, so the classic look changes no more than needed. In the dark theme surfaces
 * move before the text and lines that are measured on them.
 */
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
import {
  alphaForContrast,
  DARKER,
  type Direction,
  ensureContrast,
  LIGHTER,
  pushToContrast,
  stepUntil,
} from "./search.ts";
import { CONTRAST_TARGETS, getBorderTarget, SLEEK_SURFACE_TOKENS } from "./targets.ts";

const WHITE: Oklch = [1, 0, 0];
const BLACK: Oklch = [0, 0, 0];

const SLEEK_TEXT_TOKENS = [
  ...["t-moon", "t-mist", "t-haze", "t-series-1", "t-series-2"],
  ...["t-kelp", "t-coral", "t-amber", "t-sea", "t-ember"],
];

/** Returns the original colors of the classic scheme, with the layers derived from them. */
export function getClassicTokens(theme: ThemeName): TokenMap {
  const tokens = CLASSIC_TOKENS[theme];
  return { ...tokens, ...deriveClassicLayers(tokens, theme) };
}

/**
 * Both layouts get their layers from their own page, card and raised surface, so this must run
 * again whenever one of those tokens changes.
 */
function deriveClassicLayers(tokens: TokenMap, theme: ThemeName): TokenMap {
  const ink = theme === "dark" ? WHITE : BLACK;
  const getToken = (token: string) => tokens[token]!;
  return {
    ...layerTokens("t", getToken("t-abyss"), getToken("t-panel-fill"), getToken("t-lift"), ink, theme),
    ...layerTokens("au", getToken("au-paper"), getToken("au-card"), getToken("au-raised"), ink, theme),
  };
}

/** Returns the tokens that must change to give the classic scheme the same contrast as the other schemes. */
export function deriveClassicTokens(theme: ThemeName): TokenMap {
  const base = getClassicTokens(theme);
  const tokens = theme === "dark" ? adjustDarkTokens(base) : adjustLightTokens(base);
  // An empty result means that the classic colors already meet all the targets.
  return Object.fromEntries(Object.entries(tokens).filter(([token, value]) => value !== base[token]));
}

/**
 * Changes no surface, so the layers in the base stay valid and needn't be derived again.
 */
function adjustLightTokens(base: TokenMap): TokenMap {
  const getToken = (token: string) => base[token]!;
  const surfaces = SLEEK_SURFACE_TOKENS.map(getToken);
  return {
    "t-panel-line": derivePanelLine(getToken("t-panel-line"), getToken("t-panel-fill"), "light"),
    "t-series-2": ensureContrast(getToken("t-series-2"), surfaces, 4.5, DARKER),
    "au-line": ensureContrastWith(getToken("au-line"), getToken("au-card"), getBorderTarget("light"), DARKER),
  };
}

function adjustDarkTokens(base: TokenMap): TokenMap {
  const { panelOnPage, raisedOnPanel, selectedOverHovered } = CONTRAST_TARGETS.dark;
  // Works on a copy that getToken reads from, so each step sees the results of earlier ones.
  // Moving a step can change the colors it is measured against.
  const tokens = { ...base };
  const getToken = (token: string) => tokens[token]!;

  // Kept because the token is overwritten below, and the lightness change needs the value from
  // before.
  const originalPanel = getToken("t-panel-fill");
  const panel = ensureContrastWith(originalPanel, getToken("t-abyss"), panelOnPage, LIGHTER);
  tokens["t-panel-line"] = derivePanelLine(getToken("t-panel-line"), panel, "dark");
  tokens["t-row-on"] = deriveSelectedRow(
    getToken("t-row-on"),
    getToken("t-row-hover"),
    getToken("t-sidebar"),
  );
  tokens["t-panel-fill"] = panel;
  tokens["t-lift"] = ensureContrastWith(getToken("t-lift"), panel, raisedOnPanel, LIGHTER);
  // Shifts the related panels by as much as the main one moved, which keeps the differences
  // between them.
  const lightnessChange = hexToOklch(panel)[0] - hexToOklch(originalPanel)[0];
  for (const token of ["t-panel", "t-panel-2", "t-tide"])
    tokens[token] = oklchToHex(shiftOklch(hexToOklch(getToken(token)), lightnessChange));
  // Must come after the panels have moved, since text has to be readable on the final surfaces.
  const surfaces = SLEEK_SURFACE_TOKENS.map(getToken);
  for (const token of SLEEK_TEXT_TOKENS)
    tokens[token] = ensureContrast(getToken(token), surfaces, 4.5, LIGHTER);

  tokens["au-card"] = ensureContrastWith(getToken("au-card"), getToken("au-paper"), panelOnPage, LIGHTER);
  // Reads the card color set just above, so a lighter card also pushes the raised surface up.
  tokens["au-raised"] = ensureContrastWith(
    getToken("au-raised"),
    getToken("au-card"),
    raisedOnPanel,
    LIGHTER,
  );
  tokens["au-well-2"] = ensureContrastWith(
    getToken("au-well-2"),
    getToken("au-well"),
    selectedOverHovered,
    LIGHTER,
  );
  tokens["au-line"] = ensureContrastWith(
    getToken("au-line"),
    getToken("au-card"),
    getBorderTarget("dark"),
    LIGHTER,
  );

  // Replaces the layers copied from the base, which belong to the surfaces before the adjustment.
  return { ...tokens, ...deriveClassicLayers(tokens, "dark") };
}

function ensureContrastWith(color: string, reference: string, target: number, direction: Direction): string {
  return contrastRatio(color, reference) >= target
    ? color
    : pushToContrast(color, reference, target, direction);
}

/**
 * Keeps a line that is strong enough. Otherwise it becomes plain white or black, with an opacity
 * found from the line's present one, such as 0.1 in dark.
 */
function derivePanelLine(line: string, panel: string, theme: ThemeName): string {
  const target = getBorderTarget(theme);
  if (contrastRatio(line, panel) >= target) return line;
  return alphaForContrast(theme === "dark" ? WHITE : BLACK, [panel], target, parseColour(line).a);
}

/**
 * Raises the opacity of the white overlay until a selected row stands out from the sidebar and
 * from a hovered row. Both overlays lie directly on the sidebar, not on each other, so they are
 * composited separately before being compared. On #121212, white at 0.05 gives #1e1e1e and at 0.1
 * gives #2a2a2a, a contrast of about 1.16.
 */
function deriveSelectedRow(selected: string, hover: string, sidebar: string): string {
  const { selectedRow, selectedOverHovered } = CONTRAST_TARGETS.dark;
  // Rounds inside the test too, so the opacity that passes is exactly the one returned.
  const toWhite = (opacity: number) => withAlpha(WHITE, roundThousandths(opacity));
  const hovered = compositeOver(hover, sidebar);
  return toWhite(
    stepUntil(
      parseColour(selected).a,
      (opacity) =>
        contrastRatio(toWhite(opacity), sidebar) >= selectedRow &&
        contrastRatio(compositeOver(toWhite(opacity), sidebar), hovered) >= selectedOverHovered,
      0.005,
    ),
  );
}
