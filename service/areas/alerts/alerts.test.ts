/*
 * Tests price alerts, the watch on competitors' offers, and what both leave in notifications,
 * seller lists and watchlists. Most tests send requests to a test service: they set up a rule or
 * settings, move the clock forward or ask for a check, and read the result back through another
 * route. Some reach into the workspace's state or replace the world's prices, where exact numbers
 * matter. The two tests of compareOffers call it directly, with one offer watch that carries what
 * earlier checks saw into the next one.
 */
import { expect, test, vi } from "vitest";
import type {
  AlertRule,
  MonitoredProduct,
  OfferWatchCheckResult,
  OfferWatchSettings,
} from "#core/api/records/alerts.ts";
import type { NotificationPage, NotificationSettings } from "#core/api/records/notifications.ts";
import type { ObservedSellerListPage } from "#core/api/records/sellers.ts";
import type { Lead, Watchlist } from "#core/api/records/sourcing.ts";
import { getObservations } from "#service/areas/research/observations.ts";
import { getSimulatedFault } from "#service/areas/research/simulated-faults.ts";
import { isLead } from "#service/areas/sourcing/leads/leads.ts";
import { DAY, HOUR, toUtcDay } from "#service/kernel/clock.ts";
import { getAccount } from "#service/shop/account.ts";
import { isListed } from "#service/shop/sku.ts";
import { testService } from "#service/testing.ts";
import { AMAZON } from "#service/world/sellers.ts";
import { compareOffers } from "./offer-watch/compare.ts";
import { getOfferWatch } from "./offer-watch/state.ts";

const { fetchBody, sendRequest, control, getWorkspace, getWorld } = testService();

/**
 * The tests count notifications, so the page is large enough that older sample entries don't push
 * the new ones out.
 */
const fetchNotifications = async () =>
  (await fetchBody<NotificationPage>("GET /notifications?limit=200")).items;

test("a rule fires once per crossing, and again after an edit once its cooldown is over", async () => {
  const fields = { name: "Mine", asin: "B0SB000001", metric: "buy_box_price", operator: "gt", threshold: 1 };
  const { id } = await fetchBody<AlertRule>("POST /alerts/rules", { body: fields });
  const countNotifications = async () =>
    (await fetchNotifications()).filter(({ title }) => title === "Mine").length;
  await fetchBody("POST /alerts/evaluate");
  // Saving the same values again isn't an edit that makes the rule ready to fire: a day later
  // there is still one notification.
  await fetchBody(`PATCH /alerts/rules/${id}`, { body: fields });
  control.advance(24 * HOUR);
  expect(await countNotifications()).toBe(1);

  // The new threshold of 2 fires, since a day has passed since the first alert. The threshold of 3
  // makes the rule ready again, but at the same moment, so the cooldown holds it back.
  for (const threshold of [2, 3]) {
    await fetchBody(`PATCH /alerts/rules/${id}`, { body: { threshold } });
    await fetchBody("POST /alerts/evaluate");
  }
  expect(await countNotifications()).toBe(2);
  // The held-back alert isn't lost: it comes once the cooldown has run out, without another edit.
  control.advance(12 * HOUR);
  expect(await countNotifications()).toBe(3);
});

test("doesn't report that Amazon starts selling a product that it was already selling", async () => {
  // Amazon must already have a price here, so that there is no return to report.
  const { asin } = getWorld().products.find((it) => getWorld().getMarket(it).amazonPrice !== null)!;
  const event = { metric: "keepa_amazon_returns", operator: "gt", threshold: 0 };
  const { id } = await fetchBody<AlertRule>("POST /alerts/rules", { body: { name: "Mine", asin, ...event } });
  // The rule is turned off and on again with time in between. Its first look after the pause must
  // not take Amazon's offer for a new one.
  for (const enabled of [false, true]) {
    control.advance(12 * HOUR);
    await fetchBody(`PATCH /keepa/alerts/rules/${id}?enabled=${enabled}`);
  }
  control.advance(12 * HOUR);
  const rules = await fetchBody<AlertRule[]>("GET /keepa/alerts/rules");
  expect(rules.find((rule) => rule.id === id)).toMatchObject({ last_triggered_at: null });
});

