import type { WorkspaceRole } from "#core/api/records/account.ts";

/** Lowest first; each role may do all that those before it may. */
export const ROLE_ORDER: readonly WorkspaceRole[] = ["viewer", "analyst", "admin", "owner"];

const ROLE_RANK = new Map<unknown, number>(ROLE_ORDER.map((role, rank) => [role, rank]));

/** A missing or unknown role never passes. */
export const hasRole = (role: string | null | undefined, required: WorkspaceRole) =>
  (ROLE_RANK.get(role) ?? -1) >= (ROLE_RANK.get(required) ?? Number.POSITIVE_INFINITY);

/** May this role administer the workspace? */
export const isOwnerOrAdmin = (role: string | null | undefined) => hasRole(role, "admin");
