import { useQuery } from "@tanstack/react-query";
import { after } from "#core/api/after.ts";
import { shipmentKeys, shipmentsApi } from "#core/api/operations/shipments.ts";
import type { ShipmentListFilters, ShipmentPlan } from "#core/api/records/shipments.ts";
import { countOf, formatInteger } from "#shared/format.ts";
import { useListAnswer } from "#ui/hooks/use-list.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { failsWith } from "./shipment-error.ts";

export const useShipmentList = (filters: ShipmentListFilters) =>
  useListAnswer(filters, { queryKey: shipmentKeys.list(filters), queryFn: () => shipmentsApi.list(filters) });

export const useShipmentPlan = (id: string) =>
  useQuery({
    queryKey: shipmentKeys.plan(id),
    queryFn: () => shipmentsApi.get(id),
    enabled: id !== "",
    meta: { isShared: true },
  });

const refreshes = [shipmentKeys.list()];
const stores = (plan: ShipmentPlan) => shipmentKeys.plan(plan.id);

export const useCreateShipment = () =>
  useWrite({
    send: () => shipmentsApi.create(),
    stores,
    refreshes,
    fails: failsWith("Couldn't create the shipment"),
  });

export const useCloneShipment = () =>
  useWrite({
    send: (id: string) => shipmentsApi.clone(id),
    stores,
    refreshes,
    says: "Cloned into a new draft",
    fails: failsWith("Couldn't clone"),
  });

export const useDeleteShipment = (id: string) =>
  useWrite({
    send: () => shipmentsApi.remove(id),
    // Mark the deleted plan as stale, so that going back to it doesn't show the old copy.
    refreshes: () => [...refreshes, ...after.stock, { queryKey: shipmentKeys.plan(id), refetchType: "none" }],
    fails: failsWith("Couldn't delete"),
  });

export const useImportAmazonPlans = () =>
  useWrite({
    send: () => shipmentsApi.importFromAmazon(),
    refreshes,
    says: ({ seen, created }) => `${countOf(seen, "plan")} found at Amazon · ${formatInteger(created)} new`,
    fails: failsWith("Couldn't read Amazon's inbound plans"),
  });
