/*
 * Checks the rules behind the lead list and the inspector as plain functions, without rendering
 * anything. The cases cover merging two planes into one page, reading filters from untrusted
 * shapes, turning form edits into a patch, and wording a lead's verdict, cautions, flags, supplier
 * link and tag color. The two factories at the top fill in only what a case needs, so a field that
 * a case doesn't name is absent from its lead.
 */
import { expect, test } from "vitest";
import type { Lead, LeadListPage, PlaneLead } from "#core/api/records/sourcing.ts";
import { leadTagColor } from "../tags/tag-colors.ts";
import {
  buildLeadPatch,
  getDifferentFields,
  isValidField,
  type LeadFormValues,
  leadFormDefaults,
} from "./inspector/lead-form-values.ts";
import { getLeadCautions, leadProfitState, sortRiskFlags, supplierHref } from "./lead-texts.ts";
import {
  fromSavedSearch,
  getOfferedTags,
  leadFiltersFromDescription,
  NO_LEAD_FILTERS,
  toLeadSort,
} from "./list/lead-filters.ts";
import { buildMergedPage, getRange } from "./list/lead-pages.ts";

/**
 * The cast lets a case leave out required fields. The plane is "amazon" unless the case names
 * another.
 */
const createLead = (fields: Partial<PlaneLead>) => ({ plane: "amazon", ...fields }) as PlaneLead;
/**
 * `total` follows the number of items unless overridden, which is why the second response below
 * counts 2.
 */
const createResponse = (items: Partial<Lead>[], overrides: Partial<LeadListPage>): LeadListPage => ({
  items: items.map(createLead),
  total: items.length,
  stage_counts: {},
  roi_count: 0,
  avg_roi_pct: 50,
  ...overrides,
});

// The first response has leads "a" and "b", the second "c" and "d", with profits as text and as
// numbers to show that both compare by value.
test("merges both planes in sort order, with missing figures last", () => {
  const page = buildMergedPage(
    createResponse(
      [
        { id: "a", profit: "9" },
        { id: "b", profit: null },
      ],
      { total: 600, stage_counts: { selling: 2 }, roi_count: 3, avg_roi_pct: "10" },
    ),
    createResponse(
      [
        { id: "c", profit: "10" },
        { id: "d", profit: 9 },
      ],
      { stage_counts: { selling: 1, rejected: 4 }, roi_count: 1, avg_roi_pct: 30 },
    ),
    toLeadSort({ id: "profit", dir: "desc" }),
    { page: 0, size: 25 },
  );
  // 10 comes first, then the two 9s with the first response's lead ahead. The null stays last
  // although the order is descending.
  expect(page.items.map(({ id }) => id)).toEqual(["c", "a", "d", "b"]);
  // The totals add up to 600 + 2. The average ROI is weighted by each plane's count: (10 × 3 + 30
  // × 1) / 4 = 15. A stage that neither response counts is still present, as 0.
  expect(page).toMatchObject({
    total: 602,
    isTruncated: true,
    stages: { selling: 3, rejected: 4, approved: 0 },
    roi: { avg: 15, count: 4 },
  });
  // A merged page can draw its rows from either plane, so each is read from the start: page 3
  // needs (3 + 1) × 25 = 100 rows. Page 20 would need 525, which is capped at 500.
  expect([3, 20].map((page) => getRange({ page, size: 25 }, true))).toEqual([
    { limit: 100, offset: 0 },
    { limit: 500, offset: 0 },
  ]);
});

test("drops invalid filters from a description or a saved search", () => {
  // The repeated status collapses into one, and a single status becomes the stage rather than a
  // filter.
  expect(leadFiltersFromDescription({ status: ["approved", "approved"], min_roi: "abc" })).toEqual({
    status: "approved",
    q: "",
    filters: NO_LEAD_FILTERS,
  });
  // Two different statuses can't be one stage, so they go into the filters. The text "40" becomes
  // a number.
  expect(leadFiltersFromDescription({ status: ["approved", "selling"], min_roi: "40" })).toMatchObject({
    status: null,
    filters: { statuses: ["approved", "selling"], min_roi: 40 },
  });
  // Each bad value is dropped on its own: "selling" survives although "x" beside it doesn't.
  expect(
    fromSavedSearch({ sort: "margin_pct", status: "lost", q: 3, statuses: ["selling", "x"], min_roi: "" }),
  ).toEqual({ status: null, q: "", filters: { ...NO_LEAD_FILTERS, statuses: ["selling"] } });
});

test("offers the tags in use, the current one and those on the page", () => {
  const catalogue = ["Used", "Unused", "Current"].map((name) => ({ id: name, name, color: null }));
  // Names match in any case. "Used" takes the page's spelling, "current" takes the catalogue's,
  // and "Unused" is left out because it has no count, isn't current and isn't on the page.
  expect(getOfferedTags(catalogue, new Map([["used", 2]]), "current", ["plain", "USED"])).toEqual([
    "USED",
    "Current",
    "plain",
  ]);
});

