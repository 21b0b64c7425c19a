/** Parses, formats and explains a product's figures, for all pages that show them. */

import type { Decimal } from "#core/api/records/common.ts";
import type {
  FeeComponent,
  ProductAnalysis,
  ProductOpportunity,
  RepriceQuery,
} from "#core/api/records/research.ts";
import { capitalize, formatCurrency, humanizeLabel, toNumberOrNull } from "#shared/format.ts";
import { getAmbiguityError, normalizeNumber } from "#ui/controls/typed-number.ts";
import { toMoneyText } from "#ui/form/number-text.ts";
import { lacksFees } from "./breakdown-sections.ts";

export * from "./max-cost.ts";
export { formatTargetValue, TARGET_LABELS, targetLabel } from "./targets.ts";

export function missingInputsText(missing: readonly string[], hasCost: boolean): string {
  if (missing.includes("sale_price")) return "Needs a sale price";
  if (lacksFees(missing)) return "Needs Amazon's fees";
  if (!hasCost || missing.includes("acquisition_cost")) return "Enter a cost price";
  if (missing.length > 0) return `Missing: ${missing.map(humanizeLabel).join(", ")}`;
  return "Not enough inputs to calculate";
}

/** Returns Amazon's own total if it's for the current price. Otherwise, returns an estimate. */
export function amazonFeesTotalOf({ fees, fees_current, profit }: ProductAnalysis) {
  const isCurrent = fees_current !== false;
  if (isCurrent && fees?.total_fees != null)
    return { value: fees.total_fees, estimated: false, quotedAt: null };
  return {
    value: profit?.amazon_fees_total ?? null,
    estimated: !isCurrent && fees != null,
    quotedAt: isCurrent ? null : (fees?.price ?? null),
  };
}

/** Removes "$" and "," from an amount. Returns null if the text isn't an amount, or if it's ambiguous. */
export function parseCostInput(text: string): string | null {
  const amount = normalizeNumber(text, "$", ",");
  return Number(amount) < 0 || getAmbiguityError(text) ? null : amount;
}

export const isUnreadableCost = (text: string) => text.trim() !== "" && parseCostInput(text) === null;

/** Returns an error message if the text isn't an amount. */
export const getCostError = (text: string, fieldName = "cost"): string | undefined =>
  isUnreadableCost(text) ? (getAmbiguityError(text) ?? `Enter a ${fieldName} of 0 or more.`) : undefined;

interface CostInputState {
  value: string;
  lastUsed: string | null;
  query: Pick<RepriceQuery, "cost" | "no_cost">;
}

/** Returns the state of a cost field. Until the user edits the field, it shows the cost from the saved analysis. */
export function costInputState(
  isEdited: boolean,
  inputText: string,
  savedCost?: Decimal | null,
): CostInputState {
  if (!isEdited) {
    const lastUsed = toNumberOrNull(savedCost) === null ? null : toMoneyText(savedCost);
    return { value: lastUsed ?? "", lastUsed, query: { cost: null } };
  }
  const cost = parseCostInput(inputText);
  return { value: inputText, lastUsed: null, query: cost === null ? { cost, no_cost: true } : { cost } };
}

/** Reminds the user to enter the cost of the whole pack, because suppliers often quote a price per item. */
export const getPackCostHint = (packSize: number) => `The total for all ${packSize} items in the pack.`;

export const SALE_PRICE_BASIS_LABELS: Record<string, string> = {
  prime_exclusive: "Prime-exclusive featured price",
  featured: "featured offer",
  used: "featured used offer",
  lowest_fba: "lowest FBA offer",
  lowest_fbm: "lowest FBM offer",
  average: "average Buy Box price",
};

type PriceFigures = Pick<
  ProductAnalysis["quick_info"],
  "sale_price" | "sale_price_basis" | "regular_sale_price" | "prime_exclusive_price"
>;

interface PriceNote {
  text: string;
  /** The alternative price. An empty value restores the price from the analysis. */
  switchTo?: { label: string; value: string };
}

/** Says where the current sale price comes from, and offers an alternative. */
export function salePriceSourceNote(figures: PriceFigures, inputText: string): PriceNote {
  const { sale_price, sale_price_basis: basis, regular_sale_price, prime_exclusive_price } = figures;
  const sale = toNumberOrNull(sale_price);
  const regular = toNumberOrNull(regular_sale_price);
  const prime = toNumberOrNull(prime_exclusive_price);

  if (inputText.trim() === "" && sale !== null) {
    const salePriceText = formatCurrency(sale);
    if (basis === "prime_exclusive" && regular !== null) {
      const price = formatCurrency(regular);
      return {
        text: `Prime-exclusive price active: using ${salePriceText}; regular Buy Box ${price}.`,
        switchTo: { label: `Use the regular price (${price})`, value: String(regular_sale_price) },
      };
    }
    const source = `Using ${salePriceText} (${SALE_PRICE_BASIS_LABELS[basis ?? ""] ?? "featured offer"})`;
    if (basis === "prime_exclusive" || prime === null || prime === sale) return { text: source };
    const price = formatCurrency(prime);
    return {
      text: `${source}; a Prime-exclusive price of ${price} is active.`,
      switchTo: { label: `Use the Prime-exclusive price (${price})`, value: String(prime_exclusive_price) },
    };
  }

  const price = toNumberOrNull(parseCostInput(inputText));
  if (price !== null && price === regular) {
    return {
      text: "Using the regular Buy Box price.",
      switchTo: { label: "Back to the Prime-exclusive price", value: "" },
    };
  }
  if (price !== null && regular === null && price === prime) {
    return {
      text: "Using the Prime-exclusive price.",
      switchTo: { label: "Back to the regular Buy Box price", value: "" },
    };
  }
  return { text: "What you expect to sell it for on Amazon." };
}

type FeeRow = [fee: FeeComponent, isPart: boolean];

/** Lists each fee, followed by its parts. */
export function orderFeeDetail(components: readonly FeeComponent[] | null | undefined): FeeRow[] {
  const rows: FeeRow[] = [];
  const remainingParts = new Set(components?.filter(({ parent }) => parent));
  for (const fee of components ?? []) {
    if (fee.parent) continue;
    rows.push([fee, false]);
    for (const part of remainingParts) {
      if (part.parent !== fee.fee_type) continue;
      rows.push([part, true]);
      remainingParts.delete(part);
    }
  }
  for (const orphan of remainingParts) rows.push([orphan, true]);
  return rows;
}

const OPPORTUNITY_WITHHELD_TEXTS: Record<string, string> = {
  needs_cost: "Needs a cost",
  needs_price: "Needs a sale price",
  needs_fees: "Needs Amazon's fees",
};

/** Returns what is missing for an opportunity score, or null if the score can be shown. */
export function opportunityWithheldText({
  score,
  withheld_reason: reason,
  components,
}: Pick<ProductOpportunity, "score" | "withheld_reason" | "components">): string | null {
  if (reason) return OPPORTUNITY_WITHHELD_TEXTS[reason] ?? "Needs more inputs";
  const profitability = components?.find(({ key }) => key === "profitability");
  return score != null && profitability && profitability.score == null ? "Needs a cost" : null;
}

/** Removes a prefix such as "Unknown sales estimate:" from a note. */
export function provenanceNoteText(note: string | null | undefined, fallback: string): string {
  const text = (note ?? "").replace(/^unknown [a-z ]{1,30}:\s*/i, "").trim();
  return capitalize(text) || fallback;
}
