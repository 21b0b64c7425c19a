/*
 * Lists and changes the members of a workspace and its invitations. Changing or removing a member
 * goes through one shared check that finds the colleague and compares rights, while invitations
 * pass their own checks before they join a list shared by all workspaces. Members are a map from
 * user ID to role, so a role change is a single write, and each handler adds the details for its
 * audit entry after the change has succeeded.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { WorkspaceInvitation, WorkspaceMember } from "#core/api/records/settings.ts";
import { ROLE_ORDER } from "#core/session/roles.ts";
import { ROLE_LABELS } from "#features/settings/roles.ts";
import { notifyAboutAccess } from "#service/areas/notifications/notify.ts";
import {
  getInvitationStatus,
  getInvitations,
  getPermissionToGrant,
  INVITATION_LIFETIME_MS,
  type Invitation,
} from "#service/identity/invitations.ts";
import { requirePermission } from "#service/kernel/access.ts";
import { DAY, toIsoString, toIsoStringOrNull } from "#service/kernel/clock.ts";
import { rejectRequest, requireFound } from "#service/kernel/refusal.ts";
import { type Context, del, get, patch, post, respondCreated } from "#service/kernel/route.ts";
import { findUserByEmail } from "#service/kernel/service.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

const MAX_INVITATIONS_PER_DAY = 20;

/**
 * Only the roles in `ROLE_ORDER` are accepted, for invitations as well as for role changes.
 */
const roleSchema = z.object({ role: z.enum(ROLE_ORDER) });
const invitationSchema = roleSchema.extend({
  email: z.string().trim().toLowerCase().max(254).pipe(z.email()),
});

const getMembers = ({ members, users }: Workspace): WorkspaceMember[] =>
  Array.from(members, ([id, role]) => {
    // Every member's ID must belong to a known user. A member without a user record would make the
    // whole list fail.
    const { email, name } = users.get(id)!;
    return { user_id: id, email, display_name: name, role };
  });

/**
 * Returns the colleague whose membership changes. Users can't change their own, so a workspace always keeps an owner.
 */
function requireColleague(context: Context & { params: { user: string } }): WorkspaceMember {
  const colleague = requireFound(
    getMembers(context.workspace).find(({ user_id }) => user_id === context.params.user),
    "This person is no longer a member.",
  );
  if (colleague.user_id === context.user.id)
    rejectRequest(403, "You can't change your own role or remove yourself.");
  // This checks the role the colleague has now, so an admin can't demote or remove an owner. A
  // handler that assigns a new role has to check that one as well.
  requirePermission(context, getPermissionToGrant(colleague.role));
  return colleague;
}

/**
 * Includes revoked, expired and accepted invitations, which is what the daily limit needs.
 */
const getSentInvitations = ({ service, workspace }: Context) =>
  getInvitations(service).filter(({ workspaceId }) => workspaceId === workspace.id);

/**
 * Active means only that nobody revoked it: accepted and expired invitations are still listed,
 * with their status.
 */
const getActiveInvitations = (context: Context) =>
  getSentInvitations(context).filter(({ isRevoked }) => !isRevoked);

const toResponse = (invitation: Invitation, now: number): WorkspaceInvitation => ({
  id: invitation.id,
  email: invitation.email,
  role: invitation.role,
  status: getInvitationStatus(invitation, now),
  accepted_at: toIsoStringOrNull(invitation.acceptedAt),
  expires_at: toIsoString(invitation.sentAt + INVITATION_LIFETIME_MS),
});

