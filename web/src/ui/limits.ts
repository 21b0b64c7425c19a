/** The host refuses a larger request body. */
export const FILE_DROP_MAX_BYTES = 10 * 1024 * 1024;
/** The host refuses to stage a larger file. */
export const LARGE_FILE_MAX_BYTES = 50 * 1024 * 1024;
/** The most units of one product in one shipment box. */
export const MAX_UNITS_PER_BOX = 500_000;
/** The most characters of a product search, and of one for a brand or a category. */
export const PRODUCT_SEARCH_LIMIT = 200;
export const NAME_SEARCH_LIMIT = 100;
