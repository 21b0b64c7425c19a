import { stopUnless } from "#core/api/api-error.ts";
import { endpoints } from "#core/api/endpoints.ts";
import type { StoredSourcingSettings } from "#core/api/records/sourcing.ts";
import { rememberSession } from "#core/session/session-store.ts";
import { sendWhole } from "#ui/form/read-then-write.ts";

/**
 * Changes some of the user's buying criteria and keeps the others. For a solo user, this changes the workspace's
 * criteria, because alerts and other scheduled work don't use personal copies.
 */
export async function changeCriteria(
  change: Partial<StoredSourcingSettings> | ((stored: StoredSourcingSettings) => StoredSourcingSettings),
) {
  const isCurrent = rememberSession();
  const { member_count, can_edit_workspace, personal } = await endpoints.getSourcingScope();
  const isAlone = member_count === 1 && can_edit_workspace && !personal;
  stopUnless(isCurrent);
  const send = sendWhole("/settings/sourcing", endpoints.getSourcingSettings, (whole) =>
    endpoints.putSourcingSettings(whole, isAlone ? "workspace" : "personal"),
  );
  return send(change);
}
