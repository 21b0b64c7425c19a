/** Answers questions about a product, using only its analysis. */

import { z } from "zod";
import type { ProductAnalysis, ProductAssistantAnswer } from "#core/api/records/research.ts";
import {
  limitingTargetText,
  maxCostState,
  missingInputsText,
  targetLabel,
} from "#features/profit/product-helpers.ts";
import { normalizeRiskFlags } from "#features/research/risk-flags.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { formatBullets } from "#service/kernel/bullets.ts";
import { post } from "#service/kernel/route.ts";
import { formatCurrency, formatInteger, formatPercent } from "#shared/format.ts";
import { getRequotedAnalysis, getStoredAnalysis, pricing } from "./analysis.ts";

/**
 * Explains the highest acceptable cost with the figures it depends on: price, fees, freight and
 * the target that limits it. If there is no such cost, only the reason is given.
 */
function describeMaxCost({ profit, settings_used: targets }: ProductAnalysis): string {
  const { value, reason } = maxCostState(profit, targets);
  if (!value) return `There is no Max cost. ${reason}`;
  return `You can pay up to **${value}** per unit and still meet your targets.\n${formatBullets([
    `The sale price is ${formatCurrency(profit.revenue)}.`,
    `Amazon's fees take ${formatCurrency(profit.amazon_fees_total)}, freight and prep ${formatCurrency(profit.landed_cost_excl_acquisition)}.`,
    `You would break even at a cost of ${formatCurrency(profit.breakeven_acquisition_cost)}.`,
    `${limitingTargetText(profit.max_cost_binding_constraint, targets)}.`,
  ])}`;
}

/**
 * Joins three sources in this order: eligibility reasons, risk flags, and the checks of the risk
 * analysis with a bad or warning tone.
 */
function describeRisks({ eligibility, risk_flags, risk_analysis }: ProductAnalysis): string {
  // The eligibility check is left out of the last group because its reasons already open the list.
  const risks = formatBullets([
    ...(eligibility.reasons ?? []).map(({ message }) => message),
    ...normalizeRiskFlags(risk_flags).map(({ message }) => message),
    ...Object.values(risk_analysis)
      .filter(({ key, tone }) => key !== "eligibility" && (tone === "bad" || tone === "warn"))
      .map(({ title, explanation }) => `**${title}**: ${explanation}`),
  ]);
  return risks ? `Reasons for caution:\n${risks}` : "None of the checks raised a concern.";
}

/**
 * Figures that are missing give null or false instead of a sentence. If the offers couldn't be
 * loaded, their error text takes the place of the counts.
 */
function describeMarket({ offers, offers_error, quick_info: quickInfo }: ProductAnalysis): string {
  return `At the time of the analysis:\n${formatBullets([
    quickInfo.bsr && `It ranked ${formatInteger(quickInfo.bsr)} in ${quickInfo.bsr_category}.`,
    quickInfo.est_monthly_sales !== null &&
      `All sellers together sold about **${formatInteger(quickInfo.est_monthly_sales)}** a month.`,
    offers
      ? `New offers: **${offers.new_offer_count}**, ${offers.fba_offer_count} of them fulfilled by Amazon.`
      : offers_error,
    offers?.amazon_is_seller && "Amazon sold it itself.",
  ])}`;
}

/**
 * Without a net profit there is nothing to report, so the answer names the inputs that are
 * missing. Otherwise it gives the result for one unit and adds targets, maximum cost and
 * eligibility where they matter.
 */
function describeProfit({ profit, quick_info: quickInfo }: ProductAnalysis): string {
  if (profit.net_profit === null)
    return `I can't tell yet. ${missingInputsText(profit.missing_inputs, quickInfo.cost_price !== null)}.`;
  // Strictly compares with false, so a check without a result isn't reported as a missed target.
  const missedTargets = profit.target_checks
    .filter(({ met }) => met === false)
    .map(({ target }) => targetLabel(target));
  return `At a cost of ${formatCurrency(quickInfo.cost_price)} and a price of ${formatCurrency(quickInfo.sale_price)}, one unit leaves **${formatCurrency(profit.net_profit)}**.\n${formatBullets(
    [
      profit.roi_pct &&
        `That is an ROI of ${formatPercent(profit.roi_pct)} and a margin of ${formatPercent(profit.margin_pct)}.`,
      missedTargets.length > 0
        ? `It misses your ${missedTargets.join(" and ")}.`
        : profit.target_checks.length > 0 && "It meets all your targets.",
      quickInfo.max_cost !== null && `The most you can pay is ${formatCurrency(quickInfo.max_cost)}.`,
      quickInfo.eligibility === "restricted" && "Your account can't list it yet.",
      quickInfo.eligibility === "unknown" && "Amazon hasn't said whether your account can list it.",
    ],
  )}`;
}

/**
 * A question can match several topics, and the answers follow the order of this list. "What is the
 * max cost and the risk?" gets the first two. The lookahead after "buy" keeps "buy box" out of the
 * profit topic, so that "Is the buy box stable?" is answered from the market data only. The
 * patterns have no `g` flag, so `test` keeps no position between requests.
 */
const TOPICS = [
  { pattern: /max(imum)? cost|most .*pay|limit|fees?\b/i, describe: describeMaxCost },
  { pattern: /risk|flag|concern|eligib|restrict|approv|complain|hazmat/i, describe: describeRisks },
  { pattern: /worth|buy\b(?! box)|sourc|profit|roi|margin|earn/i, describe: describeProfit },
  { pattern: /sell|sales|rank|offer|compet|buy box|demand/i, describe: describeMarket },
];

/**
 * The text is trimmed before its length is checked, so two letters surrounded by spaces are still
 * too short.
 */
const questionFields = pricing.extend({ question: z.string().trim().min(3).max(1000) });

export const productAssistantRoutes = [
  post(
    "/products/:asin/assistant",
    { permission: "ai.chat", audit: false },
    (member): ProductAssistantAnswer => {
      const request = member.parseBody(questionFields);
      // Just as on the page, another price or fulfillment method requires new fees from Amazon.
      const needsNewFees = Boolean(request.sale_price || request.fulfillment) && hasAmazon(member.workspace);
      // A stored analysis is enough if neither price nor fulfillment method is given, or if the
      // workspace has no Amazon connection.
      const getAnalysis = needsNewFees ? getRequotedAnalysis : getStoredAnalysis;
      // The request carries the pricing fields too, so the answer uses the same overrides as the
      // analysis. It is fetched once and shared by all matching topics.
      const analysis = getAnalysis(member, member.params.asin, request);
      const matchingTopics = TOPICS.filter(({ pattern }) => pattern.test(request.question));
      const answers = matchingTopics.map(({ describe }) => describe(analysis));
      // If no topic matches, joining the empty list gives an empty text, and the fallback sentence
      // lists what can be asked.
      return {
        answer:
          answers.join("\n\n") ||
          "I can tell you about this product's Max cost, profit, risks, offers and sales.",
        engine: "deterministic",
        is_demo_data: member.workspace.mode === "demo",
        ungrounded_numbers: [],
        policy_note: "Answered inside Zanquill: nothing from your Amazon account was sent to an AI model.",
        disclaimer: "Estimates from the saved analysis, not advice. Check the figures before you buy.",
      };
    },
  ),
];
