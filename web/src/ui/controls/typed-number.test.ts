/*
 * Tests the number parser itself and then the fields built on it across the app. The first tests
 * cover validation, pasting, ambiguous amounts and currencies. The last one runs the same texts
 * through the reader of each listed field, so a change to the shared parser shows up as a changed
 * set of accepted formats.
 */
import { expect, test } from "vitest";
import type { z } from "zod";
import { brandFiltersToQuery, DEFAULT_BRAND_FILTERS } from "#features/brands/database/brand-filters.ts";
import { createBuyCostSchema } from "#features/inventory/inspector/buy-cost-form.ts";
import { parseFilterNumber } from "#features/keepa/filter-number.ts";
import { parseKeepaValue } from "#features/keepa/keepa-values.ts";
import { isValidPrice } from "#features/listings/offer-draft.ts";
import { CALCULATOR_SCHEMA } from "#features/profit/calculator/form-values.ts";
import { getCostError, parseCostInput } from "#features/profit/product-helpers.ts";
import { parseCount } from "#features/shipments/parts/parse-count.ts";
import { parseCost } from "#features/shipments/products/parse-cost.ts";
import { SOURCING_SETTINGS_SCHEMA } from "#features/sourcing/criteria-schema.ts";
import { LEAD_FORM_SCHEMA } from "#features/sourcing/leads/inspector/lead-form-values.ts";
import { WATCH_ITEM_FORM_SCHEMA } from "#features/sourcing/watchlists/watch-items.ts";
import { toMoneyText } from "../form/number-text.ts";
import {
  convertPastedNumber,
  hasInvalidInteger,
  invalidNumberFields,
  isInvalidNumber,
} from "./typed-number.ts";

// Blank texts count as valid, because an empty field means no limit. A lone "%" is read as 0.
test.each(["", "  ", undefined, "1,234.5", "15 %", "-3e2", " +.5 ", "%"])(
  "%j is a number or blank",
  (text) => {
    expect(isInvalidNumber(text)).toBe(false);
  },
);

// "1e999" has the form of a number but overflows to Infinity, so the check for finite numbers
// rejects it. JavaScript would convert "0x10" to 16, but the pattern allows only decimal digits.
// The comma in "19,99" doesn't separate thousands, so it stays and makes the text invalid.
test.each(["abc", "1.2.3", "Infinity", "0x10", "1e999", "19,99"])("%j isn't a number", (text) => {
  expect(isInvalidNumber(text)).toBe(true);
});

// Spaces, commas and line breaks all separate numbers, so " , " contains no pieces and nothing
// invalid. A minus is allowed, but a plus isn't.
test.each([
  ["12, 7 -3\n4", false],
  [" , ", false],
  ["1.5", true],
  ["+2", true],
  ["1, x", true],
])("%j contains something other than whole numbers: %s", (text, expected) => {
  expect(hasInvalidInteger(text)).toBe(expected);
});

// Text that isn't clearly one amount comes back as pasted. "$18 99" shows why inner spaces are
// checked: removing the space would turn it into 1899. "1,250" and "$1.250" stay because either
// could mean 1250 or 1.25.
test.each([
  ["$18.99", "18.99"],
  ["$1,050.00", "1050.00"],
  [" 1.299,00\r\n", "1299.00"],
  ["1,250", "1,250"],
  ["$1.250", "$1.250"],
  ["$18 99", "$18 99"],
  ["CA$18.99", "CA$18.99"],
  ["12, 15", "12, 15"],
])("pasting %j into a number field inserts %j", (text, expected) => {
  expect(convertPastedNumber(text, "USD")).toBe(expected);
});

test("rejects an ambiguous amount and names both meanings, and shows stored amounts unambiguously", () => {
  const sentence = "“1.250” can mean 1250 or 1.25. Write the one you mean.";
  expect(getCostError("1.250")).toBe(sentence);
  const { error } = createBuyCostSchema().shape.unit_cost.safeParse("1.250");
  expect(error?.issues.map(({ message }) => message)).toEqual([sentence]);
  // A third decimal would make "1.375" look like 1375, so a zero is added. With four decimals, the
  // text no longer fits the ambiguous pattern.
  expect(["1.375", "1.3750", "12.5"].map(toMoneyText)).toEqual(["1.3750", "1.3750", "12.5"]);
});

