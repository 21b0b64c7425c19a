import { z } from "zod";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { settingsOf } from "#service/areas/sourcing/criteria.ts";
import { iso, SECOND } from "#service/kernel/clock.ts";
import { job } from "#service/kernel/jobs.ts";
import { found, refuse } from "#service/kernel/refusal.ts";
import { get, post } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { User, Workspace } from "#service/kernel/workspace.ts";
import { catalogItem, provenanceOf } from "./catalog.ts";
import { type FeeQuote, profitOf, quoteFees, type Terms } from "./pricing.ts";

type Member = { workspace: Workspace; user: User };

/** What a run leaves behind. All else follows from the world at that moment. */
interface Kept {
  at: number;
  /** The cost last used. */
  cost: string | null;
  fulfillment: Terms["fulfillment"];
  quote: FeeQuote | null;
}

const analyses = stateOf("research.analyses", (_: Workspace) => new Map<string, Kept>());

/** When the workspace last analysed a product. */
export const analysedAt = (workspace: Workspace, asin: string) => analyses(workspace).get(asin)?.at;

const amount = z
  .string()
  .refine((text) => Number(text) >= 0 && Number(text) <= 1e6, "Enter an amount from 0 to 1,000,000")
  .nullish();
const pricing = z.object({
  cost: amount,
  no_cost: z.union([z.boolean(), z.stringbool()]).optional(),
  sale_price: amount,
  fulfillment: z.enum(["FBA", "FBM"]).nullish(),
});
type Pricing = z.output<typeof pricing>;

const productOf = ({ world }: Workspace, asin: string) =>
  found(world.product(asin), `Amazon's catalog has no product ${asin}.`);

function keptOf(workspace: Workspace, asin: string): Kept {
  productOf(workspace, asin);
  return (
    analyses(workspace).get(asin) ??
    refuse(404, { code: "not_run", reason: "This product was never analysed." })
  );
}

const termsOf = (workspace: Workspace, asin: string, kept: Omit<Kept, "quote">, asked: Pricing): Terms => ({
  price:
    asked.sale_price ?? workspace.world.market(productOf(workspace, asin), kept.at).price?.toFixed(2) ?? null,
  cost: asked.no_cost ? null : (asked.cost ?? kept.cost),
  fulfillment: asked.fulfillment ?? kept.fulfillment,
});

const analyze = job(
  "research.analyze",
  2 * SECOND,
  (member, { asin, asked }: { asin: string; asked: Pricing }) => {
    const { workspace, now } = member;
    const run = {
      at: now,
      cost: asked.cost ?? analyses(workspace).get(asin)?.cost ?? null,
      fulfillment: asked.fulfillment ?? settingsOf(member).default_fulfillment,
    };
    const kept = {
      ...run,
      quote: quoteFees(productOf(workspace, asin), termsOf(workspace, asin, run, asked)),
    };
    analyses(workspace).set(asin, kept);
    return analysisOf(member, asin, kept, asked);
  },
);

function analysisOf(member: Member, asin: string, kept: Kept, asked: Pricing): ProductAnalysis {
  const { workspace } = member;
  const { at, quote } = kept;
  const product = productOf(workspace, asin);
  const market = workspace.world.market(product, at);
  const criteria = settingsOf(member);
  const terms = termsOf(workspace, asin, kept, asked);
  const profit = profitOf(product, criteria, terms, quote);
  const provenance = provenanceOf(workspace, at);
  const [length_in, width_in, height_in] = product.dimensions;
  const fulfilment = terms.fulfillment === "FBA" ? quote?.fulfilment : null;
  return {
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
      eligibility: "unknown",
      regular_sale_price: null,
      prime_exclusive_price: null,
      sale_price_basis: "featured",
      bsr: market.rank,
      bsr_pct_top: market.rank && ((100 * market.rank) / product.category.size).toFixed(2),
      bsr_category: product.category.name,
      est_monthly_sales: market.monthlySales,
    },
    profit,
    fees: quote && {
      price: quote.price,
      total_fees: (Number(quote.referral) + Number(fulfilment ?? 0)).toFixed(2),
      referral_fee: quote.referral,
      fulfillment_fee: quote.fulfilment,
      variable_closing_fee: null,
      other_fees: null,
      components: null,
    },
    fees_current: Number(quote?.price) === Number(terms.price),
    fees_error: quote ? null : "Amazon quotes fees for a price, and nobody offers this product.",
    offers: null,
    offers_error: null,
    eligibility: { asin, status: "unknown", provenance },
    bsr: { value: market.rank, provenance },
    checks: [],
    risk_flags: [],
    risk_analysis: {},
    catalog: {
      ...catalogItem(workspace, product, at),
      parent_asin: null,
      variation_attributes: { ...(product.color && { color: product.color }), size: product.size },
      dimensions: { length_in, width_in, height_in, weight_lb: product.weight },
    },
    sales_estimate: { method: "rank", monthly_units: market.monthlySales, low: null, high: null, provenance },
    opportunity: { score: null, confidence: "low", components: [], missing: [], disclaimer: "" },
    settings_used: { ...criteria },
  };
}

export const analysisRoutes = [
  get("/products/:asin", "member", (member) => {
    const { asin } = member.params;
    return analysisOf(member, asin, keptOf(member.workspace, asin), member.query(pricing));
  }),
  post("/products/:asin/analyze", { right: "member", needs: ["amazon"], audit: false }, (member) => {
    const { asin } = productOf(member.workspace, member.params.asin);
    return analyze(member, { asin, asked: member.body(pricing) });
  }),
  post("/products/:asin/fees", { right: "member", needs: ["amazon"], audit: false }, (member) => {
    const { workspace, params, body } = member;
    const asked = body(pricing);
    const kept = keptOf(workspace, params.asin);
    const quote = quoteFees(productOf(workspace, params.asin), termsOf(workspace, params.asin, kept, asked));
    return analysisOf(member, params.asin, { ...kept, quote }, asked);
  }),
];
