import type { PlanLimitUsage } from "#core/api/records/repricer.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { listingOf } from "./listings.ts";
import { allSettings, type Settings } from "./settings.ts";
import { strategies } from "./strategies.ts";

/**
 * Returns how many listings count toward a plan limit. Listings whose offer was removed keep their settings, but don't
 * count.
 */
const countListings = (workspace: Workspace, counts: (settings: Settings) => boolean) =>
  [...allSettings(workspace).values()].filter((it) => counts(it) && listingOf(workspace, it)).length;

export function optimiserUsage(workspace: Workspace): PlanLimitUsage & { limit: number } {
  const ids = strategies(workspace).flatMap(({ id, config }) => (config.kind === "maven" ? id : []));
  const used = countListings(workspace, ({ strategyId }) => ids.includes(strategyId ?? ""));
  return { key: "repricer.max_ai_listings", limit: 500, used, source: "plan" };
}

export const priorityUsage = (workspace: Workspace): PlanLimitUsage & { limit: number } => ({
  key: "repricer.max_fast_listings",
  limit: workspace.world.size === "large" ? 100 : 20,
  used: countListings(workspace, ({ priority }) => priority),
  source: "support_override",
});
