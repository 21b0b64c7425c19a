/*
 * Tests the seller finder at two levels. The first tests call the form and paging functions
 * directly, to check how typed text becomes a request body and when two searches count as the
 * same. The others open the whole page against a simulated service, act through labels and
 * buttons, and then read the recorded requests, toasts and address. Faults and held responses are
 * set up before the action that triggers the request, or the normal answer would arrive instead.
 */
import { fireEvent, render, screen, within } from "@testing-library/react";
import { expect, test } from "vitest";
import type { SavedItem } from "#core/api/records/sourcing.ts";
import { matchSavedItems } from "#features/sourcing/saved-items.ts";
import { openPage } from "#testing/open-page.tsx";
import { signInAgain } from "#testing/sign-in-again.ts";
import { readSellerFinderQuery, sellerFinderLink } from "../seller-search.ts";
import {
  getOlderSearchKey,
  hasSellerCriteria,
  SELLER_FINDER_DEFAULTS,
  sellerFinderFormOf,
  sellerSearchBody,
  toSavedSellerSearch,
} from "./finder-form.ts";
import { countSearchPages } from "./search-page.ts";
import { SellerSearchTokenLine } from "./search-results.tsx";

const SEARCH = "POST /keepa/discover/sellers/search";
const LOOKUP = "POST /keepa/discover/sellers/lookup";
type Page = Awaited<ReturnType<typeof openPage>>;

/**
 * Fills in the fields that a test leaves out, so each case only lists the values it's about.
 */
const createBody = (form: object) => sellerSearchBody("", { ...SELLER_FINDER_DEFAULTS, ...form });
/**
 * Gives three sellers that the simulated service knows, so looking them up yields profiles.
 */
const getSellerIds = (page: Page) => page.control.service.world.sellers.slice(200, 203).map(({ id }) => id);
const press = (page: Page, name: string) => page.user.click(screen.getByRole("button", { name }));

/**
 * Sets the whole value with one change event, which replaces earlier text and lets a test submit
 * several searches in a row.
 */
async function submit(page: Page, value: string) {
  fireEvent.change(page.main.getByLabelText("Seller name, ID or storefront link"), { target: { value } });
  await press(page, "Search");
}

// The cases cover the conversions: 92.5 is rounded to 93, "1,000" loses its separator, countries
// become lower case and seller IDs upper case. A comma separates list entries, so "Otter & Pine,
// Inc" is sent as two brands.
test.each([
  [
    { minRating: "92.5", minRatingCount: "1,000", minBuybox: "%" },
    { min_rating: 93, min_rating_count: 1000, min_buybox_rate: 0 },
  ],
  [
    { countries: "US, GB, -CN", competitorsOf: "a1b2c3d4e5" },
    { countries: ["us", "gb", "-cn"], competitors_of: ["A1B2C3D4E5"] },
  ],
  [
    { brands: "Otter & Pine, Inc", fba: "no", perPage: "100" },
    { brands: ["Otter & Pine", "Inc"], has_fba: false, per_page: 100 },
  ],
])("sends %j as %j, and restores it from a saved search", (form, expected) => {
  const body = createBody(form);
  expect(body).toMatchObject(expected);
  // Goes the full way round, from body to saved query to form and back to a body. A field that is
  // forgotten in either direction makes the two bodies differ.
  expect(createBody(sellerFinderFormOf(readSellerFinderQuery(body)!))).toEqual(body);
});

// `activeOnly` is switched off in both cases because it counts as a filter by itself and would
// hide the result. `fba: "no"` has to count although it's sent as false.
test("a sort order doesn't count as a filter", () => {
  expect(hasSellerCriteria(createBody({ activeOnly: false, order: "asc" }))).toBe(false);
  expect(hasSellerCriteria(createBody({ activeOnly: false, fba: "no" }))).toBe(true);
});

