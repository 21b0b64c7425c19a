export const ALL_SHIPMENTS = { href: "/shipments", label: "All shipments" };

export const getPlanUrl = (id: string) => `/shipments/${encodeURIComponent(id)}`;

/**
 * Links to the form for a new offer on this product. Once Amazon accepts the offer, the plan opens with the new SKU.
 */
export const shipmentListingHref = (id: string, asin: string) =>
  `/listings/new?${new URLSearchParams({ asin, return: getPlanUrl(id) })}`;
