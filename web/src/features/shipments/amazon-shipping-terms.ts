/*
 * Reads Amazon's shipping codes, for display and for yes-or-no questions about shipments and
 * transport options.
 */
import type { InboundShipment, TransportOption } from "#core/api/records/shipments.ts";

/** Turns one of Amazon's codes into words: "IN_TRANSIT" becomes "in transit". */
export const formatAmazonCode = (code: string) => code.replaceAll("_", " ").toLowerCase();

export const isPartnered = (shippingSolution: string | null) =>
  shippingSolution === "AMAZON_PARTNERED_CARRIER";

/**
 * Matches on the prefix, so any mode that begins with FREIGHT counts; a missing mode gives
 * undefined, which === true turns into false.
 */
export const isFreight = ({ shipping_mode }: InboundShipment) =>
  shipping_mode?.startsWith("FREIGHT") === true;

export const needsDeliveryWindow = ({ preconditions }: TransportOption) =>
  preconditions?.includes("CONFIRMED_DELIVERY_WINDOW") === true;
