import { hasRole } from "#core/session/roles.ts";
import { CAPABILITIES } from "#features/settings/roles.ts";
import { rejectRequest } from "./refusal.ts";
import { defineState } from "./state.ts";
import type { Role, Workspace } from "./workspace.ts";

const PERMISSIONS = {
  ...CAPABILITIES,
  // Rights that the table on the settings page doesn't list.
  /** Reading, research, and changes to the member's own data. */
  member: { minRole: "viewer" },
  /** Day-to-day changes: leads, watchlists, alerts, followed sellers. */
  work: { minRole: "analyst" },
  /** Changes to the whole workspace or to other people's records. */
  manage: { minRole: "admin" },
} satisfies Record<string, { minRole: Role }>;

export type Permission = keyof typeof PERMISSIONS;

export const hasPermission = ({ role }: { role: Role }, permission: Permission) =>
  hasRole(role, PERMISSIONS[permission].minRole);

/** Refuses with 403 unless the member has the right. */
export function requirePermission(member: { role: Role }, permission: Permission): void {
  if (!hasPermission(member, permission))
    rejectRequest(403, `You need the ${PERMISSIONS[permission].minRole} role in this workspace to do this.`);
}

export const hasAmazon = ({ mode }: Workspace) => mode !== "setup";

/** The Amazon roles that the connection turned out to lack, such as "Pricing". */
export const getMissingRoles = defineState("kernel.missing_roles", (_: Workspace) => new Set<string>());

export const NO_AMAZON = {
  capability: "amazon_seller_account",
  reason: "Connect your Amazon seller account first.",
};
export const NO_KEEPA = { code: "keepa_unavailable", reason: "Keepa isn't connected to this workspace." };
const DEMO_ERROR = {
  code: "demo_workspace",
  reason: "A Demo Workspace can't do this. Switch to your own workspace.",
};

/**
 * Requirements for a workspace. "checked" is an Amazon account whose connection has passed its check, so there is data
 * to read. "real" is any workspace except a demo.
 */
export type Requirement = "amazon" | "checked" | "keepa" | "real";

export const describeMissingRole = (role: string) => `Your Amazon connection lacks the ${role} role.`;

function requireCheckedConnection(workspace: Workspace): void {
  assertRequirements(workspace, "amazon");
  if (workspace.mode !== "connecting") return;
  const [role] = getMissingRoles(workspace);
  const reason = role ? describeMissingRole(role) : "Your Amazon connection is still being checked.";
  rejectRequest(424, { ...NO_AMAZON, reason });
}

/** Rejects the request unless the workspace meets all requirements. */
export function assertRequirements(workspace: Workspace, ...requirements: readonly Requirement[]): void {
  if (requirements.includes("real") && workspace.mode === "demo") rejectRequest(403, DEMO_ERROR);
  if (requirements.includes("amazon") && !hasAmazon(workspace)) rejectRequest(424, NO_AMAZON);
  if (requirements.includes("checked")) requireCheckedConnection(workspace);
  if (requirements.includes("keepa") && !workspace.hasKeepa) rejectRequest(424, NO_KEEPA);
}

export const getMissingKeepaReason = ({ hasKeepa }: Workspace) => (hasKeepa ? null : NO_KEEPA.reason);
