/*
 * Finds the colors of a scheme in a theme, deriving them on first use and caching them.
 * `tokenValue` builds on that and falls back to the classic color for tokens that the scheme
 * doesn't set, and the layout preview reads its colors through `tokenValue`. Unknown schemes are
 * not an error: they set nothing and so look classic.
 */
import type { LayoutName } from "../layout/layouts.ts";
import { CLASSIC_TOKENS, type TokenMap } from "./classic-tokens.ts";
import { deriveAuraTokens } from "./derive-aura.ts";
import { deriveClassicTokens } from "./derive-classic.ts";
import { deriveSleekTokens } from "./derive-sleek.ts";
import { CLASSIC_PALETTE, PALETTES, type ThemeName } from "./schemes.ts";

/**
 * The keys are a scheme and a theme, such as "graphite dark". Callers get the cached object
 * itself, so they must copy it before changing it, as the stylesheet does with a spread.
 */
const tokenCache = new Map<string, TokenMap>();

/** Returns the tokens that a scheme sets. Tokens that it doesn't set have their classic values. */
export function tokensFor(scheme: string, theme: ThemeName): TokenMap {
  const key = `${scheme} ${theme}`;
  let tokens = tokenCache.get(key);
  if (!tokens) {
    // The empty result for an unknown scheme is cached too, since an empty object is truthy.
    tokens = deriveTokens(scheme, theme);
    tokenCache.set(key, tokens);
  }
  return tokens;
}

function deriveTokens(scheme: string, theme: ThemeName): TokenMap {
  // Has to come before the search, because `PALETTES` has no classic entry and the result would be
  // empty.
  if (scheme === CLASSIC_PALETTE) return deriveClassicTokens(theme);
  const palette = PALETTES.find(({ id }) => id === scheme);
  return palette ? { ...deriveSleekTokens(palette, theme), ...deriveAuraTokens(palette, theme) } : {};
}

export const tokenValue = (scheme: string, theme: ThemeName, token: string): string | undefined =>
  tokensFor(scheme, theme)[token] ?? CLASSIC_TOKENS[theme][token];

/**
 * Both layouts need the same fields. The cast in `layoutPreviewColors` hides a missing one from
 * the compiler.
 */
const PREVIEW_TOKENS = {
  aura: {
    canvas: "au-paper",
    sidebar: "au-rail",
    sidebarEdge: "au-line",
    panel: "au-card",
    line: "au-line",
    ink: "au-ink",
    ink2: "au-ink-2",
    accent: "au-iris",
    onAccent: "au-on-iris",
    soft: "au-well-2",
    series1: "au-chart-1",
    series2: "au-chart-2",
  },
  sleek: {
    canvas: "t-abyss",
    sidebar: "t-sidebar",
    sidebarEdge: "t-panel-line",
    panel: "t-panel-fill",
    line: "t-panel-line",
    ink: "t-moon",
    ink2: "t-mist",
    accent: "t-lumen",
    onAccent: "t-lumen-ink",
    soft: "t-row-on",
    series1: "t-series-1",
    series2: "t-series-2",
  },
} as const;

type PreviewColors = Record<keyof typeof PREVIEW_TOKENS.sleek | "ambient", string> & {
  glass: boolean;
};

/** Returns the colors for a small preview of the application. */
export function layoutPreviewColors(scheme: string, theme: ThemeName, layout: LayoutName): PreviewColors {
  // Only a token that is missing from both the scheme and the classic tokens becomes transparent.
  const getColor = (token: string) => tokenValue(scheme, theme, token) ?? "transparent";
  const isAura = layout === "aura";
  const tokenNames = Object.entries(PREVIEW_TOKENS[isAura ? "aura" : "sleek"]);
  return {
    ...(Object.fromEntries(tokenNames.map(([field, token]) => [field, getColor(token)])) as Omit<
      PreviewColors,
      "ambient" | "glass"
    >),
    ambient: isAura ? "transparent" : getColor("t-ambient-1"),
    glass: !isAura,
  };
}
