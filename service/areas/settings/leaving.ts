/*
 * Ends a user's membership and clears up what depended on it. Review campaigns and the Google
 * Sheets connection that hang on this user are stopped first, then the member and the invitations
 * tied to them go. What was stopped is gathered as phrases along the way, and the admins get a
 * single warning if there is anything to tell.
 */
import { googleUser, linkedAccounts } from "#service/areas/integrations/connections.ts";
import { membersFrom, notify } from "#service/areas/notifications/notify.ts";
import { stopCampaigns } from "#service/areas/reviews/reviews.ts";
import { withdrawInvitations } from "#service/identity/invitations.ts";
import type { Service } from "#service/kernel/service.ts";
import type { User, Workspace } from "#service/kernel/workspace.ts";

/** Takes somebody out of a workspace, and with them what runs by their permission or through their accounts. */
export function leave(service: Service, workspace: Workspace, { id, email }: User): void {
  // What nobody is named for is the first owner's.
  const [owner] = membersFrom(workspace, "owner");
  // The default applies when a campaign names nobody, so such campaigns stop only if the first
  // owner is the one leaving.
  const isTheirs = (by = owner) => by === id;
  const stopped = stopCampaigns(workspace, isTheirs).map((name) => `the review campaign “${name}”`);
  const link = stopped.length > 0 ? "/reviews" : "/integrations";
  if (googleUser(workspace).id === id && linkedAccounts(workspace).delete("google_sheets"))
    stopped.push("the connection to their Google account, with the sheets in its Drive");

  // Deleting comes before the admins are looked up below, so someone who was an admin isn't among
  // the recipients.
  workspace.members.delete(id);
  withdrawInvitations(service, workspace, id);
  const news = [
    stopped.length > 0 && `Stopped: ${stopped.join("; ")}.`,
    linkedAccounts(workspace).has("discord") && "Alerts still go to the workspace's Discord channel.",
  ].filter(Boolean);
  if (news.length === 0) return;
  notify(workspace, {
    plane: "amazon",
    to: membersFrom(workspace, "admin"),
    category: "security",
    severity: "warning",
    title: `${email} has left this workspace`,
    body: news.join(" "),
    link,
  });
}
