import { requireSameSession } from "#core/api/api-error.ts";
import { endpoints } from "#core/api/endpoints.ts";
import type { StoredSourcingSettings } from "#core/api/records/sourcing.ts";
import { createSessionCheck } from "#core/session/session-store.ts";
import { createPartialUpdate } from "#ui/form/read-then-write.ts";

/**
 * Changes some of the user's buying criteria and keeps the others. For a solo user, this changes the workspace's
 * criteria, because alerts and other scheduled work don't use personal copies.
 */
export async function changeCriteria(
  change: Partial<StoredSourcingSettings> | ((stored: StoredSourcingSettings) => StoredSourcingSettings),
) {
  const isSameSession = createSessionCheck();
  const { member_count, can_edit_workspace, personal } = await endpoints.getSourcingScope();
  const isSoloUser = member_count === 1 && can_edit_workspace && !personal;
  requireSameSession(isSameSession);
  const send = createPartialUpdate("/settings/sourcing", endpoints.getSourcingSettings, (settings) =>
    endpoints.putSourcingSettings(settings, isSoloUser ? "workspace" : "personal"),
  );
  return send(change);
}
