import { Decimal } from "decimal.js";
import { z } from "zod";
import type { ProfitResult } from "#core/api/records/profit.ts";
import type { FeeComponent, ProductAnalysis } from "#core/api/records/research.ts";
import { eligibilityOf, statusOf } from "#service/areas/eligibility/eligibility.ts";
import { PRODUCT_ANALYSIS } from "#service/areas/eligibility/past.ts";
import { riskSectionsOf } from "#service/areas/keepa/product/risk-sections.ts";
import { settingsOf } from "#service/areas/sourcing/criteria.ts";
import { may } from "#service/kernel/access.ts";
import { iso, SECOND } from "#service/kernel/clock.ts";
import { amount, flag } from "#service/kernel/fields.ts";
import { job } from "#service/kernel/jobs.ts";
import { refuse } from "#service/kernel/refusal.ts";
import { get, post } from "#service/kernel/route.ts";
import { US } from "#service/kernel/samples.ts";
import type { User, Workspace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";
import { ASKS_AMAZON, catalogItem, catalogProduct, provenanceOf } from "./catalog.ts";
import { checksOf } from "./checks.ts";
import { salesEstimateOf } from "./history.ts";
import { type Kept, keepAnalysis, keptAnalysis } from "./kept-analyses.ts";
import { offersOf } from "./offers.ts";
import { opportunityOf, rankPercent, riskFlagsOf } from "./opportunity.ts";
import { type FeeQuote, profitOf, quoteFees, salePriceOf, type Terms } from "./pricing.ts";
import { quirkOf } from "./quirks.ts";

type Member = { workspace: Workspace; user: User };

const money = amount.refine((text) => Number(text) <= 1e6, "Enter an amount from 0 to 1,000,000").nullish();
export const pricing = z.object({
  cost: money,
  no_cost: flag,
  sale_price: money,
  fulfillment: z.enum(["FBA", "FBM"]).nullish(),
});
type Pricing = Partial<z.output<typeof pricing>>;
type Asked = { asin: string; asked: Pricing };

function termsOf(member: Member, product: Product, kept: Omit<Kept, "quote">, asked: Pricing): Terms {
  const criteria = settingsOf(member);
  return {
    price: asked.sale_price ?? salePriceOf(member.workspace.world, product, criteria, kept.at).price,
    cost: asked.no_cost ? null : (asked.cost ?? kept.cost),
    fulfillment: asked.fulfillment ?? kept.fulfillment ?? criteria.default_fulfillment,
  };
}

function findKept(workspace: Workspace, asin: string) {
  const product = catalogProduct(workspace, asin);
  const kept =
    keptAnalysis(workspace, product) ??
    refuse(404, { code: "not_run", reason: "This product hasn't been analyzed." });
  return { product, kept };
}

/** Recalculates the saved analysis for another cost, price or fulfillment method, without asking Amazon. */
export function storedAnalysis(member: Member, asin: string, asked: Pricing): ProductAnalysis {
  const { product, kept } = findKept(member.workspace, asin);
  return analysisOf(member, product, kept, asked);
}

/** Runs an analysis and saves it, so every page that shows the product can use it. */
export function runAnalysis(member: Member & { now: number }, product: Product, asked: Pricing): Kept {
  const { workspace, now } = member;
  if (quirkOf(product) === "fails") refuse(502, "Amazon's catalog didn't answer for this product.");
  eligibilityOf(workspace).check(product.asin, PRODUCT_ANALYSIS, { fresh: true, at: now });
  const before = keptAnalysis(workspace, product);
  // Viewers can run an analysis, but they can't change the cost that the whole team sees.
  const keepsCost = may({ role: workspace.members.get(member.user.id) ?? "viewer" }, "work");
  const run = {
    at: now,
    cost: (keepsCost ? asked.cost : null) ?? before?.cost ?? null,
    fulfillment: asked.fulfillment ?? before?.fulfillment ?? null,
  };
  const kept = { ...run, quote: quoteFees(product, termsOf(member, product, run, asked).price) };
  keepAnalysis(workspace, product, kept);
  return kept;
}

const analyze = job("research.analyze", 2 * SECOND, (member, { asin, asked }: Asked) => {
  const product = catalogProduct(member.workspace, asin);
  return analysisOf(member, product, runAnalysis(member, product, asked), asked);
});

/** Like `storedAnalysis`, but with new fees from Amazon. */
export function quotedAnalysis(member: Member, asin: string, asked: Pricing): ProductAnalysis {
  const { product, kept } = findKept(member.workspace, asin);
  const quote = quoteFees(product, termsOf(member, product, kept, asked).price);
  return analysisOf(member, product, { ...kept, quote }, asked);
}

const requote = job("research.quote-fees", 0.6 * SECOND, (member, { asin, asked }: Asked) =>
  quotedAnalysis(member, asin, asked),
);

/** Amazon's fee types for inventory costs, by line of the profit breakdown. */
const STOCK_FEES = new Map([
  ["inbound_placement_fee", "FBAInboundPlacementFee"],
  ["storage_fee", "FBAStorageFee"],
]);

function feesAnswer(
  { price, referral, fulfilment }: FeeQuote,
  { fulfillment }: Terms,
  { lines }: ProfitResult,
) {
  const fba = fulfillment === "FBA" ? fulfilment : null;
  const component = (
    fee_type: string,
    label: string,
    amount: string | null,
    parent: string | null = null,
  ): FeeComponent[] => (amount === null ? [] : [{ fee_type, label, amount, parent }]);
  const forStock = lines.flatMap(({ key, label, amount }) => {
    const type = STOCK_FEES.get(key);
    return type && Number(amount) > 0 ? component(type, label, String(amount)) : [];
  });
  return {
    price,
    total_fees: Decimal.sum(referral, fba ?? 0, ...forStock.map(({ amount }) => amount)).toFixed(2),
    referral_fee: referral,
    fulfillment_fee: fulfilment,
    variable_closing_fee: null,
    other_fees: null,
    components: [
      ...component("ReferralFee", "Referral fee", referral),
      ...component("FBAFees", "FBA fees", fba),
      ...component("FBAPickAndPack", "Pick and pack", fba, "FBAFees"),
      ...forStock,
    ],
  };
}

const WITHHELD_FOR = [
  ["sale_price", "needs_price"],
  ["referral_fee", "needs_fees"],
  ["fulfillment_fee", "needs_fees"],
  ["acquisition_cost", "needs_cost"],
] as const;

function analysisOf(member: Member, product: Product, kept: Kept, asked: Pricing): ProductAnalysis {
  const { workspace } = member;
  const { world } = workspace;
  const { asin } = product;
  const { at, quote } = kept;
  const criteria = settingsOf(member);
  const { rank } = world.market(product, at);
  const prices = salePriceOf(world, product, criteria, at);
  const terms = termsOf(member, product, kept, asked);
  const profit = profitOf(product, criteria, terms, quote);
  const provenance = provenanceOf(workspace, at);
  const estimate = salesEstimateOf(workspace, product, at);
  const hasOffers = quirkOf(product) !== "no-offers";
  const [length_in, width_in, height_in] = product.dimensions;
  const isUsed = criteria.analysis_condition === "used";
  if (isUsed && terms.price === null)
    profit.warnings.push("Nobody is selling a used one right now, so there's no price to calculate with.");
  if (workspace.marketplace.id !== US.id)
    profit.warnings.push(
      `These prices and fees are for ${US.name}, in dollars. You sell on ${workspace.marketplace.name}.`,
    );

  const found = {
    eligibility: { ...eligibilityOf(workspace).detail(asin), ...(isUsed && { condition: "used_good" }) },
    offers: hasOffers ? offersOf(workspace, product, at, isUsed) : null,
    offers_error: hasOffers ? null : "Amazon didn't return the offers for this listing.",
    fees: quote && { ...feesAnswer(quote, terms, profit), provenance },
    fees_error: quote
      ? null
      : quirkOf(product) === "no-fees"
        ? "Amazon has no size or weight for this product, so it can't quote fees."
        : "Nobody is selling this product, so there's no price to quote fees for. Enter a sale price.",
    catalog: {
      ...catalogItem(workspace, product, at),
      parent_asin: null,
      variation_attributes: { ...(product.color && { color: product.color }), size: product.size },
      dimensions: { length_in, width_in, height_in, weight_lb: product.weight },
    },
  };
  const eligibility = statusOf(eligibilityOf(workspace).stored(asin));
  const judged = {
    product,
    at,
    criteria,
    eligibility,
    roi: profit.roi_pct === null ? null : Number(profit.roi_pct),
  };
  const sections = riskSectionsOf(
    { workspace, now: at },
    product,
    criteria.seller_history_days,
    criteria.ip_risk_brands,
  );
  const hasHistory = workspace.hasKeepa && quirkOf(product) !== "no-history";
  const withheld = WITHHELD_FOR.find(([input]) => profit.missing_inputs.includes(input))?.[1];

  return {
    ...found,
    asin,
    retrieved_at: iso(at),
    fulfillment: terms.fulfillment,
    quick_info: {
      sale_price: terms.price,
      cost_price: terms.cost,
      max_cost: profit.max_cost,
      profit: profit.net_profit,
      roi_pct: profit.roi_pct,
      margin_pct: profit.margin_pct,
      eligibility,
      regular_sale_price: prices.regular,
      prime_exclusive_price: prices.prime,
      sale_price_basis: prices.basis,
      bsr: rank,
      bsr_pct_top: rank && rankPercent(product, rank).toFixed(2),
      bsr_category: product.category.name,
      est_monthly_sales: estimate.monthly_units,
    },
    profit,
    fees_current: Number(quote?.price) === Number(terms.price),
    bsr: { value: rank, provenance },
    checks: checksOf(product, found),
    risk_flags: riskFlagsOf(world, judged),
    risk_analysis: hasHistory ? sections : { ip: sections.ip },
    sales_estimate: estimate,
    opportunity: {
      ...opportunityOf(world, judged, workspace.clock.now()),
      ...(withheld && { score: null, withheld_reason: withheld }),
    },
    settings_used: { ...criteria },
  };
}

export const analysisRoutes = [
  get("/products/:asin", "member", (member) =>
    storedAnalysis(member, member.params.asin, member.query(pricing)),
  ),
  post("/products/:asin/analyze", ASKS_AMAZON, (member) => {
    const { asin } = catalogProduct(member.workspace, member.params.asin);
    return analyze(member, { asin, asked: member.body(pricing) });
  }),
  post("/products/:asin/fees", ASKS_AMAZON, (member) => {
    const { asin } = findKept(member.workspace, member.params.asin).product;
    return requote(member, { asin, asked: member.body(pricing) });
  }),
];
