/*
 * Connects the inventory pages to the service: two queries for reading, and one hook that bundles
 * the writes with their messages and refetches. Most writes name the stock queries as invalidated,
 * so the overview and what depends on it reload after a change. The listings check and the file
 * import refetch by hand instead, because their reply decides whether anything needs reloading.
 * Sync failures caused by a missing Amazon connection are returned as state, while other sync
 * failures become toasts.
 */
import { useQuery, useQueryClient } from "@tanstack/react-query";
import { toast } from "sonner";
import { needsConnection } from "#core/api/api-error.ts";
import { affectedBy, endpoints, qk } from "#core/api/endpoints.ts";
import type { Bundle, BundleInput, RestockPlanSettings } from "#core/api/records/inventory.ts";
import { pluralize } from "#shared/format.ts";
import { createRecordSaver, type Edit, sendEdit } from "#ui/form/read-then-write.ts";
import { useExport } from "#ui/hooks/use-export.ts";
import { refetchQueries, useWrite } from "#ui/hooks/use-write.ts";
import { getServiceMessage } from "#ui/status/failure-toasts.ts";
import { toBundleInput, toBundleValues } from "../bundles/bundle-rules.ts";
import type { InventoryImportKind } from "../csv-templates.ts";

export const useInventoryOverview = () =>
  useQuery({ queryKey: qk.inventoryOverview, queryFn: () => endpoints.inventoryOverview() });

/**
 * The SKU is part of the query key, so each SKU has its own cache entry.
 */
export const useSkuCostLots = (sku: string) =>
  useQuery({ queryKey: qk.skuCostLots(sku), queryFn: () => endpoints.costLots(sku) });

/**
 * Goes through the form's values, so a stored bundle gets the same shape as one typed into the
 * editor and the two can be compared field by field.
 */
const bundleToInput = (bundle: Bundle) => toBundleInput(toBundleValues(bundle));

/**
 * Reads the bundles afresh from the service through the overview, not from the query cache.
 */
const fetchBundles = async () => (await endpoints.inventoryOverview()).bundles;

/**
 * The id is split off so that it isn't sent as part of the edit. Components are identified by
 * their seller_sku, not by their position in the list.
 */
const saveBundle = ({ id, ...edit }: Edit<BundleInput> & { id?: string }) =>
  createRecordSaver(id, {
    fetchAll: fetchBundles,
    toFullRecord: bundleToInput,
    create: endpoints.createBundle,
    update: endpoints.updateBundle,
    mergeOptions: { getId: ({ seller_sku }: BundleInput["components"][number]) => seller_sku },
  })(edit);

const stockQueries = affectedBy.stock;

/**
 * Returns the error if it means that Amazon isn't connected, or else null. The page shows such an error as a notice
 * instead of a toast.
 */
export const getConnectionError = (error: unknown) => (needsConnection(error) ? error : null);

/** These messages show numbers without thousands separators. */
const formatPlainCount = (count: number, noun: string) => `${count} ${pluralize(count, noun)}`;

/**
 * Each note starts with a space because it is appended to the sync message. A status without an
 * entry adds nothing.
 */
const LISTINGS_NOTES: Record<string, string> = {
  pending: " FBM quantities and prices follow when Amazon finishes the listings report.",
  failed: " Zanquill couldn't request the listings report, so FBM quantities stay as they were.",
};

/**
 * The quiet flag silences only the "pending" answer. A finished, failed or absent report is still
 * announced, so a background check can pass quiet without hiding a result.
 */
function showListingsStatus(status: string, quiet: boolean): void {
  if (status === "ready") toast.success("Listings updated: FBM quantities and prices are current.");
  else if (status === "failed")
    toast.error("Amazon couldn't produce the listings report. Sync again to retry.");
  else if (status !== "pending") toast("No listings report is pending. Sync from Amazon to request one.");
  else if (!quiet) toast("Amazon is still preparing the listings report. Try again shortly.");
}

export type InventoryMutations = ReturnType<typeof useInventoryMutations>;

