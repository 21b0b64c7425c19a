/*
 * Holds the rules for who may manage whom and for the state an invitation is in, as plain
 * functions without React or requests. The list of roles a user may hand out also decides whom an
 * admin may change.
 */
import type { WorkspaceRole } from "#core/api/records/account.ts";
import type { WorkspaceInvitation, WorkspaceMember } from "#core/api/records/settings.ts";
import { isOwnerOrAdmin } from "#core/session/roles.ts";

export const INVITATION_STATE_LABELS = { pending: "Waiting to join", accepted: "Joined", expired: "Expired" };

export function assignableRoles(role?: WorkspaceRole): WorkspaceRole[] {
  if (role === "owner") return ["owner", "admin", "analyst", "viewer"];
  return role === "admin" ? ["analyst", "viewer"] : [];
}

/** Returns why a user can't change or remove a member, or undefined if they can. */
export function memberChangeBlockReason(
  { role, email }: { role?: WorkspaceRole; email?: string },
  member: Pick<WorkspaceMember, "role" | "email">,
): string | undefined {
  // Checked before the role, so that owners are blocked on their own row too.
  if (email && email.toLowerCase() === member.email.toLowerCase())
    return "You can't change your own role or remove yourself.";
  if (!isOwnerOrAdmin(role)) return "Only owners and admins manage members.";
  if (role === "admin" && !assignableRoles(role).includes(member.role))
    return "Only an owner can change admins and owners.";
}

export function invitationState(
  { status, accepted_at, expires_at }: Pick<WorkspaceInvitation, "status" | "accepted_at" | "expires_at">,
  now = Date.now(),
): keyof typeof INVITATION_STATE_LABELS {
  // hasOwn keeps inherited names such as "toString" from passing as a state. An unknown or empty
  // status falls through to the dates.
  if (status && Object.hasOwn(INVITATION_STATE_LABELS, status)) return status;
  if (accepted_at) return "accepted";
  // An unreadable expiry parses to NaN, and NaN < now is false, so the invitation counts as
  // pending.
  return Date.parse(expires_at) < now ? "expired" : "pending";
}
