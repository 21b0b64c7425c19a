/*
 * Runs product analyses, saves them and turns them into the response that pages show. An analysis
 * saves little: its time, the team's cost, the chosen fulfillment method and a fee quote.
 * Everything else is rebuilt for each response from the world as of that time, the member's
 * current settings and the values typed into the request. Reading uses the saved quote, the
 * analyze job saves a new record first, and the fees job gets a new quote without saving it. All
 * three end in `buildAnalysis`, so they return the same shape.
 */
import { Decimal } from "decimal.js";
import { z } from "zod";
import type { ProfitResult } from "#core/api/records/profit.ts";
import type { FeeComponent, ProductAnalysis } from "#core/api/records/research.ts";
import type { SourcingSettings } from "#core/api/records/sourcing.ts";
import { createEligibilityChecker, toEligibilityStatus } from "#service/areas/eligibility/eligibility.ts";
import { PRODUCT_ANALYSIS } from "#service/areas/eligibility/past.ts";
import { getRiskSections } from "#service/areas/keepa/product/risk-sections.ts";
import { getMemberSettings } from "#service/areas/sourcing/criteria.ts";
import { hasPermission } from "#service/kernel/access.ts";
import { SECOND, toIsoString } from "#service/kernel/clock.ts";
import { amount, flag } from "#service/kernel/fields.ts";
import { defineJob } from "#service/kernel/jobs.ts";
import { rejectRequest } from "#service/kernel/refusal.ts";
import { get, post } from "#service/kernel/route.ts";
import { US_MARKETPLACE } from "#service/kernel/samples.ts";
import type { User, Workspace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";
import { AMAZON_READ_OPTIONS, createProvenance, requireProduct, toCatalogItem } from "./catalog.ts";
import { buildChecks } from "./checks.ts";
import { estimateSales } from "./history.ts";
import { getProductOffers } from "./offers.ts";
import { findRiskFlags, getRankPercent, scoreOpportunity } from "./opportunity.ts";
import { type FeeQuote, getDefaultPrice, getProductProfit, quoteFees, type SaleTerms } from "./pricing.ts";
import { findSavedAnalysis, type SavedAnalysis, saveAnalysis } from "./saved-analyses.ts";
import { getSimulatedFault } from "./simulated-faults.ts";

type Member = { workspace: Workspace; user: User };

/**
 * "1000000" passes and "1000000.01" doesn't. Null and a missing field are both accepted and mean
 * that nothing was typed, because later code picks values with `??`.
 */
const moneyField = amount
  .refine((text) => Number(text) <= 1e6, "Enter an amount from 0 to 1,000,000")
  .nullish();
/**
 * Parses the query when reading and the body when posting. `no_cost` is a field of its own because
 * a null cost already means "use the saved one", so it couldn't also mean "calculate without a
 * cost".
 */
export const pricing = z.object({
  cost: moneyField,
  no_cost: flag,
  sale_price: moneyField,
  fulfillment: z.enum(["FBA", "FBM"]).nullish(),
});
type Pricing = Partial<z.output<typeof pricing>>;
/** The input of a stored job. */
type AnalysisRequest = { asin: string; overrides: Pricing };

/**
 * Picks each term in order of preference: what was typed, what was saved, then the settings. With
 * a saved cost of "4", a typed "2" gives "2", nothing typed gives "4", and `no_cost` gives null
 * even if a cost was typed. The price has no saved value, so without a typed one it is the default
 * price as of the analysis. The quote is left out of the parameter type because `runAnalysis`
 * needs the price before it has a quote.
 */
function getSaleTerms(
  member: Member,
  product: Product,
  savedAnalysis: Omit<SavedAnalysis, "quote">,
  overrides: Pricing,
): SaleTerms {
  const criteria = getMemberSettings(member);
  return {
    price:
      overrides.sale_price ??
      getDefaultPrice(member.workspace.world, product, criteria, savedAnalysis.at).price,
    cost: overrides.no_cost ? null : (overrides.cost ?? savedAnalysis.cost),
    fulfillment: overrides.fulfillment ?? savedAnalysis.fulfillment ?? criteria.default_fulfillment,
  };
}

/**
 * Looks up the product first, so an unknown ASIN gets the catalog's error and a known product
 * without an analysis gets `not_run`.
 */
function requireSavedAnalysis(workspace: Workspace, asin: string) {
  const product = requireProduct(workspace, asin);
  const savedAnalysis =
    findSavedAnalysis(workspace, product) ??
    rejectRequest(404, { code: "not_run", reason: "This product hasn't been analyzed." });
  return { product, savedAnalysis };
}

/** Recalculates the saved analysis for another cost, price or fulfillment method, without asking Amazon. */
export function getStoredAnalysis(member: Member, asin: string, overrides: Pricing): ProductAnalysis {
  const { product, savedAnalysis } = requireSavedAnalysis(member.workspace, asin);
  return buildAnalysis(member, product, savedAnalysis, overrides);
}

/** Runs an analysis and saves it, so every page that shows the product can use it. */
export function runAnalysis(
  member: Member & { now: number },
  product: Product,
  overrides: Pricing,
): SavedAnalysis {
  const { workspace, now } = member;
  // Comes before the first write, so a failed run records neither an eligibility check nor an
  // analysis. Nothing returns after the call, so the code relies on `rejectRequest` throwing.
  if (getSimulatedFault(product) === "fails")
    rejectRequest(502, "Amazon's catalog didn't answer for this product.");
  // Uses the same `now` as the saved analysis, so the eligibility history has an entry with
  // exactly the analysis's time.
  createEligibilityChecker(workspace).check(product.asin, PRODUCT_ANALYSIS, { fresh: true, at: now });
  const previous = findSavedAnalysis(workspace, product);
  // Viewers can run an analysis, but they can't change the cost that the whole team sees.
  const canSetCost = hasPermission({ role: workspace.members.get(member.user.id) ?? "viewer" }, "work");
  // These are the values the team shares. A viewer who sends "1" when "4" is saved leaves "4" in
  // place, and on a first analysis leaves null. Fulfillment stays null until someone chooses a
  // method, so later changes to the default setting still apply. `no_cost` isn't considered here
  // and affects just the response.
  const inputs = {
    at: now,
    cost: (canSetCost ? overrides.cost : null) ?? previous?.cost ?? null,
    fulfillment: overrides.fulfillment ?? previous?.fulfillment ?? null,
  };
  // The fees are quoted for the typed price if there is one, although that price isn't saved as an
  // input. A later read without it uses the default price, and `fees_current` then tells whether
  // the quote still fits.
  const savedAnalysis = {
    ...inputs,
    quote: quoteFees(product, getSaleTerms(member, product, inputs, overrides).price),
  };
  saveAnalysis(workspace, product, savedAnalysis);
  return savedAnalysis;
}

/**
 * The stored input holds the ASIN, so the product is looked up again when the job runs. The
 * overrides are applied a second time for the response: a viewer sees the result for their own
 * cost even though it wasn't saved.
 */
const startAnalysisJob = defineJob(
  "research.analyze",
  2 * SECOND,
  (member, { asin, overrides }: AnalysisRequest) => {
    const product = requireProduct(member.workspace, asin);
    const savedAnalysis = runAnalysis(member, product, overrides);
    return buildAnalysis(member, product, savedAnalysis, overrides);
  },
);

/** Like `getStoredAnalysis`, but with new fees from Amazon. */
export function getRequotedAnalysis(member: Member, asin: string, overrides: Pricing): ProductAnalysis {
  // The new quote goes into a copy of the saved analysis, so the next read shows the saved fees
  // again.
  const { product, savedAnalysis } = requireSavedAnalysis(member.workspace, asin);
  const quote = quoteFees(product, getSaleTerms(member, product, savedAnalysis, overrides).price);
  return buildAnalysis(member, product, { ...savedAnalysis, quote }, overrides);
}

const startFeeQuoteJob = defineJob(
  "research.quote-fees",
  0.6 * SECOND,
  (member, { asin, overrides }: AnalysisRequest) => getRequotedAnalysis(member, asin, overrides),
);

/** Amazon's fee types for inventory costs, by line of the profit breakdown. */
const FEE_TYPE_BY_LINE = new Map([
  ["inbound_placement_fee", "FBAInboundPlacementFee"],
  ["storage_fee", "FBAStorageFee"],
]);

/**
 * Combines the quoted fees with the inventory costs from the profit breakdown. With a referral fee
 * of 3.00, an FBA fee of 4.50 and storage of 0.20, the FBA total is 7.70. For FBM, the FBA fee is
 * left out of the total and the components, but `fulfillment_fee` still reports the quoted amount.
 */
function buildFees(
  { price, referral, fulfilment: quotedFbaFee }: FeeQuote,
  { fulfillment }: SaleTerms,
  { lines }: ProfitResult,
) {
  const fbaFee = fulfillment === "FBA" ? quotedFbaFee : null;
  // Returns a list so that a null amount adds nothing when spread. A component with a parent is
  // part of that parent: pick and pack repeats the amount of "FBAFees", so adding up all
  // components would count it twice.
  const createComponent = (
    fee_type: string,
    label: string,
    amount: string | null,
    parent: string | null = null,
  ): FeeComponent[] => (amount === null ? [] : [{ fee_type, label, amount, parent }]);
  // Keeps just the breakdown lines that have an Amazon fee type and a positive amount. A null
  // amount converts to 0 and is dropped.
  const inventoryFees = lines.flatMap(({ key, label, amount }) => {
    const type = FEE_TYPE_BY_LINE.get(key);
    return type && Number(amount) > 0 ? createComponent(type, label, String(amount)) : [];
  });
  return {
    price,
    total_fees: Decimal.sum(referral, fbaFee ?? 0, ...inventoryFees.map(({ amount }) => amount)).toFixed(2),
    referral_fee: referral,
    fulfillment_fee: quotedFbaFee,
    variable_closing_fee: null,
    other_fees: null,
    components: [
      ...createComponent("ReferralFee", "Referral fee", referral),
      ...createComponent("FBAFees", "FBA fees", fbaFee),
      ...createComponent("FBAPickAndPack", "Pick and pack", fbaFee, "FBAFees"),
      ...inventoryFees,
    ],
  };
}

/** Why the opportunity score is withheld. If several inputs are missing, the first reason counts. */
const WITHHELD_REASONS = [
  { missingInput: "sale_price", reason: "needs_price" },
  { missingInput: "referral_fee", reason: "needs_fees" },
  { missingInput: "fulfillment_fee", reason: "needs_fees" },
  { missingInput: "acquisition_cost", reason: "needs_cost" },
];

/** Returns warnings about the price that the profit is calculated with. */
function getPriceWarnings(
  { marketplace }: Workspace,
  { analysis_condition }: SourcingSettings,
  { price }: SaleTerms,
): string[] {
  const warnings: string[] = [];
  // Looks at the price in use, so a typed price prevents this warning even when there are no used
  // offers.
  if (analysis_condition === "used" && price === null)
    warnings.push("Nobody is selling a used one right now, so there's no price to calculate with.");
  if (marketplace.id !== US_MARKETPLACE.id)
    warnings.push(
      `These prices and fees are for ${US_MARKETPLACE.name}, in dollars. You sell on ${marketplace.name}.`,
    );
  return warnings;
}

/**
 * A quote means no error. Without one, the simulated fault is tested first, because otherwise the
 * message would blame a lack of sellers.
 */
function getFeesError(product: Product, quote: FeeQuote | null): string | null {
  if (quote) return null;
  if (getSimulatedFault(product) === "no-fees") return "Amazon returned no fees for this product.";
  return "Nobody is selling this product, so there's no price to quote fees for. Enter a sale price.";
}

/** Returns what Amazon showed at the time of the analysis, and its fees for these terms. */
function getFindings(
  workspace: Workspace,
  product: Product,
  { at, quote }: SavedAnalysis,
  { terms, profit, isUsed }: { terms: SaleTerms; profit: ProfitResult; isUsed: boolean },
) {
  // Decides both fields below, so exactly one of the offers and their error is set.
  const hasOffers = getSimulatedFault(product) !== "no-offers";
  const [length_in, width_in, height_in] = product.dimensions;
  return {
    eligibility: {
      ...createEligibilityChecker(workspace).getProductEligibility(product.asin),
      ...(isUsed && { condition: "used_good" }),
    },
    offers: hasOffers ? getProductOffers(workspace, product, at, isUsed) : null,
    offers_error: hasOffers ? null : "Amazon didn't return the offers for this listing.",
    fees: quote && { ...buildFees(quote, terms, profit), provenance: createProvenance(workspace, at) },
    fees_error: getFeesError(product, quote),
    catalog: {
      ...toCatalogItem(workspace, product, at),
      parent_asin: null,
      variation_attributes: { ...(product.color && { color: product.color }), size: product.size },
      dimensions: { length_in, width_in, height_in, weight_lb: product.weight },
    },
  };
}

/**
 * Market data, offers and risks are taken as of the analysis, while the member's settings are the
 * current ones, so changed settings show on the next read. The opportunity score additionally
 * receives the present time.
 */
function buildAnalysis(
  member: Member,
  product: Product,
  savedAnalysis: SavedAnalysis,
  overrides: Pricing,
): ProductAnalysis {
  const { workspace } = member;
  const { world } = workspace;
  const { asin } = product;
  const { at, quote } = savedAnalysis;
  const criteria = getMemberSettings(member);
  const { rank } = world.getMarket(product, at);
  // Needed besides the terms because the response lists the regular and Prime prices even when a
  // typed price replaces them.
  const defaultPrice = getDefaultPrice(world, product, criteria, at);
  const terms = getSaleTerms(member, product, savedAnalysis, overrides);
  const profit = getProductProfit(product, criteria, terms, quote);
  profit.warnings.push(...getPriceWarnings(workspace, criteria, terms));
  const isUsed = criteria.analysis_condition === "used";
  const findings = getFindings(workspace, product, savedAnalysis, { terms, profit, isUsed });
  const estimate = estimateSales(workspace, product, at);
  // Reads the stored result instead of checking again, so opening an analysis doesn't add to the
  // eligibility history.
  const eligibility = toEligibilityStatus(createEligibilityChecker(workspace).getStoredResult(asin));
  // The null check on the ROI matters because `Number(null)` is 0, which would be scored as a real
  // return of zero.
  const scoringInput = {
    product,
    at,
    criteria,
    eligibility,
    roi: profit.roi_pct === null ? null : Number(profit.roi_pct),
  };
  const riskSections = getRiskSections(
    { workspace, now: at },
    product,
    criteria.seller_history_days,
    criteria.ip_risk_brands,
  );
  const hasHistory = workspace.hasKeepa && getSimulatedFault(product) !== "no-history";
  // Follows the order of the table, not of the missing inputs: if both the acquisition cost and
  // the referral fee are missing, the reason is `needs_fees`.
  const withheldReason = WITHHELD_REASONS.find(({ missingInput }) =>
    profit.missing_inputs.includes(missingInput),
  )?.reason;

  // `fees_current` compares numbers, so "9.5" and "9.50" count as the same price, and without a
  // quote it is false because NaN equals nothing. The withheld reason is spread after the score
  // and replaces it with null.
  return {
    ...findings,
    asin,
    retrieved_at: toIsoString(at),
    fulfillment: terms.fulfillment,
    quick_info: {
      sale_price: terms.price,
      cost_price: terms.cost,
      max_cost: profit.max_cost,
      profit: profit.net_profit,
      roi_pct: profit.roi_pct,
      margin_pct: profit.margin_pct,
      eligibility,
      regular_sale_price: defaultPrice.regular,
      prime_exclusive_price: defaultPrice.prime,
      sale_price_basis: defaultPrice.basis,
      bsr: rank,
      bsr_pct_top: rank && getRankPercent(product, rank).toFixed(2),
      bsr_category: product.category.name,
      est_monthly_sales: estimate.monthly_units,
    },
    profit,
    fees_current: Number(quote?.price) === Number(terms.price),
    bsr: { value: rank, provenance: createProvenance(workspace, at) },
    checks: buildChecks(product, findings),
    risk_flags: findRiskFlags(world, scoringInput),
    risk_analysis: hasHistory ? riskSections : { ip: riskSections.ip },
    sales_estimate: estimate,
    opportunity: {
      ...scoreOpportunity(world, scoringInput, workspace.clock.now()),
      ...(withheldReason && { score: null, withheld_reason: withheldReason }),
    },
    settings_used: { ...criteria },
  };
}

export const analysisRoutes = [
  get("/products/:asin", "member", (member) =>
    getStoredAnalysis(member, member.params.asin, member.parseQuery(pricing)),
  ),
  post("/products/:asin/analyze", AMAZON_READ_OPTIONS, (member) => {
    // Rejects an unknown ASIN right away instead of inside the job.
    const { asin } = requireProduct(member.workspace, member.params.asin);
    return startAnalysisJob(member, { asin, overrides: member.parseBody(pricing) });
  }),
  post("/products/:asin/fees", AMAZON_READ_OPTIONS, (member) => {
    // Fees can be requested only for an analyzed product, since the job needs its saved cost and
    // time.
    const { asin } = requireSavedAnalysis(member.workspace, member.params.asin).product;
    return startFeeQuoteJob(member, { asin, overrides: member.parseBody(pricing) });
  }),
];
