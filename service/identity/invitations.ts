import { isOwnerOrAdmin } from "#core/session/roles.ts";
import { ROLE_LABELS } from "#features/settings/roles.ts";
import { notifyAboutAccess } from "#service/areas/notifications/notify.ts";
import { recordAuditEvent } from "../kernel/audit.ts";
import { DAY } from "../kernel/clock.ts";
import { createUuid } from "../kernel/random.ts";
import { type Service, WORKSPACES } from "../kernel/service.ts";
import { defineState } from "../kernel/state.ts";
import type { Role, User } from "../kernel/workspace.ts";

export const INVITATION_LIFETIME_MS = 14 * DAY;

export interface Invitation {
  id: string;
  workspaceId: string;
  /** In lowercase. */
  email: string;
  role: Role;
  sentAt: number;
  acceptedAt: number | null;
  /** Revoked invitations are kept, because they still count toward the daily limit. */
  isRevoked: boolean;
}

/** The invitations to all workspaces, oldest first. */
export const getInvitations = defineState("identity.invitations", ({ clock }: Service): Invitation[] => {
  const createInvitation = (email: string, role: Role, daysAgo: number) => ({
    id: createUuid(`invitation ${email}`),
    workspaceId: WORKSPACES.live.id,
    email,
    role,
    sentAt: clock.now() - daysAgo * DAY,
    acceptedAt: null,
    isRevoked: false,
  });
  return [
    createInvitation("books@halvorsen-tax.example", "viewer", 20),
    createInvitation("lena.fischer@zanquill.example", "analyst", 3),
  ];
});

/**
 * Returns the right that is needed to grant or remove a role. Only owners can grant or remove the admin and owner
 * roles.
 */
export const getPermissionToGrant = (role: Role) =>
  isOwnerOrAdmin(role) ? "team.grant_roles" : "team.members";

export function getInvitationStatus({ acceptedAt, sentAt }: Invitation, now: number) {
  if (acceptedAt !== null) return "accepted";
  return now > sentAt + INVITATION_LIFETIME_MS ? "expired" : "pending";
}

export function findPendingInvitations(service: Service, email: string): Invitation[] {
  const address = email.toLowerCase();
  return getInvitations(service).filter(
    (it) =>
      it.email === address && !it.isRevoked && getInvitationStatus(it, service.clock.now()) === "pending",
  );
}

/** Adds the user to every workspace that has invited them. */
export function acceptInvitations(service: Service, user: User): void {
  const now = service.clock.now();
  for (const invitation of findPendingInvitations(service, user.email)) {
    const { workspaceId, role } = invitation;
    const workspace = service.workspaces.get(workspaceId);
    invitation.acceptedAt = now;
    if (!workspace || workspace.members.has(user.id)) continue;
    workspace.members.set(user.id, role);
    notifyAboutAccess(workspace, user, {
      title: "A member joined this workspace",
      body: `${user.email} joined as ${ROLE_LABELS[role]}.`,
    });
    recordAuditEvent({ workspace, user, now }, "invitation.accept", {
      target: user.email,
      details: { role },
    });
  }
}
