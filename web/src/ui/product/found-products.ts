/** The maximum number of products that a search returns. */
export const MOST_FOUND = 20;

/** Returns a note for the list if the search may have found more products than it returned. */
export const cutText = (found: number) =>
  found >= MOST_FOUND && `Only the first ${MOST_FOUND} products are shown. Type more to narrow the search.`;
