import type { TokenMap } from "./classic-tokens.ts";
import { classicBase } from "./derive-classic.ts";
import { CLASSIC_PALETTE, PALETTE_ORDER } from "./schemes.ts";
import { tokensFor } from "./tokens.ts";

const rule = (selector: string, tokens: TokenMap): string => {
  const declarations = Object.entries(tokens).map(([token, value]) => `--${token}:${value}`);
  return `${selector}{${declarations.join(";")}}`;
};

/** The tokens of every scheme and theme; the marks of the document root choose among them. */
export function schemesStylesheet(): string {
  const schemes = PALETTE_ORDER.filter((scheme) => scheme !== CLASSIC_PALETTE).flatMap((scheme) => [
    rule(`:root[data-scheme=${scheme}]:not(.light)`, tokensFor(scheme, "dark")),
    rule(`:root[data-scheme=${scheme}].light`, tokensFor(scheme, "light")),
  ]);
  return [
    rule(":root", { ...classicBase("dark"), ...tokensFor(CLASSIC_PALETTE, "dark") }),
    rule(":root.light", { ...classicBase("light"), ...tokensFor(CLASSIC_PALETTE, "light") }),
    ...schemes,
  ].join("\n");
}
