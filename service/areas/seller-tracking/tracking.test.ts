/*
 * Tests seller tracking through the HTTP routes, against a test service whose clock the tests
 * control. The helpers below wrap one route each, and the tests track a seller or use the sample
 * ones, move the clock so that scheduled checks run, and compare what different routes then say.
 * Nothing calls the checking code directly, so a test also covers the scheduling, the stored state
 * and the responses. A request made before the clock moves often supplies the values that later
 * ones are compared with.
 */
import { expect, it, vi } from "vitest";
import type { NotificationPage } from "#core/api/records/notifications.ts";
import type {
  SellerImportPreview,
  SellerImportResult,
  StorefrontAsinPage,
  StorefrontCheck,
  StorefrontCheckResult,
  StorefrontCompare,
  StorefrontEvent,
  StorefrontFeedIds,
  StorefrontFeedPage,
  TrackedSeller,
  TrackedSellerDetail,
  TrackingOverview,
} from "#core/api/records/seller-tracking.ts";
import { DAY, HOUR, toIsoString, toUtcDay } from "#service/kernel/clock.ts";
import { testService } from "#service/testing.ts";
import { AMAZON } from "#service/world/sellers.ts";

const { fetchBody, sendRequest, control } = testService();

const ROOT = "/keepa/competitors";
const fetchSellers = (query = "") => fetchBody<TrackedSeller[]>(`GET ${ROOT}?${query}`);
const fetchOverview = () => fetchBody<TrackingOverview>(`GET ${ROOT}/overview`);
const fetchEvents = (query = "") => fetchBody<StorefrontEvent[]>(`GET ${ROOT}/storefront/events?${query}`);
const fetchChecks = (id: string) => fetchBody<StorefrontCheck[]>(`GET ${ROOT}/${id}/storefront/snapshots`);
const fetchFeed = (query: string) => fetchBody<StorefrontFeedPage>(`GET ${ROOT}/storefront/feed?${query}`);
const fetchPreview = (text: string) =>
  fetchBody<SellerImportPreview>(`POST ${ROOT}/import/preview`, { body: { text } });
/**
 * Takes the second seller of the simulated world, so the world needs at least two.
 */
const getLargestSeller = () => control.service.world.sellers[1]!;
/**
 * Tracks by the Amazon seller ID. The `id` in the response is the one of the new record, which the
 * other routes expect.
 */
const trackLargest = () =>
  fetchBody<TrackedSeller>(`POST ${ROOT}`, { body: { input: getLargestSeller().id } });
/**
 * Figures can be null, and then count as 0.
 */
const sum = (figures: (number | null)[]) => figures.reduce<number>((total, it) => total + (it ?? 0), 0);

it("shows the same figures in the overview, the list, the events, the checks and the feed", async () => {
  await fetchOverview();
  // Nine days are more than the seven that the figures cover, so events outside the window exist
  // as well and must not be counted.
  control.advance(9 * DAY);
  const [all, overview] = [await fetchSellers(), await fetchOverview()];
  // The overview's number of new products covers both kinds: products new to the storefront and
  // products that are new listings.
  const added = await fetchEvents("days=7&kind=sf_new&kind=sf_new_listing");
  // Makes sure that there are returned products, because the comparison below would otherwise not
  // show that they are left out of the new ones.
  expect((await fetchEvents("days=7&kind=sf_returned")).length).toBeGreaterThan(0);

  expect(overview.new_products_7d).toBeGreaterThan(0);
  expect([sum(all.map((it) => it.sf_new_7d)), added.length]).toEqual([
    overview.new_products_7d,
    overview.new_products_7d,
  ]);
  expect(await fetchEvents("days=7&kind=sf_removed")).toHaveLength(overview.removed_7d);
  expect((await fetchFeed("")).total).toBe(
    sum((await fetchSellers("mode=storefront")).map((it) => it.sf_asin_count)),
  );
  for (const { id } of all) {
    // The route returns the newest check first, so the list is reversed to start with the
    // baseline. Checks without a count are dropped, as they have no list to compare.
    const [baseline, ...later] = (await fetchChecks(id)).filter((it) => it.asin_count !== null).reverse();
    const comparison = await fetchBody<StorefrontCompare>(
      `GET ${ROOT}/${id}/storefront/compare?since=${baseline!.id}`,
    );
    // The changes must lead from the first count to the last: a baseline of 100 with 7 new and 3
    // removed products has to end at 104.
    expect(baseline!.asin_count! + comparison.new_asins.length - comparison.removed_asins.length).toBe(
      later.at(-1)!.asin_count,
    );
  }
});

