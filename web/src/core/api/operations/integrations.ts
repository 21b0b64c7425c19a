import { API_CONFIG, apiClient } from "../client.ts";
import type {
  AuthorizeLink,
  Integration,
  IntegrationCompletion,
  SellerMarketplace,
  SheetsSyncResult,
  SheetsTarget,
  SheetsTargetInput,
  SpapiCheck,
} from "../records/integrations.ts";
import { path } from "./path.ts";

export const integrations = () => apiClient.list<Integration>("/integrations");

/** Takes the address the service gave, with or without origin and API root. */
export function connectIntegration(connectUrl: string) {
  const below = connectUrl.replace(/^https?:\/\/[^/]*/i, "").replace(/^\/api\/v1(?=\/)/, "");
  return apiClient.get<AuthorizeLink>(below.startsWith("/") ? below : `/${below}`, {
    query: { client: API_CONFIG.clientKind },
  });
}

export const authorizeSpapi = () => apiClient.get<AuthorizeLink>("/integrations/amazon_spapi/authorize");

export const revokeIntegration = (provider: string) =>
  apiClient.send("POST", path`/integrations/${provider}/revoke`);

/** A code works once: sent again under another key, a connection that was finished would read "expired". */
export const completeIntegration = (provider: string, linkCode: string) =>
  apiClient.post<IntegrationCompletion>(path`/integrations/${provider}/complete`, {
    body: { link_code: linkCode },
    headers: { "Idempotency-Key": `ui-link-${encodeURIComponent(linkCode)}` },
  });

export const syncLeadsToSheets = (options: object = {}) =>
  apiClient.send("POST", "/integrations/google_sheets/sync-leads", { body: options });

export const sheetsTargets = () => apiClient.list<SheetsTarget>("/sheets/targets");

export const createSheetsTarget = (target: SheetsTargetInput) =>
  apiClient.post<SheetsTarget>("/sheets/targets", { body: target });

export const updateSheetsTarget = (id: string, changes: Partial<Pick<SheetsTarget, "name" | "scope">>) =>
  apiClient.send("PATCH", path`/sheets/targets/${id}`, { body: changes });

export const deleteSheetsTarget = (id: string) => apiClient.send("DELETE", path`/sheets/targets/${id}`);

/** Without ids every lead is sent. */
export const syncSheetsTarget = (id: string, leadIds?: string[]) =>
  apiClient.post<SheetsSyncResult>(path`/sheets/targets/${id}/sync-leads`, { body: { lead_ids: leadIds } });

export const putDiscord = (webhookUrl: string) =>
  apiClient.send("PUT", "/integrations/discord", { body: { webhook_url: webhookUrl } });

export const spapiCheck = () => apiClient.send<SpapiCheck>("GET", "/integrations/amazon_spapi/check");

export const runSpapiCheck = () => apiClient.send<SpapiCheck>("POST", "/integrations/amazon_spapi/check");

export const sellerMarketplaces = () => apiClient.list<SellerMarketplace>("/seller/marketplaces");
