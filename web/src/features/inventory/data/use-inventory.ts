import { useQuery, useQueryClient } from "@tanstack/react-query";
import { toast } from "sonner";
import { needsConnection } from "#core/api/api-error.ts";
import { after, endpoints, qk } from "#core/api/endpoints.ts";
import type { Bundle, BundleInput, RestockPlanSettings } from "#core/api/records/inventory.ts";
import { plural } from "#shared/format.ts";
import { type Edit, saveListed, sendEdit } from "#ui/form/read-then-write.ts";
import { useExport } from "#ui/hooks/use-export.ts";
import { refresh, useWrite } from "#ui/hooks/use-write.ts";
import { failureText } from "#ui/status/failure-toasts.ts";
import { bundleBody, bundleValues } from "../bundles/bundle-rules.ts";
import type { InventoryImportKind } from "../csv-templates.ts";

export const useInventoryOverview = () =>
  useQuery({ queryKey: qk.inventoryOverview, queryFn: () => endpoints.inventoryOverview() });

export const useSkuCostLots = (sku: string) =>
  useQuery({ queryKey: qk.skuCostLots(sku), queryFn: () => endpoints.costLots(sku) });

const inputOf = (bundle: Bundle) => bundleBody(bundleValues(bundle));

const readBundles = async () => (await endpoints.inventoryOverview()).bundles;

const saveBundle = ({ id, ...edit }: Edit<BundleInput> & { id?: string }) =>
  saveListed(id, {
    list: readBundles,
    wholeOf: inputOf,
    create: endpoints.createBundle,
    update: endpoints.updateBundle,
    parts: { idOf: ({ seller_sku }: BundleInput["components"][number]) => seller_sku },
  })(edit);

const refreshes = after.stock;

/**
 * Returns the error if it means that Amazon isn't connected, or else null. The page shows such an error as a notice
 * instead of a toast.
 */
export const missingConnection = (error: unknown) => (needsConnection(error) ? error : null);

/** These messages show numbers without thousands separators. */
const counted = (count: number, noun: string) => `${count} ${plural(count, noun)}`;

const AFTER_SYNC: Record<string, string> = {
  pending: " FBM quantities and prices follow when Amazon finishes the listings report.",
  failed: " Zanquill couldn't request the listings report, so FBM quantities stay as they were.",
};

function tellListings(status: string, quiet: boolean): void {
  if (status === "ready") toast.success("Listings updated: FBM quantities and prices are current.");
  else if (status === "failed")
    toast.error("Amazon couldn't produce the listings report. Sync again to retry.");
  else if (status !== "pending") toast("No listings report is pending. Sync from Amazon to request one.");
  else if (!quiet) toast("Amazon is still preparing the listings report. Try again shortly.");
}

export type InventoryMutations = ReturnType<typeof useInventoryMutations>;

/** Call this once per page and pass the result on, so that all parts of the page know which requests are running. */
export function useInventoryMutations() {
  const cache = useQueryClient();
  const sync = useWrite({
    key: ["inventory", "sync"],
    send: () => endpoints.syncInventory(),
    refreshes,
    says: ({ listings = "" }) => `Inventory synced from Amazon.${AFTER_SYNC[listings] ?? ""}`,
    fails: (error) => !missingConnection(error) && failureText(error, "Sync failed"),
  });

  return {
    sync,
    syncError: missingConnection(sync.error),
    checkListings: useWrite({
      send: (_: { quiet: boolean }) => endpoints.checkInventoryListings(),
      refreshes,
      onSuccess: ({ status }, { quiet }) => tellListings(status, quiet),
      fails: "Couldn't check the listings report",
    }),
    saveSettings: useWrite({
      send: endpoints.putSkuSettings,
      refreshes,
      says: "Saved",
      fails: "Couldn't save",
    }),
    hide: useWrite({
      send: ({ skus, hidden }: { skus: string[]; hidden: boolean }) => endpoints.hideSkus(skus, hidden),
      refreshes,
      says: ({ hidden, updated }) =>
        hidden
          ? `Hidden ${counted(updated, "SKU")}: left out of totals and restock`
          : `Showing ${counted(updated, "SKU")} again`,
      fails: "Couldn't update",
    }),
    savePreferences: useWrite({
      send: (edit: Edit<RestockPlanSettings>) =>
        sendEdit(
          "/inventory/preferences",
          edit,
          async () => (await endpoints.inventoryOverview()).preferences,
          endpoints.putInventoryPreferences,
        ),
      refreshes,
      says: "Restock defaults saved",
      fails: "Couldn't save the defaults",
    }),
    addLot: useWrite({
      send: endpoints.createCostLot,
      refreshes,
      says: "Buy cost added",
      fails: "Couldn't add the buy cost",
    }),
    deleteLot: useWrite({
      send: endpoints.deleteCostLot,
      refreshes,
      waitsForRefresh: true,
      says: "Buy cost removed",
      fails: "Couldn't remove the buy cost",
    }),
    saveBundle: useWrite({
      send: saveBundle,
      refreshes,
      says: (_, { id }) => (id ? "Bundle updated" : "Bundle created"),
      fails: "Couldn't save the bundle",
    }),
    deleteBundle: useWrite({
      send: endpoints.deleteBundle,
      refreshes,
      waitsForRefresh: true,
      says: "Bundle deleted",
      fails: "Couldn't delete the bundle",
    }),
    importFile: useWrite({
      send: ({ kind, file }: { kind: InventoryImportKind; file: File }) =>
        kind === "lots" ? endpoints.importCostLots(file) : endpoints.importRestock(file),
      says: ({ imported, errors }) =>
        errors.length === 0 ? `Imported ${counted(imported, "row")}` : undefined,
      fails: "Import failed",
      onSuccess(answer) {
        if (answer.errors.length === 0) void refresh(cache, refreshes);
      },
      onError: () => refresh(cache, refreshes),
    }),
    exportCsv: useExport({
      send: ({ view, includeHidden }: { view: "stock" | "restock"; includeHidden: boolean }) =>
        endpoints.exportInventory(view, includeHidden),
      name: ({ view }) => (view === "restock" ? "zanquill-restock.csv" : "zanquill-inventory.csv"),
      fails: "Export failed",
    }),
  };
}
