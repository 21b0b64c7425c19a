import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

/** When an alert, of whichever kind, last read a product's price at Amazon or Keepa. */
export const lastChecks = stateOf("alerts.last-checks", (_: Workspace) => new Map<string, number>());
