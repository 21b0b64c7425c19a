/*
 * Counts how many listings use up two plan limits, one for listings on an optimiser strategy and
 * one for priority listings. Both go through countListings, which checks the settings first and
 * builds a listing only for those that match.
 */
import type { PlanLimitUsage } from "#core/api/records/repricer.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { buildListing } from "./listings.ts";
import { getAllSettings, type Settings } from "./settings.ts";
import { getStrategies } from "./strategies.ts";

/**
 * Returns how many listings count toward a plan limit. Listings whose offer was removed keep their settings, but don't
 * count.
 */
const countListings = (workspace: Workspace, isCounted: (settings: Settings) => boolean) =>
  [...getAllSettings(workspace).values()].filter((it) => isCounted(it) && buildListing(workspace, it)).length;

/**
 * A listing counts if its strategy is of the kind "maven", even if repricing is switched off for
 * it.
 */
export function getOptimiserUsage(workspace: Workspace): PlanLimitUsage & { limit: number } {
  const optimiserStrategyIds = getStrategies(workspace)
    .filter(({ config }) => config.kind === "maven")
    .map(({ id }) => id);
  const used = countListings(workspace, ({ strategyId }) => optimiserStrategyIds.includes(strategyId ?? ""));
  return { key: "repricer.max_ai_listings", limit: 500, used, source: "plan" };
}

/**
 * The limit depends on the world's size: 100 if it is "large", otherwise 20.
 */
export const getPriorityUsage = (workspace: Workspace): PlanLimitUsage & { limit: number } => ({
  key: "repricer.max_fast_listings",
  limit: workspace.world.size === "large" ? 100 : 20,
  used: countListings(workspace, ({ priority }) => priority),
  source: "support_override",
});