/** Invites someone, and revokes any earlier invitation to the same email address. */
function createInvitation(context: Context): Invitation {
  const { service, workspace, now } = context;
  const { email, role } = context.parseBody(invitationSchema);
  // Nobody can invite to a role that they may not grant.
  requirePermission(context, getPermissionToGrant(role));
  const existingUser = findUserByEmail(service, email);
  if (existingUser && workspace.members.has(existingUser.id))
    rejectRequest(409, `${email} is already a member of this workspace.`);
  // The limit covers a sliding period of 24 hours, not a calendar day, and starts from all sent
  // invitations. Revoking one therefore doesn't free a place.
  const recentInvitations = getSentInvitations(context).filter(({ sentAt }) => sentAt > now - DAY);
  if (recentInvitations.length >= MAX_INVITATIONS_PER_DAY)
    rejectRequest(
      429,
      `A workspace can send up to ${MAX_INVITATIONS_PER_DAY} invitations a day. Try again tomorrow.`,
    );

  // An accepted invitation is left alone. It stays as a record even if that person was removed
  // later and is now invited again.
  const earlierInvitation = getActiveInvitations(context).find(
    (it) => it.email === email && it.acceptedAt === null,
  );
  // Revoking checks the right to grant the earlier role too, so an admin can't replace an
  // invitation that an owner sent for a higher role. It runs before the new one is added, so a
  // refusal changes nothing.
  if (earlierInvitation) revokeInvitation(context, earlierInvitation);
  const invitation = {
    id: randomUUID(),
    workspaceId: workspace.id,
    email,
    role,
    sentAt: now,
    acceptedAt: null,
    isRevoked: false,
  };
  getInvitations(service).push(invitation);
  return invitation;
}

function revokeInvitation(context: Context, invitation: Invitation): void {
  // Somebody who has joined has to be removed as a member instead.
  if (invitation.acceptedAt !== null) rejectRequest(409, `${invitation.email} has already joined.`);
  requirePermission(context, getPermissionToGrant(invitation.role));
  invitation.isRevoked = true;
}

export const memberRoutes = [
  get("/organization/members", "team.members", ({ workspace }) => getMembers(workspace)),
  patch("/organization/members/:user", { permission: "team.members", audit: "member.update" }, (context) => {
    const colleague = requireColleague(context);
    const { role } = context.parseBody(roleSchema);
    // Together with the check in `requireColleague`, this covers both the old and the new role. It
    // must come before the write below.
    requirePermission(context, getPermissionToGrant(role));
    context.workspace.members.set(colleague.user_id, role);
    // Choosing the same role again is accepted and audited, but nobody is notified.
    if (role !== colleague.role)
      notifyAboutAccess(context.workspace, context.user, {
        affectedIds: [colleague.user_id],
        title: "A member's role was changed",
        body: `${context.user.email} changed ${colleague.email} from ${ROLE_LABELS[colleague.role]} to ${ROLE_LABELS[role]}.`,
      });
    // `colleague` is an object made before the write, so its role is still the old one here.
    context.addAuditDetails({ details: { from: colleague.role, to: role } });
    return { ...colleague, role };
  }),
  del("/organization/members/:user", { permission: "team.members", audit: "member.remove" }, (context) => {
    // The email and role are read before the deletion, because the notification and the audit
    // entry need them afterwards.
    const { user_id, email, role } = requireColleague(context);
    context.workspace.members.delete(user_id);
    notifyAboutAccess(context.workspace, context.user, {
      title: "A member was removed from this workspace",
      body: `${context.user.email} removed ${email}.`,
    });
    context.addAuditDetails({ target: email, details: { role } });
  }),
  get("/organization/invitations", "team.members", (context) =>
    getActiveInvitations(context)
      .map((invitation) => toResponse(invitation, context.now))
      .reverse(),
  ),
  post("/organization/invitations", { permission: "team.members", audit: "invitation.create" }, (context) => {
    const invitation = createInvitation(context);
    context.addAuditDetails({ details: { role: invitation.role } });
    return respondCreated(toResponse(invitation, context.now));
  }),
  del(
    "/organization/invitations/:id",
    { permission: "team.members", audit: "invitation.revoke" },
    (context) => {
      // An accepted invitation is found here as well, and `revokeInvitation` then refuses it with
      // a 409.
      const invitation = requireFound(
        getActiveInvitations(context).find(({ id }) => id === context.params.id),
        "This invitation was revoked.",
      );
      revokeInvitation(context, invitation);
      context.addAuditDetails({ target: invitation.email, details: { role: invitation.role } });
    },
  ),
];
