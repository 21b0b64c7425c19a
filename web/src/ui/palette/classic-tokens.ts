/*
 * Holds the classic scheme's colors as pairs in one table, and splits it into one token map per
 * theme when the module loads. The pair type requires a value for both themes. The values are
 * six-digit hex or rgb() with an opacity, because parseColour throws on other forms. The
 * derivation code reads these maps as its starting point.
 */
import type { ThemeName } from "./schemes.ts";

/**
 * The keys are plain strings, so the compiler doesn't catch a misspelled token name. Readers
 * assert with ! that the token exists.
 */
export type TokenMap = Record<string, string>;

/** The classic scheme. The other schemes derive their status colors from it, and use its values for missing tokens. */
const CLASSIC_COLORS: Record<string, [dark: string, light: string]> = {
  "t-abyss": ["#0a0a0a", "#f5f5f5"],
  "t-panel": ["#121212", "#ffffff"],
  "t-panel-2": ["#171717", "#ffffff"],
  "t-basin": ["#111111", "#ffffff"],
  "t-tide": ["#1f1f1f", "#efefef"],
  "t-panel-fill": ["#101010", "#ffffff"],
  "t-sidebar": ["#121212", "#fafafa"],
  "t-moon": ["#ededed", "#171717"],
  "t-mist": ["#a1a1a1", "#525252"],
  "t-haze": ["#8f8f8f", "#636363"],
  "t-lumen": ["#ededed", "#171717"],
  "t-lumen-ink": ["#0a0a0a", "#ffffff"],
  "t-lumen-soft": ["rgb(255 255 255 / 0.08)", "rgb(0 0 0 / 0.05)"],
  "t-row-on": ["rgb(255 255 255 / 0.1)", "rgb(255 255 255 / 0.95)"],
  "t-row-hover": ["rgb(255 255 255 / 0.05)", "rgb(0 0 0 / 0.045)"],
  "t-lift": ["#1c1c1c", "#ffffff"],
  "t-series-1": ["#ededed", "#171717"],
  "t-series-2": ["#8f8f8f", "#8a8a8a"],
  "t-veil": ["rgb(255 255 255 / 0.08)", "rgb(0 0 0 / 0.08)"],
  "t-panel-line": ["rgb(255 255 255 / 0.1)", "rgb(0 0 0 / 0.09)"],
  "t-ambient-1": ["rgb(150 170 210 / 0.06)", "rgb(120 150 220 / 0.11)"],
  "t-kelp": ["#6bbf8e", "#1a7346"],
  "t-coral": ["#e5807a", "#b42318"],
  "t-amber": ["#d9b45f", "#8a5d00"],
  "t-sea": ["#9db4cb", "#3d6680"],
  "t-ember": ["#cdb290", "#8a5a1e"],
  "au-paper": ["#141214", "#f7f5f1"],
  "au-rail": ["#171517", "#f2efea"],
  "au-card": ["#211f22", "#ffffff"],
  "au-line": ["#3a383c", "#e6e1d9"],
  "au-well-2": ["#323036", "#e6e1d8"],
  "au-raised": ["#272529", "#ffffff"],
  "au-well": ["#2a282c", "#f1eee8"],
  "au-ink": ["#efece7", "#1c1917"],
  "au-ink-2": ["#bcb6ae", "#57524b"],
  "au-iris": ["#f0915a", "#b5562a"],
  "au-on-iris": ["#141214", "#ffffff"],
  "au-iris-soft": ["rgb(240 145 90 / 0.16)", "#f8eae1"],
  "au-chart-1": ["#f0915a", "#c4632f"],
  "au-chart-2": ["#f6c79b", "#b8843f"],
  "au-chart-3": ["#64cf98", "#2f8a5b"],
  "au-chart-4": ["#f5918a", "#c8443a"],
  "au-mint": ["#64cf98", "#2f8a5b"],
  "au-mint-text": ["#7fd9ab", "#1d6a43"],
  "au-blush": ["#f5918a", "#b3261e"],
  "au-honey": ["#e9cd62", "#7a5d00"],
  "au-azure": ["#92c3c3", "#3d6767"],
  "au-apricot": ["#f6c79b", "#b8843f"],
  "au-apricot-text": ["#f8cfa6", "#80551f"],
};

/**
 * Flattens each pair to the value for one theme: t-tide becomes #1f1f1f for dark and #efefef for
 * light.
 */
const getThemeTokens = (theme: ThemeName): TokenMap =>
  Object.fromEntries(
    Object.entries(CLASSIC_COLORS).map(([token, [dark, light]]) => [token, theme === "dark" ? dark : light]),
  );

/**
 * Shared by all importers, so code must copy a map before changing it, as getClassicTokens does
 * with a spread.
 */
export const CLASSIC_TOKENS: Record<ThemeName, TokenMap> = {
  dark: getThemeTokens("dark"),
  light: getThemeTokens("light"),
};