test.each([
  ["reports a condition that is still true", "gt", 1, 2],
  ["ignores changes from while it was off", "change_pct", 1, 0],
])("a rule that is turned on again %s", async (_, operator, threshold, reportCount) => {
  const { id } = await fetchBody<AlertRule>("POST /alerts/rules", {
    body: { name: "Mine", asin: "B0SB000001", metric: "buy_box_price", operator, threshold },
  });
  const setEnabled = (enabled: boolean) => fetchBody(`PATCH /alerts/rules/${id}?enabled=${enabled}`);
  await fetchBody("POST /alerts/evaluate");
  await setEnabled(false);
  // Time passes while the rule is off. The "gt" rule looks at the present price alone and reports
  // a second time. The "change_pct" rule must start a new comparison when it is turned on, or it
  // would report the move of these 30 days.
  control.advance(30 * DAY);
  await setEnabled(true);
  await fetchBody("POST /alerts/evaluate");
  expect((await fetchNotifications()).filter(({ title }) => title === "Mine")).toHaveLength(reportCount);
});

test("a new rule says right away if it has no data to check", async () => {
  // The product must not be a lead, because a lead brings the cost from which a profit can be
  // worked out.
  const { asin } = getWorld().products.find(
    (it) => !getSimulatedFault(it) && !isLead(getWorkspace(), it.asin),
  )!;
  const rule = { name: "Mine", operator: "lt", threshold: 4 };
  const createdRules = await fetchBody<AlertRule[]>("POST /alerts/rules/batch", {
    body: { rule: { ...rule, metric: "profit" }, asins: [asin] },
  });
  // The missing value is noticed on creation, before any check has run, so there is a status but
  // no time of a check.
  expect(createdRules).toMatchObject([{ last_check_status: "no_value", last_checked_at: null }]);
  const other = await fetchBody("POST /alerts/rules", { body: { ...rule, metric: "offer_count", asin } });
  expect(other).toMatchObject({ last_check_status: null, last_check_detail: null });
});

test("an alert uses the same profit as a lead that is analyzed at the same time", async () => {
  // Neither setting is passed along with the lead or the rule. Both have to take them from the
  // workspace, or the two profits would differ.
  const criteria = { fbm_shipping_per_unit: "2", ranks_prices_timeframe: "avg90" };
  await fetchBody("PUT /settings/sourcing?scope=workspace", { body: criteria });
  const { asin } = getWorld().products.find(
    (it) => !getSimulatedFault(it) && !isLead(getWorkspace(), it.asin),
  )!;
  const lead = await fetchBody<Lead>("POST /leads", {
    body: { asin, acquisition_cost: 4, fulfillment: "FBM" },
  });
  // The threshold is so low that it plays no part; the test is about the value that the check
  // stores.
  const condition = { asin, metric: "profit", operator: "gt", threshold: -1000 };
  const { id } = await fetchBody<AlertRule>("POST /alerts/rules", { body: { name: "Mine", ...condition } });
  await fetchBody("POST /alerts/evaluate");
  const rule = (await fetchBody<AlertRule[]>("GET /alerts/rules")).find((it) => it.id === id);
  // The lead gives its profit as text. The two must be exactly equal, with no allowance for
  // rounding.
  expect(rule!.last_value).toBe(Number(lead.profit));
});