it("decides by the product's own date whether a listing is new, even after a restart on another day", async () => {
  const listings = await fetchEvents("kind=sf_new_listing");
  expect(listings.length).toBeGreaterThan(0);
  // The events were read before the restart, and the products are looked up after it, so a listing
  // date that depended on the day of the start would no longer match.
  control.advance(3 * DAY);
  control.restart();
  const { world } = control.service;
  for (const { asin, details, occurred_at } of listings) {
    const { listedAt } = world.findProduct(asin!)!;
    expect(details?.listed_since).toBe(toIsoString(listedAt));
    // An event only counts as a new listing if the product was listed less than 30 days before it
    // was found.
    expect(Date.parse(occurred_at!) - listedAt).toBeLessThan(30 * DAY);
  }
});

it("still finds new listings after a year without checks, but only simulates the last days of it", async () => {
  // Reads the tracking data once at the starting date, so that the long break lies between two
  // requests.
  await fetchEvents("");
  control.advance(400 * DAY);
  let found = 0;
  // The clock moves a week after each request, and each request covers seven days, so the eight
  // windows follow one another.
  for (let weeks = 0; weeks < 8; weeks++, control.advance(7 * DAY))
    found += (await fetchEvents("kind=sf_new_listing&days=7")).length;
  expect(found).toBeGreaterThan(0);
  // Even a single check per day over the whole 400 days would exceed this bound, so it fails if
  // the break is simulated in full.
  expect((await fetchChecks((await fetchSellers())[0]!.id)).length).toBeLessThan(110);
});

it("names a new seller that a search has already found, and says when its first check runs", async () => {
  const { id, keepa_name, sf_next_check_at } = await trackLargest();
  expect(keepa_name).toBe(getLargestSeller().name);
  // Moves the clock exactly to the announced time, which for a new seller is a minute away, plus
  // 20 seconds for each seller still waiting for its first check.
  control.advance(Date.parse(sf_next_check_at!) - control.service.clock.now());
  // The expected array has one element, so this also fails if a second check has run.
  expect(await fetchChecks(id)).toMatchObject([{ observed_at: sf_next_check_at }]);
});

it("stores a baseline without notifying, then names the changes, and only reports confirmed removals", async () => {
  const { id, sf_baseline_at } = await trackLargest();
  // Set before the first check, so that every removal found later needs three confirmations.
  await fetchBody(`PATCH ${ROOT}/${id}`, { body: { prefs: { removal_confirmations: 3 } } });
  // Other tracked sellers can cause notifications too, so only those about this one are kept.
  const fetchNotifications = async () =>
    (await fetchBody<NotificationPage>("GET /keepa/notifications?limit=200")).items.filter(
      (it) => it.payload?.competitor_id === id,
    );
  control.advance(HOUR);
  // `sf_baseline_at` comes from the response to the tracking request, before any check, and
  // therefore has to be null. An hour later there is one check, the baseline, and still no
  // notification.
  expect([
    sf_baseline_at,
    (await fetchChecks(id)).map((it) => it.status),
    await fetchNotifications(),
  ]).toEqual([null, ["baseline"], []]);

  control.advance(6 * DAY);
  // Removals marked as `catch_up` are left out, because the expected number of missed checks is
  // only tested for the others.
  const removals = (await fetchEvents(`competitor_id=${id}&kind=sf_removed`)).filter(
    (it) => !it.details?.catch_up,
  );
  // The set holds each number once, so it shows that no removal was reported after fewer or more
  // than three checks.
  expect(new Set(removals.map((it) => it.details?.checks_missing))).toEqual(new Set([3]));
  const [notification] = await fetchNotifications();
  expect(notification).toMatchObject({ category: "competitors", link: `/competitors/${id}?tab=alerts` });
  // Finds an event from the same check by its time, which has to equal the time of the
  // notification. Events without an ASIN have no product title to look for.
  const [change] = (await fetchEvents(`competitor_id=${id}`)).filter(
    (it) => it.asin && it.occurred_at === notification!.created_at,
  );
  expect(notification!.body).toContain(`: “${change!.title}”`);
});

