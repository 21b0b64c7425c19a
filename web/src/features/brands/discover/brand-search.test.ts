/*
 * Checks the two pure rules of the brand search: how a source is chosen and how catalog pages are
 * merged.
 */
import { expect, test } from "vitest";
import type { BrandSearchHit } from "#core/api/records/brands.ts";
import { chooseSource, mergeHits } from "./brand-search.ts";

// The last row covers the case where neither source is available: Keepa is returned even though
// Amazon was preferred.
test.each([
  [undefined, true, true, "keepa"],
  ["amazon", true, true, "amazon"],
  ["amazon", true, false, "keepa"],
  ["keepa", false, true, "amazon"],
  ["amazon", false, false, "keepa"],
] as const)(
  "if %s is preferred, Keepa's availability is %s and Amazon's is %s, searches %s",
  (preferred, keepa, amazon, source) => {
    expect(chooseSource(preferred, { keepa, amazon })).toBe(source);
  },
);

test("another catalog page adds to the counts, keeps three samples and has a stable order", () => {
  const createHit = (brand: string, in_results: number): BrandSearchHit => ({
    brand,
    brand_key: brand,
    in_results,
    sample: [{}, {}],
    categories: [],
    asin_total: null,
    observed_products: null,
    researched_at: null,
    watched: false,
  });
  // Brand b is on both pages, so its counts add up to 4 and its four samples are cut to three.
  // Brands a and c tie at 3 and stay in the order they were first seen.
  const rows = mergeHits([createHit("a", 3), createHit("b", 2)], [createHit("c", 3), createHit("b", 2)]);
  expect(rows.map((row) => [row.brand, row.in_results, row.sample.length])).toEqual([
    ["b", 4, 3],
    ["a", 3, 2],
    ["c", 3, 2],
  ]);
});
