/*
 * Checks filterProducts and sortProducts on three small products, comparing the ASINs left over as
 * one string, so a case covers both the selection and the order.
 */
import { expect, test } from "vitest";
import type { ObservedBrandProduct } from "#core/api/records/brands.ts";
import {
  filterProducts,
  NO_PRODUCT_FILTERS,
  type ProductFilters,
  sortProducts,
} from "./observed-products.ts";

/**
 * Has no known value except its ASIN, so it shows how missing data is filtered and sorted.
 */
const UNKNOWN: ObservedBrandProduct = {
  asin: "A",
  title: null,
  image: null,
  subcategory: null,
  price: null,
  offers: null,
  fba_offers: null,
  fbm_offers: null,
  amazon_present: null,
  bsr: null,
  price_variation_pct: null,
  eligibility: null,
  opportunity: null,
};
/**
 * B and C share an opportunity of 5, which tests that ties keep their input order. B has 0 offers,
 * which must count as known.
 */
const PRODUCTS = [
  UNKNOWN,
  {
    ...UNKNOWN,
    asin: "B",
    title: "Écran",
    price: "1200.00",
    offers: 0,
    amazon_present: false,
    opportunity: 5,
  },
  {
    ...UNKNOWN,
    asin: "C",
    title: "Zinc",
    price: "9.50",
    offers: 3,
    amazon_present: true,
    opportunity: 5,
    eligibility: "eligible",
  },
];
const joinAsins = (products: ObservedBrandProduct[]) => products.map(({ asin }) => asin).join("");

// A limit that isn't a number and a search of spaces must both filter nothing.
test.each<[Partial<ProductFilters>, string]>([
  [{ amazon: "no" }, "B"],
  [{ amazon: "yes" }, "C"],
  [{ eligibility: "unchecked" }, "AB"],
  [{ minPrice: "1,000" }, "B"],
  [{ minPrice: "abc", search: "  " }, "ABC"],
  [{ maxOffers: "0" }, "B"],
])("the filters %o keep %s", (filters, left) => {
  expect(joinAsins(filterProducts(PRODUCTS, { ...NO_PRODUCT_FILTERS, ...filters }))).toBe(left);
});

// The title order compares character codes: "a" (the ASIN of the untitled product) comes first,
// then "zinc", then "écran", since é has a higher code than z.
test.each([
  ["opportunity", "BCA"],
  ["price", "CBA"],
  ["title", "ACB"],
])("sorts by %s: %s", (sort, order) => expect(joinAsins(sortProducts(PRODUCTS, sort))).toBe(order));