// The two searches differ only in the seller ID, which comes after the point where the older key
// is cut off.
test("only marks a search as saved if that exact search was saved, even under the older, shorter key", () => {
  const [one, other] = ["A1AAAAAAAAAAA", "A1BBBBBBBBBBB"].map((competitorsOf) =>
    createBody({ competitorsOf }),
  );
  // Stores the first search under the given key, with its data unchanged, so the data can still
  // tell the searches apart when the keys can't.
  const createSavedItems = (entity_key: string) => [
    { ...toSavedSellerSearch(one!), entity_key, mine: true } as SavedItem,
  ];
  const countMatches = (saved: SavedItem[], body: typeof one) =>
    matchSavedItems(saved, toSavedSellerSearch(body!), [getOlderSearchKey(body!)]).length;
  // Makes sure that the keys really collide; otherwise the check below would prove nothing about
  // shared keys.
  expect(getOlderSearchKey(one!)).toBe(getOlderSearchKey(other!));
  for (const key of [toSavedSellerSearch(one!).entity_key, getOlderSearchKey(one!)])
    expect([countMatches(createSavedItems(key), one), countMatches(createSavedItems(key), other)]).toEqual([
      1, 0,
    ]);
});

test("pages end at 10,000 sellers, and a missing token count is shown as 0", () => {
  // 25,000 sellers would fill 250 pages of 100, but 100 pages already reach the limit. 101 sellers
  // need a second page, and an unknown total gives no pages.
  expect([25_000, 101, null].map((total) => countSearchPages({ total, per_page: 100 }))).toEqual([100, 2, 0]);
  render(<SellerSearchTokenLine tokens={{ finder_consumed: 2, cached: true, tokens_left: 4980 }} />);
  screen.getByText(
    "Keepa tokens: 2 used (search 2, from cache, profiles 0, 0 already in your database) · 4,980 left",
  );
});

test("paging continues the search on screen, and the database is refetched after a search", async () => {
  // Starting on the database tab loads the directory once, which is the first of the two requests
  // counted at the end.
  const page = await openPage("/sellers?tab=database");
  const search = "/keepa/discover/sellers/search";
  await page.user.click(page.main.getByRole("tab", { name: "Find sellers" }));
  // Fetches a real answer for "a" to build the fault from, so that only its total has to be
  // changed.
  const searchPage = await page.callService<object>(`POST ${search}`, {
    ...sellerSearchBody("a", SELLER_FINDER_DEFAULTS),
    confirm: true,
  });
  // At 50 per page, a total of 120 makes three pages, so there is a next page to go to.
  page.control.fault({ path: search, status: 200, body: { ...searchPage, total: 120 }, times: 1 });
  await submit(page, "a");
  await page.waitUntilSettled();
  // The failed search for "zzz" leaves the results of "a" on screen while the field already holds
  // the new text. "Next" must follow the results, not the field.
  page.control.fault({ path: search, status: 500, times: 1 });
  await submit(page, "zzz");
  await page.waitUntilSettled();
  await press(page, "Next");
  await page.waitUntilSettled();
  expect(page.getRequests(SEARCH).map(({ body }) => [Object(body).search, Object(body).page])).toEqual([
    ["a", 0],
    ["zzz", 0],
    ["a", 1],
  ]);
  await press(page, "Cancel");
  await page.user.click(page.main.getByRole("tab", { name: "Sellers you've found" }));
  await page.waitUntilSettled();
  expect(page.getRequests("GET /keepa/discover/sellers/directory")).toHaveLength(2);
});

