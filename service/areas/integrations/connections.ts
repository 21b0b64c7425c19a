/*
 * Builds the list of integrations with the status that each has in a workspace. The list isn't
 * stored: each call works it out from the workspace's mode, its Keepa access and the set of linked
 * accounts. A change to any of these therefore shows up in the next call.
 */
import type { Integration } from "#core/api/records/integrations.ts";
import { requireFound } from "#service/kernel/refusal.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

/** The connected services, except for Amazon. The Amazon connection is stored as the workspace's mode. */
export const getLinkedAccounts = defineState(
  "integrations.linked",
  ({ sample }: Workspace) => new Set<string>(sample === "live" ? ["google_sheets"] : []),
);

/**
 * Everything but the status is optional, because `createIntegration` lays a state over its
 * defaults.
 */
type IntegrationState = Pick<Integration, "status"> & Partial<Integration>;

/**
 * "connecting" counts as connected too, so the status doesn't show whether the checks have passed.
 * Only "setup" gives "available", which is what produces a connect URL.
 */
function getAmazonState({ mode }: Workspace): IntegrationState {
  if (mode === "demo")
    return { status: "demo", reason: "Switch to your own workspace to connect your seller account." };
  return { status: mode === "setup" ? "available" : "connected" };
}

/**
 * Looks at the access before the mode, so a demo workspace without Keepa is shown as disabled and
 * not as a demo.
 */
function getKeepaState({ mode, hasKeepa }: Workspace): IntegrationState {
  if (hasKeepa) return { status: mode === "demo" ? "demo" : "connected" };
  return {
    status: "disabled",
    reason: "Keepa data isn't set up for this workspace.",
    reason_kind: "not_configured",
  };
}

const getSampleState = ({ mode }: Workspace): IntegrationState =>
  mode === "demo" ? { status: "demo" } : { status: "disabled", reason: "Shown only in the Demo Workspace." };

/** Integrations that the user authorizes in the browser. */
export const OAUTH_PROVIDERS = ["amazon_spapi", "google_sheets"];

/**
 * `state` is spread last, so that its reason replaces the null above it. A connect URL needs both
 * an available status and a provider that uses browser authorization. Discord can be available,
 * but its URL stays null.
 */
const createIntegration = (
  key: string,
  name: string,
  category: string,
  state: IntegrationState,
  capabilities: string[],
): Integration => ({
  key,
  name,
  category,
  capabilities,
  reason: null,
  reason_kind: null,
  connect_url:
    state.status === "available" && OAUTH_PROVIDERS.includes(key)
      ? `/api/v1/integrations/${key}/authorize`
      : null,
  ...state,
});

export function getIntegrations(workspace: Workspace): Integration[] {
  const getLinkedState = (key: string) => ({
    status: getLinkedAccounts(workspace).has(key) ? "connected" : "available",
  });
  const connectedState = { status: "connected" };
  const assistantState = {
    ...connectedState,
    reason: "Answers questions about your data. Provided by Zanquill.",
  };
  return [
    createIntegration("amazon_spapi", "Amazon Seller Account", "Marketplace", getAmazonState(workspace), [
      "Fees",
      "Eligibility",
      "Offers",
      "Inventory",
      "Orders",
      "Payouts",
    ]),
    createIntegration("keepa", "Keepa", "Product data", getKeepaState(workspace), [
      "Price history",
      "Sales rank",
      "Offers",
    ]),
    createIntegration("google_sheets", "Google Sheets", "Export", getLinkedState("google_sheets"), [
      "Lead export",
    ]),
    createIntegration("discord", "Discord", "Notifications", getLinkedState("discord"), ["Alert delivery"]),
    createIntegration("openai", "AI assistant", "Assistant", assistantState, [
      "Answers about your data",
      "Search in plain words",
    ]),
    createIntegration("sample", "Sample data", "Development", getSampleState(workspace), [
      "Products",
      "Sales",
      "Stock",
    ]),
    createIntegration("supplier_csv", "Supplier price lists", "Sourcing", connectedState, [
      "Product matching",
    ]),
  ];
}

/**
 * Searches the same list that users see, so the key of any listed integration is accepted,
 * whatever its status.
 */
export const requireIntegration = (workspace: Workspace, key: string) =>
  requireFound(
    getIntegrations(workspace).find((it) => it.key === key),
    "Unknown integration",
  );