// Each row gives the edit, the patch it should send and the edited fields that are invalid. An
// invalid field is held back without blocking the valid ones: an empty pack quantity doesn't stop
// the new status.
test.each<[Partial<LeadFormValues>, object, string[]]>([
  [{ acquisition_cost: "12.5", notes: "Call ", tags: ["Q4"] }, {}, []],
  [{ acquisition_cost: " ", pack_quantity: "02" }, { acquisition_cost: null, pack_quantity: 2 }, []],
  [{ pack_quantity: "", status: "approved" }, { status: "approved" }, ["pack_quantity"]],
  [{ supplier_url: "shop.example", sale_price: "1.005" }, {}, ["supplier_url", "sale_price"]],
  [{ tags: ["q4", "a, b"] }, { tags: ["q4", "a, b"] }, []],
  [{ sale_price: "18.39" }, { sale_price: "18.39" }, []],
])("the edit %j sends %j", (edit, patch, invalid) => {
  // "12.5" equals the stored "12.50", "Call " equals "Call", and "Q4" equals "q4", so the first
  // row sends nothing. The last row types the stored sale price and still sends it, so the form's
  // default for that field isn't the stored price.
  const stored = createLead({ acquisition_cost: "12.50", notes: "Call", tags: ["q4"], sale_price: "18.39" });
  const values = { ...leadFormDefaults(stored), ...edit };
  const edited = getDifferentFields(leadFormDefaults(stored), values);
  const valid = edited.filter((name) => isValidField(values, name));
  expect(buildLeadPatch(values, valid)).toEqual(patch);
  expect(edited.filter((name) => !valid.includes(name))).toEqual(invalid);
});

// Several rows pin the order of the checks: a restriction wins over a profit of 5. A cost of
// "0.00" counts as entered, so the fees get the blame, and a profit of exactly 0 reads as a loss.
test.each<[Partial<PlaneLead>, string]>([
  [{ eligibility: "restricted", profit: "5" }, "Needs approval before you can sell it"],
  [
    { figures_stale: true, plane: "keepa" },
    "Unknown: profit can't be worked out for the new price without Amazon's fees",
  ],
  [{ acquisition_cost: "0.00" }, "Unknown: the fees for this product aren't known yet"],
  [
    { sale_price: null, refreshed_at: "2026-03-01T12:00:00Z" },
    "Unknown: nobody offers it now. Enter a sale price to see the profit",
  ],
  [{ profit: "0.00" }, "Loses money at this cost and price"],
  [{ profit: 1, acquisition_cost: "4.5" }, "Profitable at your cost of $4.50"],
])("describes %j as %s", (fields, text) => expect(leadProfitState(createLead(fields)).text).toBe(text));

// The first cost is 4.62 − 4 = 0.62 over the maximum. The last lead is also over its maximum, but
// at a loss only its critical flags count, and "negative_profit" is left out of those.
test.each<[Partial<PlaneLead>, string[]]>([
  [
    { profit: "3", max_cost: "4", acquisition_cost: "4.62", eligibility: "eligible" },
    ["$0.62 over max cost"],
  ],
  [{ profit: "3", max_cost: "5", acquisition_cost: "4" }, ["Profitable, but eligibility is unknown"]],
  [
    {
      profit: "-1",
      max_cost: "3",
      acquisition_cost: "4",
      risk_flags: ["ip_risk_reported", "negative_profit"].map((code) => ({ code, severity: "critical" })),
    },
    ["IP risk reported"],
  ],
])("warns about %j with %j", (fields, cautions) =>
  expect(getLeadCautions(createLead(fields))).toEqual(cautions),
);

// Covers the shapes a flag can have: plain text becomes a code without a severity, the number 7 is
// dropped, and a record without a code is labeled by its message.
test("sorts flags by severity", () => {
  const flags = [
    "low_stock",
    7,
    { message: "Stop", severity: "critical" },
    { code: "too_big", severity: "warning" },
  ];
  expect(sortRiskFlags(flags).map(({ label, severityLabel }) => `${label}: ${severityLabel}`)).toEqual([
    "Stop: Critical",
    "Too big: Warning",
    "Low stock: Note",
  ]);
});

// An address without a scheme gets HTTPS, and HTTP is upgraded. "localhost" fails for lack of a
// dot, and the `javascript:` address has a dot but the wrong scheme.
test.each([
  ["shop.example/a", "https://shop.example/a"],
  ["http://shop.example/a", "https://shop.example/a"],
  ["localhost/a", null],
  ["javascript:a.b()", null],
  [" ", null],
])("the supplier address %s links to %s", (text, href) => expect(supplierHref(text)).toBe(href));

// A missing or unlisted color still yields a hex value. Color names match in any case, and a hex
// color is returned exactly as written.
test.each([
  [null, "Q4", "#a6c96a"],
  ["mauve", "clearance", "#e0a458"],
  ["BLUE", "x", "#7da2e8"],
  ["#ABCDEF", "x", "#ABCDEF"],
])("a tag with the color %s and the name %s is shown in %s", (color, name, hex) =>
  expect(leadTagColor(color, name)).toBe(hex),
);
