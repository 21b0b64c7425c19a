import type { TokenMap } from "./classic-tokens.ts";
import { classicBase } from "./derive-classic.ts";
import { CLASSIC_PALETTE, DEFAULT_PALETTE, PALETTE_ORDER, type SchemeId } from "./schemes.ts";
import { tokensFor } from "./tokens.ts";

const rule = (selector: string, tokens: TokenMap): string => {
  const declarations = Object.entries(tokens).map(([token, value]) => `--${token}:${value}`);
  return `${selector}{${declarations.join(";")}}`;
};

const schemeRules = (scheme: SchemeId): string[] => [
  rule(`:root[data-scheme=${scheme}]:not(.light)`, tokensFor(scheme, "dark")),
  rule(`:root[data-scheme=${scheme}].light`, tokensFor(scheme, "light")),
];

/**
 * Returns the colors that every window needs: the classic tokens, which all schemes build on, and the default
 * scheme.
 */
export const baseStylesheet = (): string =>
  [
    rule(":root", { ...classicBase("dark"), ...tokensFor(CLASSIC_PALETTE, "dark") }),
    rule(":root.light", { ...classicBase("light"), ...tokensFor(CLASSIC_PALETTE, "light") }),
    ...schemeRules(DEFAULT_PALETTE),
  ].join("\n");

/** Returns the schemes that aren't in `baseStylesheet`. Attributes of the root element select one of them. */
export const schemesStylesheet = (): string =>
  PALETTE_ORDER.filter((scheme) => scheme !== CLASSIC_PALETTE && scheme !== DEFAULT_PALETTE)
    .flatMap(schemeRules)
    .join("\n");
