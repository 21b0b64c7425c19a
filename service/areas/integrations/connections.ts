import type { Integration } from "#core/api/records/integrations.ts";
import { found } from "#service/kernel/refusal.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

/** The connected services, except for Amazon. The Amazon connection is stored as the workspace's mode. */
export const linkedAccounts = stateOf(
  "integrations.linked",
  ({ sample }: Workspace) => new Set<string>(sample === "live" ? ["google_sheets"] : []),
);

type Standing = Pick<Integration, "status"> & Partial<Integration>;

function amazonStanding({ mode }: Workspace): Standing {
  if (mode === "demo")
    return { status: "demo", reason: "Switch to your own workspace to connect your seller account." };
  return { status: mode === "setup" ? "available" : "connected" };
}

function keepaStanding({ mode, hasKeepa }: Workspace): Standing {
  if (hasKeepa) return { status: mode === "demo" ? "demo" : "connected" };
  return {
    status: "disabled",
    reason: "Keepa data isn't set up for this workspace.",
    reason_kind: "not_configured",
  };
}

const sampleStanding = ({ mode }: Workspace): Standing =>
  mode === "demo" ? { status: "demo" } : { status: "disabled", reason: "Shown only in the Demo Workspace." };

/** Integrations that the user authorizes in the browser. */
export const PROVIDERS = ["amazon_spapi", "google_sheets"];

const entry = (
  key: string,
  name: string,
  category: string,
  standing: Standing,
  capabilities: string[],
): Integration => ({
  key,
  name,
  category,
  capabilities,
  reason: null,
  reason_kind: null,
  connect_url:
    standing.status === "available" && PROVIDERS.includes(key)
      ? `/api/v1/integrations/${key}/authorize`
      : null,
  ...standing,
});

export function integrations(workspace: Workspace): Integration[] {
  const linked = (key: string) => ({
    status: linkedAccounts(workspace).has(key) ? "connected" : "available",
  });
  const provided = { status: "connected" };
  const assistant = { ...provided, reason: "Answers questions about your data. Provided by Zanquill." };
  return [
    entry("amazon_spapi", "Amazon Seller Account", "Marketplace", amazonStanding(workspace), [
      "Fees",
      "Eligibility",
      "Offers",
      "Inventory",
      "Orders",
      "Payouts",
    ]),
    entry("keepa", "Keepa", "Product data", keepaStanding(workspace), [
      "Price history",
      "Sales rank",
      "Offers",
    ]),
    entry("google_sheets", "Google Sheets", "Export", linked("google_sheets"), ["Lead export"]),
    entry("discord", "Discord", "Notifications", linked("discord"), ["Alert delivery"]),
    entry("openai", "AI assistant", "Assistant", assistant, [
      "Answers about your data",
      "Search in plain words",
    ]),
    entry("sample", "Sample data", "Development", sampleStanding(workspace), ["Products", "Sales", "Stock"]),
    entry("supplier_csv", "Supplier price lists", "Sourcing", provided, ["Product matching"]),
  ];
}

export const integration = (workspace: Workspace, key: string) =>
  found(
    integrations(workspace).find((it) => it.key === key),
    "Unknown integration",
  );