// 10% of $14.40 is $1.44, so $12.96 and $15.84 lie right on the threshold and count. $12.97 is a
// move of $1.43, or 9.93%, and doesn't. The exact cases also guard against floating-point error:
// 14.4 - 12.96 comes out slightly below 1.44.
test.each([
  [14.4, 12.96, ["from $14.40 to $12.96"]],
  [14.4, 15.84, ["from $14.40 to $15.84"]],
  [14.4, 12.97, []],
])(
  "when a price goes from %d to %d, a rule for moves of 10% reports %j",
  async (before, after, expectedMoves) => {
    const price = vi.spyOn(getWorld(), "getPrice").mockReturnValue(before);
    const condition = { metric: "buy_box_price", operator: "change_pct", threshold: 10, asin: "B0SB000001" };
    // No check runs before the price changes, so creating the rule has to record the first price
    // as the one to compare with.
    await fetchBody("POST /alerts/rules", { body: { name: "Mine", ...condition } });
    price.mockReturnValue(after);
    await fetchBody("POST /alerts/evaluate");
    const mine = (await fetchNotifications()).filter(({ title }) => title === "Mine");
    expect(mine.map(({ body }) => /\((.*?)\)/.exec(body!)![1])).toEqual(expectedMoves);
  },
);

test("reports every price that is lower than the last one reported", async () => {
  const today = toUtcDay(getWorkspace().clock.now());
  // One price a day, starting today; all earlier days read 20. The lows of 19, 18 and 17 are
  // reported. The second 18 only equals the last report, and 18.5 is a drop from 25 but still
  // above 18.
  const prices = [20, 20, 19, 18, 18, 25, 18.5, 17];
  vi.spyOn(getWorld(), "getPrice").mockImplementation((_, at) => prices[Math.max(toUtcDay(at!) - today, 0)]!);
  const condition = { metric: "keepa_historical_low", operator: "gt", threshold: 0, asin: "B0SB000001" };
  // The cooldown of five minutes is far shorter than the day between prices, so it can't hide a
  // report.
  await fetchBody("POST /keepa/alerts/rules", { body: { name: "Low", ...condition, cooldown_minutes: 5 } });
  let items: NotificationPage["items"] = [];
  for (const _ of prices.slice(1)) {
    control.advance(DAY);
    ({ items } = await fetchBody<NotificationPage>("GET /keepa/notifications?limit=200"));
  }
  const reportedPrices = items.flatMap(({ title, body }) =>
    title === "Low" ? /\(at (.*?)\)/.exec(body!)![1] : [],
  );
  // Notifications come newest first, so the lowest price leads.
  expect(reportedPrices).toEqual(["$17.00", "$18.00", "$19.00"]);
  const [rule] = (await fetchBody<AlertRule[]>("GET /keepa/alerts/rules")).filter(
    ({ name }) => name === "Low",
  );
  expect(rule!.last_value).toBeNull();
});

test.each([
  ["discord", {}, "Not sent to Discord: no webhook is set up."],
  ["email", { "notifications.email": "bounce" }, "Not sent by email: email to the address is paused."],
  ["email", {}, null],
])("says if an alert couldn't be sent by %s, with %o", async (channel, switches, line) => {
  control.flip(switches);
  const condition = { metric: "buy_box_price", operator: "gt", threshold: 1, asin: "B0SB000001" };
  await fetchBody("POST /alerts/rules", { body: { name: "Mine", ...condition, channels: [channel] } });
  await fetchBody("POST /alerts/evaluate");
  const alerts = (await fetchNotifications()).filter(({ title }) => title === "Mine");
  // The reason stands on the second line of the text. Null expects no notification at all: an
  // alert that went out by email alone doesn't appear in the app.
  expect(alerts.map(({ body }) => body!.split("\n")[1])).toEqual(line ? [line] : []);
});

