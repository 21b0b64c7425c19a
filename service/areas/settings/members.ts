import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { WorkspaceInvitation, WorkspaceMember } from "#core/api/records/settings.ts";
import { ROLE_LABELS } from "#features/settings/roles.ts";
import { tellOfAccess } from "#service/areas/notifications/notify.ts";
import {
  INVITATION_MS,
  type Invitation,
  invitations,
  rightOver,
  statusOf,
} from "#service/identity/invitations.ts";
import { demand } from "#service/kernel/access.ts";
import { DAY, iso, isoOrNull } from "#service/kernel/clock.ts";
import { found, refuse } from "#service/kernel/refusal.ts";
import { type Context, created, del, get, patch, post } from "#service/kernel/route.ts";
import { userByEmail } from "#service/kernel/service.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { ROLE_ORDER } from "#ui/roles.ts";

const INVITATIONS_A_DAY = 20;

const roleChange = z.object({ role: z.enum(ROLE_ORDER) });
const newInvitation = roleChange.extend({ email: z.string().trim().toLowerCase().max(254).pipe(z.email()) });

const membersOf = ({ members, users }: Workspace): WorkspaceMember[] =>
  Array.from(members, ([id, role]) => {
    const { email, name } = users.get(id)!;
    return { user_id: id, email, display_name: name, role };
  });

/**
 * Returns the colleague whose membership changes. Users can't change their own, so a workspace always keeps an owner.
 */
function colleagueAt(member: Context & { params: { user: string } }): WorkspaceMember {
  const colleague = found(
    membersOf(member.workspace).find(({ user_id }) => user_id === member.params.user),
    "This person is no longer a member.",
  );
  if (colleague.user_id === member.user.id) refuse(403, "You can't change your own role or remove yourself.");
  demand(member, rightOver(colleague.role));
  return colleague;
}

const sentBy = ({ service, workspace }: Context) =>
  invitations(service).filter(({ workspaceId }) => workspaceId === workspace.id);

const listedIn = (member: Context) => sentBy(member).filter(({ isRevoked }) => !isRevoked);

const answer = (invitation: Invitation, now: number): WorkspaceInvitation => ({
  id: invitation.id,
  email: invitation.email,
  role: invitation.role,
  status: statusOf(invitation, now),
  accepted_at: isoOrNull(invitation.acceptedAt),
  expires_at: iso(invitation.sentAt + INVITATION_MS),
});

/** Invites someone, and revokes any earlier invitation to the same email address. */
function invite(member: Context): Invitation {
  const { service, workspace, now } = member;
  const { email, role } = member.body(newInvitation);
  demand(member, rightOver(role));
  const known = userByEmail(service, email);
  if (known && workspace.members.has(known.id))
    refuse(409, `${email} is already a member of this workspace.`);
  if (sentBy(member).filter(({ sentAt }) => sentAt > now - DAY).length >= INVITATIONS_A_DAY)
    refuse(429, `A workspace can send up to ${INVITATIONS_A_DAY} invitations a day. Try again tomorrow.`);

  const earlier = listedIn(member).find((it) => it.email === email && it.acceptedAt === null);
  if (earlier) revoke(member, earlier);
  const invitation = {
    id: randomUUID(),
    workspaceId: workspace.id,
    email,
    role,
    sentAt: now,
    acceptedAt: null,
    isRevoked: false,
  };
  invitations(service).push(invitation);
  return invitation;
}

function revoke(member: Context, invitation: Invitation): void {
  if (invitation.acceptedAt !== null) refuse(409, `${invitation.email} has already joined.`);
  demand(member, rightOver(invitation.role));
  invitation.isRevoked = true;
}

export const memberRoutes = [
  get("/organization/members", "team.members", ({ workspace }) => membersOf(workspace)),
  patch("/organization/members/:user", { right: "team.members", audit: "member.update" }, (member) => {
    const colleague = colleagueAt(member);
    const { role } = member.body(roleChange);
    demand(member, rightOver(role));
    member.workspace.members.set(colleague.user_id, role);
    if (role !== colleague.role)
      tellOfAccess(member.workspace, member.user, {
        about: [colleague.user_id],
        title: "A member's role was changed",
        body: `${member.user.email} changed ${colleague.email} from ${ROLE_LABELS[colleague.role]} to ${ROLE_LABELS[role]}.`,
      });
    member.note({ details: { from: colleague.role, to: role } });
    return { ...colleague, role };
  }),
  del("/organization/members/:user", { right: "team.members", audit: "member.remove" }, (member) => {
    const { user_id, email, role } = colleagueAt(member);
    member.workspace.members.delete(user_id);
    tellOfAccess(member.workspace, member.user, {
      title: "A member was removed from this workspace",
      body: `${member.user.email} removed ${email}.`,
    });
    member.note({ target: email, details: { role } });
  }),
  get("/organization/invitations", "team.members", (member) =>
    listedIn(member)
      .map((invitation) => answer(invitation, member.now))
      .reverse(),
  ),
  post("/organization/invitations", { right: "team.members", audit: "invitation.create" }, (member) => {
    const invitation = invite(member);
    member.note({ details: { role: invitation.role } });
    return created(answer(invitation, member.now));
  }),
  del("/organization/invitations/:id", { right: "team.members", audit: "invitation.revoke" }, (member) => {
    const invitation = found(
      listedIn(member).find(({ id }) => id === member.params.id),
      "This invitation was revoked.",
    );
    revoke(member, invitation);
    member.note({ target: invitation.email, details: { role: invitation.role } });
  }),
];
