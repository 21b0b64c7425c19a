import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

/** For each product, the last time that any kind of alert read its price from Amazon or Keepa. */
export const getLastCheckTimes = defineState(
  "alerts.last-checks",
  (_: Workspace) => new Map<string, number>(),
);
