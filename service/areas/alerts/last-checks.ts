import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

/** When an alert of any kind last read a product's price from Amazon or Keepa. */
export const lastChecks = stateOf("alerts.last-checks", (_: Workspace) => new Map<string, number>());
