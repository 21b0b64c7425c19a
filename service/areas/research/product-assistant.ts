/** Answers questions about a product, using only its analysis. */

import { z } from "zod";
import type { ProductAnalysis, ProductAssistantAnswer } from "#core/api/records/research.ts";
import {
  limitingTargetText,
  maxCostState,
  missingInputsText,
  targetLabel,
} from "#features/profit/product-helpers.ts";
import { readRiskFlags } from "#features/research/risk-flags.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { bullets } from "#service/kernel/bullets.ts";
import { post } from "#service/kernel/route.ts";
import { formatCurrency, formatInteger, formatPercent } from "#shared/format.ts";
import { pricing, quotedAnalysis, storedAnalysis } from "./analysis.ts";

function aboutMaxCost({ profit, settings_used: targets }: ProductAnalysis): string {
  const { value, reason } = maxCostState(profit, targets);
  if (!value) return `There is no Max cost. ${reason}`;
  return `You can pay up to **${value}** per unit and still meet your targets.\n${bullets([
    `The sale price is ${formatCurrency(profit.revenue)}.`,
    `Amazon's fees take ${formatCurrency(profit.amazon_fees_total)}, freight and prep ${formatCurrency(profit.landed_cost_excl_acquisition)}.`,
    `You would break even at a cost of ${formatCurrency(profit.breakeven_acquisition_cost)}.`,
    `${limitingTargetText(profit.max_cost_binding_constraint, targets)}.`,
  ])}`;
}

function aboutRisks({ eligibility, risk_flags, risk_analysis }: ProductAnalysis): string {
  const risks = bullets([
    ...(eligibility.reasons ?? []).map(({ message }) => message),
    ...readRiskFlags(risk_flags).map(({ message }) => message),
    ...Object.values(risk_analysis)
      .filter(({ key, tone }) => key !== "eligibility" && (tone === "bad" || tone === "warn"))
      .map(({ title, explanation }) => `**${title}**: ${explanation}`),
  ]);
  return risks ? `Reasons for caution:\n${risks}` : "None of the checks raised a concern.";
}

function aboutMarket({ offers, offers_error, quick_info: quick }: ProductAnalysis): string {
  return `At the time of the analysis:\n${bullets([
    quick.bsr && `It ranked ${formatInteger(quick.bsr)} in ${quick.bsr_category}.`,
    quick.est_monthly_sales !== null &&
      `All sellers together sold about **${formatInteger(quick.est_monthly_sales)}** a month.`,
    offers
      ? `New offers: **${offers.new_offer_count}**, ${offers.fba_offer_count} of them fulfilled by Amazon.`
      : offers_error,
    offers?.amazon_is_seller && "Amazon sold it itself.",
  ])}`;
}

function aboutProfit({ profit, quick_info: quick }: ProductAnalysis): string {
  if (profit.net_profit === null)
    return `I can't tell yet. ${missingInputsText(profit.missing_inputs, quick.cost_price !== null)}.`;
  const missed = profit.target_checks
    .filter(({ met }) => met === false)
    .map(({ target }) => targetLabel(target));
  return `At a cost of ${formatCurrency(quick.cost_price)} and a price of ${formatCurrency(quick.sale_price)}, one unit leaves **${formatCurrency(profit.net_profit)}**.\n${bullets(
    [
      profit.roi_pct &&
        `That is an ROI of ${formatPercent(profit.roi_pct)} and a margin of ${formatPercent(profit.margin_pct)}.`,
      missed.length > 0
        ? `It misses your ${missed.join(" and ")}.`
        : profit.target_checks.length > 0 && "It meets all your targets.",
      quick.max_cost !== null && `The most you can pay is ${formatCurrency(quick.max_cost)}.`,
      quick.eligibility === "restricted" && "Your account can't list it yet.",
      quick.eligibility === "unknown" && "Amazon hasn't said whether your account can list it.",
    ],
  )}`;
}

const TOPICS: [words: RegExp, answer: (analysis: ProductAnalysis) => string][] = [
  [/max(imum)? cost|most .*pay|limit|fees?\b/i, aboutMaxCost],
  [/risk|flag|concern|eligib|restrict|approv|complain|hazmat/i, aboutRisks],
  [/worth|buy\b(?! box)|sourc|profit|roi|margin|earn/i, aboutProfit],
  [/sell|sales|rank|offer|compet|buy box|demand/i, aboutMarket],
];

const question = pricing.extend({ question: z.string().trim().min(3).max(1000) });

export const productAssistantRoutes = [
  post("/products/:asin/assistant", { right: "ai.chat", audit: false }, (member): ProductAssistantAnswer => {
    const asked = member.body(question);
    // Just as on the page, another price or fulfillment method requires new fees from Amazon.
    const isOther = Boolean(asked.sale_price || asked.fulfillment) && hasAmazon(member.workspace);
    const analysis = (isOther ? quotedAnalysis : storedAnalysis)(member, member.params.asin, asked);
    const answers = TOPICS.filter(([words]) => words.test(asked.question)).map(([, about]) =>
      about(analysis),
    );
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
  }),
];
