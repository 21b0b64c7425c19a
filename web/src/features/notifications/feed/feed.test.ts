import { expect, test } from "vitest";
import type { DataPlane } from "#core/api/plane.ts";
import { type FeedItem, getFeedPage, mergePlanes } from "./feed.ts";

/**
 * Creates a plane's items. For example, "9a" is an item with the time 9 and the id "a". A "+" at the end means that the
 * plane has more items to load.
 */
function createPlane(plane: DataPlane, text: string) {
  const blank = {
    title: "",
    body: null,
    category: "",
    severity: "info",
    read_at: null,
    link: null,
    desktop: false,
  } as const;
  const items = (text.match(/\d\w/g) ?? []).map(
    (it): FeedItem => ({ ...blank, plane, created_at: it[0]!, id: it[1]! }),
  );
  return { items, hasMore: text.endsWith("+") };
}

test.each([
  ["9a 7a +", "8k 6k 5k +", "9a 8k 7a"],
  ["9a 7a", "8k +", "9a 8k"],
  ["+", "8k 6k", "8k 6k"],
  ["7a 1a", "7k", "7k 7a 1a"],
])("merges %s and %s into %s", (amazon, keepa, merged) => {
  const { items } = mergePlanes([createPlane("amazon", amazon), createPlane("keepa", keepa)]);
  expect(items.map(({ created_at, id }) => created_at + id).join(" ")).toBe(merged);
});

test.each([
  [30, true, 3, undefined, { page: 3, pages: 3, from: 0, isShort: true }],
  [50, true, 2, 120, { pages: 5, from: 26, to: 50, total: 120, isShort: false }],
  [50, true, 2, 40, { pages: 3, total: undefined }],
  [30, false, 9, 99, { page: 2, pages: 2, to: 30, total: 30 }],
])(
  "finds the page for %i items, more: %s, page %i, total %s",
  (length, hasMore, requestedPage, knownTotal, page) => {
    expect(getFeedPage(Array.from({ length }), hasMore, requestedPage, knownTotal)).toMatchObject(page);
  },
);
