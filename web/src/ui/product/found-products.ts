/** The maximum number of products that a search returns. */
export const MAX_FOUND_PRODUCTS = 20;

/** Returns a note for the list if the search may have found more products than it returned. */
export const formatLimitNote = (count: number) =>
  count >= MAX_FOUND_PRODUCTS &&
  `Only the first ${MAX_FOUND_PRODUCTS} products are shown. Type more to narrow the search.`;
