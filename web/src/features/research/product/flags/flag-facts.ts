/** Creates a flag's fact, the short text next to its name. */
import type { ProductCheck } from "#core/api/records/research.ts";
import { capitalize } from "#shared/format.ts";

/**
 * Blank text becomes "Unknown", so a flag's fact is never empty.
 */
export const capitalizeFact = (text: string) => capitalize(text.trim()) || "Unknown";

/** Maps each risk code to its flag, and to the fact that the flag shows. */
export const FLAG_BY_RISK_CODE = new Map<string, { key: string; fact?: string }>([
  ["restricted", { key: "eligibility" }],
  ["eligibility_unknown", { key: "eligibility" }],
  ["amazon_brand", { key: "private_label", fact: "Amazon-owned brand" }],
  ["private_label", { key: "private_label", fact: "Potential" }],
  ["brand_controlled", { key: "private_label", fact: "Brand controlled" }],
  ["crowded_listing", { key: "seller_competition", fact: "Crowded" }],
  ["negative_profit", { key: "profit", fact: "Loses money" }],
  ["sample_fees", { key: "fees", fact: "Sample values" }],
  ["fees_unknown", { key: "fees", fact: "Unavailable" }],
  ["bsr_out_of_range", { key: "sales_rank", fact: "Outside your range" }],
  ["price_volatility", { key: "price_swings", fact: "Volatile" }],
  ["generic_brand", { key: "brand", fact: "Generic or missing" }],
  ["variation", { key: "variations", fact: "Yes" }],
  ["hazmat", { key: "hazmat", fact: "Yes" }],
  ["hazmat_unknown", { key: "hazmat", fact: "Unknown" }],
  ["amazon_on_listing", { key: "amazon_on_listing", fact: "Yes" }],
]);

/**
 * Picks the flag that a risk code belongs to. The order of the tests sets the priority:
 * eligibility, then IP, then the codes that the private-label section lists as indicators, then
 * the table. `generic_brand` goes to "private_label" if it is listed there and to "brand"
 * otherwise. A code that matches nothing becomes its own flag ID.
 */
export function riskFlagKey(code: string, privateLabelCodes: readonly string[]): string {
  const knownKey = FLAG_BY_RISK_CODE.get(code)?.key;
  if (knownKey === "eligibility") return knownKey;
  if (code.startsWith("ip_risk")) return "ip";
  return privateLabelCodes.includes(code) ? "private_label" : (knownKey ?? code);
}

/**
 * Case-sensitive and tied to the start of a word. The lookahead accepts "Amazon's" but not a
 * longer word such as "Amazonian".
 */
const PROPER_NOUN = /^(Amazon|Keepa|IP|FBA|FBM|BSR|US|UK|EU)(?![a-z])/;

/** Returns the verdict of a section, without the words that are already in the flag's name. */
export function sectionFactText(label: string, flagName: string): string {
  const verdict = label.trim().replace(/\.$/, "");
  if (/^insufficient (historical )?data$/i.test(verdict)) return "Not enough history";
  const nameWords = flagName.toLowerCase().split(/\s+/);
  const words = verdict.split(/\s+/);
  // With the flag name "IP risk", the label "High IP risk." leaves just "High". If every word is
  // in the name, the next line keeps them all, so the fact isn't blank.
  const otherWords = words.filter((word) => !nameWords.includes(word.toLowerCase()));
  const factWords = otherWords.length > 0 ? otherWords : words;
  return capitalize(factWords.map((word) => (PROPER_NOUN.test(word) ? word : word.toLowerCase())).join(" "));
}

/** Describes the supplier's declaration in words, because Amazon's catalog only returns codes. */
export function normalizeDangerousGoodsCheck(check: ProductCheck): ProductCheck {
  // Either sign is enough: the regulation's code in the detail, or "declared unknown" in the
  // value. Other checks are returned unchanged.
  const isDeclared =
    check.detail?.includes("supplier_declared_dg_hz_regulation") || /declared unknown/i.test(check.value);
  if (check.id !== "dangerous_goods" || !isDeclared) return check;

  const declarations = check.value
    .split(",")
    .map((part) => part.trim())
    .filter((part) => part && part.toLowerCase() !== "declared unknown");
  const [firstDeclaration] = declarations;
  // Nothing but "declared unknown" was listed, so the status becomes "unknown" whatever the check
  // said before.
  if (!firstDeclaration) {
    return {
      ...check,
      status: "unknown",
      value: "Unknown",
      detail:
        "The supplier declared its dangerous-goods status as unknown in Amazon's catalog, so it isn't known whether this product is regulated.",
    };
  }
  // The pattern must match the whole part, so "Transport regulated" counts and "Not regulated"
  // doesn't. "GHS, Storage regulated" gives the value "Storage regulated" and status "bad", while
  // "GHS" alone gives "warn", unless the check was already "bad".
  const regulated = declarations.find((part) => /^((transport|storage|waste) )?regulated$/i.test(part));
  return {
    ...check,
    status: regulated || check.status === "bad" ? "bad" : "warn",
    value: regulated ?? firstDeclaration,
    detail: `The supplier declared a dangerous-goods regulation in Amazon's catalog: ${declarations.join(", ")}. FBA may require a hazmat review before it accepts the product.`,
  };
}
