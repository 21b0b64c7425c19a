/** The host rejects larger request bodies. */
export const FILE_DROP_MAX_BYTES = 10 * 1024 * 1024;
/** The host rejects larger files. */
export const LARGE_FILE_MAX_BYTES = 50 * 1024 * 1024;
/** The maximum number of units of one product in a shipment box. */
export const MAX_UNITS_PER_BOX = 500_000;
/** The maximum length of a product search. Searches for a brand or category have the limit below. */
export const PRODUCT_SEARCH_LIMIT = 200;
export const NAME_SEARCH_LIMIT = 100;
