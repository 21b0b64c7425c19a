/*
 * Finishes a round trip through another page. Once on mount, it takes the SKU out of the URL and
 * adds it with quantity 1, unless the plan already has it or its items are locked.
 */
import { useEffect, useEffectEvent } from "react";
import { toast } from "sonner";
import type { ShipmentPlan } from "#core/api/records/shipments.ts";
import { useAddItems } from "../parts/use-plan-writes.ts";
import { readUrlQuery, writeUrlQuery } from "./url-query.ts";

/** Adds a newly created SKU to the plan. The page for new offers returns the SKU in the URL. */
export function useCreatedSkuReturn(plan: ShipmentPlan): void {
  const addItems = useAddItems(plan);
  const addCreatedSku = useEffectEvent(() => {
    const sku = readUrlQuery("created_sku");
    if (!sku) return;
    // Cleared before the checks below, so a reload or remount can't process the same SKU again,
    // whichever branch is taken.
    writeUrlQuery({ created_sku: null, created_asin: null });
    if (plan.items.some((item) => item.seller_sku === sku)) return;
    if (!plan.editable_items) {
      toast.info(`Listing ${sku} created. This shipment can't take new products any more.`);
      return;
    }
    addItems.run([{ seller_sku: sku, quantity: 1 }], {
      onSuccess: () =>
        toast.success(`Listing ${sku} created and added to this shipment: set how many units you send.`),
    });
  });
  useEffect(() => addCreatedSku(), []);
}
