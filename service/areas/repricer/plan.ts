import type { PlanLimitUsage } from "#core/api/records/repricer.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { allSettings } from "./settings.ts";
import { strategies } from "./strategies.ts";

export function optimiserUsage(workspace: Workspace): PlanLimitUsage & { limit: number } {
  const ids = strategies(workspace).flatMap(({ id, config }) => (config.kind === "maven" ? id : []));
  const used = [...allSettings(workspace).values()].filter(({ strategyId }) =>
    ids.includes(strategyId ?? ""),
  ).length;
  return { key: "repricer.max_ai_listings", limit: 500, used, source: "plan" };
}

export const priorityUsage = (workspace: Workspace): PlanLimitUsage & { limit: number } => ({
  key: "repricer.max_fast_listings",
  limit: workspace.world.size === "large" ? 100 : 20,
  used: [...allSettings(workspace).values()].filter(({ priority }) => priority).length,
  source: "support_override",
});
