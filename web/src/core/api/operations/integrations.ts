import { isRecord } from "../api-error.ts";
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

export const integrations = () => apiClient.get<Integration[]>("/integrations");

/** Requests an integration's `connect_url`, which can include the origin and the API root. */
export async function connectIntegration(connectUrl: string): Promise<Partial<AuthorizeLink>> {
  const relativePath = connectUrl.replace(/^https?:\/\/[^/]*/i, "").replace(/^\/api\/v1(?=\/)/, "");
  const link = await apiClient.get(relativePath.startsWith("/") ? relativePath : `/${relativePath}`, {
    query: { client: API_CONFIG.clientKind },
  });
  // The client can't check this response, because it has no type for a path that the service has chosen.
  return isRecord(link) && typeof link.authorize_url === "string"
    ? { authorize_url: link.authorize_url }
    : {};
}

export const authorizeSpapi = () => apiClient.get<AuthorizeLink>("/integrations/amazon_spapi/authorize");

export const revokeIntegration = (provider: string) =>
  apiClient.post(path`/integrations/${provider}/revoke`, { isIdempotent: true });

/**
 * A code works only once. With an idempotency key made from the code, a repeated request succeeds instead of failing as
 * "expired".
 */
export const completeIntegration = (provider: string, linkCode: string) =>
  apiClient.post<IntegrationCompletion>(path`/integrations/${provider}/complete`, {
    body: { link_code: linkCode },
    canReturnEmpty: true,
    headers: { "Idempotency-Key": `ui-link-${encodeURIComponent(linkCode)}` },
  });

export const syncLeadsToSheets = (options: object = {}) =>
  apiClient.post("/integrations/google_sheets/sync-leads", { body: options, isFetch: true });

export const sheetsTargets = () => apiClient.get<SheetsTarget[]>("/sheets/targets");

export const createSheetsTarget = (target: SheetsTargetInput) =>
  apiClient.post<SheetsTarget>("/sheets/targets", { body: target });

export const updateSheetsTarget = (id: string, changes: Partial<Pick<SheetsTarget, "name" | "scope">>) =>
  apiClient.patch(path`/sheets/targets/${id}`, { body: changes });

export const deleteSheetsTarget = (id: string) => apiClient.delete(path`/sheets/targets/${id}`);

/** Sends all leads if `leadIds` is undefined. */
export const syncSheetsTarget = (id: string, leadIds?: string[]) =>
  apiClient.post<SheetsSyncResult>(path`/sheets/targets/${id}/sync-leads`, {
    body: { lead_ids: leadIds },
    isFetch: true,
  });

export const putDiscord = (webhookUrl: string) =>
  apiClient.put("/integrations/discord", { body: { webhook_url: webhookUrl } });

export const spapiCheck = () => apiClient.get<SpapiCheck>("/integrations/amazon_spapi/check");

export const runSpapiCheck = () =>
  apiClient.post<SpapiCheck>("/integrations/amazon_spapi/check", { isFetch: true });

export const sellerMarketplaces = () => apiClient.get<SellerMarketplace[]>("/seller/marketplaces");
