import { useQuery } from "@tanstack/react-query";
import { shipmentKeys, shipmentsApi } from "#core/api/operations/shipments.ts";
import { failsWith } from "../parts/shipment-error.ts";

const staleTime = 5 * 60_000;

export const useShipmentDefaults = () =>
  useQuery({ queryKey: shipmentKeys.defaults, queryFn: shipmentsApi.defaults, staleTime });

export const useLabelSettings = () =>
  useQuery({ queryKey: shipmentKeys.labelSettings, queryFn: shipmentsApi.labelSettings, staleTime });

/** Options for all writes that save the shipment defaults. */
export const SAVES_DEFAULTS = {
  stores: shipmentKeys.defaults,
  says: "Shipment defaults saved",
  fails: failsWith("Couldn't save the defaults"),
};

export const SAVES_LABEL_SETTINGS = {
  stores: shipmentKeys.labelSettings,
  says: "Label printer settings saved",
  fails: failsWith("Couldn't save the label settings"),
};
