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

export const VERDICT_WORDS = { up: "Buy", down: "Pass", caution: "Caution", unknown: "No verdict yet" };

export const inSentence = (reason: string) => reason.charAt(0).toLowerCase() + reason.slice(1);

/** `reason` says what is missing if the profit is unknown. */
export function buyVerdict(
  { target_checks: checks }: Pick<ProfitResult, "target_checks">,
  quickProfit: Decimal | null,
  eligibility: string | null,
  reason: string,
): BuyVerdict {
  const caution = (text: string): BuyVerdict => ({ verdict: "caution", text });
  const profit = toNumberOrNull(quickProfit);
  const missed = checks.filter(({ met }) => met === false).map(({ target }) => targetLabel(target));

  if (profit === null) return { verdict: "unknown", text: `No verdict yet: ${inSentence(reason)}` };
  if (profit < 0) return { verdict: "down", text: "Loses money at this cost and price" };
  if (eligibility === "restricted") return caution("Needs approval: your account can't list it as new yet");
  if (profit === 0) return caution("Breaks even: no profit at this cost");
  if (missed.length > 0) return caution(`Profitable, but below your ${missed.join(" and ")}`);
  if (eligibility !== "eligible") return caution(UNKNOWN_ELIGIBILITY);
  return {
    verdict: "up",
    text: checks.length > 0 ? "Profitable: meets all your targets" : "Profitable at this cost",
  };
}

/** Returns Amazon's fees, and the price that they are for. */
export function feesFigure(analysis: ProductAnalysis, quote: FeeQuoteState) {
  const { value, estimated, quotedAt } = amazonFeesTotalOf(analysis);
  const quoted = formatCurrency(analysis.fees?.price);

  function detail(): string | undefined {
    if (!quoted) return undefined;
    if (estimated) return `estimated; Amazon's quote was at ${formatCurrency(quotedAt)}`;
    const isInterim = quote === "pending" || quote === "failed";
    if (!isInterim) return `at ${quoted}`;
    const price = formatCurrency(analysis.quick_info.sale_price);
    return price ? `interim estimate, at ${price}` : "interim estimate";
  }
  return { label: estimated ? "Fees (est.)" : "Amazon fees", value, detail: detail() };
}
