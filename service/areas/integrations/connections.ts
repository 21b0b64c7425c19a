import type { DataMode } from "#core/api/records/account.ts";
import type { Integration } from "#core/api/records/integrations.ts";
import { found } from "#service/kernel/refusal.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

const AMAZON_STATUS: Record<DataMode, string> = {
  live: "connected",
  connecting: "connected",
  demo: "demo",
  setup: "available",
};

export const integrations = stateOf(
  "integrations.connections",
  ({ mode, hasKeepa, sample }: Workspace): Integration[] => {
    const entry = (key: string, name: string, category: string, status: string, capabilities: string[]) => ({
      key,
      name,
      category,
      status,
      capabilities,
      reason: null,
      reason_kind: null,
      connect_url:
        status === "available" && key !== "discord" ? `/api/v1/integrations/${key}/authorize` : null,
    });
    const amazon = ["Fees", "Eligibility", "Offers", "Inventory", "Orders", "Payouts"];
    return [
      entry("amazon_spapi", "Amazon Seller Account", "Marketplace", AMAZON_STATUS[mode], amazon),
      entry("keepa", "Keepa", "Product data", hasKeepa ? "connected" : "disabled", [
        "Price history",
        "Sales rank",
        "Offers",
      ]),
      entry("sample", "Sample data", "Product data", mode === "demo" ? "demo" : "disabled", ["Every screen"]),
      entry("supplier_csv", "Supplier price lists", "Sourcing", "connected", ["Product matching"]),
      entry("google_sheets", "Google Sheets", "Exports", sample === "live" ? "connected" : "available", [
        "Lead export",
      ]),
      entry("discord", "Discord", "Alerts", "available", ["Alert delivery"]),
      entry("openai", "AI assistant", "Assistant", "connected", ["Questions", "Search in words"]),
    ];
  },
);

export const integration = (workspace: Workspace, key: string) =>
  found(
    integrations(workspace).find((it) => it.key === key),
    "Unknown integration",
  );
