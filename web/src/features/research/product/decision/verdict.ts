/*
 * Puts the outcome of an analysis into words for the decision panel: the verdict with its reason,
 * and the label and detail of the fees. The results depend just on the arguments. `buyVerdict`
 * stops at the first rule that applies, so the order of its checks ranks the problems.
 */
import type { Decimal } from "#core/api/records/common.ts";
import type { ProfitResult } from "#core/api/records/profit.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { UNKNOWN_ELIGIBILITY } from "#features/profit/cautions.ts";
import { amazonFeesTotalOf, targetLabel } from "#features/profit/product-helpers.ts";
import { formatCurrency, toNumberOrNull } from "#shared/format.ts";
import type { FeeQuoteState } from "./use-exact-fee-quote.ts";

export interface BuyVerdict {
  verdict: "up" | "down" | "caution" | "unknown";
  text: string;
}

export const VERDICT_LABELS = { up: "Buy", down: "Pass", caution: "Caution", unknown: "No verdict yet" };

/**
 * Lets a reason continue a sentence after a colon. An empty reason stays empty.
 */
export const lowercaseFirstLetter = (reason: string) => reason.charAt(0).toLowerCase() + reason.slice(1);

/** `reason` says what is missing if the profit is unknown. */
export function buyVerdict(
  { target_checks: checks }: Pick<ProfitResult, "target_checks">,
  netProfit: Decimal | null,
  eligibility: string | null,
  reason: string,
): BuyVerdict {
  const createCaution = (text: string): BuyVerdict => ({ verdict: "caution", text });
  const profit = toNumberOrNull(netProfit);
  // A `met` of null isn't a miss, so checks of true and null can still lead to `up`.
  const missedTargets = checks.filter(({ met }) => met === false).map(({ target }) => targetLabel(target));

  // Has to come first: null is neither below 0 nor equal to 0, so it would pass the next checks
  // and could end as `up`.
  if (profit === null) return { verdict: "unknown", text: `No verdict yet: ${lowercaseFirstLetter(reason)}` };
  if (profit < 0) return { verdict: "down", text: "Loses money at this cost and price" };
  if (eligibility === "restricted")
    return createCaution("Needs approval: your account can't list it as new yet");
  // Comes before the targets because the texts below start with "Profitable".
  if (profit === 0) return createCaution("Breaks even: no profit at this cost");
  if (missedTargets.length > 0)
    return createCaution(`Profitable, but below your ${missedTargets.join(" and ")}`);
  // Catches null and any other status, so `up` needs "eligible" exactly.
  if (eligibility !== "eligible") return createCaution(UNKNOWN_ELIGIBILITY);
  return {
    verdict: "up",
    text: checks.length > 0 ? "Profitable: meets all your targets" : "Profitable at this cost",
  };
}

/** Returns Amazon's fees, and the price that they are for. */
export function getFeesFigure(analysis: ProductAnalysis, quote: FeeQuoteState) {
  const { value, estimated, quotedAt } = amazonFeesTotalOf(analysis);
  const quotedPrice = formatCurrency(analysis.fees?.price);

  function formatDetail(): string | undefined {
    if (!quotedPrice) return undefined;
    // An estimate outranks the interim wording, whatever the state of the quote.
    if (estimated) return `estimated; Amazon's quote was at ${formatCurrency(quotedAt)}`;
    const isInterim = quote === "pending" || quote === "failed";
    if (!isInterim) return `at ${quotedPrice}`;
    // Names the sale price of the analysis here, not the price that the fees were quoted for.
    const price = formatCurrency(analysis.quick_info.sale_price);
    return price ? `interim estimate, at ${price}` : "interim estimate";
  }
  return { label: estimated ? "Fees (est.)" : "Amazon fees", value, detail: formatDetail() };
}