it.each([
  ["usual", []],
  ["bounce", ["Not sent by email: email to the address is paused."]],
])("notifies only by email, or in the app if that fails (%s)", async (mailbox, lines) => {
  // Sets how the simulated mailbox behaves, and has to come before the checks that send something.
  control.flip({ "notifications.email": mailbox });
  const { id } = await trackLargest();
  await fetchBody(`PATCH ${ROOT}/${id}`, { body: { prefs: { in_app: false, email: true } } });
  // The request comes before the clock moves, so there is one at the start of each of the three
  // days.
  for (let days = 0; days < 3; days++, control.advance(DAY)) await fetchSellers();
  const { items } = await fetchBody<NotificationPage>("GET /keepa/notifications?limit=200");
  const sellerNotifications = items.filter(({ payload }) => payload?.competitor_id === id);
  // The second line of the text says why no email was sent. In the usual case the expected list is
  // empty, which also shows that no notification about this seller appeared in the app.
  expect([...new Set(sellerNotifications.map(({ body }) => body!.split("\n")[1]))]).toEqual(lines);
});

it("compares slow changes of a price or storefront with the last reported value", async () => {
  const { id } = await trackLargest();
  const { world, clock } = control.service;
  // Keeps the real `getMarket` before it is replaced below. The mock would otherwise call itself
  // without end.
  const [{ getMarket }, today] = [world, toUtcDay(clock.now())];
  // Counts UTC days since the test began, and gives 0 for earlier times, so the simulated values
  // never fall below their start.
  const getDaysSince = (at = clock.now()) => Math.max(toUtcDay(at) - today, 0);
  // Thirty products are enough: the storefront starts with 20 and gains one per day.
  const listedProducts = world.getStorefront(getLargestSeller(), clock.now()).slice(0, 30);
  // Every product costs $38 on the first day and a dollar more on each day after, which is less
  // than the minimum change of $2 from one day to the next.
  vi.spyOn(world, "getMarket").mockImplementation((product, at) => ({
    ...getMarket(product, at),
    price: 38 + getDaysSince(at),
  }));
  vi.spyOn(world, "getStorefront").mockImplementation((_, at) =>
    listedProducts.slice(0, 20 + getDaysSince(at)),
  );
  // Each daily step is below its minimum, so the events expected below only appear if the
  // comparison is with the last reported value and not with the day before.
  const prefs = { alert_price: true, price_watch_limit: 1, count_change_min: 3, price_change_min_usd: "2" };
  await fetchBody(`PATCH ${ROOT}/${id}`, { body: { prefs } });
  for (let days = 0; days < 7; days++, control.advance(DAY)) await fetchSellers();
  // Events come newest first, and are reversed to read in the order in which they happened.
  const fetchEventLines = async (kind: string) =>
    (await fetchEvents(`competitor_id=${id}&kind=${kind}`)).map(({ line }) => line).reverse();
  expect(await fetchEventLines("sf_price")).toEqual([
    "The Buy Box rose 5%, from $38.00 to $40.00.",
    "The Buy Box rose 5%, from $40.00 to $42.00.",
  ]);
  // With a minimum of 3, the steps to 21 and 22 stay silent, and 23 is reported as growth from 20.
  // After that, 23 is the reference, so the next report is at 26.
  expect(await fetchEventLines("sf_count")).toEqual([
    "The storefront grew from 20 to 23 products.",
    "The storefront grew from 23 to 26 products.",
  ]);
});

it("leaves sellers overdue when the daily budget is used up, and catches up when it's raised", async () => {
  // A budget this small is used up before all sellers have had their turn, which leaves some of
  // them overdue.
  await fetchBody(`PUT ${ROOT}/settings`, { body: { storefront_daily_tokens: 20 } });
  control.advance(2 * DAY);
  const overview = await fetchOverview();
  expect([overview.budget_short, overview.storefront_on_schedule < overview.storefront]).toEqual([
    true,
    true,
  ]);

  // A million is above the maximum, so the service stores the maximum and says so with `clamped`,
  // instead of refusing the request.
  expect(await fetchBody(`PUT ${ROOT}/settings`, { body: { storefront_daily_tokens: 1e6 } })).toMatchObject({
    clamped: true,
    storefront_daily_tokens: overview.monitor_budget_cap,
  });
  // Gives the scheduled runs an hour to reach the overdue sellers under the new budget.
  control.advance(HOUR);
  expect(await fetchOverview()).toMatchObject({
    budget_short: false,
    storefront_on_schedule: overview.storefront,
  });
});

