/**
 * Calculates a lead's figures. They're the same as on the product page with the lead's cost, price and fulfillment
 * method.
 */
import type { DataPlane } from "#core/api/records/common.ts";
import type { Lead, LeadEligibility, SourcingSettings } from "#core/api/records/sourcing.ts";
import { createEligibilityChecker } from "#service/areas/eligibility/eligibility.ts";
import { calculateExactUnit, calculateMainFigures } from "#service/areas/profit/profit.ts";
import { estimateSales } from "#service/areas/research/history.ts";
import { findRiskFlags, type ScoringInput, scoreOpportunity } from "#service/areas/research/opportunity.ts";
import { buildProfitInputs, getBuyBoxPrice, getDefaultPrice } from "#service/areas/research/pricing.ts";
import { findSavedAnalysis, type SavedAnalysis } from "#service/areas/research/saved-analyses.ts";
import { DAY, toIsoString, toIsoStringOrNull, toUtcDay } from "#service/kernel/clock.ts";
import { defineCache } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";
import { getMemberSettings } from "../criteria.ts";
import { getEnteredPrice, type LeadRecord } from "./record.ts";

/** The buying criteria for the figures: a member's, or the workspace's for scheduled work. */
export interface FigureContext {
  workspace: Workspace;
  criteria: SourcingSettings;
}

export const getFigureContext = (member: Parameters<typeof getMemberSettings>[0]): FigureContext => ({
  workspace: member.workspace,
  criteria: getMemberSettings(member),
});

type AnalysisData = Pick<SavedAnalysis, "at"> & Partial<SavedAnalysis>;

/**
 * Returns the latest analysis of the product, no matter who ran it or on which page. Keepa data is always from today.
 */
function findLatestAnalysis(
  workspace: Workspace,
  lead: LeadRecord,
  product: Product,
): AnalysisData | undefined {
  const productAnalysis = findSavedAnalysis(workspace, product);
  const fulfillment = productAnalysis?.fulfillment;
  if (lead.plane === "keepa" && workspace.hasKeepa) {
    const today = toUtcDay(workspace.clock.now()) * DAY;
    return { at: today, fulfillment };
  }
  const leadAnalysisTime = lead.analysis?.at ?? 0;
  const productAnalysisTime = productAnalysis?.at ?? 0;
  return leadAnalysisTime > productAnalysisTime ? { at: leadAnalysisTime, fulfillment } : productAnalysis;
}

export const getFulfillment = (
  { criteria }: FigureContext,
  lead: LeadRecord,
  lastAnalysis: Partial<SavedAnalysis> | undefined,
) => lead.fulfillment ?? lastAnalysis?.fulfillment ?? criteria.default_fulfillment;

function calculateFigures(
  context: FigureContext,
  lead: LeadRecord,
  product: Product,
  analysis: AnalysisData,
) {
  const { workspace, criteria } = context;
  const price =
    getEnteredPrice(lead) ?? getDefaultPrice(workspace.world, product, criteria, analysis.at).price;
  const fulfillment = getFulfillment(context, lead, analysis);
  const terms = { price, cost: lead.acquisition_cost, fulfillment };
  // If the analysis found no price, it has no fees either. Calculate them here, as on the product's page.
  const inputs = buildProfitInputs(product, criteria, terms, analysis.quote ?? undefined);
  const unit = calculateExactUnit(inputs);
  let cachedFigures: ReturnType<typeof calculateMainFigures> | undefined;
  return {
    price,
    fulfillment,
    profit: unit.profit?.toNumber() ?? null,
    roi: unit.roi?.toNumber() ?? null,
    /** Calculated on demand, because it's too slow to do for every lead. */
    getMainFigures: () => (cachedFigures ??= calculateMainFigures(inputs, criteria, unit)),
  };
}

type Figures = ReturnType<typeof calculateFigures>;
const figuresCache = defineCache(
  (_: SourcingSettings) => new WeakMap<LeadRecord, Figures & { cacheKey: string }>(),
);

/**
 * Returns the lead's product as of its last analysis, and its figures. After a price change, there are no figures until
 * the next analysis, because the fees are different.
 */
