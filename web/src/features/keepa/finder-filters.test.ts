/*
 * Checks the path of a filter from typed text to a stored value and on to the words on its chip.
 * The first tests cover parsing and validation, the middle ones the chip labels and the counts
 * under "More filters", and the last one how a loaded query replaces a search. Presets serve as
 * sample selections, so changing the first preset also changes the labels and counts expected
 * here.
 */
import { expect, it } from "vitest";
import type { KeepaFinderSelection } from "#core/api/records/keepa.ts";
import { countFiltersInSection } from "./finder/sections.ts";
import { countMoreFilters, finderChips } from "./finder-chips.ts";
import { applyQuery, DEFAULT_SEARCH, FINDER_PRESETS } from "./finder-search.ts";
import {
  encodeSimpleFilter,
  isInvalidFilterText,
  parseListField,
  SIMPLE_FILTER_FIELDS,
  simpleFilterText,
} from "./finder-simple-filters.ts";

// Each row holds the filter, the typed text, the stored value and the text shown again. Two pounds
// become 907.18 grams, stored as 907, which rounds back to 2. A null means that the filter is
// removed.
it.each([
  ["priceMin", "25.5", 2550, "25.50"],
  ["priceMin", "$1,000", 100_000, "1000"],
  ["priceMax", "-5", null, ""],
  ["soldMin", "300.6", 301, "301"],
  ["soldMin", "2.5K", 2500, "2500"],
  ["soldMin", "1.250.000", 1_250_000, "1250000"],
  ["topPctMax", "2.5%", 2.5, "2.5"],
  ["topPctMax", "150", null, ""],
  ["fbaMax", "0", 0, "0"],
  ["weightMaxLb", "2", 907, "2"],
  ["category", "1.5", null, ""],
  ["brands", " Acme,, Big Co ", ["Acme", "Big Co"], "Acme, Big Co"],
] as const)("converts %s, typed as %j, to Keepa's unit and back", (filter, text, stored, shown) => {
  const value = encodeSimpleFilter(filter, text);
  expect(value).toEqual(stored);
  // Out-of-range input such as "-5" or "150" isn't reported as invalid either, although it encodes
  // to null.
  expect(isInvalidFilterText(filter, text)).toBe(false);
  expect(simpleFilterText(filter, value === null ? {} : { [SIMPLE_FILTER_FIELDS[filter]]: value })).toBe(
    shown,
  );
});

// A k multiplies only at the end of a number, so "2k5" and a lone "k" are errors.
it.each(["abc", "2k5", "k", "1 2"])("reports %j as invalid instead of ignoring the filter", (text) => {
  expect(isInvalidFilterText("soldMin", text)).toBe(true);
});

it("splits numbers at spaces or commas, but names only at commas", () => {
  expect(parseListField("int_list", "1 2, 3")).toEqual([1, 2, 3]);
  expect(parseListField("int_list", "12, x")).toBeNull();
  expect(parseListField("text_list", "1 2, 3")).toEqual(["1 2", "3"]);
});

// Simple chips follow the fixed order of createSimpleChips, not the order of the keys, which is
// why the FBA label precedes the weight.
it.each<[KeepaFinderSelection, string[]]>([
  [
    FINDER_PRESETS[0]!.selection,
    [
      "Buy Box $25–$100",
      "Bought in past month: 300+",
      "New offers: up to 5",
      "Buy Box change vs 90-day average: -10% to 10%",
    ],
  ],
  [{ packageWeight_lte: 907, offerCountFBA_lte: 1 }, ["At most 1 FBA seller", "Package up to 2 lb"]],
  [{ rootCategory: ["12"], categories_include: [7] }, ["Category: #7", "Category: Toys"]],
  [{ availabilityAmazon: encodeSimpleFilter("amazon", "no")! }, ["Amazon not selling"]],
  [{ availabilityAmazon: [-1, 0] }, []],
  [{ isLowest90_BUY_BOX_SHIPPING: true }, ["Buy Box at its 90-day low"]],
  [{ isLowest90_BUY_BOX_SHIPPING: false }, ["Buy Box at its 90-day low: no"]],
  [{ unheard_gte: 5000, perPage: 50 }, ["Advanced filter: at least 5,000"]],
])("describes the filters %j", (sel, labels) => {
  expect(finderChips(sel, { categoryNames: { 12: "Toys" } }).map(({ label }) => label)).toEqual(labels);
});

it("counts each filter under More filters only once", () => {
  const sel = { ...FINDER_PRESETS[0]!.selection, brand: ["Acme"] };
  const brand = { name: "brand", label: "Brand", unit: "text", kind: "text_list" } as const;
  // The three are the new offers, the 90-day change and the brand. The change has two bounds but
  // one chip, and the price and sales filters are core ones.
  expect(countMoreFilters(finderChips(sel))).toBe(3);
  expect(countFiltersInSection(sel, [{ group: "Product details", fields: [brand] }], "listing")).toBe(1);
});

it("uses the sort order and page size of a loaded search, or keeps the current ones if it has none", () => {
  // The zero must survive, while the null filter and the page number must be dropped.
  const loaded = applyQuery(DEFAULT_SEARCH, {
    a_gte: 0,
    b: null,
    sort: [["monthlySold", "desc"]],
    perPage: 250,
    page: 3,
  });
  expect(loaded).toEqual({ sel: { a_gte: 0 }, sort: { field: "monthlySold", dir: "desc" }, perPage: 250 });
  // A page size of 0 is falsy, so the current 250 stays. The old filters are replaced, not merged
  // with the new one.
  expect(applyQuery(loaded, { c: true, perPage: 0 })).toEqual({ ...loaded, sel: { c: true } });
});
