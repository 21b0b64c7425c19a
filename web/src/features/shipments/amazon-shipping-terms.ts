import type { InboundShipment, TransportOption } from "#core/api/records/shipments.ts";

/** One of Amazon's words as it stands in a line: "IN_TRANSIT" is "in transit". */
export const amazonWord = (word: string) => word.replaceAll("_", " ").toLowerCase();

export const isPartnered = (shippingSolution: string | null) =>
  shippingSolution === "AMAZON_PARTNERED_CARRIER";

export const isFreight = ({ shipping_mode }: InboundShipment) =>
  shipping_mode?.startsWith("FREIGHT") === true;

export const needsDeliveryWindow = ({ preconditions }: TransportOption) =>
  preconditions?.includes("CONFIRMED_DELIVERY_WINDOW") === true;
