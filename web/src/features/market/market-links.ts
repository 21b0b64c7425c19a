/**
 * Builds the market page's path for an ASIN, escaped as a query value.
 */
export const competitionLink = (asin: string) => `/market?asin=${encodeURIComponent(asin)}`;