test("an alert that is only sent by email appears in the app for members who turned such emails off", async () => {
  const { preferences } = await fetchBody<NotificationSettings>("GET /me/notifications");
  // Only the owner's preferences change. The analyst still gets the email, and so doesn't see the
  // alert in the app.
  const price = { email: "off", in_app: true, desktop: true };
  await fetchBody("PUT /me/notifications", { body: { ...preferences, categories: { price } } });
  const condition = { metric: "buy_box_price", operator: "gt", threshold: 1, asin: "B0SB000001" };
  await fetchBody("POST /alerts/rules", { body: { name: "Mine", ...condition, channels: ["email"] } });
  await fetchBody("POST /alerts/evaluate");
  const isShownInApp = (["owner", "analyst"] as const).map(async (as) => {
    const { items } = await fetchBody<NotificationPage>("GET /notifications?group=alerts", { as });
    return items.some(({ title }) => title === "Mine");
  });
  expect(await Promise.all(isShownInApp)).toEqual([true, false]);
});

// There is a check every 6 hours. "+" means that the seller has an offer, "-" that they have none, and "?" that they
// aren't among the 20 cheapest offers of a longer list.
test.each([
  ["++", ""],
  ["-+", "new"],
  ["?+", "first_observed"],
  ["+--+", ""],
  ["+????", ""],
  ["+---+", "removed returned"],
])("the checks %s report: %s", (checks, kinds) => {
  // A seller missing from a complete list and then found is "new". After a "?" nobody can tell
  // whether they were there before, so it is "first_observed". Two misses in a row are forgiven,
  // while the third, 18 hours after the last sighting, means "removed". A "?" is no miss, however
  // often it comes.
  const watch = getOfferWatch(getWorkspace());
  const offer = { price: 9, fulfillment: "FBA", buyBox: false, stock: 1, seller: AMAZON } as const;
  const theirs = { ...offer, seller: getWorld().findSeller(watch.sellers[0]!.seller_id)! };
  const changes = [...checks].flatMap((check, i) => {
    // 21 offers are one more than the 20 that a check sees, so the seller's absence proves
    // nothing. For "-" the list is short and complete, and holds another seller's offer.
    const offers = check === "?" ? Array.from({ length: 21 }, () => offer) : [check === "+" ? theirs : offer];
    return compareOffers(watch, "B0TEST0001", offers, i * 6 * HOUR);
  });
  // Changes without a followed seller are left out, since the table is about that seller alone.
  expect(changes.flatMap(({ kind, followedId }) => (followedId ? kind : [])).join(" ")).toBe(kinds);
});

test("reports slow changes of prices and offer counts once they add up", () => {
  const watch = getOfferWatch(getWorkspace());
  // With these settings a price has to move by at least 5% and by at least $1.
  Object.assign(watch.settings, { price_change_pct: "5", price_change_min_usd: "1" });
  const seller = getWorld().findSeller(watch.sellers[0]!.seller_id)!;
  const offer = { fulfillment: "FBA", buyBox: false, stock: 1, seller } as const;
  // Null means that the check didn't find the offer. After two such checks, the next price starts a new comparison.
  const prices = [20, 20.5, 20.9, 21, 21.5, 21.9, null, null, 30, 30.9, 31.5];
  const changes = prices.flatMap((price, i) => {
    const others = Array.from({ length: 10 + i }, () => ({ ...offer, price: 50, seller: AMAZON }));
    // The seller's offer takes the place of one of the others, so the count is 10 + i whether it
    // is found or not. It ends at 20, and the list never becomes longer than a check can see.
    const offers = price === null ? others : [{ ...offer, price }, ...others.slice(1)];
    return compareOffers(watch, "B0TEST0001", offers, i * DAY);
  });
  const moves = changes.filter(({ kind }) => kind === "price" || kind === "offer_count");
  // Each comparison is with the last reported value, not with the previous check. 20.9 is only
  // $0.90 above 20, but 21 is $1 and 5% above it. 21.9 stays $0.90 above 21. After the gap, 30 is
  // a new start and not a rise from 21.9, and 31.5 is 5% above it. The count is reported at 13 and
  // 17; the final 20 is too close to 17.
  expect(moves.map(({ kind, details }) => [kind, details!.old, details!.new])).toEqual([
    ["price", 20, 21],
    ["offer_count", 10, 13],
    ["offer_count", 13, 17],
    ["price", 30, 31.5],
  ]);
});

