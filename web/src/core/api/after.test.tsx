/*
 * Checks that a change made on one page leaves no outdated data in the query cache for the others.
 * The test opens many pages in one app to fill the cache, then submits one form after another.
 * After each, `findOutdatedQueries` fetches the cached queries again and compares the answers. A
 * key in its result means that a write changed data without marking that query as invalid.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { APP_ROUTE_PATTERNS } from "#shared/app-routes.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";
import type { InventoryEligibilityList } from "./records/eligibility.ts";
import type { ListingList } from "./records/listings.ts";
import type { RepricerDashboard } from "./records/repricer.ts";
import type { StorefrontFeedPage, TrackedSeller } from "./records/seller-tracking.ts";

/** Serializes a response without its times and sources, because they change on their own. */
const serializeData = (answer: unknown) =>
  JSON.stringify(answer, (name, value) =>
    name === "provenance" || /^\d{4}-\d\d-\d\dT/.test(value) ? undefined : value,
  );

/** Returns the keys of cached responses that count as fresh, although the service would respond differently now. */
async function findOutdatedQueries({ cache }: OpenPage): Promise<string[]> {
  const outdatedKeys: string[] = [];
  for (const query of cache.getQueryCache().getAll()) {
    const { data, isInvalidated } = query.state;
    const isLeftOut = query.meta?.hasCost || ["keepa", "audit-logs"].includes(`${query.queryKey[0]}`);
    // An invalidated query may hold old data, because it is already marked for another fetch.
    if (isLeftOut || isInvalidated || data === undefined) continue;
    // The fetch also updates the cache, so a difference is reported for one change and not again
    // for the next.
    const now = await act(() => query.fetch());
    if (serializeData(now) !== serializeData(data)) outdatedKeys.push(query.queryKey.join(" "));
  }
  return outdatedKeys;
}

test("after a change on one page, no other page shows old data", async () => {
  const page = await openPage("/settings/about");
  const { callService } = page;
  const repriced = await callService<RepricerDashboard>(
    "GET /repricer/dashboard?channel=amazon&enabled=true",
  );
  // The price and cost changes use an offer that is being repriced, so they affect the repricer's
  // pages too.
  const { sku, settings_id } = repriced.items[0]!;
  const [listing] = (await callService<ListingList>(`GET /listings?q=${sku}`)).items;
  const feed = await callService<StorefrontFeedPage>("GET /keepa/competitors/storefront/feed");
  // Takes two different products that are neither leads nor watched, so that adding them really
  // changes something.
  const [lead, watched] = feed.items.filter((it) => !it.in_leads && !it.in_watchlist);
  const [seller] = await callService<TrackedSeller[]>("GET /keepa/competitors");
  const checks = await callService<InventoryEligibilityList>("GET /ungating/inventory");
  const unchecked = checks.items.find((it) => !it.fresh && it.asin !== listing!.asin);

  const changes: [address: string, fields: Record<string, string>, button: string, says: RegExp][] = [
    [`/listings?listing=${listing!.id}`, { Price: "31.49" }, "Change price on Amazon", /^Amazon accepted/],
    [`/inventory?sku=${sku}&tab=costs`, { Units: "5", "Unit cost": "11.11" }, "Add buy cost", /added$/],
    [`/research/${lead!.asin}`, {}, "Save as lead", /^Saved/],
    ["/watchlists", { ASIN: watched!.asin }, "Add product", /^Watching/],
    [`/competitors/${seller!.id}?tab=settings`, { "Your name for this seller": "Rival" }, "Save", /^Saved/],
    ["/settings", { "Minimum profit ($)": "12" }, "Save changes", /saved/],
  ];
  // Leaves out routes with parameters and the pages below `/settings/`, but keeps `/settings`
  // itself.
  const lists = APP_ROUTE_PATTERNS.filter((route) => !/:|^\/settings\//.test(route));
  const records = [`/repricer/listings/${settings_id}`, `/sellers/${seller!.seller_id}`];
  // Open the `/research` page last, because it runs an analysis, which changes data too.
  for (const address of [...lists, ...changes.map(([it]) => it), ...records, `/research/${unchecked!.asin}`])
    await page.go(address);
  // Makes sure that the cache is current before the first change, which would otherwise be blamed
  // for earlier differences.
  expect(await findOutdatedQueries(page)).toEqual([]);

  for (const [address, fields, button, says] of changes) {
    await page.go(address);
    for (const [label, value] of Object.entries(fields))
      fireEvent.change(screen.getAllByLabelText(label).at(-1)!, { target: { value } });
    // A text can occur more than once on a page, so the last match is used, as for the fields.
    await page.user.click(screen.getAllByText(button, { selector: "button" }).at(-1)!);
    await page.waitUntilSettled();
    // Proves that the write went through. Without it, a form that did nothing would pass the next
    // check.
    expect(page.getToasts().at(-1)).toMatch(says);
    // A soft assertion lets the remaining changes run, and the button's text tells which one
    // failed.
    expect.soft(await findOutdatedQueries(page), button).toEqual([]);
  }
});
