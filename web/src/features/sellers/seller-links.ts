/**
 * Builds seller page paths, percent-encoding each ID so reserved characters stay intact.
 */
export const sellerLink = (sellerId: string) => `/sellers/${encodeURIComponent(sellerId)}`;

export const compareSellersLink = (sellerIds: readonly string[]) =>
  `/sellers/compare?ids=${sellerIds.map(encodeURIComponent).join(",")}`;
