/*
 * Previews and carries out the deletion of a workspace or of a user's whole account. Both routes
 * that delete go through deleteWorkspace, which can stop partway with a 503. What was completed by
 * then stays in the workspace's state, where GET /me reads it, and a repeated request continues
 * from it. Deleting an account removes the workspaces that the user alone owns, then takes the
 * user out of the others, and deletes the user last.
 */
import { z } from "zod";
import type { DeletionPreview, MeRecord, OrganizationDeletionResult } from "#core/api/records/account.ts";
import { getLinkedAccounts } from "#service/areas/integrations/connections.ts";
import { createPrivateWorkspace, deleteUser } from "#service/identity/users.ts";
import { recordAuditEvent } from "#service/kernel/audit.ts";
import { rejectRequest } from "#service/kernel/refusal.ts";
import { type Context, del, get } from "#service/kernel/route.ts";
import { getUserWorkspaces, removeWorkspace } from "#service/kernel/service.ts";
import { defineState } from "#service/kernel/state.ts";
import { defineSwitch } from "#service/kernel/switches.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

const getDeletionOutcome = defineSwitch("settings.deletion", ["finishes", "stops"]);

/** The progress of a workspace deletion that stopped partway. It's part of the user's record. */
export const getDeletionProgress = defineState(
  "account.deletion",
  (_: Workspace): Pick<MeRecord, "workspace_deletion"> => ({}),
);

function deleteWorkspace({ service, user, now }: Context, workspace: Workspace): void {
  // On a second attempt this is the list that the first one saved, so completed steps stay on
  // record.
  const completed = getDeletionProgress(workspace).workspace_deletion?.completed ?? [];
  // Deleting returns true only while the account is still linked, so a retry doesn't list this
  // step twice.
  if (getLinkedAccounts(workspace).delete("google_sheets")) completed.push("integrations_revoked");
  // The progress must be saved before the rejection, which ends the function. The workspace then
  // still exists and can be deleted by trying again.
  if (getDeletionOutcome(workspace) === "stops") {
    getDeletionProgress(workspace).workspace_deletion = { completed };
    recordAuditEvent({ workspace, user, now }, "workspace.deletion_stopped", { details: { completed } });
    rejectRequest(503, `Deleting ${workspace.name} stopped partway. Try again to finish.`);
  }
  removeWorkspace(service, workspace);
}

const findSoleOwnedWorkspaces = ({ service, user }: Context) =>
  getUserWorkspaces(service, user).filter(({ members }) => {
    // Being an owner isn't enough: with two owners the count is 2, and the workspace survives when
    // one of them leaves. Members with other roles don't count.
    const ownerCount = [...members.values()].filter((role) => role === "owner").length;
    return members.get(user.id) === "owner" && ownerCount === 1;
  });

export const deletionRoutes = [
  get("/me/deletion-preview", "member", (context): DeletionPreview => {
    const soleOwnedWorkspaces = findSoleOwnedWorkspaces(context);
    return {
      sole_owned: soleOwnedWorkspaces.map(({ name, mode, members }) => ({
        name,
        is_demo: mode === "demo",
        other_members: members.size - 1,
      })),
      other_workspaces: getUserWorkspaces(context.service, context.user).length - soleOwnedWorkspaces.length,
    };
  }),
  // There is no audit event, because the workspace's audit log is deleted too.
  del("/organization", { permission: "team.delete", audit: false }, (context): OrganizationDeletionResult => {
    const { service, workspace, user } = context;
    if (context.parseQuery(z.object({ confirm: z.string() })).confirm !== workspace.name)
      rejectRequest(400, "Type the workspace's name to confirm.");
    deleteWorkspace(context, workspace);
    // This search comes after the removal, so it can't find the deleted workspace. A demo
    // workspace doesn't count as a place to go on: a user who has nothing else gets a new private
    // one.
    const otherWorkspace = getUserWorkspaces(service, user).find(({ mode }) => mode !== "demo");
    const { id, name } = otherWorkspace ?? createPrivateWorkspace(service, user);
    return { provisioned: !otherWorkspace, next_organization_id: id, next_organization_name: name };
  }),
  // The handler records the event itself, in every remaining workspace and not just in the current one.
  del("/me", { permission: "member", audit: false }, (context) => {
    const { service, user, now, searchParams } = context;
    const soleOwnedWorkspaces = findSoleOwnedWorkspaces(context);
    // Only the exact text "true" agrees to the deletion. The check comes before any change, so a
    // refused request leaves everything as it was.
    if (soleOwnedWorkspaces.length > 0 && searchParams.get("delete_workspaces") !== "true")
      rejectRequest(
        409,
        "You're the only owner of a workspace. Delete it too, or make someone else an owner.",
      );
    for (const workspace of soleOwnedWorkspaces) deleteWorkspace(context, workspace);
    // The list is fetched again after the deletions, so it holds just the workspaces that live on
    // under another owner. Each of them gets its own audit event.
    for (const workspace of getUserWorkspaces(service, user)) {
      workspace.members.delete(user.id);
      recordAuditEvent({ workspace, user, now }, "account.delete", { target: user.email });
    }
    deleteUser(service, user);
  }),
];