function getAnalyzedLead(context: FigureContext, lead: LeadRecord) {
  const { workspace, criteria } = context;
  const product = workspace.world.findProduct(lead.asin);
  const analysis = product && findLatestAnalysis(workspace, lead, product);
  if (!analysis) return undefined;
  const wasPriceChanged = (lead.pricedAt ?? 0) >= analysis.at;
  const hasFeesForPrice = Number(analysis.quote?.price) === Number(lead.sale_price);
  const isStale = lead.plane === "amazon" && wasPriceChanged && !hasFeesForPrice;
  // The workspace's own price changes can still move the Buy Box after the analysis, so they invalidate cached figures.
  const cacheKey = JSON.stringify([
    analysis,
    getBuyBoxPrice(workspace.world, product, criteria, analysis.at),
  ]);
  let figures = figuresCache(criteria).get(lead);
  if (!isStale && figures?.cacheKey !== cacheKey) {
    figures = { cacheKey, ...calculateFigures(context, lead, product, analysis) };
    figuresCache(criteria).set(lead, figures);
  }
  return { product, at: analysis.at, isStale, figures: isStale ? undefined : figures };
}

export function getEarnings(context: FigureContext, lead: LeadRecord) {
  const figures = getAnalyzedLead(context, lead)?.figures;
  if (!figures) return { price: getEnteredPrice(lead), profit: null, roi: null, fulfillment: null };
  const { price, profit, roi, fulfillment } = figures;
  return { price, profit, roi, fulfillment };
}

/** Returns Amazon's latest eligibility result, no matter which page requested it. */
export function getLeadEligibility(
  workspace: Workspace,
  { asin, analysis }: Pick<LeadRecord, "asin" | "analysis">,
): LeadEligibility {
  const eligibility = createEligibilityChecker(workspace);
  return eligibility.getLatestCheck(asin)
    ? eligibility.getStatus(asin)
    : (analysis?.eligibility ?? "unknown");
}

const toScoreInput = (
  { workspace, criteria }: FigureContext,
  lead: LeadRecord,
  { product, at, figures }: NonNullable<ReturnType<typeof getAnalyzedLead>>,
): ScoringInput => ({
  product,
  at,
  criteria,
  eligibility: getLeadEligibility(workspace, lead),
  roi: figures?.roi ?? null,
});

export function getScore(context: FigureContext, lead: LeadRecord): number | null {
  const { world, clock } = context.workspace;
  const analyzedLead = getAnalyzedLead(context, lead);
  return analyzedLead?.figures
    ? scoreOpportunity(world, toScoreInput(context, lead, analyzedLead), clock.now()).score
    : null;
}

function buildFeeAssumptions(
  { criteria }: FigureContext,
  { fulfillment, getMainFigures }: Figures,
): Lead["fee_assumptions"] {
  const { lines, max_cost_unknown_reason, max_cost_binding_constraint } = getMainFigures();
  const { min_profit, min_roi_pct, min_margin_pct } = criteria;
  return {
    lines,
    max_cost_unknown_reason,
    max_cost_binding_constraint,
    max_cost_targets: { min_profit, min_roi_pct, min_margin_pct },
    fulfillment,
  };
}

function getDataSource({ mode }: Workspace, plane: DataPlane) {
  if (mode === "demo") return "sample";
  return plane === "keepa" ? "keepa" : "amazon_spapi";
}

/** Returns a lead as sent to the page, with all its figures. */
export function toLeadResponse(context: FigureContext, lead: LeadRecord): Lead {
  const { plane, analysis: _, pricedAt: _priced, discoveredAt, updatedAt, tags, ...fields } = lead;
  const { world } = context.workspace;
  const analyzedLead = getAnalyzedLead(context, lead);
  const figures = analyzedLead?.figures;
  const result = figures?.getMainFigures();
  return {
    ...fields,
    tags: [...tags],
    image_url: world.findProduct(lead.asin)?.image ?? null,
    sale_price: getEarnings(context, lead).price,
    profit: result?.net_profit ?? null,
    roi_pct: result?.roi_pct ?? null,
    margin_pct: result?.margin_pct ?? null,
    max_cost: result?.max_cost ?? null,
    fee_assumptions: figures ? buildFeeAssumptions(context, figures) : null,
    figures_stale: analyzedLead?.isStale ?? false,
    est_monthly_sales: analyzedLead
      ? estimateSales(context.workspace, analyzedLead.product, analyzedLead.at).monthly_units
      : null,
    opportunity_score: getScore(context, lead),
    eligibility: getLeadEligibility(context.workspace, lead),
    risk_flags: analyzedLead ? findRiskFlags(world, toScoreInput(context, lead, analyzedLead)) : [],
    refreshed_at: toIsoStringOrNull(analyzedLead?.at),
    discovered_at: toIsoString(discoveredAt),
    updated_at: toIsoString(updatedAt),
    data_source: getDataSource(context.workspace, plane),
  };
}
