/*
 * Checks the path of report options from link to form, from form to request and on to the saved
 * key, and then the text of report cells. The requests keep what the user typed, while comparisons
 * and saved keys use normalized options. Saved keys are compared with fixed strings, because a
 * changed key would no longer match the reports already saved.
 */
import { expect, test } from "vitest";
import type { ReportSection } from "#core/api/records/business.ts";
import { formatReportCell } from "./report-cells.ts";
import {
  legacyReportSavedKey,
  reportParamsFromUrl,
  reportSavedKey,
  reportUrl,
  sameReport,
} from "./report-definition.ts";
import {
  reportFormDefaults,
  reportRequestParams,
  serverReportFieldIssue,
  validateReportForm,
} from "./reports/report-form-values.ts";

const createFormValues = (values: object) => ({ ...reportFormDefaults(), ...values });
const createCustomPeriodValues = (start: string, end: string) =>
  createFormValues({ period: "custom", start, end });

test("the keys of saved reports don't change", () => {
  // The brand is dropped because this type has no such option, and the absent period becomes
  // "30d". A change to the normalization or to the order of the JSON keys would alter this hash.
  expect(reportSavedKey("seller_performance", { brand: "left over" })).toBe(
    "v2:seller_performance:9a417c55ab14941f2173f1fb675023f6bab49c00f5a53b9c9706b8c52317b2ef",
  );
  expect(
    legacyReportSavedKey(
      "seller_performance",
      reportRequestParams("seller_performance", createCustomPeriodValues("", "2025-01-01")),
    ),
  ).toBe('seller_performance:{"period":"custom","start":null,"end":"2025-01-01"}');
  // Each ASIN takes about 13 characters with its quotes and comma, so 50 of them far exceed the
  // limit of 300.
  expect(legacyReportSavedKey("comparison", { asins: Array(50).fill("B000000001") })).toBeNull();
});

test("ignores case, order, duplicates and spaces when it compares reports, but not in requests", () => {
  const params = reportRequestParams("comparison", createFormValues({ asins: "b2;B1,\nb2 " }));
  expect(params).toEqual({ asins: ["B2", "B1", "B2"] });
  const typed = { type: "comparison", params };
  // The 7 is dropped because it isn't text. Both sides then become B1, B2.
  expect(sameReport(typed, { type: "comparison", params: { asins: ["B1", " b2", 7] } })).toBe(true);
  expect(sameReport(typed, { type: "competition", params })).toBe(false);
  expect(reportSavedKey("brand", { brand: " Acme  Tools" })).toBe(
    reportSavedKey("brand", { brand: "Acme Tools" }),
  );
});

// The category link loses its period because that type doesn't have one. "constructor" must count
// as unknown although every object inherits a property of that name.
test.each([
  ["seller_performance", {}, "type=seller_performance&period=30d"],
  [
    "seller_performance",
    { period: "custom", start: null, end: "2025-01-01" },
    "type=seller_performance&period=custom&end=2025-01-01",
  ],
  ["category", { category: "Home & Kitchen", period: "7d" }, "type=category&category=Home+%26+Kitchen"],
  ["comparison", { asins: ["B2", "B1"] }, "type=comparison&asins=B2%2CB1"],
  ["constructor", { asins: ["B1"] }, "type=constructor"],
])("creates a link to %s with %j", (type, params, query) => {
  expect(reportUrl(type, params)).toBe(`/reports?${query}`);
});

test("fills the form with the valid options of a link", () => {
  // "2025-1-1" lacks the leading zeros that the date pattern requires. The "+" decodes to a space,
  // which leaves an empty ASIN that is removed.
  const prefill = reportParamsFromUrl(
    new URLSearchParams("type=toString&period=custom&start=2025-1-1&end=2025-02-01&asins=B2,+,B1"),
  );
  expect(prefill.type).toBeUndefined();
  expect(reportFormDefaults(prefill)).toEqual({
    ...createCustomPeriodValues("", "2025-02-01"),
    asins: "B2\nB1",
  });
});

// 2024 is a leap year, so 2023-01-01 to 2025-01-01 is 731 days and is refused. Ending a day
// earlier gives exactly 730, which is allowed.
test.each([
  ["seller_performance", createCustomPeriodValues("", ""), "Choose a start date."],
  [
    "seller_performance",
    createCustomPeriodValues("2025-01-02", "2025-01-01"),
    "The end date is before the start date.",
  ],
  [
    "seller_performance",
    createCustomPeriodValues("2023-01-01", "2025-01-01"),
    "A custom period can be at most two years.",
  ],
  ["seller_performance", createCustomPeriodValues("2023-01-01", "2024-12-31"), undefined],
  ["inventory", createCustomPeriodValues("", ""), undefined],
  ["brand", createFormValues({ brand: " " }), "Choose a brand."],
  ["comparison", createFormValues({ asins: ",\n" }), "Add at least one ASIN."],
] as const)("validates the form of %s (%#)", (type, values, message) => {
  expect(validateReportForm(type, values)?.message).toBe(message);
});

test("finds the field that an error belongs to", () => {
  // The form has no place for an error about the period, so the second one is returned.
  const refusals = [
    { loc: ["body", "period"], msg: "a" },
    { loc: ["body", "asins", 3], msg: "b" },
  ];
  expect(serverReportFieldIssue(refusals)).toEqual({ field: "asins", message: "b" });
});

test.each<[string | number | boolean | null, Partial<ReportSection>, string]>([
  ["12.5", { column_types: ["usd"], currency: "EUR" }, "€12.50"],
  ["n/a", { column_types: ["usd"] }, "n/a"],
  [1, { column_types: ["value"], row_types: ["days"] }, "1 days"],
  [1234.567, { column_types: ["value"] }, "1,234.57"],
  [1234.567, {}, "1234.567"],
  [0, { column_types: ["bool"] }, "No"],
  [true, {}, "Yes"],
  [null, { blank: "—", blanks: ["No cost"] }, "No cost"],
  ["", {}, "Unknown"],
])("formats the cell %j of %j as %j", (value, section, text) => {
  expect(formatReportCell(value, { title: "", kind: "table", ...section }, 0, 0)).toBe(text);
});
