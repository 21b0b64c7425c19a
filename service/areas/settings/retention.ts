/*
 * Keeps each workspace's retention period and works out from when its observations count as kept.
 * The start is derived from the clock on each call, with a stored limit that it can't fall behind.
 */
import { z } from "zod";
import { DAY } from "#service/kernel/clock.ts";
import { get, put } from "#service/kernel/route.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

const retentionSchema = z.object({ retention_days_observations: z.int().min(1).max(3650) });

/** History from before `deletedBefore` stays deleted, even if the user chooses a longer period later. */
const getRetention = defineState("settings.retention", (_: Workspace) => ({ days: 365, deletedBefore: 0 }));

/** Returns the start of the period for which the workspace keeps observations. */
export function getRetentionStart(workspace: Workspace): number {
  const { days, deletedBefore } = getRetention(workspace);
  return Math.max(deletedBefore, workspace.clock.now() - days * DAY);
}

const toResponse = (workspace: Workspace) => ({ retention_days_observations: getRetention(workspace).days });

export const retentionRoutes = [
  get("/settings/retention", "team.see", ({ workspace }) => toResponse(workspace)),
  put(
    "/settings/retention",
    { permission: "team.connections", audit: "retention.update" },
    ({ workspace, parseBody, addAuditDetails }) => {
      const days = parseBody(retentionSchema).retention_days_observations;
      addAuditDetails({ details: { from: getRetention(workspace).days, to: days } });
      // The new start is worked out with the old period, before `days` is replaced. With 365 days
      // on day 1000, the limit becomes day 635. Going to 30 days moves the start to day 970, and
      // returning to 365 on day 1010 keeps it at day 980.
      Object.assign(getRetention(workspace), { deletedBefore: getRetentionStart(workspace), days });
      return toResponse(workspace);
    },
  ),
];
