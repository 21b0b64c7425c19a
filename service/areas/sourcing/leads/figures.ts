/**
 * Calculates a lead's figures. They're the same as on the product page with the lead's cost, price and fulfillment
 * method.
 */
import type { Lead, LeadEligibility, SourcingSettings } from "#core/api/records/sourcing.ts";
import { eligibilityOf } from "#service/areas/eligibility/eligibility.ts";
import { exactUnit, mainFigures } from "#service/areas/profit/profit.ts";
import { salesEstimateOf } from "#service/areas/research/history.ts";
import { type Kept, keptAnalysis } from "#service/areas/research/kept-analyses.ts";
import { type Judged, opportunityOf, riskFlagsOf } from "#service/areas/research/opportunity.ts";
import { buyBoxAt, profitInputs, salePriceOf } from "#service/areas/research/pricing.ts";
import { DAY, dayOf, iso, isoOrNull } from "#service/kernel/clock.ts";
import { derivedOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";
import { settingsOf } from "../criteria.ts";
import { type LeadRecord, typedPriceOf } from "./record.ts";

/** The buying criteria for the figures: a member's, or the workspace's for scheduled work. */
export interface Reader {
  workspace: Workspace;
  criteria: SourcingSettings;
}

export const readerOf = (member: Parameters<typeof settingsOf>[0]): Reader => ({
  workspace: member.workspace,
  criteria: settingsOf(member),
});

type Look = Pick<Kept, "at"> & Partial<Kept>;

/**
 * Returns the latest analysis of the product, no matter who ran it or on which page. Keepa data is always from today.
 */
function latestLook(
  workspace: Workspace,
  { plane, analysis }: LeadRecord,
  product: Product,
): Look | undefined {
  const kept = keptAnalysis(workspace, product);
  const lookAt = (at: number): Look => ({ at, fulfillment: kept?.fulfillment });
  if (plane === "keepa" && workspace.hasKeepa) return lookAt(dayOf(workspace.clock.now()) * DAY);
  return analysis && analysis.at > (kept?.at ?? 0) ? lookAt(analysis.at) : kept;
}

export const fulfillmentOf = ({ criteria }: Reader, lead: LeadRecord, last: Partial<Kept> | undefined) =>
  lead.fulfillment ?? last?.fulfillment ?? criteria.default_fulfillment;

function workOut(reader: Reader, lead: LeadRecord, product: Product, look: Look) {
  const { workspace, criteria } = reader;
  const price = typedPriceOf(lead) ?? salePriceOf(workspace.world, product, criteria, look.at).price;
  const fulfillment = fulfillmentOf(reader, lead, look);
  const terms = { price, cost: lead.acquisition_cost, fulfillment };
  // If the analysis found no price, it has no fees either. Calculate them here, as on the product's page.
  const inputs = profitInputs(product, criteria, terms, look.quote ?? undefined);
  const unit = exactUnit(inputs);
  let main: ReturnType<typeof mainFigures> | undefined;
  return {
    price,
    fulfillment,
    profit: unit.profit?.toNumber() ?? null,
    roi: unit.roi?.toNumber() ?? null,
    /** Calculated on demand, because it's too slow to do for every lead. */
    main: () => (main ??= mainFigures(inputs, criteria, unit)),
  };
}

type Figures = ReturnType<typeof workOut>;
const known = derivedOf((_: SourcingSettings) => new WeakMap<LeadRecord, Figures & { basis: string }>());

/**
 * Returns the lead's product as of its last analysis, and its figures. After a price change, there are no figures until
 * the next analysis, because the fees are different.
 */
function viewOf(reader: Reader, lead: LeadRecord) {
  const { workspace, criteria } = reader;
  const product = workspace.world.product(lead.asin);
  const look = product && latestLook(workspace, lead, product);
  if (!look) return undefined;
  const hasFees = Number(look.quote?.price) === Number(lead.sale_price);
  const isStale = lead.plane === "amazon" && (lead.pricedAt ?? 0) >= look.at && !hasFees;
  // The workspace's own price changes can still move the Buy Box after the analysis, so they invalidate cached figures.
  const basis = JSON.stringify([look, buyBoxAt(workspace.world, product, criteria, look.at)]);
  let figures = known(criteria).get(lead);
  if (!isStale && figures?.basis !== basis) {
    figures = { basis, ...workOut(reader, lead, product, look) };
    known(criteria).set(lead, figures);
  }
  return { product, at: look.at, isStale, figures: isStale ? undefined : figures };
}

export function earningsOf(reader: Reader, lead: LeadRecord) {
  const figures = viewOf(reader, lead)?.figures;
  const { price = typedPriceOf(lead), profit = null, roi = null, fulfillment = null } = figures ?? {};
  return { price, profit, roi, fulfillment };
}

/** Returns Amazon's latest eligibility result, no matter which page requested it. */
export function leadEligibility(
  workspace: Workspace,
  { asin, analysis }: Pick<LeadRecord, "asin" | "analysis">,
): LeadEligibility {
  const eligibility = eligibilityOf(workspace);
  return eligibility.latest(asin) ? eligibility.status(asin) : (analysis?.eligibility ?? "unknown");
}

const judgedOf = (
  { workspace, criteria }: Reader,
  lead: LeadRecord,
  { product, at, figures }: NonNullable<ReturnType<typeof viewOf>>,
): Judged => ({
  product,
  at,
  criteria,
  eligibility: leadEligibility(workspace, lead),
  roi: figures?.roi ?? null,
});

export function scoreOf(reader: Reader, lead: LeadRecord): number | null {
  const { world, clock } = reader.workspace;
  const view = viewOf(reader, lead);
  return view?.figures ? opportunityOf(world, judgedOf(reader, lead, view), clock.now()).score : null;
}

/** Returns a lead as sent to the page, with all its figures. */
export function leadAnswer(reader: Reader, lead: LeadRecord): Lead {
  const { plane, analysis: _, pricedAt: _priced, discoveredAt, updatedAt, tags, ...fields } = lead;
  const { world, mode } = reader.workspace;
  const { min_profit, min_roi_pct, min_margin_pct } = reader.criteria;
  const view = viewOf(reader, lead);
  const result = view?.figures?.main();
  return {
    ...fields,
    tags: [...tags],
    image_url: world.product(lead.asin)?.image ?? null,
    sale_price: earningsOf(reader, lead).price,
    profit: result?.net_profit ?? null,
    roi_pct: result?.roi_pct ?? null,
    margin_pct: result?.margin_pct ?? null,
    max_cost: result?.max_cost ?? null,
    fee_assumptions: result
      ? {
          lines: result.lines,
          max_cost_unknown_reason: result.max_cost_unknown_reason,
          max_cost_binding_constraint: result.max_cost_binding_constraint,
          max_cost_targets: { min_profit, min_roi_pct, min_margin_pct },
          fulfillment: view?.figures?.fulfillment,
        }
      : null,
    figures_stale: view?.isStale ?? false,
    est_monthly_sales: view ? salesEstimateOf(reader.workspace, view.product, view.at).monthly_units : null,
    opportunity_score: scoreOf(reader, lead),
    eligibility: leadEligibility(reader.workspace, lead),
    risk_flags: view ? riskFlagsOf(world, judgedOf(reader, lead, view)) : [],
    refreshed_at: isoOrNull(view?.at),
    discovered_at: iso(discoveredAt),
    updated_at: iso(updatedAt),
    data_source: mode === "demo" ? "sample" : plane === "keepa" ? "keepa" : "amazon_spapi",
  };
}