// Each row lists the accepted texts in the order of AMOUNTS, because filtering keeps that order. A
// bare "$" counts for both USD and CAD, but "US$" and "CA$" each fit only one of them.
test.each([
  ["USD", ["$8.50", "US$8.50"]],
  ["EUR", ["€8.50", "8.50 €", "EUR 8.50"]],
  ["PLN", ["PLN 8.50"]],
  ["CAD", ["$8.50", "CA$8.50", "CAD8.50"]],
  ["JPY", ["¥8.50"]],
])("in %s, accepts only amounts in this currency", (currency, acceptedTexts) => {
  const AMOUNTS = [
    "€8.50",
    "8.50 €",
    "EUR 8.50",
    "PLN 8.50",
    "$8.50",
    "US$8.50",
    "CA$8.50",
    "CAD8.50",
    "¥8.50",
  ];
  expect(AMOUNTS.filter((text) => parseCost(text, currency) === "8.50")).toEqual(acceptedTexts);
  const { unit_cost } = createBuyCostSchema(currency).shape;
  // The form schema must accept exactly the same texts as parseCost.
  expect(AMOUNTS.filter((text) => unit_cost.safeParse(text).data === "8.50")).toEqual(acceptedTexts);
  // No row uses the rupee, so this amount is in the wrong currency for every row.
  expect(unit_cost.safeParse("₹8.50").error?.issues[0]?.message).toBe(`Enter the amount in ${currency}`);
});

test("lists invalid fields in the order of the form", () => {
  // The result follows the list of keys, not the order of the object, and "rank" is left out
  // because "5" is valid.
  expect(invalidNumberFields({ min: "x", rank: "5", max: "y" }, ["max", "rank", "min"])).toEqual([
    "max",
    "min",
  ]);
});

/**
 * No field accepts "€8.50", "PLN 8.50", "8,50", "8€50" or "8$50", so these appear in none of the
 * tables below.
 */
const TEXTS = [
  "1.250",
  "1.250.000",
  "$8.50",
  "€8.50",
  "PLN 8.50",
  "1,250",
  "8,50",
  "8€50",
  "8$50",
  "5%",
  "25k",
  ".5",
  "1e3",
];
/**
 * A failed parse has undefined as its data, which the test treats as a rejection.
 */
const createParser = (rule: z.ZodType) => (text: string) => rule.safeParse(text).data;

// Each row gives a field, its reader, and the accepted texts with their results. The same text can
// differ by field: "1.250" is 1250 as a count, 1.25 as a limit on brands, and 125 as a bound in
// cents. Some readers return the cleaned text instead of a number, so their results are strings.
test.each<[field: string, read: (text: string) => unknown, accepted: Record<string, unknown>]>([
  [
    "a buy cost",
    createParser(createBuyCostSchema().shape.unit_cost),
    { "$8.50": "8.50", "1,250": "1250", "5%": "5" },
  ],
  [
    "a cost in a shipment",
    (text) => parseCost(text),
    { "$8.50": "8.50", "1,250": "1250", ".5": ".5", "1e3": "1e3" },
  ],
  ["a cost in research", parseCostInput, { "$8.50": "8.50", "1,250": "1250", ".5": ".5", "1e3": "1e3" }],
  ["a lead's cost", createParser(LEAD_FORM_SCHEMA.shape.acquisition_cost), {}],
  ["a price of a listing", (text) => isValidPrice(text) || null, {}],
  [
    "a cost in the criteria",
    createParser(SOURCING_SETTINGS_SCHEMA.shape.prep_cost),
    { "1.250": "1.250", ".5": ".5", "1e3": "1e3" },
  ],
  ["a cost in the calculator", createParser(CALCULATOR_SCHEMA.shape.prep_cost), { ".5": ".5", "1e3": "1e3" }],
  [
    "a watched product's target",
    createParser(WATCH_ITEM_FORM_SCHEMA.shape.target_buy_cost),
    { ".5": 0.5, "1e3": 1000 },
  ],
  [
    "a limit on brands",
    (minPrice) => brandFiltersToQuery({ ...DEFAULT_BRAND_FILTERS, minPrice }).min_price,
    { "1.250": 1.25, "1,250": 1250, "5%": 5, ".5": 0.5, "1e3": 1000 },
  ],
  [
    "a count in a shipment",
    parseCount,
    { "1.250": 1250, "1.250.000": 1_250_000, "1,250": 1250, "1e3": 1000 },
  ],
  [
    "a limit in Keepa's lists",
    parseFilterNumber,
    { "1.250": 1.25, "$8.50": 8.5, "1,250": 1250, "5%": 5, "25k": 25_000, ".5": 0.5, "1e3": 1000 },
  ],
  [
    "a bound in Keepa's finder",
    (text) => parseKeepaValue("cents", text),
    { "1.250": 125, "$8.50": 850, "1,250": 125_000, ".5": 50, "1e3": 100_000 },
  ],
])("%s accepts only certain number formats", (_, read, accepted) => {
  const readings = TEXTS.map((text) => [text, read(text)] as const);
  // Rejections, whether null or undefined, are dropped before comparing. A field that starts to
  // accept another format therefore fails as well, because the result has an extra key.
  expect(Object.fromEntries(readings.filter(([, value]) => value != null))).toEqual(accepted);
});
