/*
 * Wraps the shipment API in query and write hooks, so that components share one cache and one set
 * of refresh rules. Reads are stored under keys from `shipmentKeys`. Creating and cloning put the
 * returned plan under its own key, while the writes that change which plans exist also mark the
 * lists as out of date.
 */
import { useQuery } from "@tanstack/react-query";
import { affectedBy } from "#core/api/affected-by.ts";
import { shipmentKeys, shipmentsApi } from "#core/api/operations/shipments.ts";
import type { ShipmentListFilters, ShipmentPlan } from "#core/api/records/shipments.ts";
import { formatCount, formatInteger } from "#shared/format.ts";
import { useListQuery } from "#ui/hooks/use-list.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { createErrorFormatter } from "./shipment-error.ts";

export const useShipmentList = (filters: ShipmentListFilters) =>
  useListQuery(filters, { queryKey: shipmentKeys.list(filters), queryFn: () => shipmentsApi.list(filters) });

/**
 * An empty id turns the query off, so a caller that has no plan yet can still call the hook
 * without sending a request.
 */
export const useShipmentPlan = (id: string) =>
  useQuery({
    queryKey: shipmentKeys.plan(id),
    queryFn: () => shipmentsApi.get(id),
    enabled: id !== "",
    meta: { isShared: true },
  });

/**
 * The key is made without filters because a new or deleted plan can affect a list whatever its
 * filters are.
 */
const listQueryKeys = [shipmentKeys.list()];
const getPlanKey = (plan: ShipmentPlan) => shipmentKeys.plan(plan.id);

export const useCreateShipment = () =>
  useWrite({
    send: () => shipmentsApi.create(),
    updatesQuery: getPlanKey,
    invalidates: listQueryKeys,
    errorMessage: createErrorFormatter("Couldn't create the shipment"),
  });

export const useCloneShipment = () =>
  useWrite({
    send: (id: string) => shipmentsApi.clone(id),
    updatesQuery: getPlanKey,
    invalidates: listQueryKeys,
    successMessage: "Cloned into a new draft",
    errorMessage: createErrorFormatter("Couldn't clone"),
  });

/**
 * Stock keys are invalidated along with the lists. With `refetchType: "none"` the plan is marked
 * stale but not fetched at once, since a page that still shows it would otherwise ask for a plan
 * that was just deleted.
 */
export const useDeleteShipment = (id: string) =>
  useWrite({
    send: () => shipmentsApi.remove(id),
    // Mark the deleted plan as stale, so that going back to it doesn't show the old copy.
    invalidates: () => [
      ...listQueryKeys,
      ...affectedBy.stock,
      { queryKey: shipmentKeys.plan(id), refetchType: "none" },
    ],
    errorMessage: createErrorFormatter("Couldn't delete"),
  });

export const useImportAmazonPlans = () =>
  useWrite({
    send: () => shipmentsApi.importFromAmazon(),
    invalidates: listQueryKeys,
    successMessage: ({ seen, created }) =>
      `${formatCount(seen, "plan")} found at Amazon · ${formatInteger(created)} new`,
    errorMessage: createErrorFormatter("Couldn't read Amazon's inbound plans"),
  });
