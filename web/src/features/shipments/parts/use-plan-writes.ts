import { toast } from "sonner";
import { affectedBy } from "#core/api/affected-by.ts";
import { shipmentKeys, shipmentsApi } from "#core/api/operations/shipments.ts";
import type {
  CostLotsResponse,
  NewPlanItem,
  PlanChanges,
  PlanItem,
  PlanItemChanges,
  ShipmentPlan,
} from "#core/api/records/shipments.ts";
import { formatCount } from "#shared/format.ts";
import { useAutosave } from "#ui/hooks/use-autosave.ts";
import { useWrite, type WriteOptions } from "#ui/hooks/use-write.ts";
import { createErrorFormatter, shipmentErrorMessage } from "./shipment-error.ts";
import { usePlanCache } from "./use-plan-cache.ts";

/** Options for a write that returns the plan. */
export function usePlanWriteOptions<Input, Data extends ShipmentPlan | CostLotsResponse>(
  id: string,
  send: (input: Input) => Promise<Data>,
) {
  const planCache = usePlanCache(id);
  return {
    send: (input: Input) => planCache.write(() => send(input)),
    errorMessage: createErrorFormatter("Couldn't save"),
  } satisfies WriteOptions<Input, Data>;
}

export const usePlanAutosave = (plan: ShipmentPlan) =>
  useAutosave(plan, {
    key: shipmentKeys.plan(plan.id),
    ...usePlanWriteOptions(plan.id, (changes: PlanChanges) => shipmentsApi.update(plan.id, changes)),
  });

export const useAddItems = ({ id, name }: ShipmentPlan) => {
  const getToastId = ({ seller_sku }: NewPlanItem) => `not-added:${id}:${seller_sku}`;
  return useWrite({
    ...usePlanWriteOptions(id, (items: NewPlanItem[]) => shipmentsApi.addItems(id, items)),
    /** Shows a separate error for each product. A shared one would disappear when the next scan succeeds. */
    errorMessage(error, newItems) {
      for (const item of newItems)
        toast.error(`${item.seller_sku} may not be in “${name}”`, {
          id: getToastId(item),
          description: shipmentErrorMessage(error, "Couldn't save"),
          duration: Infinity,
        });
      return false;
    },
    onSuccess(_, newItems) {
      for (const item of newItems) toast.dismiss(getToastId(item));
    },
  });
};

type TextItemField = "quantity" | "units_per_box" | "boxes" | "unit_cost" | "purchase_date" | "expiration";
/** Returns false if there is nothing to save. */
export type SaveItemField = (field: TextItemField, value: string | number | null) => Promise<unknown> | false;

/** Returns a function that saves what the user types into a product's fields. */
export function useSaveItemField(id: string, item: PlanItem): SaveItemField {
  const write = useWrite(
    usePlanWriteOptions(id, (changes: PlanItemChanges) => shipmentsApi.patchItem(id, item.id, changes)),
  );
  return (field, value) => {
    // A failed save may have reached the service anyway, so changing the value back has to be saved too.
    if (!write.error && String(value ?? "") === String(item[field] ?? "")) return false;
    // Expiration dates are the only values that can be removed.
    return write.runAsync(value === null ? { clear_expiration: true } : { [field]: value });
  };
}

export type ItemChoices = Partial<Pick<PlanItem, "prep_owner" | "label_owner" | "supplier_id">>;

export const useItemAutosave = (id: string, item: PlanItem) =>
  useAutosave(item, {
    key: [...shipmentKeys.plan(id), item.id],
    ...usePlanWriteOptions(id, ({ supplier_id, ...changes }: ItemChoices) => {
      const supplier = supplier_id === null ? { clear_supplier: true as const } : { supplier_id };
      return shipmentsApi.patchItem(id, item.id, { ...changes, ...supplier });
    }),
  });

export const useDeleteItem = (id: string, item: PlanItem) =>
  useWrite<void, ShipmentPlan>({
    ...usePlanWriteOptions(id, () => shipmentsApi.deleteItem(id, item.id)),
    invalidates: affectedBy.stock,
    onSuccess() {
      const hadCostLot = item.cost_lot !== null && item.cost_lot.status !== "missing";
      // Show this beside the other messages, because one of them may ask the packer to take the product out of a box.
      if (hadCostLot)
        toast.info(`The buy cost of ${item.seller_sku} was deleted, too`, { position: "bottom-left" });
    },
  });

function useCostLotsWrite<Data extends CostLotsResponse>(
  id: string,
  send: (id: string) => Promise<Data>,
  getMessage: (response: Data) => string,
) {
  return useWrite<void, Data>({
    ...usePlanWriteOptions(id, () => send(id)),
    invalidates: affectedBy.stock,
    onSuccess(response) {
      const skipped = response.skipped?.join(" · ");
      // Allow enough time to read the reasons.
      toast.success(getMessage(response), skipped ? { description: skipped, duration: 15_000 } : undefined);
    },
  });
}

export const useShipmentCostLots = (id: string) => ({
  add: useCostLotsWrite(id, shipmentsApi.addCostLots, ({ created }) =>
    created > 0 ? `${formatCount(created, "cost lot")} added to Profit Analytics` : "Nothing new to add",
  ),
  sync: useCostLotsWrite(id, shipmentsApi.syncCostLots, ({ updated }) =>
    updated > 0 ? `${formatCount(updated, "cost lot")} updated` : "The cost lots already match",
  ),
});
