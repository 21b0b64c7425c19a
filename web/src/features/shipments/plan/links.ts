/**
 * Holds the link to the shipment list and builds links to single plans.
 */
export const ALL_SHIPMENTS = { href: "/shipments", label: "All shipments" };

/**
 * The id is encoded so that a slash or question mark in it can't change the route.
 */
export const planHref = (id: string) => `/shipments/${encodeURIComponent(id)}`;