test("checks stay within the daily budget, and notifications within the daily limit", async () => {
  const settings = await fetchBody<OfferWatchSettings>("GET /competitors/settings");
  const countAlerts = async () =>
    (await fetchNotifications()).filter(({ category }) => category === "competitors").length;
  const before = await countAlerts();
  await fetchBody("PUT /competitors/settings", {
    body: { ...settings, daily_asin_budget: 5, max_notifications_per_day: 0 },
  });
  control.advance(48 * HOUR);
  // The scheduled checks have used up the budget of 5, so a check by hand is skipped too.
  expect(await fetchBody<OfferWatchCheckResult>("POST /competitors/check")).toMatchObject({
    status: "skipped",
  });
  expect(await fetchBody("GET /competitors/status")).toMatchObject({ checks_last_24h: 5 });
  // Some alerts must exist beforehand, which shows that this count can see them. With a limit of
  // 0, two more days add none.
  expect([before > 0, await countAlerts()]).toEqual([true, before]);
});

test.each([
  [true, "won", "Won the Buy Box at $18.50."],
  [false, "lost", "Lost the Buy Box; the Buy Box is now $17.00."],
])("a notification describes all changes, with the Buy Box first: %s", async (won, verb, text) => {
  const watch = getOfferWatch(getWorkspace());
  watch.settings.alert_buy_box = true;
  const seller = watch.sellers[0]!;
  // A change marked as waiting is one that the next check has yet to report.
  const change = { followedId: seller.id, asin: "B0SB000001", at: 0, alert: "waiting" } as const;
  // The price change is put first on purpose: the text must move the Buy Box to the front. A win
  // names the seller's own price of $18.50, a loss the $17.00 that now holds the Buy Box.
  watch.changes = [
    { ...change, id: "price", kind: "price", details: { old: 20, new: 18.5 } },
    { ...change, id: "box", kind: "buy_box", details: { won, price: 18.5, buy_box_price: 17 } },
  ];
  await fetchBody("POST /competitors/check");
  const { title, body } = (await fetchNotifications()).find(({ category }) => category === "competitors")!;
  expect(title).toContain(`${seller.seller_id}: ${verb} the Buy Box of a product, and `);
  const linePrefix = `${seller.display_name} · ${getWorld().findProduct("B0SB000001")!.title}`;
  expect(body).toContain(`${linePrefix} · ${text}\n${linePrefix} · $20.00 → $18.50`);
});

test("limits the list of observed products, but the total counts all of them", async () => {
  const all = await fetchBody<unknown[]>("GET /competitors/products");
  const { body, headers } = await sendRequest<unknown[]>("GET /competitors/products?limit=2");
  expect(all.length).toBeGreaterThan(2);
  // The header carries the length of the full list, so a client can tell that two entries aren't
  // all.
  expect([body.length, headers.get("x-total")]).toEqual([2, String(all.length)]);
});

test("the daily check also records the sellers of the workspace's own products", async () => {
  // Nobody may have observed this product yet. Otherwise its sellers could come from an earlier
  // reading and not from the daily check.
  const own = getAccount(getWorkspace()).skus.find(
    ({ asin, product }) =>
      product && !getSimulatedFault(product) && !getObservations(getWorkspace()).getLatest(asin!),
  )!;
  const fetchSellers = () => fetchBody<ObservedSellerListPage>(`GET /sellers?asin=${own.asin}`);
  expect((await fetchSellers()).items).toEqual([]);
  const settings = await fetchBody<OfferWatchSettings>("GET /competitors/settings");
  await fetchBody("PUT /competitors/settings", { body: { ...settings, include_inventory: true } });
  const watched = (await fetchBody<MonitoredProduct[]>("GET /competitors/asins")).map(({ asin }) => asin);
  // A listing that was removed isn't watched, although it is still among the account's SKUs.
  expect(watched).not.toContain(
    getAccount(getWorkspace()).skus.find(({ story }) => story === "removed")!.asin,
  );
  control.advance(20 * DAY);
  await fetchBody("GET /competitors/status");
  const first = (await fetchSellers()).items.map(({ first_observed_at }) => Date.parse(first_observed_at!));
  // The earliest sighting must fall within the first two of the 20 days. A single reading made at
  // the end, when the list is requested, wouldn't pass.
  expect(Math.min(...first)).toBeLessThan(getWorkspace().clock.now() - 18 * DAY);
});

