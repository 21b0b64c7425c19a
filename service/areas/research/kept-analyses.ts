/** The stored part of an analysis. The rest is calculated from the sample data for the time of the analysis. */
import { workspaceSettingsOf } from "#service/areas/sourcing/criteria.ts";
import { random } from "#service/kernel/random.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";
import { observationsOf } from "./observations.ts";
import { type FeeQuote, quoteFees, salePriceOf, type Terms } from "./pricing.ts";

export interface Kept {
  at: number;
  /** The last cost that was used. */
  cost: string | null;
  /** The fulfillment method that was last chosen. If it's null, each user's default applies. */
  fulfillment: Terms["fulfillment"] | null;
  quote: FeeQuote | null;
}

const runs = stateOf("research.analyses", (_: Workspace) => new Map<string, Kept>());

export const analysedAt = (workspace: Workspace, asin: string) =>
  observationsOf(workspace).latest(asin, "analysis")?.at;

export function keepAnalysis(workspace: Workspace, product: Product, kept: Kept): void {
  observationsOf(workspace).add(product, "analysis", kept.at);
  runs(workspace).set(product.asin, kept);
}

export function keptAnalysis(workspace: Workspace, product: Product): Kept | undefined {
  const at = analysedAt(workspace, product.asin);
  return at === undefined
    ? undefined
    : (runs(workspace).get(product.asin) ?? seededAnalysis(workspace, product, at));
}

/** Sets the cost that the next analysis of this product starts with. Products without an analysis are ignored. */
export function keepCost(workspace: Workspace, asin: string, cost: string): void {
  const product = workspace.world.product(asin);
  const kept = product && keptAnalysis(workspace, product);
  if (kept) runs(workspace).set(asin, { ...kept, cost });
}

/** Generates the analysis of a sample product. Most of them have a cost. */
function seededAnalysis(workspace: Workspace, product: Product, at: number): Kept {
  const dice = random(`${workspace.id} analysis ${product.asin}`);
  const cost = dice.chance(0.75) ? (product.basePrice * dice.between(0.22, 0.55)).toFixed(2) : null;
  const fulfillment = dice.chance(0.9) ? null : "FBM";
  const { price } = salePriceOf(workspace.world, product, workspaceSettingsOf(workspace), at);
  return { at, cost, fulfillment, quote: quoteFees(product, price) };
}
