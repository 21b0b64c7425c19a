import type { Lead, LeadEligibility } from "#core/api/records/sourcing.ts";
import { eligibilityOf } from "#service/areas/eligibility/eligibility.ts";
import { exactUnit, mainFigures } from "#service/areas/profit/profit.ts";
import { type Judged, opportunityOf, riskFlagsOf } from "#service/areas/research/opportunity.ts";
import { profitInputs } from "#service/areas/research/pricing.ts";
import { iso } from "#service/kernel/clock.ts";
import { derivedOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { LeadRecord } from "./record.ts";

/** What the profit is worked out from; nothing for a lead without figures. */
function pricingOf({ world }: Workspace, lead: LeadRecord) {
  const product = world.product(lead.asin);
  if (!product || !lead.analysis || lead.figures_stale) return undefined;
  const { criteria } = lead.analysis;
  const terms = {
    price: lead.sale_price,
    cost: lead.acquisition_cost,
    fulfillment: criteria.default_fulfillment,
  };
  return [product, criteria, terms] as const;
}

type Earnings = { profit: number | null; roi: number | null };
const earnings = derivedOf((_: Workspace) => new WeakMap<LeadRecord, Earnings>());

/** Quick enough for a pass over all leads. */
export function earningsOf(workspace: Workspace, lead: LeadRecord): Earnings {
  const known = earnings(workspace).get(lead);
  if (known) return known;
  const pricing = pricingOf(workspace, lead);
  const unit = pricing && exactUnit(profitInputs(...pricing));
  const made = { profit: unit?.profit?.toNumber() ?? null, roi: unit?.roi?.toNumber() ?? null };
  earnings(workspace).set(lead, made);
  return made;
}

/** Amazon's latest answer, wherever it was asked for. Keepa research never shows one. */
export function leadEligibility(
  workspace: Workspace,
  { plane, asin, analysis }: LeadRecord,
): LeadEligibility {
  if (plane === "keepa") return "unknown";
  const eligibility = eligibilityOf(workspace);
  return eligibility.latest(asin) ? eligibility.status(asin) : (analysis?.eligibility ?? "unknown");
}

function judgedOf(workspace: Workspace, lead: LeadRecord): Judged | undefined {
  const product = workspace.world.product(lead.asin);
  if (!product || !lead.analysis) return undefined;
  return {
    ...lead.analysis,
    product,
    eligibility: leadEligibility(workspace, lead),
    roi: earningsOf(workspace, lead).roi,
  };
}

export function scoreOf(workspace: Workspace, lead: LeadRecord): number | null {
  const judged = judgedOf(workspace, lead);
  return judged && !lead.figures_stale
    ? opportunityOf(workspace.world, judged, workspace.clock.now()).score
    : null;
}

const results = derivedOf((_: Workspace) => new WeakMap<LeadRecord, ReturnType<typeof mainFigures>>());

/** Kept, since the home page reads 500 leads at every visit. */
function resultOf(workspace: Workspace, lead: LeadRecord) {
  const known = results(workspace);
  const pricing = !known.has(lead) && pricingOf(workspace, lead);
  if (pricing) known.set(lead, mainFigures(profitInputs(...pricing), pricing[1]));
  return known.get(lead);
}

/** A lead as it travels, with all its figures. */
export function leadAnswer(workspace: Workspace, lead: LeadRecord): Lead {
  const { plane, analysis, discoveredAt, updatedAt, tags, ...fields } = lead;
  const { world, mode } = workspace;
  const result = resultOf(workspace, lead);
  const judged = judgedOf(workspace, lead);
  const { min_profit, min_roi_pct, min_margin_pct } = analysis?.criteria ?? {};
  return {
    ...fields,
    tags: [...tags],
    image_url: world.product(lead.asin)?.image ?? null,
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
        }
      : null,
    est_monthly_sales: judged ? world.market(judged.product, judged.at).monthlySales : null,
    opportunity_score: scoreOf(workspace, lead),
    eligibility: leadEligibility(workspace, lead),
    risk_flags: judged ? riskFlagsOf(world, judged) : [],
    refreshed_at: analysis && iso(analysis.at),
    discovered_at: iso(discoveredAt),
    updated_at: iso(updatedAt),
    data_source: mode === "demo" ? "sample" : plane === "keepa" ? "keepa" : "amazon_spapi",
  };
}
