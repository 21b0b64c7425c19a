/*
 * Exercises the seller endpoints through a test service, from paid Keepa searches, lookups and
 * refreshes to the list of sellers that the workspace observed itself. The checks compare two
 * views of the same data: a search with its repeat, token use before and after a request, or a
 * list row with the seller's own page. Steps within a test depend on their order, because caches
 * and the clock carry over from one request to the next. Time moves only when a test advances the
 * clock.
 */
import { expect, test } from "vitest";
import type * as Api from "#core/api/records/sellers.ts";
import { getTokenUses } from "#service/kernel/tokens.ts";
import { testService } from "#service/testing.ts";
import { sumBy } from "#shared/arithmetic.ts";

const { fetchBody, sendRequest, control, getWorkspace, getWorld } = testService();
const SELLERS = "/keepa/discover/sellers";
/**
 * Confirms the cost up front, because a search without `confirm` is answered with 409. The body is
 * spread last, so a caller could still override the confirmation.
 */
const search = (body: object) =>
  fetchBody<Api.SellerSearchPage>(`POST ${SELLERS}/search`, { body: { confirm: true, ...body } });

test("a search asks for confirmation, only costs tokens once, and adds its sellers to the directory", async () => {
  // Shared by all three requests, so that the last one repeats exactly the query that was paid
  // for.
  const body = { sort: "currentRatingCount", order: "asc" };
  expect((await sendRequest(`POST ${SELLERS}/search`, { body })).status).toBe(409);
  const { items, tokens } = await search(body);
  // A profile is either paid for or taken from the cache, so how the 50 split between the two
  // doesn't matter here.
  expect(tokens.profiles_consumed! + tokens.profiles_cached!).toBe(50);
  expect((await search(body)).tokens).toMatchObject({
    cached: true,
    finder_consumed: 0,
    profiles_consumed: 0,
  });
  const directory = await fetchBody<Api.SellerDirectoryPage>(`GET ${SELLERS}/directory`);
  // The directory may hold other sellers too, in any order, but each seller found must appear
  // there with identical fields.
  expect(directory.items).toEqual(expect.arrayContaining(items));
});

// Each case pairs a query with a check that a returned row must pass. A leading minus excludes a
// country. The storefront check accepts 10 to 12: 10 is 1 away from 11 and passes, while 13 is 2
// away and fails.
test.each<[Api.SellerFinderQuery, (row: Api.KeepaSellerProfile) => boolean]>([
  [{ countries: ["-us"] }, (row) => row.country !== "US"],
  [{ countries: ["gb", "ca"] }, (row) => /GB|CA/.test(String(row.country))],
  [{ min_rating: 99, min_ratings_30d: 20 }, (row) => row.rating_pct! >= 99 && row.ratings_30d! >= 20],
  [{ min_storefront: 10, max_storefront: 12 }, (row) => Math.abs(row.storefront_asins! - 11) <= 1],
  [{ min_buybox_rate: 20 }, (row) => row.buybox_new_rate! >= 20],
])("filters sellers by %j", async (query, matches) => {
  const { items } = await search(query);
  // Without this, a filter that matched nothing would pass the next check.
  expect(items).not.toEqual([]);
  expect(items.filter((row) => !matches(row))).toEqual([]);
});

test("a lookup accepts every kind of link, and is blocked without Keepa", async () => {
  const { id } = getWorld().sellers[9]!;
  // The ID is in lower case, so these also prove that case doesn't matter. One link has another
  // parameter before the seller, and one contains an ASIN that mustn't be mistaken for the seller.
  const links = ["sp?seller=", "s?me=", "s?k=a&merchant=", "dp/B0SB000001?smid=", "shops/"].map(
    (path) => `https://www.amazon.co.uk/${path}${id.toLowerCase()}`,
  );
  const getStatuses = async (inputs: string[], workspace?: "quiet") =>
    (
      await fetchBody<Api.SellerLookupResult>(`POST ${SELLERS}/lookup`, { body: { inputs }, in: workspace })
    ).rows.map(({ status }) => status);
  expect(await getStatuses(links)).toEqual(links.map(() => "found"));
  // One input that isn't an ID, Amazon's own seller ID, and one that looks like an ID but has no
  // Keepa record. The statuses must come back in the order of the inputs.
  expect(await getStatuses(["acme", "ATVPDKIKX0DER", "A000000000"])).toEqual([
    "invalid",
    "amazon",
    "not_in_keepa",
  ]);
  expect(await getStatuses([id], "quiet")).toEqual(["blocked"]);
});

test("refreshing only the profile keeps the storefront's history", async () => {
  const refresh = (storefront: boolean) =>
    fetchBody<Api.SellerRefreshResult>(`POST ${SELLERS}/${getWorld().sellers[1]!.id}/refresh`, {
      body: { storefront },
    });
  const first = await refresh(true);
  // The newest point in the history holds the product count that the same refresh reported.
  expect(first.profile.storefront_history?.at(-1)?.[1]).toBe(first.storefront_total);
  // A day passes, so a refresh that wrongly added a point for the new day would show up in the
  // comparison.
  control.advance(86_400_000);
  expect((await refresh(false)).profile.storefront_history).toEqual(first.profile.storefront_history);
});

test("a storefront costs tokens once per hour, and a profile every time", async () => {
  const getSpentTokens = () =>
    sumBy(
      getTokenUses(getWorkspace()).filter(({ purpose }) => purpose === "seller_research"),
      ({ tokens }) => tokens,
    );
  // Measures the cost as the growth of the workspace's recorded token use, so earlier spending
  // doesn't affect the result.
  const measureCost = async (storefront: boolean) => {
    const before = getSpentTokens();
    await fetchBody(`POST ${SELLERS}/${getWorld().sellers[1]!.id}/refresh`, { body: { storefront } });
    return getSpentTokens() - before;
  };
  // The array's elements are awaited one after another, so the second storefront refresh finds the
  // first one's result and costs 0, while both profile refreshes cost 1.
  expect([
    await measureCost(true),
    await measureCost(true),
    await measureCost(false),
    await measureCost(false),
  ]).toEqual([10, 0, 1, 1]);
  // Exactly one hour later the storefront must be paid for again, so the hour excludes its end.
  control.advance(3_600_000);
  expect(await measureCost(true)).toBe(10);
});

test("the figures on a seller's page match its row in the list", async () => {
  const { items } = await fetchBody<Api.ObservedSellerListPage>("GET /sellers?days=180&include_amazon=false");
  const { seller_id, products, offers, brands, shared_with_you } = items[0]!;
  const seller = await fetchBody<Api.ObservedSeller>(`GET /sellers/${seller_id}`);
  expect(seller.summary).toMatchObject({ products, offers, brands });
  // The page's daily counts must add up to the list's total for 180 days, although the page
  // request names no period.
  expect(seller.history?.reduce((sum, day) => sum + day.offers, 0)).toBe(offers);
  expect(seller.products?.filter((it) => it.in_your_inventory)).toHaveLength(shared_with_you!);
  // The same seller is unknown to a workspace that hasn't observed it.
  expect((await sendRequest(`GET /sellers/${seller_id}`, { in: "setup" })).status).toBe(404);
});
