import { z } from "zod";
import { DAY } from "#service/kernel/clock.ts";
import { get, put } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

const setting = z.object({ retention_days_observations: z.int().min(1).max(3650) });

/** History from before `deletedBefore` stays deleted, even if the user chooses a longer period later. */
const retention = stateOf("settings.retention", (_: Workspace) => ({ days: 365, deletedBefore: 0 }));

/** Returns the start of the period for which the workspace keeps observations. */
export function keptSince(workspace: Workspace): number {
  const { days, deletedBefore } = retention(workspace);
  return Math.max(deletedBefore, workspace.clock.now() - days * DAY);
}

const answer = (workspace: Workspace) => ({ retention_days_observations: retention(workspace).days });

export const retentionRoutes = [
  get("/settings/retention", "team.see", ({ workspace }) => answer(workspace)),
  put(
    "/settings/retention",
    { right: "team.connections", audit: "retention.update" },
    ({ workspace, body, note }) => {
      const days = body(setting).retention_days_observations;
      note({ details: { from: retention(workspace).days, to: days } });
      Object.assign(retention(workspace), { deletedBefore: keptSince(workspace), days });
      return answer(workspace);
    },
  ),
];
