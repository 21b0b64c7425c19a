/*
 * Sends the stock, cost-lot, restock and bundle requests through the shared client. Stored data is
 * read with GET, while the sync, the listing check and the aging refresh are POST requests flagged
 * `isFetch`. Uploaded files travel as form data from `buildForm`, and the CSV export comes back as
 * a blob. Nothing is cached here, so after a change the caller has to read again to see the new
 * data.
 */
import { apiClient } from "../client.ts";
import type {
  AgingReport,
  BundleInput,
  CostLot,
  CostLotInput,
  InventoryImportResult,
  InventoryOverview,
  RestockPlanSettings,
  SkuSourcing,
} from "../records/inventory.ts";
import { buildForm, path } from "./path.ts";

/**
 * Without a SKU, `seller_sku` reaches the client as undefined and not as an empty string.
 */
export const costLots = (sellerSku?: string) =>
  apiClient.get<CostLot[]>("/finance/cost-lots", { query: { seller_sku: sellerSku } });

export const importCostLots = (file: File) =>
  apiClient.post<InventoryImportResult>("/finance/cost-lots/import", {
    form: buildForm({ file }),
  });

export const createCostLot = (lot: CostLotInput) => apiClient.post("/finance/cost-lots", { body: lot });

export const deleteCostLot = (id: string) => apiClient.delete(path`/finance/cost-lots/${id}`);

export const inventory = (query: object = {}) => apiClient.get("/inventory", { query });

export const syncInventory = () =>
  apiClient.post<{ listings?: string; [other: string]: unknown }>("/inventory/sync", { isFetch: true });

export const inventoryOverview = () => apiClient.get<InventoryOverview>("/inventory/overview");

export const checkInventoryListings = () =>
  apiClient.post<{ status: string }>("/inventory/listings/check", { isFetch: true });

export const putInventoryPreferences = (preferences: RestockPlanSettings) =>
  apiClient.put("/inventory/preferences", { body: preferences });

/**
 * This path contains no ID, so `recordIds` tells the client which SKU the request is about.
 */
export const putSkuSettings = (settings: SkuSourcing) =>
  apiClient.put("/inventory/sku-settings", { body: settings, recordIds: [settings.seller_sku] });

/**
 * `hidden` is the wanted state and not a toggle, so repeating a request asks for the same result.
 * The SKUs are in the body, which is why they are also listed in `recordIds`.
 */
export const hideSkus = (skus: string[], hidden: boolean) =>
  apiClient.post<{ hidden: boolean; updated: number }>("/inventory/hide", {
    body: { skus, hidden },
    isIdempotent: true,
    recordIds: skus,
  });

export const createBundle = (bundle: BundleInput) =>
  apiClient.post<{ id: string }>("/inventory/bundles", { body: bundle });

/**
 * Takes a full `BundleInput`, as `createBundle` does, and not a set of changes.
 */
export const updateBundle = (id: string, bundle: BundleInput) =>
  apiClient.put(path`/inventory/bundles/${id}`, { body: bundle });

export const deleteBundle = (id: string) => apiClient.delete(path`/inventory/bundles/${id}`);

export const importRestock = (file: File) =>
  apiClient.post<InventoryImportResult>("/inventory/restock/import", {
    form: buildForm({ file }),
    isIdempotent: true,
  });

export const exportInventory = (view: "stock" | "restock", includeHidden = false) =>
  apiClient.blob("/inventory/export.csv", { query: { view, include_hidden: includeHidden } });

export const inventoryAging = () => apiClient.get<AgingReport>("/inventory/aging");

/**
 * Answers with the same report type as `inventoryAging`, so the response can replace a report that
 * was read earlier.
 */
export const refreshInventoryAging = () =>
  apiClient.post<AgingReport>("/inventory/aging/refresh", { isFetch: true });