it.each(["usual", "always"])("checks on request, but not twice within minutes (jobs: %s)", async (jobs) => {
  control.flip({ jobs });
  const check = (id: string) => sendRequest<StorefrontCheckResult>(`POST ${ROOT}/${id}/storefront/check`);
  const { id } = await trackLargest();
  expect((await check(id)).body).toMatchObject({
    ran: true,
    snapshot: { status: "baseline", trigger: "manual" },
  });
  // The first check was complete and no time has passed since, so the second falls within the 15
  // minutes in which a repeat is refused.
  expect((await check(id)).status).toBe(409);

  // The ID has a valid format but belongs to no seller. Tracking accepts it, since only the format
  // is checked at that point, and the first check finds the problem.
  const unknownSeller = await fetchBody<TrackedSeller>(`POST ${ROOT}`, { body: { input: "A0000000000000" } });
  expect((await check(unknownSeller.id)).body).toMatchObject({
    ran: false,
    seller: { sf_status: "error", sf_last_error: "Keepa doesn't know a seller with this ID." },
  });
});

it("the pages of a version don't change while checks run", async () => {
  const { id } = await trackLargest();
  control.advance(HOUR);
  const fetchPage = (query = "") =>
    fetchBody<StorefrontAsinPage>(`GET ${ROOT}/${id}/storefront/asins?page_size=500${query}`);
  // Sent without `as_of`, so the service picks the version, which the later request then repeats.
  const first = await fetchPage();
  control.advance(10 * DAY);
  const getAsins = ({ items }: StorefrontAsinPage) => items.map(({ asin }) => asin);
  // The same version has to give the same products in the same order, although ten more days of
  // checks have run.
  expect(getAsins(await fetchPage(`&as_of=${first.as_of}`))).toEqual(getAsins(first));
  // Without `as_of` the page follows the newest check, and the higher total proves that the clock
  // really brought new products.
  expect((await fetchPage()).total).toBeGreaterThan(first.total);
});

it("only fills in details without confirmation if they are free", async () => {
  const { id } = await trackLargest();
  control.advance(HOUR);
  const { items } = await fetchFeed(`competitor_id=${id}&page_size=100`);
  const asins = items.filter((it) => it.details_stale).map((it) => it.asin);
  const fillDetails = (confirm: boolean) =>
    fetchBody(`POST ${ROOT}/storefront/details`, { body: { asins, confirm } });
  expect(asins.length).toBeGreaterThan(0);
  // The requests run one after the other, and the order matters: the unconfirmed one must change
  // nothing, so that the confirmed one still finds all the details to fill in.
  expect([await fillDetails(false), await fillDetails(true)]).toEqual([
    { updated: 0 },
    { updated: asins.length },
  ]);
  // The route for IDs isn't paged like the feed, so its first 100 entries have to match the feed's
  // first page, in the same order.
  const ids = await fetchBody<StorefrontFeedIds>(`GET ${ROOT}/storefront/feed/ids?competitor_id=${id}`);
  expect(ids.asins.slice(0, 100)).toEqual(items.map((it) => it.asin));
});

it("reads a pasted list, and imports the rows that are ready", async () => {
  const [known] = await fetchSellers();
  // Covers two sellers on one line, a link with a name after it, an empty line, a repeated ID in
  // other letter case, Amazon itself, a word that isn't an ID, and a tracked seller with a name,
  // tags and a note in tab-separated columns.
  const { rows } = await fetchPreview(
    `a1b2c3d4e5f6g7 amazon.com/shops/A2B2C3D4E5F6G7?ref=a\nhttps://www.amazon.com/s?me=A3B2C3D4E5F6G7, Appliances Inc\n\nA1B2C3D4E5F6G7,${AMAZON.id}\nnobody\n${known!.seller_id}\tOurs\tx;y\tA note`,
  );
  expect(rows.map(({ status, name }) => [status, name])).toEqual([
    ["ready", null],
    ["ready", null],
    ["ready", "Appliances Inc"],
    ["duplicate", null],
    ["amazon", null],
    ["invalid", null],
    ["already_tracked", "Ours"],
  ]);
  const result = await fetchBody<SellerImportResult>(`POST ${ROOT}/import`, {
    body: { rows, tags: ["z"], prefs: { email: true }, update_existing: true },
  });
  // The seven rows have to be accounted for: three are ready and created, the tracked one is
  // updated, and the duplicate, Amazon and the invalid entry are skipped.
  expect([result.created, result.updated, result.skipped.length]).toEqual([3, 1, 3]);
  // Tags add up: the seller's own come first, then "x" and "y" from its row, then "z" from the
  // request. Preferences that the request doesn't mention keep their values.
  expect((await fetchBody<TrackedSellerDetail>(`GET ${ROOT}/${known!.id}/detail`)).seller).toMatchObject({
    tags: [...known!.tags!, "x", "y", "z"],
    prefs: { ...known!.prefs, email: true },
  });
});

