/*
 * Reads the shipment defaults and the label settings, and holds the options for saving them. Each
 * save updates the query that its read uses, so the cache shows the new values without a separate
 * list of keys to refresh.
 */
import { useQuery } from "@tanstack/react-query";
import { shipmentKeys, shipmentsApi } from "#core/api/operations/shipments.ts";
import { createErrorFormatter } from "../parts/shipment-error.ts";

/**
 * Five minutes, in milliseconds. Within that time, opening the settings again uses the cached
 * copy.
 */
const staleTime = 5 * 60_000;

export const useShipmentDefaults = () =>
  useQuery({ queryKey: shipmentKeys.defaults, queryFn: shipmentsApi.defaults, staleTime });

export const useLabelSettings = () =>
  useQuery({ queryKey: shipmentKeys.labelSettings, queryFn: shipmentsApi.labelSettings, staleTime });

/** Options for all writes that save the shipment defaults. */
export const SAVE_DEFAULTS_OPTIONS = {
  updatesQuery: shipmentKeys.defaults,
  successMessage: "Shipment defaults saved",
  errorMessage: createErrorFormatter("Couldn't save the defaults"),
};

export const SAVE_LABEL_SETTINGS_OPTIONS = {
  updatesQuery: shipmentKeys.labelSettings,
  successMessage: "Label printer settings saved",
  errorMessage: createErrorFormatter("Couldn't save the label settings"),
};
