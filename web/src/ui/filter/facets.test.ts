/*
 * Checks the text on a facet's chip for each kind of value, and that a value of the wrong type
 * counts as not set.
 */
import { expect, test } from "vitest";
import { type FacetDef, type FacetValue, facetChipLabel, isFacetActive } from "./facets.ts";

/**
 * Each value is the first letter of its label, so "K" stands for the longest one.
 */
const options = ["Discovered", "Researching", "Kitchen & Dining Accessories"].map((label) => ({
  value: label.slice(0, 1),
  label,
}));
const stage: FacetDef = { id: "stage", label: "Stage", kind: "multi", options };
const price: FacetDef = { id: "price", label: "Price", kind: "range", unit: "money" };
const margin: FacetDef = { id: "margin", label: "Margin", kind: "range", unit: "percent" };

// The limit is 24 characters. "Discovered, Researching" has 23 and fits, so only the third option
// is counted as "+1". A first label that is too long is cut to 23 characters plus an ellipsis.
// Values without an option, such as "FBA", are shown as they are.
test.each<[FacetDef, FacetValue, string]>([
  [stage, [], "Stage"],
  [stage, ["D", "R", "K"], "Stage: Discovered, Researching +1"],
  [stage, ["K"], "Stage: Kitchen & Dining Access…"],
  [stage, ["FBA", "FBM", "Unknown", "Some other"], "Stage: FBA, FBM, Unknown +1"],
  [{ ...stage, kind: "single" }, "R", "Stage: Researching"],
  [price, { min: " 10 ", max: "" }, "Price: ≥ $10"],
  [price, { min: "10", max: "50" }, "Price: $10–$50"],
  [margin, { min: "", max: "15" }, "Margin: ≤ 15%"],
  [price, { min: "  ", max: "" }, "Price"],
])("shows the right text for %o with %j", (facet, value, label) => {
  expect(facetChipLabel(facet, value)).toBe(label);
});

test("ignores a value of another kind of facet", () => {
  expect(isFacetActive(stage, "D")).toBe(false);
  expect(isFacetActive({ ...stage, kind: "single" }, ["D"])).toBe(false);
  expect(isFacetActive(price, ["10"])).toBe(false);
});
