/*
 * Tests the page-by-page product reader against a fake list that records which version each
 * request asks for.
 */
import { expect, it } from "vitest";
import type { StorefrontAsin, StorefrontAsinQuery } from "#core/api/records/seller-tracking.ts";
import { readAllStorefrontAsins } from "./storefront-export.ts";

/**
 * The total depends on the page so that a test can change the list between requests, and the name
 * function can produce duplicates.
 */
function readSampleList(getTotal: (page: number) => number, createAsin: (index: number) => string = String) {
  const versions: unknown[] = [];
  const readPage = async ({ page = 1, page_size = 0, as_of }: StorefrontAsinQuery) => {
    // For 401 products, page 3 starts at 400 and holds min(200, 1) = 1 item.
    const first = (page - 1) * page_size;
    const length = Math.min(page_size, getTotal(page) - first);
    versions.push(as_of);
    const items = Array.from({ length }, (_, n) => ({ asin: createAsin(first + n) }) as StorefrontAsin);
    return { items, total: getTotal(page), as_of: `v${page}`, source: "" };
  };
  return { versions, all: readAllStorefrontAsins(readPage) };
}

// A list of 200 fits one page, so no second request may follow. With 401, later requests must
// repeat "v1" although page 2 answers with "v2".
it.each([
  [200, [undefined]],
  [401, [undefined, "v1", "v1"]],
])("reads %i products from the version of the first response", async (total, expectedVersions) => {
  const { all, versions } = readSampleList(() => total);
  expect([(await all).length, versions]).toEqual([total, expectedVersions]);
});

// The first case reports 500, then 501. The second repeats product "0" at index 200. The third
// runs into the page limit.
it.each([
  ["The seller's product list changed while exporting.", (page: number) => 499 + page, String],
  ["Only 200 of 201 products could be read.", () => 201, (index: number) => String(index % 200)],
  ["Only 100,000 of 100,001 products could be read.", () => 100_001, String],
])("rejects an incomplete list: %s", async (message, getTotal, createAsin) => {
  await expect(readSampleList(getTotal, createAsin).all).rejects.toMatchObject({
    name: "StorefrontExportIncomplete",
    message,
  });
});
