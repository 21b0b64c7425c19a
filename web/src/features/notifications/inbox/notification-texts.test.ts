/*
 * Checks the text helpers of the notification pages with plain values, without rendering a page:
 * link filtering, day headings, pager numbers and seller names.
 */
import { expect, test } from "vitest";
import { pageNumberList } from "#ui/table/pager.tsx";
import { addSellerNames } from "../seller-naming.ts";
import { groupNotificationsByDay, safeNotificationLink } from "./notification-facts.ts";

test("only accepts links to simple paths within the app", () => {
  const links = [
    "/",
    "/leads?status=Approved&a_b=1.5",
    "//evil",
    "https://a.example",
    "/Research/B0",
    "/a?q=a b",
    "/a?q=",
    "/a#b",
    "/a\n",
  ];
  expect(links.filter(safeNotificationLink)).toEqual(links.slice(0, 2));
});

test("groups by local day, and shows the year if it isn't the current one", () => {
  // The first date doubles as now. The second is just 65 minutes earlier but on the previous local
  // day, so it must be "Yesterday".
  const days = [
    new Date(2025, 0, 3, 0, 5),
    new Date(2025, 0, 2, 23),
    new Date(2025, 0, 1),
    new Date(2024, 11, 30),
  ];
  // "soon" can't be parsed as a date and must end up under its own heading.
  const rows = [...days.map((day) => day.toISOString()), "soon"].map((created_at) => ({ created_at }));
  expect(groupNotificationsByDay(rows, days[0]).map(({ label }) => label)).toEqual([
    "Today",
    "Yesterday",
    "Wed, Jan 1",
    "Mon, Dec 30, 2024",
    "Unknown date",
  ]);
});

test.each([
  [1, 7, "1,2,3,4,5,6,7"],
  [1, 10, "1,2,3,4,5,later,10"],
  [5, 10, "1,earlier,4,5,6,later,10"],
  [10, 10, "1,earlier,6,7,8,9,10"],
])("lists the page numbers for page %i of %i", (page, pages, numbers) => {
  expect(pageNumberList(page, pages).join()).toBe(numbers);
});

const ID = "A1B2C3D4E5F6";
const RECORD = "0a1b2c3d-0000-4000-a000-000000000000";
/**
 * The display name is just the seller ID in lower case, so the expected name is the other one,
 * "Acme".
 */
const SELLERS = [{ id: RECORD, seller_id: ID, display_name: ID.toLowerCase(), keepa_name: "Acme" }];

// The cases cover a name from the payload, trimmed; a record ID in the link, in upper case; and
// IDs in the text, where one already named or preceded by "X" stays as it is.
test.each([
  [{ payload: { seller_id: ID, seller_name: " Own " } }, { title: "Own: news", sellerId: ID }],
  [{ link: `/competitors/${RECORD.toUpperCase()}?tab=alerts` }, { title: "Acme: news", sellerId: ID }],
  [
    { body: `${ID}, Acme (${ID}), X${ID}` },
    { title: `Acme (${ID}): news`, body: `Acme (${ID}), Acme (${ID}), X${ID}` },
  ],
])("adds the names of sellers %#", (notification, expected) => {
  expect(addSellerNames({ title: `${ID}: news`, body: null, link: null, ...notification }, SELLERS)).toEqual({
    body: null,
    ...expected,
  });
});
