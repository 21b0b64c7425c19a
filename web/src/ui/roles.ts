import type { WorkspaceRole } from "#core/api/records/account.ts";

/** May this role administer the workspace? */
export const isOwnerOrAdmin = (role: WorkspaceRole | string | null | undefined) =>
  role === "owner" || role === "admin";
