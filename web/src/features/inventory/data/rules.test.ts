/*
 * Tests the pure rules behind the inventory pages: search, sorting, reorder totals, note wording,
 * the days-left bar, typed amounts and bundle checks. Most cases are tables of input and expected
 * result, run against partial rows, so nothing is rendered or requested.
 */
import { expect, test } from "vitest";
import type { InventoryRow } from "#core/api/records/inventory.ts";
import { validateBundleForm } from "../bundles/bundle-rules.ts";
import { isNumberInRange } from "../inspector/typed-numbers.ts";
import { calculateDaysLeftBar } from "../table/days-left.ts";
import { rewordInventoryNotes } from "./inventory-texts.ts";
import { DEFAULT_INVENTORY_FILTERS, filterInventoryRows, reorderSummary, sortInventoryRows } from "./rows.ts";

/**
 * The cast hides missing fields: whatever a test doesn't pass is undefined at run time. The two
 * costs default to null because the reorder total compares them with null.
 */
const createRow = (fields: Partial<InventoryRow>) =>
  ({
    seller_sku: "A",
    identifiers: [],
    effective_source_cost: null,
    landed_unit_cost: null,
    ...fields,
  }) as InventoryRow;

// Codes match without spaces and punctuation, titles don't, so "redmug" finds nothing. "-" leaves
// an empty code, which would match every row if it weren't excluded.
test.each([
  ["my sku 001", true],
  ["b0 12", true],
  ["0123 456", true],
  [" RED mug ", true],
  ["redmug", false],
  ["-", false],
])("searches for “%s” (found: %s)", (search, isFound) => {
  const mug = createRow({
    seller_sku: "MY-SKU-001",
    asin: "B012XYZ",
    title: "Red Mug",
    identifiers: [{ type: "UPC", value: "0123456" }],
  });
  expect(filterInventoryRows([mug], { ...DEFAULT_INVENTORY_FILTERS, search })).toHaveLength(isFound ? 1 : 0);
});

// Text order with numeric collation would put 9.50 before 9.125, since it compares 50 with 125.
// The cases also show that null stays last in both directions and that 0 isn't missing.
test.each([
  ["value_at_cost", "asc", [null, "10.00", "9.50", "9.125"], ["9.125", "9.50", "10.00", null]],
  ["days_left", "desc", [null, 0, 4], [4, 0, null]],
  ["title", "asc", ["Pack 10", null, "Pack 2"], ["Pack 2", "Pack 10", null]],
] as const)("sorts by %s, %s", (key, dir, values, sorted) => {
  const rows = values.map((value) => createRow({ [key]: value }));
  expect(sortInventoryRows(rows, { key, dir }).map((it) => it[key])).toEqual(sorted);
});

test("doesn't subtract a surplus, and has no total if one cost is unknown", () => {
  const createDueRow = (fields: Partial<InventoryRow>) => createRow({ reorder_now: true, ...fields });
  const rows = [
    createDueRow({ reorder_qty: 10, effective_source_cost: "2.50", landed_unit_cost: "9" }),
    createDueRow({ reorder_qty: -40, landed_unit_cost: "3" }),
    createDueRow({ reorder_qty: 5, hidden: true }),
  ];
  // The total is 10 × 2.50. The surplus of 40 counts as 0 units but still as a SKU, and the hidden
  // row is left out.
  expect(reorderSummary(rows)).toEqual({ skus: 2, units: 10, spend: 25 });
  expect(reorderSummary([...rows, createDueRow({ reorder_qty: 1 })])).toEqual({
    skus: 3,
    units: 11,
    spend: null,
  });
});

test("rewords the service's notes", () => {
  const notes = [" Sample data.", "Value at cost uses Cost Lots (Finances API), one cost lot each."];
  expect(rewordInventoryNotes(notes)).toEqual(["Stock at cost uses buy costs, one buy cost each."]);
});

// The reorder point is 21 + 7 = 28 and still counts as "soon" when days left equal it. Full cover
// is 21 + 30 = 51. An empty stock keeps a fill of 3.
test.each([
  [0, { text: "0", tone: "late", fill: 3 }],
  [4.25, { text: "4.3", tone: "late" }],
  [28, { text: "28", tone: "soon", reorderPoint: 28, fullCover: 51 }],
  [120.6, { text: "121", tone: "ok", fill: 100 }],
])("shows %d days left", (days, figures) => {
  expect(calculateDaysLeftBar(days, { lead_days: 21, alert_days: 7, target_days: 30 })).toMatchObject(
    figures,
  );
});

test("accepts only valid amounts", () => {
  const texts = ["", "$1,250.00", "-0", "10 %", "1e3", ".5", "5.", "abc", "-1", "100001", "8,50", "1.250,00"];
  expect(texts.filter((text) => isNumberInRange(text))).toEqual(["", "$1,250.00", "-0", "10 %"]);
});

// The last value is how many bundles the scarcest part allows with 7 units of A. Repeated parts
// are added up, so 1 + 2 per bundle allows 2. A part without a row is no problem, but gives no
// count.
test.each([
  ["", [["A", "2"]], "Enter the bundle SKU to create the bundle.", 3],
  ["X", [[" ", "0"]], "Add at least one part SKU.", undefined],
  ["A", [["A ", "1"]], "A bundle can't contain its own SKU.", 7],
  ["X", [["A", "1.5"]], "Each part needs a quantity from 1 to 1,000.", undefined],
  [
    "X",
    [
      [" A ", "1"],
      ["A", "2"],
    ],
    null,
    2,
  ],
  [
    "X",
    [
      ["A", "1"],
      ["UNKNOWN", "1"],
    ],
    null,
    undefined,
  ],
] as const)("validates the bundle “%s” with the parts %j", (bundle_sku, typed, problem, buildable) => {
  const parts = typed.map(([seller_sku, quantity]) => ({ seller_sku, quantity }));
  const check = validateBundleForm({ bundle_sku, title: "", parts }, [createRow({ available: 7 })]);
  expect([check.problem, check.scarcestPart?.buildable]).toEqual([problem, buildable]);
});
