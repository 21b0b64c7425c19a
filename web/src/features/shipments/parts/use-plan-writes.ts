import { toast } from "sonner";
import { after } from "#core/api/after.ts";
import { shipmentKeys, shipmentsApi } from "#core/api/operations/shipments.ts";
import type {
  CostLotsAnswer,
  NewPlanItem,
  PlanChanges,
  PlanItem,
  PlanItemChanges,
  ShipmentPlan,
} from "#core/api/records/shipments.ts";
import { countOf } from "#shared/format.ts";
import { useChoices } from "#ui/hooks/use-choices.ts";
import { useWrite, type WriteOptions } from "#ui/hooks/use-write.ts";
import { failsWith, shipmentErrorMessage } from "./shipment-error.ts";
import { usePlanEntry } from "./use-plan-entry.ts";

/** Options for a write that returns the plan. */
export function usePlanWriteOptions<Input, Answer extends ShipmentPlan | CostLotsAnswer>(
  id: string,
  send: (input: Input) => Promise<Answer>,
) {
  const entry = usePlanEntry(id);
  return {
    send: (input: Input) => entry.write(() => send(input)),
    fails: failsWith("Couldn't save"),
  } satisfies WriteOptions<Input, Answer>;
}

export const usePlanChoices = (plan: ShipmentPlan) =>
  useChoices(plan, {
    key: shipmentKeys.plan(plan.id),
    ...usePlanWriteOptions(plan.id, (changes: PlanChanges) => shipmentsApi.update(plan.id, changes)),
  });

export const useAddItems = ({ id, name }: ShipmentPlan) => {
  const toastOf = ({ seller_sku }: NewPlanItem) => `not-added:${id}:${seller_sku}`;
  return useWrite({
    ...usePlanWriteOptions(id, (items: NewPlanItem[]) => shipmentsApi.addItems(id, items)),
    /** Shows a separate error for each product. A shared one would disappear when the next scan succeeds. */
    fails(error, added) {
      for (const item of added)
        toast.error(`${item.seller_sku} may not be in “${name}”`, {
          id: toastOf(item),
          description: shipmentErrorMessage(error, "Couldn't save"),
          duration: Infinity,
        });
      return false;
    },
    onSuccess(_, added) {
      for (const item of added) toast.dismiss(toastOf(item));
    },
  });
};

type TypedField = "quantity" | "units_per_box" | "boxes" | "unit_cost" | "purchase_date" | "expiration";
/** Returns false if there is nothing to save. */
export type EditItem = (field: TypedField, value: string | number | null) => Promise<unknown> | false;

/** Returns a function that saves what the user types into a product's fields. */
export function useItemEdit(id: string, item: PlanItem): EditItem {
  const write = useWrite(
    usePlanWriteOptions(id, (changes: PlanItemChanges) => shipmentsApi.patchItem(id, item.id, changes)),
  );
  return (field, value) => {
    // A failed save may have reached the service anyway, so changing the value back has to be saved too.
    if (!write.error && String(value ?? "") === String(item[field] ?? "")) return false;
    return write.runAsync(value === null ? { clear_expiration: true } : { [field]: value });
  };
}

export type ItemChoices = Partial<Pick<PlanItem, "prep_owner" | "label_owner" | "supplier_id">>;

export const useItemChoices = (id: string, item: PlanItem) =>
  useChoices(item, {
    key: [...shipmentKeys.plan(id), item.id],
    ...usePlanWriteOptions(id, ({ supplier_id, ...changes }: ItemChoices) => {
      const supplier = supplier_id === null ? { clear_supplier: true as const } : { supplier_id };
      return shipmentsApi.patchItem(id, item.id, { ...changes, ...supplier });
    }),
  });

export const useDeleteItem = (id: string, item: PlanItem) =>
  useWrite<void, ShipmentPlan>({
    ...usePlanWriteOptions(id, () => shipmentsApi.deleteItem(id, item.id)),
    refreshes: after.stock,
  });

function useCostLotsWrite<Answer extends CostLotsAnswer>(
  id: string,
  send: (id: string) => Promise<Answer>,
  says: (answer: Answer) => string,
) {
  return useWrite<void, Answer>({
    ...usePlanWriteOptions(id, () => send(id)),
    refreshes: after.stock,
    onSuccess(answer) {
      const skipped = answer.skipped?.join(" · ");
      // Allow enough time to read the reasons.
      toast.success(says(answer), skipped ? { description: skipped, duration: 15_000 } : undefined);
    },
  });
}

export const useShipmentCostLots = (id: string) => ({
  add: useCostLotsWrite(id, shipmentsApi.addCostLots, ({ created }) =>
    created > 0 ? `${countOf(created, "cost lot")} added to Profit Analytics` : "Nothing new to add",
  ),
  sync: useCostLotsWrite(id, shipmentsApi.syncCostLots, ({ updated }) =>
    updated > 0 ? `${countOf(updated, "cost lot")} updated` : "The cost lots already match",
  ),
});
