import type { WorkspaceRole } from "#core/api/records/account.ts";

/** Lowest first. Each role has all the rights of the ones before it. */
export const ROLE_ORDER: readonly WorkspaceRole[] = ["viewer", "analyst", "admin", "owner"];

const ROLE_RANK = new Map<unknown, number>(ROLE_ORDER.map((role, rank) => [role, rank]));

/** Returns false if the role is missing or unknown. */
export const hasRole = (role: string | null | undefined, required: WorkspaceRole) =>
  (ROLE_RANK.get(role) ?? -1) >= (ROLE_RANK.get(required) ?? Number.POSITIVE_INFINITY);

export const isOwnerOrAdmin = (role: string | null | undefined) => hasRole(role, "admin");
