/*
 * Checks the ranking and ID parsing as plain functions, then the whole page through its address.
 * The page test starts with too many sellers and goes on to add and remove one.
 */
import { expect, test } from "vitest";
import { openPage } from "#testing/open-page.tsx";
import { getVisibleGroups, highestValueSellers, sellerIdsFromText } from "./comparison.ts";

// Equal ratings and a single known rating give no highest seller, while a tie above a lower rating
// marks both sellers.
test.each([
  [[12, 12], []],
  [
    [12, 12, 7],
    [0, 1],
  ],
  [[12, null], []],
  [[97.6, null, 98.2], [2]],
])("in the ratings %j, the highest are at %j", (ratings, expected) => {
  // The sellers can share one ID because the result is a set of positions.
  const sellers = ratings.map((rating_pct) => ({
    seller_id: "A",
    keepa: { seller_id: "A", name: null, rating_pct },
    tracked_storefront_asins: null,
  }));
  const rows = getVisibleGroups(sellers).flatMap((group) => group.rows);
  expect(rows.map(({ label }) => label)).toEqual(["Positive rating"]);
  expect([...highestValueSellers(rows[0]!, sellers)]).toEqual(expected);
});

test("finds seller IDs in every kind of link, and ignores names", () => {
  const links = ["Seller", "me", "merchant", "smid"].map((name, n) => `amazon.com/x?${name}=a12345678${n}`);
  expect(sellerIdsFromText(`acme ${links.join(",")}`)).toEqual([0, 1, 2, 3].map((n) => `A12345678${n}`));
});

// The stray % in the address adds a seventh entry, and the page must still open and show the
// limit.
test("six sellers send no request, and adding or removing a seller changes the address", async () => {
  const ids = [0, 1, 2, 3, 4, 5].map((n) => `A12345678${n}`);
  const page = await openPage(`/sellers/compare?ids=${ids},%`);
  page.main.getByText("Up to 5 sellers at a time.");
  expect(page.getRequests("POST /keepa/discover/*")).toEqual([]);

  // Two sellers are the minimum, so the remove links appear once the third is added.
  await page.go(`/sellers/compare?ids=${ids[0]},${ids[1]}`);
  expect(page.main.queryByLabelText(/^Remove/)).toBeNull();
  await page.user.type(page.main.getByLabelText("Seller ID to add"), `${ids[2]}{Enter}`);
  await page.user.click(await page.main.findByLabelText(`Remove ${ids[0]} from the comparison`));
  await page.waitUntilSettled();
  expect(page.getAddress()).toBe(`/sellers/compare?ids=${ids[1]},${ids[2]}`);
});
