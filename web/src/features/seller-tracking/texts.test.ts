/*
 * Pins down the exact wording and rounding of the seller tracking texts, along with the edit patch
 * and the category totals. Each test calls plain functions with fixed input, so no page or service
 * is involved.
 */
import { expect, it } from "vitest";
import { storefrontEventDetail } from "./changes/event-texts.ts";
import { feedSweepText, formatCompactCount, formatTopPercent } from "./feed/feed-texts.ts";
import { topCategories } from "./history/top-categories.ts";
import { trackingResultText } from "./import/import-outcome.ts";
import { nextCheckText, storefrontCheckStatus } from "./parts/check-state.ts";
import { sellerEditPatch, toFormValues } from "./seller/seller-edit.ts";

/**
 * A fixed time, so that relative texts such as "10 minutes ago" don't depend on when the tests
 * run.
 */
const NOW = Date.parse("2026-03-01T12:00:00Z");

// The first two rows mark the limit: a check exactly 10 minutes late still counts as scheduled,
// and one millisecond more makes it overdue, even with an error status. An unreadable date reads
// as "Next run", and paused takes precedence over blocked.
it.each([
  [{ sf_next_check_at: "2026-03-01T11:50:00Z" }, "scheduled", "10 minutes ago"],
  [{ sf_next_check_at: "2026-03-01T11:49:59.999Z", sf_status: "error" }, "overdue", "Overdue"],
  [{ sf_next_check_at: "soon", sf_baseline_at: null }, "baseline", "Next run"],
  [{ sf_status: "blocked" }, "blocked", "Not scheduled"],
  [{ sf_status: "blocked", status: "paused", storefront_enabled: false }, "paused", "Not scheduled"],
] as const)("reads %j as %s", (fields, kind, next) => {
  // A healthy, active seller by default; the fields of each row are spread last so that they
  // override it.
  const seller = {
    status: "active",
    storefront_enabled: true,
    sf_status: "ok",
    sf_last_error: null,
    sf_next_check_at: null,
    sf_baseline_at: "2026-01-01",
    ...fields,
  } as const;
  expect([storefrontCheckStatus(seller, NOW).kind, nextCheckText(seller, NOW, NOW)]).toEqual([kind, next]);
});

// Covers missing details, a count of zero and dates with or without a time. The kind "toString"
// exists on every plain object, so it checks that an inherited property isn't mistaken for a known
// text and the service's line is used.
it.each([
  ["sf_new", { listing_age: "older" }, "Newly observed in the storefront; the listing existed before."],
  [
    "sf_bulk_new",
    { count: 0 },
    "0 products appeared at once. Keepa probably started covering more of this storefront.",
  ],
  ["sf_removed", null, "Missing from 2 checks in a row."],
  [
    "sf_removed",
    { checks_missing: 3, last_seen: "2025-03-01T10:00:00Z" },
    "Missing from 3 checks in a row; Keepa last saw it 2025-03-01.",
  ],
  [
    "sf_removed",
    { catch_up: true, likely: true, last_seen: "2025-03-01" },
    "Keepa last saw it in the storefront on Mar 1, 2025, before tracking began; not confirmed yet.",
  ],
  ["toString", null, "The service's line"],
])("explains %s with %j", (kind, details, sentence) => {
  expect(storefrontEventDetail({ kind, details, line: "The service's line" })).toBe(sentence);
});

it("shortens the figures in the feed", () => {
  expect([0.004, 0.05, 0.5, 2.25, 5, 12.6].map(formatTopPercent)).toEqual([
    "Top <0.01%",
    "Top 0.05%",
    "Top 0.5%",
    "Top 2.3%",
    "Top 5%",
    "Top 13%",
  ]);
  // One decimal is kept below ten units and dropped when it is zero, so 1500 gives "1.5k", 2000
  // gives "2k" and 12,345 gives "12k".
  expect([0, 1500, 2000, 12_345, 1_250_000].map(formatCompactCount)).toEqual([
    "0",
    "1.5k",
    "2k",
    "12k",
    "1.3M",
  ]);
  expect(
    feedSweepText(
      {
        checked: 1234,
        total: 2000,
        matched: 56,
        remaining: 0,
        done: false,
        truncated: true,
        feedTotal: 5000,
      },
      "gated",
    ),
  ).toBe(
    "Checked 1,234 of 2,000 · 56 gated so far · the first 2,000 of 5,000 products (narrow the search for the rest)",
  );
});

// The last flag chooses between "updated" and "already tracked". The second part is left out when
// no seller was tracked before, and the verb follows the count.
it.each([
  [1, 0, false, "Tracking 1 new seller"],
  [0, 2, true, "Tracking 0 new sellers · 2 already tracked were updated"],
  [3, 1, false, "Tracking 3 new sellers · 1 was already tracked"],
])("summarizes an import of %i new and %i tracked sellers", (created, trackedCount, updated, text) => {
  expect(trackingResultText(created, trackedCount, updated)).toBe(text);
});

// Surrounding spaces and an empty last tag don't count as changes. A new tag order does, an
// emptied name is sent as null, and a list of only commas clears the tags. Changed notes are sent
// untrimmed.
it.each([
  [{ name: " Rival ", tags: "a,b, ", notes: "Seen\n" }, {}],
  [
    { name: "", tags: "b, a", notes: " New " },
    { display_name: null, tags: ["b", "a"], notes: " New " },
  ],
  [{ name: "Rival", tags: " , ", notes: "Seen" }, { tags: [] }],
])("only sends the changed fields of %j", (values, patch) => {
  const original = toFormValues({ display_name: "Rival", tags: ["a", "b"], notes: "Seen" });
  expect(sellerEditPatch(values, original)).toEqual(patch);
});

// Equal counts are sorted by name, so a comes before b despite the input order. Seven categories
// keep their own row, and h and i add up to "Other 3".
it("combines the smallest categories into one row", () => {
  const rows = topCategories({ b: 9, a: 9, "": 7, d: 6, e: 5, f: 4, g: 3, h: 2, i: 1, none: 0 });
  expect(rows.map(({ name, count }) => `${name} ${count}`).join()).toBe(
    "a 9,b 9,Uncategorised 7,d 6,e 5,f 4,g 3,Other 3",
  );
});
