/*
 * Reads a seller's whole product list page by page and turns it into rows for a CSV file. The
 * reader asks for later pages in the version named by an earlier response, drops repeated
 * products, and either returns the list or throws, so a caller has no partial result to save by
 * mistake. The row builder fetches nothing: it takes a finished list, and one column table gives
 * it both headings and cells.
 */
import type {
  StorefrontAsin,
  StorefrontAsinPage,
  StorefrontAsinQuery,
} from "#core/api/records/seller-tracking.ts";
import { formatInteger } from "#shared/format.ts";

const STOREFRONT_EXPORT_PAGE_SIZE = 200;
/**
 * With 200 products a page this allows 100,000. A longer list ends in the error below, not in a
 * shortened file.
 */
const STOREFRONT_EXPORT_MAX_PAGES = 500;

export class StorefrontExportIncomplete extends Error {
  override readonly name = "StorefrontExportIncomplete";
  /**
   * Counts distinct products, not rows received.
   */
  readonly received: number;
  readonly expected: number;

  constructor(received: number, expected: number, message?: string) {
    super(message ?? `Only ${formatInteger(received)} of ${formatInteger(expected)} products could be read.`);
    this.received = received;
    this.expected = expected;
  }
}

/** Returns all products of a seller. Throws an error if some are missing, or if the list changes in the meantime. */
export async function readAllStorefrontAsins(
  fetchPage: (query: StorefrontAsinQuery) => Promise<StorefrontAsinPage>,
): Promise<StorefrontAsin[]> {
  const productByAsin = new Map<string, StorefrontAsin>();
  const page_size = STOREFRONT_EXPORT_PAGE_SIZE;
  let version: string | undefined;
  let expected = 0;
  for (let page = 1; page <= STOREFRONT_EXPORT_MAX_PAGES; page++) {
    const { items, total, as_of } = await fetchPage({
      page,
      page_size,
      sort: "first_observed",
      as_of: version,
    });
    if (page === 1) expected = total;
    // Checked before this page's items are added, so the received count covers the earlier pages
    // only.
    if (total !== expected)
      throw new StorefrontExportIncomplete(
        productByAsin.size,
        expected,
        "The seller's product list changed while exporting.",
      );
    version ||= as_of;
    // The first entry for an ASIN wins. Repeats don't add to the size, so they can't hide a
    // missing product.
    for (const item of items) if (!productByAsin.has(item.asin)) productByAsin.set(item.asin, item);
    // With 400 products this stops after page 2, since 2 * 200 >= 400, and saves a request for an
    // empty page.
    if (items.length < page_size || page * page_size >= total) break;
  }
  if (productByAsin.size < expected) throw new StorefrontExportIncomplete(productByAsin.size, expected);
  return [...productByAsin.values()];
}

const STOREFRONT_ASIN_STATE_LABELS = new Map([
  ["observed", "Observed"],
  ["missing", "Not in the latest list"],
  ["removed", "Removed"],
]);

/**
 * The order of the keys is the order of the columns.
 */
const STOREFRONT_EXPORT_COLUMNS: Record<string, (product: StorefrontAsin) => string | null> = {
  ASIN: (it) => it.asin,
  State: (it) => STOREFRONT_ASIN_STATE_LABELS.get(it.state) ?? it.state,
  Title: (it) => it.title,
  Brand: (it) => it.brand,
  Category: (it) => it.category,
  "First observed": (it) => it.first_observed_at,
  "Last observed": (it) => it.last_observed_at,
  "No longer observed since": (it) => it.removed_at,
  "Listed since": (it) => it.listed_since,
  "In your leads": (it) => (it.in_leads ? "yes" : "no"),
  "On your watchlists": (it) => (it.in_watchlist ? "yes" : "no"),
};

export const toCsvRows = (products: readonly StorefrontAsin[]) => [
  Object.keys(STOREFRONT_EXPORT_COLUMNS),
  ...products.map((product) =>
    Object.values(STOREFRONT_EXPORT_COLUMNS).map((getCell) => getCell(product) ?? ""),
  ),
];