// "Adventures" is an A followed by nine letters, which fits the format of a seller ID, so only the
// separate test for words keeps it out.
it.each([
  ["Seller ID\nA1B2C3D4E5F6G7, Acme", [["ready", "Acme"]]],
  ["Name\tSeller ID\nAcme Tools\tA1B2C3D4E5F6G7", [["ready", "Acme Tools"]]],
  ['seller, name\nA1B2C3D4E5F6G7,"Acme, Inc"', [["ready", "Acme, Inc"]]],
  ["Adventures", [["invalid", null]]],
])("doesn't mistake a heading or a name for a seller in %j", async (text, expected) => {
  expect((await fetchPreview(text)).rows.map(({ status, name }) => [status, name])).toEqual(expected);
});

it("reads up to 500 entries of a file by its header, and stops importing at the seller limit", async () => {
  // Makes 501 different IDs of an A and 13 digits, one more than a file may contain.
  const lines = Array.from({ length: 501 }, (_, n) => `Shop ${n},A${String(n).padStart(13, "0")}`);
  const file = new File([["Name,Seller", ...lines].join("\n")], "sellers.csv");
  const requestOptions = { in: "setup" } as const;
  const { rows, room, truncated } = await fetchBody<SellerImportPreview>(`POST ${ROOT}/import/preview-file`, {
    body: file,
    ...requestOptions,
  });
  expect([rows.length, truncated, rows[0]]).toMatchObject([
    500,
    true,
    { line: 2, name: "Shop 0", status: "ready" },
  ]);
  // `room` is the number of sellers that still fit, so exactly that many are created and the rest
  // of the 500 are skipped.
  expect(await fetchBody(`POST ${ROOT}/import`, { body: { rows }, ...requestOptions })).toMatchObject({
    created: room,
    skipped: { length: 500 - room! },
  });
  // The import has filled the workspace, so tracking one more seller has to be refused.
  expect(
    (await sendRequest(`POST ${ROOT}`, { body: { input: getLargestSeller().id }, ...requestOptions })).status,
  ).toBe(409);
});

it("only counts the sellers that a bulk action changed, and refuses preferences that are out of range", async () => {
  const all = await fetchSellers();
  const ids = all.map(({ id }) => id);
  const runBulkAction = (action: string, more = {}) =>
    sendRequest(`POST ${ROOT}/bulk`, { body: { ids, action, ...more } });
  // Sellers that were already paused are selected too, but don't count as updated.
  expect((await runBulkAction("pause")).body).toEqual({
    updated: all.filter((it) => it.status === "active").length,
    removed: 0,
  });
  expect((await runBulkAction("set_prefs", { prefs: { removal_confirmations: 500 } })).status).toBe(422);
  // Removal reports its number in `removed` and leaves `updated` at 0.
  expect((await runBulkAction("remove")).body).toEqual({ updated: 0, removed: all.length });
  // Events and feed entries belong to the seller records, so none may be left once all sellers are
  // gone.
  expect([await fetchEvents(), (await fetchFeed("")).total]).toEqual([[], 0]);
});

it("deletes the alerts of a seller that is no longer tracked", async () => {
  const fetchNotifiedIds = async () =>
    (await fetchBody<NotificationPage>("GET /keepa/notifications?group=tracking&limit=200")).items.map(
      ({ payload }) => payload?.competitor_id,
    );
  const before = await fetchNotifiedIds();
  // The set reduces the alerts to distinct sellers. The test needs at least two of them with
  // alerts.
  const [first, second] = new Set(before);
  // Removes one seller by its own route and the other by a bulk action, since both have to delete
  // the alerts.
  await fetchBody(`DELETE ${ROOT}/${first}`);
  await fetchBody(`POST ${ROOT}/bulk`, { body: { ids: [second], action: "remove" } });
  // Alerts about the other sellers must stay, in the same order as before.
  expect(await fetchNotifiedIds()).toEqual(before.filter((id) => id !== first && id !== second));
});