/** Call this once per page and pass the result on, so that all parts of the page know which requests are running. */
export function useInventoryMutations() {
  const queryClient = useQueryClient();
  const refetchStock = () => refetchQueries(queryClient, stockQueries);
  // The listings part can be missing from the reply, and the default of "" then simply finds no
  // note.
  const sync = useWrite({
    key: ["inventory", "sync"],
    send: () => endpoints.syncInventory(),
    invalidates: stockQueries,
    successMessage: ({ listings = "" }) => `Inventory synced from Amazon.${LISTINGS_NOTES[listings] ?? ""}`,
    // Gives false for a connection error, so there is no toast for what syncError below hands to
    // the page as a notice.
    errorMessage: (error) => !getConnectionError(error) && getServiceMessage(error, "Sync failed"),
  });

  return {
    sync,
    syncError: getConnectionError(sync.error),
    checkListings: useWrite({
      // The argument isn't sent. It is declared so that callers must pass the flag, which
      // onSuccess then receives as its second parameter.
      send: (_: { quiet: boolean }) => endpoints.checkInventoryListings(),
      onSuccess({ status }, { quiet }) {
        showListingsStatus(status, quiet);
        // While Amazon is still preparing the report, nothing has changed.
        if (status !== "pending") void refetchStock();
      },
      onError: refetchStock,
      errorMessage: "Couldn't check the listings report",
    }),
    saveSettings: useWrite({
      send: endpoints.putSkuSettings,
      invalidates: stockQueries,
      successMessage: "Saved",
      errorMessage: "Couldn't save",
    }),
    hide: useWrite({
      send: ({ skus, hidden }: { skus: string[]; hidden: boolean }) => endpoints.hideSkus(skus, hidden),
      invalidates: stockQueries,
      // Uses the count and the state from the reply, not the number of SKUs that were asked for.
      successMessage: ({ hidden, updated }) =>
        hidden
          ? `Hidden ${formatPlainCount(updated, "SKU")}: left out of totals and restock`
          : `Showing ${formatPlainCount(updated, "SKU")} again`,
      errorMessage: "Couldn't update",
    }),
    savePreferences: useWrite({
      // Takes an edit instead of a full record, together with a function that reads the current
      // preferences from the service.
      send: (edit: Edit<RestockPlanSettings>) =>
        sendEdit(
          "/inventory/preferences",
          edit,
          async () => (await endpoints.inventoryOverview()).preferences,
          endpoints.putInventoryPreferences,
        ),
      invalidates: stockQueries,
      successMessage: "Restock defaults saved",
      errorMessage: "Couldn't save the defaults",
    }),
    addLot: useWrite({
      send: endpoints.createCostLot,
      invalidates: stockQueries,
      successMessage: "Buy cost added",
      errorMessage: "Couldn't add the buy cost",
    }),
    deleteLot: useWrite({
      send: endpoints.deleteCostLot,
      invalidates: stockQueries,
      awaitsRefetch: true,
      successMessage: "Buy cost removed",
      errorMessage: "Couldn't remove the buy cost",
    }),
    saveBundle: useWrite({
      send: saveBundle,
      invalidates: stockQueries,
      // A bundle without an id is a new one, so the id in the sent variables decides the wording.
      successMessage: (_, { id }) => (id ? "Bundle updated" : "Bundle created"),
      errorMessage: "Couldn't save the bundle",
    }),
    deleteBundle: useWrite({
      send: endpoints.deleteBundle,
      invalidates: stockQueries,
      awaitsRefetch: true,
      successMessage: "Bundle deleted",
      errorMessage: "Couldn't delete the bundle",
    }),
    importFile: useWrite({
      send: ({ kind, file }: { kind: InventoryImportKind; file: File }) =>
        kind === "lots" ? endpoints.importCostLots(file) : endpoints.importRestock(file),
      // Undefined means no success message: a reply that lists row errors is not announced as a
      // success, even though the request itself went through.
      successMessage: ({ imported, errors }) =>
        errors.length === 0 ? `Imported ${formatPlainCount(imported, "row")}` : undefined,
      errorMessage: "Import failed",
      // Reloads the stock only after an import without row errors. A failed request reloads it
      // too, through onError.
      onSuccess(result) {
        if (result.errors.length === 0) void refetchStock();
      },
      onError: refetchStock,
    }),
    exportCsv: useExport({
      // The view goes to the service and also decides the file name below.
      send: ({ view, includeHidden }: { view: "stock" | "restock"; includeHidden: boolean }) =>
        endpoints.exportInventory(view, includeHidden),
      getFileName: ({ view }) => (view === "restock" ? "zanquill-restock.csv" : "zanquill-inventory.csv"),
      errorMessage: "Export failed",
    }),
  };
}