// The spaces separate three entries: two kinds of links and an ID without a profile. They are sent
// exactly as typed, in one request.
test("looks up different kinds of links as typed, and rows still show tracking after a change of tabs", async () => {
  const page = await openPage("/sellers");
  const [a, b] = getSellerIds(page);
  const inputs = [`https://www.amazon.com/s?me=${a}`, `amazon.de/shops/${b}`, "A000000000"];
  await submit(page, inputs.join(" "));
  await page.main.findByText("1 entry without a Keepa profile");
  expect(page.getRequests(LOOKUP).map(({ body }) => body)).toEqual([{ inputs, confirm: false }]);

  await page.user.click(page.main.getByLabelText("Select all sellers"));
  await press(page, "Track selected");
  await page.waitUntilSettled();
  await page.user.click(page.main.getByRole("tab", { name: "Competing on your products" }));
  await page.waitUntilSettled();
  await page.user.click(page.main.getByRole("tab", { name: "Find sellers" }));
  // The rows were removed with the tab, so the tracking link shows that both the results and the
  // tracked state outlive it.
  await page.main.findByRole("link", { name: `Open tracking for ${a}` });
  expect(page.getAddress()).toBe("/sellers");
  expect(page.getToasts()).toEqual(["2 sellers added to Seller Tracking"]);
});

test("a seller that couldn't be tracked can be tried again", async () => {
  const page = await openPage("/sellers");
  const [input] = getSellerIds(page);
  // The import itself succeeds with status 200 but skips the seller, so the reason has to be read
  // from the `skipped` list.
  const skipped = [{ line: 1, input, status: "invalid", reason: "The limit is reached." }];
  page.control.fault({
    path: "/keepa/competitors/import",
    status: 200,
    body: { created: 0, updated: 0, competitor_ids: [], skipped },
  });
  await submit(page, input!);
  const button = await page.main.findByRole("button", { name: /^Track / });
  await page.user.click(button);
  await page.waitUntilSettled();
  expect([page.getToasts(), button.textContent]).toEqual([[`${input}: The limit is reached.`], "Track"]);
});

// The saved category has only an ID, which is why its button reads "Remove 123". Typing "x" after
// the restored 90 gives "90x", which isn't a number.
test("fills in a saved search, and an invalid number blocks any search, even for ASINs", async () => {
  const page = await openPage(sellerFinderLink({ root_categories: [123], min_rating: 90 }));
  page.main.getByRole("button", { name: "Remove 123" });
  await page.user.type(page.main.getByLabelText("Min rating %"), "x");
  await press(page, "Filters");
  await submit(page, "B0SB000001,0123456789");
  page.main.getByText(/^Fix the highlighted filter:/);
  expect(document.activeElement).toBe(page.main.getByLabelText("Min rating %"));
  expect(document.activeElement?.getAttribute("aria-invalid")).toBe("true");

  await press(page, "Reset filters");
  expect(page.main.getByLabelText("Min rating %")).toHaveProperty("value", "");
  await press(page, "Search");
  // Resetting the filters keeps the search text. As it holds only ASINs, the next search moves
  // them to the products mode, one per line, and sends no discovery request yet.
  expect(page.main.getByLabelText("ASINs")).toHaveProperty("value", "B0SB000001\n0123456789");
  expect(page.getRequests("POST /keepa/discover/*")).toEqual([]);
  await press(page, "Find sellers");
  await page.main.findAllByText(/Buy Box share/);
});

test("ignores a lookup that finishes after a newer search", async () => {
  const page = await openPage("/sellers");
  const lookup = page.holdResponse(LOOKUP);
  await submit(page, getSellerIds(page)[0]!);
  await page.user.click(page.main.getByRole("radio", { name: "Brand" }));
  await page.user.type(page.main.getByRole("textbox", { name: "From a brand" }), "No such brand{Enter}");
  await page.main.findByText("0 sellers match");
  // The older lookup is answered only after the brand search is on screen, and its sellers must
  // not replace the empty result.
  await lookup.release();
  page.main.getByText("No sellers on this page");
});

