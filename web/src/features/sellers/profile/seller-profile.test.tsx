/*
 * Checks the seller profile by opening real pages against a simulated service and counting the
 * refresh requests they send. Most cases guard against duplicate paid fetches, lost lists and
 * failures that look like empty results. Two tables test the pure helpers for initials and price
 * changes directly. Page tests usually start with openSeller, then change the service through
 * faults or held responses before the step they examine.
 */
import { expect, test } from "vitest";
import { NOW, openPage, type PageOptions } from "#testing/open-page.tsx";
import { profileInitials } from "../parts/initials.ts";
import { formatPriceChange } from "./seller-profile.ts";

/**
 * Matches profile and storefront refreshes alike, since both use the same endpoint; only the
 * storefront flag in the body tells them apart.
 */
const REFRESH = "POST /keepa/discover/sellers/*/refresh";

/** Opens the seller at this position in the sample data. Sellers from position 200 on aren't in the directory. */
async function openSeller(index: number, tab = "", options?: PageOptions) {
  // Another page is opened first because the seller's ID must be read from the sample data before
  // its address can be built.
  const page = await openPage("/sellers/compare", options);
  const { id } = page.control.service.world.sellers[index]!;
  // The lower-case ID also exercises the upper-casing in SellerProfilePage. An empty tab value
  // falls back to the overview.
  await page.go(`/sellers/${id.toLowerCase()}?tab=${tab}`);
  const openTab = async (name: string) => {
    await page.user.click(page.main.getByRole("tab", { name }));
    await page.waitUntilSettled();
  };
  return { ...page, id, openTab };
}

// The ID is A1B2 in each row. A title without letters or digits, and the title "Seller A1B2", both
// give "1B", the ID's last two characters.
test.each([
  ["Acme Goods", "AG"],
  ["acme", "AC"],
  ["-- !", "1B"],
  ["Seller A1B2", "1B"],
])("%s has the initials %s", (title, initials) => {
  expect(profileInitials(title, "A1B2")).toBe(initials);
});

// Numeric strings count as prices: from 10 to "12" is 2 / 10, or +20.0%. A zero starting price, an
// unchanged price and unreadable text give null.
test.each([
  [10, "12", "+20.0%"],
  [10, 8, "-20.0%"],
  [0, 5, null],
  [10, 10, null],
  [10, "n/a", null],
])("shows a price change from %s to %s as %s", (old, now, expected) => {
  expect(formatPriceChange(old, now)).toBe(expected);
});

