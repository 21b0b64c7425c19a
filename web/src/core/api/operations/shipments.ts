/*
 * Sends the requests for shipment plans and defines the cache keys that go with them. A plan is
 * created first, and its id then leads to its items, boxes, cost lots, documents and Amazon steps.
 * Many changes answer with a `ShipmentPlan`, so a caller can replace its copy. Box changes also
 * send the revision the caller expects, and some commands carry an idempotency key that marks
 * repeats as the same command.
 */
import { apiClient, newIdempotencyKey, type RequestOptions } from "../client.ts";
import { createKeyTable } from "../key-table.ts";
import type {
  AmazonStep,
  AmazonStepResponse,
  BoxData,
  CasePackPreview,
  CostLotsPreview,
  CostLotsResponse,
  LabelSettings,
  NewPlanItem,
  PlanChanges,
  PlanItemChanges,
  ProductSearchHit,
  ShipmentDefaults,
  ShipmentDocumentKind,
  ShipmentList,
  ShipmentListFilters,
  ShipmentPlan,
} from "../records/shipments.ts";
import { path } from "./path.ts";

/**
 * Wraps a key in the header used by the calls that manage their own key: `putBoxes`, `amazon` and
 * `importFromAmazon`.
 */
const createKeyHeader = (key: string) => ({ "Idempotency-Key": key });

export const shipmentsApi = {
  list: (filters: Partial<ShipmentListFilters> = {}) =>
    apiClient.get<ShipmentList>("/shipments", { query: filters }),
  get: (id: string) => apiClient.get<ShipmentPlan>(path`/shipments/${id}`),
  // A missing or empty name is sent as null, so `create("")` and `create()` send the same body.
  create: (name?: string) => apiClient.post<ShipmentPlan>("/shipments", { body: { name: name || null } }),
  update: (id: string, changes: PlanChanges) =>
    apiClient.patch<ShipmentPlan>(path`/shipments/${id}`, { body: changes }),
  remove: (id: string) => apiClient.delete(path`/shipments/${id}`),
  clone: (id: string) => apiClient.post<ShipmentPlan>(path`/shipments/${id}/clone`),

  addItems: (id: string, items: NewPlanItem[]) =>
    apiClient.post<ShipmentPlan>(path`/shipments/${id}/items`, { body: items }),
  patchItem: (id: string, itemId: string, changes: PlanItemChanges) =>
    apiClient.patch<ShipmentPlan>(path`/shipments/${id}/items/${itemId}`, { body: changes }),
  deleteItem: (id: string, itemId: string) =>
    apiClient.delete<ShipmentPlan>(path`/shipments/${id}/items/${itemId}`),
  search: (q: string, plan_id?: string) =>
    apiClient.get<ProductSearchHit[]>("/shipments/search", { query: { q, plan_id } }),

  // The key has no default here, unlike in `amazon`, so the caller must supply it and can send the
  // same one again when it repeats a save. `workspaceId` is passed explicitly with the request.
  // Take `expected_revision` from the plan that the boxes were edited on.
  putBoxes: (
    id: string,
    boxes: BoxData[],
    expected_revision: number,
    { key, workspaceId }: { key: string } & Pick<RequestOptions, "workspaceId">,
  ) =>
    apiClient.put<ShipmentPlan>(path`/shipments/${id}/boxes`, {
      body: { boxes, expected_revision },
      headers: createKeyHeader(key),
      workspaceId,
    }),
  casePack: (id: string, replace: boolean, expected_revision: number) =>
    apiClient.post<ShipmentPlan>(path`/shipments/${id}/boxes/case-pack`, {
      body: { replace, expected_revision },
      isIdempotent: true,
    }),
  // `replace` defaults to true here but must be given to `casePack`. Pass the same value to both,
  // or the preview shows another case than the one carried out.
  casePackPreview: (id: string, replace = true) =>
    apiClient.post<CasePackPreview>(path`/shipments/${id}/boxes/case-pack/preview`, {
      body: { replace },
      isFetch: true,
    }),

  // Uses the same path as `addCostLots`; only the method tells the preview from the command.
  costLotsPreview: (id: string) => apiClient.get<CostLotsPreview>(path`/shipments/${id}/cost-lots`),
  addCostLots: (id: string) =>
    apiClient.post<CostLotsResponse & { created: number }>(path`/shipments/${id}/cost-lots`),
  syncCostLots: (id: string) =>
    apiClient.post<CostLotsResponse & { updated: number }>(path`/shipments/${id}/cost-lots/sync`),

  defaults: () => apiClient.get<ShipmentDefaults>("/shipments/defaults"),
  // Takes `saved` and `updated_at` off, so a caller can pass back the object it read. Only the
  // remaining fields form the body.
  saveDefaults: ({ saved, updated_at, ...body }: ShipmentDefaults) =>
    apiClient.put<ShipmentDefaults>("/shipments/defaults", { body }),
  labelSettings: () => apiClient.get<LabelSettings>("/shipments/label-settings"),
  // Takes off `saved` alone; any other field of the settings is sent.
  saveLabelSettings: ({ saved, ...body }: LabelSettings) =>
    apiClient.put<LabelSettings>("/shipments/label-settings", { body }),

  document: (id: string, shipmentId: string, kind: ShipmentDocumentKind) =>
    apiClient.blob(path`/shipments/${id}/shipments/${shipmentId}/${kind}.pdf`),
  /**
   * By default, each call gets a new idempotency key. The service then treats it as a new command, even if the response
   * to the last call was lost.
   */
  amazon: (id: string, step: AmazonStep, body?: object, key = newIdempotencyKey()) =>
    apiClient.post<AmazonStepResponse>(path`/shipments/${id}/amazon/`.url + step, {
      body,
      headers: createKeyHeader(key),
      recordIds: [id],
      isSentToAmazon: true,
      isFetch: step === "refresh",
    }),
  // The default is evaluated on each call, so two calls without a key get two keys. Pass one to
  // keep it the same across repeats.
  importFromAmazon: (key = newIdempotencyKey()) =>
    apiClient.post<{ seen: number; created: number }>("/shipments/amazon/import", {
      headers: createKeyHeader(key),
      isFetch: true,
    }),
};

/**
 * Each key starts with "shipments", followed by its kind and then its arguments. Keep that order,
 * because keys that share a beginning can be matched as a group.
 */
export const shipmentKeys = createKeyTable({
  list: (filters?: ShipmentListFilters) => ["shipments", "list", filters],
  plan: (id: string) => ["shipments", "plan", id],
  costLots: (id: string) => ["shipments", "cost-lots", id],
  defaults: ["shipments", "defaults"],
  labelSettings: ["shipments", "label-settings"],
  // A missing plan becomes null, so the key keeps four places: `search("mug")` gives "shipments",
  // "search", "mug", null.
  search: (text: string, planId?: string) => ["shipments", "search", text, planId ?? null],
});
