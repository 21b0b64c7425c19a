/*
 * Works out which step a workspace should be offered next to get Amazon figures. The hook collects
 * the integrations and the user's role, and amazonSetupState makes the decision from plain values,
 * so it can be used without React.
 */
import { useQuery } from "@tanstack/react-query";
import { integrationsQuery } from "#core/api/queries.ts";
import type { WorkspaceRole } from "#core/api/records/account.ts";
import type { Integration } from "#core/api/records/integrations.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { isOwnerOrAdmin } from "#core/session/roles.ts";

/** The next step for getting Amazon figures into a workspace. */
export type AmazonSetupState = "unknown" | "not-offered" | "ask-admin" | "connect";

type IntegrationStatus = Pick<Integration, "status" | "reason_kind">;

/**
 * A reason takes priority over the status: "not_configured" means not offered, and any other
 * reason means offered. The status list matters only when there is no reason.
 */
export const isIntegrationNotOffered = ({ status, reason_kind }: IntegrationStatus): boolean =>
  reason_kind ? reason_kind === "not_configured" : !["connected", "available", "demo"].includes(status);

export function amazonSetupState(
  integrations: (IntegrationStatus & Pick<Integration, "key">)[] | undefined,
  isLoading: boolean,
  role: WorkspaceRole | undefined,
): AmazonSetupState {
  // If loading has ended without data, "connect" is the fallback, so the step isn't hidden.
  if (!integrations) return isLoading ? "unknown" : "connect";
  const amazon = integrations.find(({ key }) => key === "amazon_spapi");
  if (!amazon || isIntegrationNotOffered(amazon)) return "not-offered";
  // An unknown role is treated like an owner or admin. Only a known lesser role gets "ask-admin".
  return !role || isOwnerOrAdmin(role) ? "connect" : "ask-admin";
}

export function useAmazonSetupState(enabled = true): AmazonSetupState {
  const { me } = useAuth();
  const { data, isLoading } = useQuery({ ...integrationsQuery, enabled });
  return amazonSetupState(data, isLoading, me?.role);
}
