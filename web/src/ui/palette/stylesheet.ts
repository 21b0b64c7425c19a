import type { TokenMap } from "./classic-tokens.ts";
import { getClassicTokens } from "./derive-classic.ts";
import { CLASSIC_PALETTE, DEFAULT_PALETTE, PALETTE_ORDER, type SchemeId } from "./schemes.ts";
import { tokensFor } from "./tokens.ts";

const formatRule = (selector: string, tokens: TokenMap): string => {
  const declarations = Object.entries(tokens).map(([token, value]) => `--${token}:${value}`);
  return `${selector}{${declarations.join(";")}}`;
};

const formatSchemeRules = (scheme: SchemeId): string[] => [
  formatRule(`:root[data-scheme=${scheme}]:not(.light)`, tokensFor(scheme, "dark")),
  formatRule(`:root[data-scheme=${scheme}].light`, tokensFor(scheme, "light")),
];

/**
 * Returns the colors that every window needs: the classic tokens, which all schemes build on, and the default
 * scheme.
 */
export const createBaseStylesheet = (): string =>
  [
    formatRule(":root", { ...getClassicTokens("dark"), ...tokensFor(CLASSIC_PALETTE, "dark") }),
    formatRule(":root.light", { ...getClassicTokens("light"), ...tokensFor(CLASSIC_PALETTE, "light") }),
    ...formatSchemeRules(DEFAULT_PALETTE),
  ].join("\n");

/** Returns the schemes that aren't in `createBaseStylesheet`. Attributes of the root element select one of them. */
export const createSchemesStylesheet = (): string =>
  PALETTE_ORDER.filter((scheme) => scheme !== CLASSIC_PALETTE && scheme !== DEFAULT_PALETTE)
    .flatMap(formatSchemeRules)
    .join("\n");
