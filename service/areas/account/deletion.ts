import { z } from "zod";
import type { DeletionPreview, MeRecord, OrganizationDeletionResult } from "#core/api/records/account.ts";
import { linkedAccounts } from "#service/areas/integrations/connections.ts";
import { forgetUser, openPrivateWorkspace } from "#service/identity/users.ts";
import { recordEvent } from "#service/kernel/audit.ts";
import { refuse } from "#service/kernel/refusal.ts";
import { type Context, del, get } from "#service/kernel/route.ts";
import { closeWorkspace, workspacesOf } from "#service/kernel/service.ts";
import { stateOf } from "#service/kernel/state.ts";
import { switchOf } from "#service/kernel/switches.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

const outcome = switchOf("settings.deletion", ["finishes", "stops"]);

/** The progress of a workspace deletion that stopped partway. It's part of the user's record. */
export const deletionProgress = stateOf(
  "account.deletion",
  (_: Workspace): Pick<MeRecord, "workspace_deletion"> => ({}),
);

function deleteWorkspace({ service, user, now }: Context, workspace: Workspace): void {
  const completed = deletionProgress(workspace).workspace_deletion?.completed ?? [];
  if (linkedAccounts(workspace).delete("google_sheets")) completed.push("integrations_revoked");
  if (outcome(workspace) === "stops") {
    deletionProgress(workspace).workspace_deletion = { completed };
    recordEvent({ workspace, user, now }, "workspace.deletion_stopped", { details: { completed } });
    refuse(503, `Deleting ${workspace.name} stopped partway. Try again to finish.`);
  }
  closeWorkspace(service, workspace);
}

const ownedOnlyBy = ({ service, user }: Context) =>
  workspacesOf(service, user).filter(({ members }) =>
    [...members].every(([id, role]) => (role === "owner") === (id === user.id)),
  );

export const deletionRoutes = [
  get("/me/deletion-preview", "member", (member): DeletionPreview => {
    const going = ownedOnlyBy(member);
    return {
      sole_owned: going.map(({ name, mode, members }) => ({
        name,
        is_demo: mode === "demo",
        other_members: members.size - 1,
      })),
      other_workspaces: workspacesOf(member.service, member.user).length - going.length,
    };
  }),
  // There is no audit event, because the workspace's audit log is deleted too.
  del("/organization", { right: "team.delete", audit: false }, (member): OrganizationDeletionResult => {
    const { service, workspace, user } = member;
    if (member.query(z.object({ confirm: z.string() })).confirm !== workspace.name)
      refuse(400, "Type the workspace's name to confirm.");
    deleteWorkspace(member, workspace);
    const other = workspacesOf(service, user).find(({ mode }) => mode !== "demo");
    const { id, name } = other ?? openPrivateWorkspace(service, user);
    return { provisioned: !other, next_organization_id: id, next_organization_name: name };
  }),
  // The handler records the event itself, in every remaining workspace and not just in the current one.
  del("/me", { right: "member", audit: false }, (member) => {
    const { service, user, now, search } = member;
    const going = ownedOnlyBy(member);
    if (going.length > 0 && search.get("delete_workspaces") !== "true")
      refuse(409, "You're the only owner of a workspace. Delete it too, or make someone else an owner.");
    for (const workspace of going) deleteWorkspace(member, workspace);
    for (const workspace of workspacesOf(service, user)) {
      workspace.members.delete(user.id);
      recordEvent({ workspace, user, now }, "account.delete", { target: user.email });
    }
    forgetUser(service, user);
  }),
];
