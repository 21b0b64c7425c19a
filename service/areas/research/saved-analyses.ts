/** The stored part of an analysis. The rest is calculated from the sample data for the time of the analysis. */
import { getWorkspaceSettings } from "#service/areas/sourcing/criteria.ts";
import { createRandom } from "#service/kernel/random.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";
import { getObservations } from "./observations.ts";
import { type FeeQuote, getDefaultPrice, quoteFees, type SaleTerms } from "./pricing.ts";

export interface SavedAnalysis {
  at: number;
  /** The last cost that was used. */
  cost: string | null;
  /** The fulfillment method that was last chosen. If it's null, each user's default applies. */
  fulfillment: SaleTerms["fulfillment"] | null;
  quote: FeeQuote | null;
}

const getSavedAnalyses = defineState("research.analyses", (_: Workspace) => new Map<string, SavedAnalysis>());

export const getAnalysisTime = (workspace: Workspace, asin: string) =>
  getObservations(workspace).getLatest(asin, "analysis")?.at;

export function saveAnalysis(workspace: Workspace, product: Product, analysis: SavedAnalysis): void {
  getObservations(workspace).add(product, "analysis", analysis.at);
  getSavedAnalyses(workspace).set(product.asin, analysis);
}

export function findSavedAnalysis(workspace: Workspace, product: Product): SavedAnalysis | undefined {
  const at = getAnalysisTime(workspace, product.asin);
  return at === undefined
    ? undefined
    : (getSavedAnalyses(workspace).get(product.asin) ?? createSampleAnalysis(workspace, product, at));
}

/** Sets the cost that the next analysis of this product starts with. Products without an analysis are ignored. */
export function saveAnalysisCost(workspace: Workspace, asin: string, cost: string): void {
  const product = workspace.world.findProduct(asin);
  const analysis = product && findSavedAnalysis(workspace, product);
  if (analysis) getSavedAnalyses(workspace).set(asin, { ...analysis, cost });
}

/** Generates the analysis of a sample product. Most of them have a cost. */
function createSampleAnalysis(workspace: Workspace, product: Product, at: number): SavedAnalysis {
  const rng = createRandom(`${workspace.id} analysis ${product.asin}`);
  const cost = rng.chance(0.75) ? (product.basePrice * rng.between(0.22, 0.55)).toFixed(2) : null;
  const fulfillment = rng.chance(0.9) ? null : "FBM";
  const { price } = getDefaultPrice(workspace.world, product, getWorkspaceSettings(workspace), at);
  return { at, cost, fulfillment, quote: quoteFees(product, price) };
}
