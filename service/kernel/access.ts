import { CAPABILITIES } from "#features/settings/roles.ts";
import { hasRole } from "#ui/roles.ts";
import { refuse } from "./refusal.ts";
import { stateOf } from "./state.ts";
import type { Role, Workspace } from "./workspace.ts";

const RIGHTS = {
  ...CAPABILITIES,
  // Rights that the table on the settings page doesn't list.
  /** Reading, research, and changes to the member's own data. */
  member: { min: "viewer" },
  /** Day-to-day changes: leads, watchlists, alerts, followed sellers. */
  work: { min: "analyst" },
  /** Changes to the whole workspace or to other people's records. */
  manage: { min: "admin" },
} satisfies Record<string, { min: Role }>;

export type Right = keyof typeof RIGHTS;

export const may = ({ role }: { role: Role }, right: Right) => hasRole(role, RIGHTS[right].min);

/** Refuses with 403 unless the member has the right. */
export function demand(member: { role: Role }, right: Right): void {
  if (!may(member, right))
    refuse(403, `You need the ${RIGHTS[right].min} role in this workspace to do this.`);
}

export const hasAmazon = ({ mode }: Workspace) => mode !== "setup";

/** The Amazon roles that the connection turned out to lack, such as "Pricing". */
export const missingRoles = stateOf("kernel.missing_roles", (_: Workspace) => new Set<string>());

export const NO_AMAZON = {
  capability: "amazon_seller_account",
  reason: "Connect your Amazon seller account first.",
};
export const NO_KEEPA = { code: "keepa_unavailable", reason: "Keepa isn't connected to this workspace." };
const IS_DEMO = {
  code: "demo_workspace",
  reason: "A Demo Workspace can't do this. Switch to your own workspace.",
};

/**
 * Requirements for a workspace. "checked" is an Amazon account whose connection has passed its check, so there is data
 * to read. "real" is any workspace except a demo.
 */
export type Need = "amazon" | "checked" | "keepa" | "real";

export const lackOf = (role: string) => `Your Amazon connection lacks the ${role} role.`;

function demandChecked(workspace: Workspace): void {
  need(workspace, "amazon");
  if (workspace.mode !== "connecting") return;
  const [role] = missingRoles(workspace);
  const reason = role ? lackOf(role) : "Your Amazon connection is still being checked.";
  refuse(424, { ...NO_AMAZON, reason });
}

/** Refuses unless the workspace meets all of the needs. */
export function need(workspace: Workspace, ...needs: readonly Need[]): void {
  if (needs.includes("real") && workspace.mode === "demo") refuse(403, IS_DEMO);
  if (needs.includes("amazon") && !hasAmazon(workspace)) refuse(424, NO_AMAZON);
  if (needs.includes("checked")) demandChecked(workspace);
  if (needs.includes("keepa") && !workspace.hasKeepa) refuse(424, NO_KEEPA);
}

export const keepaReason = ({ hasKeepa }: Workspace) => (hasKeepa ? null : NO_KEEPA.reason);