test("the selection keeps its order across pages, and the checkbox in the header clears all of it", async () => {
  const page = await openPage("/sellers");
  const getResults = () => within(page.main.getByLabelText("Search results"));
  // A search may ask for confirmation before it runs. `queryByText` returns null if it doesn't, so
  // the helper works in both cases.
  const runSearch = async () => {
    await page.waitUntilSettled();
    const confirmButton = screen.queryByText("Run");
    if (confirmButton) await page.user.click(confirmButton);
    await page.waitUntilSettled();
  };
  // Returns the ID from the row's link, because the test can't know in advance which seller is in
  // that row.
  const selectSeller = async () => {
    const box = getResults().getAllByLabelText(/^Select /)[3]!;
    await page.user.click(box);
    return box.closest("tr")!.querySelector("a")!.pathname.split("/").at(-1);
  };
  await submit(page, "");
  await runSearch();
  const first = await selectSeller();
  await page.user.click(getResults().getByText("Next"));
  await runSearch();
  expect(page.getRequests(SEARCH).at(-1)?.body).toMatchObject({ page: 1 });
  const second = await selectSeller();
  // The IDs are in the order of selection, with the one from the first page still included.
  expect(getResults().getByText("Compare").getAttribute("href")).toBe(
    `/sellers/compare?ids=${first},${second}`,
  );
  await page.user.click(getResults().getByLabelText("Select all sellers"));
  getResults().getByText("50 selected");
  // The second click also drops the seller selected on the first page, so the whole selection bar
  // disappears.
  await page.user.click(getResults().getByLabelText("Select all sellers"));
  expect(getResults().queryByLabelText("Selected sellers")).toBeNull();
});

test("without Keepa, the view starts with Amazon's current offers", async () => {
  const page = await openPage("/sellers", { workspace: "quiet" });
  // Only the two modes that work without Keepa are left, and the products mode is already open.
  expect(page.main.getAllByRole("radio")).toHaveLength(2);
  // The lower-case ASIN is accepted and checked, the second can't be checked, and "word" isn't
  // counted as a product.
  await page.user.type(page.main.getByLabelText("ASINs"), "b0sb000001 B0NOTHERE0 word");
  await press(page, "Find sellers");
  await page.main.findByText(/Checked 1 product; 1 couldn't be checked\.$/);
});

test("choosing a category searches with only that filter", async () => {
  const page = await openPage("/sellers");
  await page.user.click(page.main.getByText("Category"));
  await page.user.type(page.main.getByLabelText("Find a category"), "toys & games{Enter}");
  await page.user.click(await page.main.findByRole("button", { name: /^Toys & Games/ }));
  await page.waitUntilSettled();
  const { id } = page.control.service.world.categories.find(({ name }) => name === "Toys & Games")!;
  // Compares the whole body, so a filter left over from the form would fail the test.
  expect(page.getRequests(SEARCH)[0]?.body).toEqual(createBody({ categories: [{ id }] }));
});

test("only shows the latest of several errors, and none after a success", async () => {
  const page = await openPage("/sellers");
  // A response with status 200 and an empty body also has to end in an error. The count stays at
  // one after the second failure, so the new message replaces the old one.
  for (const status of [200, 500]) {
    page.control.fault({ path: "/keepa/discover/sellers/lookup", status, body: {}, times: 1 });
    await submit(page, getSellerIds(page)[0]!);
    await page.advanceTime(100);
    expect(page.getToasts()).toHaveLength(1);
  }
  await press(page, "Search");
  await page.advanceTime(100);
  expect(page.getToasts()).toEqual([]);
});

test("an unfinished search comes back with its filters visible after the user signs in again", async () => {
  const page = await openPage("/sellers");
  await press(page, "Filters");
  const getRatingField = () => screen.getByLabelText<HTMLInputElement>("Min rating %");
  await page.user.type(getRatingField(), "90");
  await page.waitUntilSettled();
  // "Filters" isn't pressed again after this, so the field is only found if the filters come back
  // open.
  await signInAgain(page);
  expect(getRatingField().value).toBe("90");
});