test.each([
  ["a watchlist", "POST /watchlists/:id/items"],
  ["supplier scans", "POST /leads"],
])("products from %s don't crowd out the workspace's own listings", async (_, request) => {
  const own = getAccount(getWorkspace())
    .skus.filter(isListed)
    .flatMap(({ asin }) => asin ?? []);
  const { id } = await fetchBody<Watchlist>("POST /watchlists", { body: { name: "Trade fair" } });
  // Every product that isn't the workspace's own is added, so there are more candidates than
  // places. One body serves both routes, and the request without ":id" stays as it is.
  for (const { asin } of getWorld().products.filter((it) => !own.includes(it.asin)))
    await fetchBody(request.replace(":id", id), { body: { asin, source: "supplier_scan", analyze: false } });
  const settings = await fetchBody<OfferWatchSettings>("GET /competitors/settings");
  await fetchBody("PUT /competitors/settings", {
    body: { ...settings, include_leads: true, include_inventory: true },
  });
  const watched = (await fetchBody<MonitoredProduct[]>("GET /competitors/asins")).map(({ asin }) => asin);
  // The list is full at 500, and none of the workspace's own listings is missing from it.
  expect([watched.length, own.filter((asin) => !watched.includes(asin))]).toEqual([500, []]);
});

test.each([
  ["an alert rule", "POST /alerts/rules"],
  ["the seller activity alert", "POST /competitors/asins"],
])("a watchlist shows the price that %s last read", async (_, request) => {
  // With no lead and no earlier observation, the alert's reading is the only source for the
  // figures on the watchlist.
  const { asin } = getWorld().products.find(
    (it) =>
      !getSimulatedFault(it) &&
      !isLead(getWorkspace(), it.asin) &&
      !getObservations(getWorkspace()).getLatest(it.asin),
  )!;
  const { id } = await fetchBody<Watchlist>("POST /watchlists", { body: { name: "Trade fair" } });
  await fetchBody(`POST /watchlists/${id}/items`, { body: { asin } });
  const rule = { name: "Mine", asin, metric: "buy_box_price", operator: "lt", threshold: 1 };
  // The body fits both routes: a rule takes the single asin, and the seller activity alert takes
  // the list in asins.
  await fetchBody(request, { body: { ...rule, asins: [asin] } });
  control.advance(3 * DAY);
  const lists = await fetchBody<Watchlist[]>("GET /watchlists");
  const [item] = lists.find((list) => list.id === id)!.items;
  const readAt = Date.parse(item!.observed_at!);
  // Three days have passed, so a reading less than two days old comes from a later check and not
  // from the setup.
  expect(readAt).toBeGreaterThan(getWorkspace().clock.now() - 2 * DAY);
  // The price must be the one from the moment of the reading, which can differ from the present
  // one.
  expect(item).toMatchObject({
    price: getWorld().getPrice(getWorld().findProduct(asin)!, readAt),
    figures_source: "alerts",
  });
});

test("a check does nothing without a seller, and is skipped in a demo workspace", async () => {
  // The quiet workspace follows no seller, so there is nothing to check and the answer has no
  // content. The demo workspace does get an answer, which says that the check was skipped.
  expect((await sendRequest("POST /competitors/check", { in: "quiet" })).status).toBe(204);
  expect(await fetchBody("POST /competitors/check", { in: "demo" })).toMatchObject({
    status: "skipped",
  });
});