// The list is held in component state rather than in the research query, so it can outlive failed
// refetches of that query.
test("fetches the profile and the storefront once each, and keeps the list after a failed refetch", async () => {
  const page = await openSeller(250, "products");
  await page.main.findByText(/ASINs Keepa saw this seller offering \(freshest/);
  await page.openTab("Tracking");
  page.control.fault({ path: `/keepa/discover/sellers/${page.id}`, status: 500, times: 2 });
  await page.user.click(page.main.getByRole("button", { name: "Track in Seller Tracking" }));
  await page.waitUntilSettled();
  await page.advanceTime(10_000);
  // This wording depends on storefront_monitored in the research, so waiting for it shows that
  // newer research arrived after the faults.
  await page.main.findByText(/is tracked with storefront monitoring \(Keepa\)\./);

  await page.openTab("Products");
  page.main.getByText(/ASINs Keepa saw this seller offering \(freshest/);
  // The profile request comes first, without the storefront, and the storefront request follows.
  expect(page.getRequests(REFRESH).map(({ body }) => body)).toEqual(
    [false, true].map((storefront) => ({ storefront, confirm: false })),
  );
});

// The button both opens the Products tab, which starts the fetch automatically, and starts it
// directly. The two triggers must still produce one storefront request.
test("Load storefront opens the list, and fetches it only once", async () => {
  const page = await openSeller(250);
  await page.press("Load storefront");
  await page.main.findByText(/ASINs Keepa saw this seller offering \(freshest/);
  expect(page.getRequests(REFRESH).map(({ body }) => body)).toEqual(
    [false, true].map((storefront) => ({ storefront, confirm: false })),
  );
});

test("leaving and returning doesn't start the same fetches again", async () => {
  const page = await openSeller(250);
  const { id } = page.control.service.world.sellers[251]!;
  // One hold for each fetch the Products tab starts, profile and storefront. Both are set before
  // navigating so the requests are still open when the page is left.
  const heldResponses = [page.holdResponse(REFRESH), page.holdResponse(REFRESH)];
  await page.go(`/sellers/${id}?tab=products`);
  await page.go(-1);
  await page.go(`/sellers/${id}?tab=products`);
  // The first request belongs to the seller opened at the start, so it is skipped. Two visits to
  // the other seller must add only two.
  expect(page.getRequests(REFRESH).slice(1)).toHaveLength(2);
  for (const response of heldResponses) await response.release();
  await page.main.findByText(/ASINs Keepa saw this seller offering \(freshest/);
});

// The path decodes to the ID "100%", which also checks that a percent sign survives routing.
test("fetches an unknown seller once, and shows the error", async () => {
  const page = await openPage("/sellers/100%25");
  page.main.getByText("Nothing about this seller yet");
  expect([page.getRequests(REFRESH).length, page.getToasts()]).toEqual([
    1,
    ["Keepa has never seen this seller."],
  ]);
});

test("doesn't show a failed request as an empty result", async () => {
  const page = await openSeller(250, "tracking", {
    layout: "aura",
    // The faults must exist before the first render, or the initial load of the observations would
    // succeed.
    beforeRender: ({ control }) => {
      control.fault({ path: "/sellers/*", status: 500 });
      control.fault({ path: "/keepa/competitors/storefront/events", status: 500 });
    },
  });
  // Tracking supplies the competitor ID without which the storefront changes query stays disabled.
  await page.user.click(await page.main.findByRole("button", { name: "Track in Seller Tracking" }));
  await page.openTab("Changes");
  page.main.getByText("Your Amazon connection · couldn't load");
  await page.main.findByText("Couldn't load the storefront changes.");
  page.control.clearFaults();
  for (const button of page.main.getAllByRole("button", { name: "Try again" })) await page.user.click(button);
  await page.main.findByText("No storefront changes in the last 90 days.");
  expect(page.main.queryByText(/couldn't load/i)).toBeNull();
});

test("a storefront change names its product", async () => {
  const page = await openSeller(250, "tracking");
  const change = {
    id: "1",
    kind: "removed",
    occurred_at: NOW,
    asin: "B0SB000001",
    title: "Steel Bottle",
    line: "No longer in the storefront.",
  };
  // A fault with status 200 serves as a canned response here.
  page.control.fault({ path: "/keepa/competitors/storefront/events", status: 200, body: [change] });
  await page.user.click(await page.main.findByRole("button", { name: "Track in Seller Tracking" }));
  await page.openTab("Changes");
  await page.main.findByText("B0SB000001 · Steel Bottle");
});

// The Products tab would normally start both fetches, but without Keepa neither automatic start is
// allowed.
test("fetches nothing without Keepa", async () => {
  const page = await openSeller(1, "products", { workspace: "quiet" });
  page.main.getByText("Not available for this workspace yet.");
  expect([...page.getRequests(REFRESH), ...page.getRequests("GET /keepa/competitors/*")]).toEqual([]);
});

test("treats lists that are missing from the observations as empty", async () => {
  // Brands are null while the other lists are absent, so both forms of a missing list are covered.
  const body = { summary: { products: 1, brands: 1 }, brands: null };
  const page = await openSeller(0, "", {
    beforeRender: ({ control }) => control.fault({ path: "/sellers/*", status: 200, body }),
  });
  for (const text of ["No brand data.", "No category data.", "No price changes observed."])
    page.main.getByText(text);
});
