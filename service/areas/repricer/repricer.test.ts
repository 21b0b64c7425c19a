/*
 * Tests the repricer through its HTTP API, from single price decisions to workflows, file imports,
 * diagnostics and analytics. Most tests pick a listing from the dashboard, change its settings or
 * strategy, move the simulated clock forward and then read the listing again. Prices are sent at
 * ticks five minutes apart, so a change often shows only after the clock has advanced. Some tests
 * change the account directly, to simulate things that happen outside the repricer, or to read
 * prices of past days. API amounts are strings in dollars or another currency unit, whereas prices
 * in the account are in cents.
 */
import { describe, expect, test } from "vitest";
import type { CostLot } from "#core/api/records/inventory.ts";
import type { ListingList } from "#core/api/records/listings.ts";
import type {
  CostImportPreview,
  CostImportResult,
  LimitsPreview,
  RepricerAnalytics,
  RepricerAutomation,
  RepricerBulkResult,
  RepricerCsvPreview,
  RepricerDashboard,
  RepricerDecision,
  RepricerIntegrations,
  RepricerListingDetail,
  RepricerListingRow,
} from "#core/api/records/repricer.ts";
import type { Strategy } from "#core/api/records/repricer-strategies.ts";
import type { Workflow, WorkflowRun } from "#core/api/records/repricer-workflows.ts";
import { DAY, HOUR, MINUTE } from "#service/kernel/clock.ts";
import { getAccount } from "#service/shop/account.ts";
import { testService } from "#service/testing.ts";
import { EXAMPLE_PRODUCT } from "#service/world/products.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { getNextRunTime } from "./workflows/schedule.ts";

/**
 * `fetchBody` returns just the body of a response, and `sendRequest` also gives its status, which
 * tests of refused requests need. `control` moves the clock, restarts the service and sets how the
 * simulated marketplaces answer.
 */
const { fetchBody, sendRequest, control, getWorkspace } = testService();

/**
 * The high limit keeps the listings on one page, because many tests search or count the whole
 * list. A `limit` in the query would be a second one in the same URL.
 */
const fetchDashboard = (query = "") =>
  fetchBody<RepricerDashboard>(`GET /repricer/dashboard?limit=500&${query}`);
const fetchDetail = (id: string) => fetchBody<RepricerListingDetail>(`GET /repricer/listings/${id}/detail`);

/**
 * Picks a listing that automatic repricing can change right away: it is enabled, in stock, has a
 * cost, has entered limits and follows a rule strategy, but doesn't have the Buy Box. Tests rely
 * on these properties without checking them again. If no listing matched, the `!` would hide that
 * until the caller reads a property of undefined.
 */
async function fetchLosingListing() {
  const { items } = await fetchDashboard(
    "channel=amazon&buy_box=not_winning&enabled=true&stock=in_stock&has_cost=true",
  );
  return items.find(
    (it) => it.mode !== "manual" && it.limits_source === "manual" && it.strategy_kind === "rule",
  )!;
}

/** Returns a listing that has the Buy Box at `gap` dollars below its usual price, and whose price can rise again. */
async function simulatePriceWar(gap: number) {
  // The limits of 1 and 999 are wide enough for the strategy alone to decide the price, so the
  // price after the first tick counts as the usual one.
  const { settings_id: id } = await fetchLosingListing();
  const [win] = await fetchBody<Strategy[]>("GET /repricer/strategies?channel=amazon");
  await fetchBody(`PATCH /repricer/listings/${id}`, {
    body: { strategy_id: win!.id, min_price: "1", max_price: "999" },
  });
  await fetchBody("PUT /repricer/automation", { body: { enabled: true } });
  control.advance(5 * MINUTE);
  const usual = Number((await fetchDetail(id)).settings.current_price);
  // A max below the usual price forces the price down at the next tick. With a usual price of
  // 25.00 and a gap of 0.25, the max is 24.75.
  await fetchBody(`PATCH /repricer/listings/${id}`, { body: { max_price: (usual - gap).toFixed(2) } });
  control.advance(5 * MINUTE);
  // No time passes after the max is lifted. The caller therefore starts with the price still at
  // `usual - gap` and sees each step of the rise.
  await fetchBody(`PATCH /repricer/listings/${id}`, { body: { max_price: "999" } });
  return { id, usual };
}

// Setting a fixed price only logs a decision with the status "computed". The price reaches the
// offer when that decision is submitted.
test("a fixed price is sent once and then applies to the offer", async () => {
  const { settings_id: id, sku } = await fetchLosingListing();
  await fetchBody(`PATCH /repricer/listings/${id}`, { body: { map_price: "77.00" } });
  const decision = await fetchBody<RepricerDecision>(`POST /repricer/listings/${id}/manual-price`, {
    body: { price: "70", until: null },
  });
  // The requested 70 is below the MAP of 77.00, so the decision raises it to 77.00.
  expect(decision).toMatchObject({ status: "computed", new_price: "77.00" });

  // The simulated answers are used up in order. The first attempt is throttled and returns 429,
  // which leaves the decision open for a second attempt. Once that has succeeded, a third is
  // refused, so the same decision can't send its price twice.
  control.flip({ amazon: ["throttled", "accepted"] });
  const submit = () => sendRequest(`POST /repricer/decisions/${decision.id}/submit`);
  expect((await submit()).status).toBe(429);
  expect((await submit()).body).toMatchObject({ status: "submitted" });
  expect((await submit()).body).toEqual({ detail: { code: "command_already_run" } });
  expect(getAccount(getWorkspace()).findSku(sku)?.offer?.price).toBe(7700);
});

// Turning on the option for all Amazon listings exceeds the plan's limit, so some are refused.
// After one of the accepted listings is deleted, a listing that was refused before must fit.
test("a deleted listing no longer counts toward the plan's limit", async () => {
  const ids = (await fetchDashboard("channel=amazon")).items.map((it) => it.settings_id);
  const turnOn = (settings_ids: string[]) =>
    fetchBody<RepricerBulkResult>("POST /repricer/listings/bulk", {
      body: { settings_ids, action: "hyperdrive_on" },
    });
  const { results } = await turnOn(ids);
  const refused = results.find(({ ok }) => !ok)!;
  const account = getAccount(getWorkspace());
  // Ends the offer in the account itself rather than through the API, so the repricer has to
  // notice by itself that the listing is gone.
  account.endListing(account.findSku(results.find(({ ok }) => ok)!.sku!)!);
  expect(await turnOn([refused.settings_id])).toMatchObject({ ok: 1 });
});

test("null doesn't change a limit in a bulk edit, but clears it for a single listing", async () => {
  const { settings_id: id, min_price, max_price } = await fetchLosingListing();
  // Sends null for each limit that a test step doesn't name. In a bulk edit this must leave the
  // limit as it is.
  const setLimits = (limits: object) =>
    fetchBody<RepricerBulkResult>("POST /repricer/listings/bulk", {
      body: {
        settings_ids: [id],
        action: "set_limits",
        min_price: null,
        max_price: null,
        map_price: null,
        ...limits,
      },
    });
  await setLimits({ map_price: "1" });
  // A min of 9999 is above the existing max, so the edit is refused. The next check shows that the
  // refusal saved nothing and that the nulls cleared nothing: the MAP is still 1.00 from the step
  // before.
  expect((await setLimits({ min_price: "9999" })).results[0]?.error).toMatch(/above the max/);
  expect((await fetchDetail(id)).settings).toMatchObject({ min_price, max_price, map_price: "1.00" });

  // For a single listing, null does clear the min. The change is followed by a new decision, which
  // is blocked because a limit is missing.
  await fetchBody(`PATCH /repricer/listings/${id}`, { body: { min_price: null } });
  expect((await fetchDetail(id)).activity[0]).toMatchObject({
    status: "blocked",
    reason_code: "limits_missing",
  });
});

// Each case enters one limit and leaves the other to the profit target. A min of 900 is above the
// calculated max, and a max of 1 is below the calculated min.
test.each([{ min_price: "900" }, { max_price: "1" }])(
  "a bulk edit refuses %j if the other limit comes from a profit target and contradicts it",
  async (limits) => {
    const { settings_id: id } = await fetchLosingListing();
    const target = { min_kind: "roi", min_value: "20", max_kind: "multiple_of_min", max_value: "2" };
    // The entered limits are cleared first, because the profit target should provide both of them.
    // The max is a multiple of the min, so the target always yields a pair.
    await fetchBody(`PATCH /repricer/listings/${id}`, {
      body: { min_price: null, max_price: null, limit_rule: { ...target, reduced_kind: "breakeven" } },
    });
    const { results } = await fetchBody<RepricerBulkResult>("POST /repricer/listings/bulk", {
      body: { settings_ids: [id], action: "set_limits", ...limits },
    });
    expect(results[0]?.error).toMatch(/^The min price \(\$[\d.]+\) is above the max price/);
  },
);

// Each row has the kind of target, the field of the preview that reports the reached figure, and
// the target value.
test.each([
  ["roi", "roi_pct", 30],
  ["margin", "margin_pct", 20],
  ["profit", "net_profit", 4],
] as const)(
  "calculates the lowest price that reaches a target for %s",
  async (min_kind, figure, targetValue) => {
    const rule = {
      min_kind,
      min_value: targetValue,
      max_kind: "none",
      max_value: null,
      reduced_kind: "breakeven",
    };
    const { at_min } = await fetchBody<LimitsPreview>(
      `POST /repricer/listings/${(await fetchLosingListing()).settings_id}/limits-preview`,
      { body: { rule, costs: { buy_cost: "10" } } },
    );
    // The figure has to reach the target but may exceed it only slightly, which shows that a
    // clearly lower price would have missed it. For a target of 30, values from 30 up to just
    // under 30.11 pass.
    expect(Number(at_min?.[figure]) - targetValue).toBeGreaterThanOrEqual(0);
    expect(Number(at_min?.[figure]) - targetValue).toBeLessThan(0.11);
  },
);

// A cost of 0 is a known cost, but a return on investment can't be calculated from it. The listing
// therefore gets no limits from its target, yet must not be reported as having no cost.
test("a returned unit costs 0, which a profit target doesn't turn into limits", async () => {
  await fetchBody("POST /listings/offers", {
    body: {
      asin: EXAMPLE_PRODUCT.asin,
      price: "24.99",
      sku: "BACK-1",
      condition: "used_good",
      mode: "submit",
    },
  });
  await fetchBody("POST /finance/cost-lots", {
    body: { seller_sku: "BACK-1", units: 1, unit_cost: "0", acquired_on: "2026-03-01" },
  });
  // The offer needs a tick before the sync can be expected to find it, and the sync is what adds
  // it to the repricer.
  control.advance(5 * MINUTE);
  await fetchBody("POST /repricer/listings/sync");
  const { settings_id: id, unit_cost } = (await fetchDashboard("q=BACK-1")).items[0]!;
  const limit_rule = {
    min_kind: "roi",
    min_value: 30,
    max_kind: "roi",
    max_value: 100,
    reduced_kind: "breakeven",
  };
  await fetchBody(`PATCH /repricer/listings/${id}`, {
    body: { min_price: null, max_price: null, limit_rule },
  });
  const { settings, diagnostics } = await fetchDetail(id);
  // A unit cost of "0.00" rather than null shows that the cost was found. The limits are null for
  // the other reason, that the target can't use it.
  expect({ unit_cost, limits: settings.computed_limits }).toEqual({ unit_cost: "0.00", limits: null });
  expect(diagnostics.map(({ code }) => code)).not.toContain("no_cost");
});

// The cost in the inventory is in another currency than this listing's price. The preview must
// report the cost as missing instead of using that figure as if it were in CAD.
test("a listing in another currency uses its own cost, not the one in the inventory", async () => {
  await fetchBody("POST /repricer/listings/sync");
  const { settings_id: id } = (await fetchDashboard()).items.find(({ currency }) => currency === "CAD")!;
  const rule = {
    min_kind: "roi",
    min_value: 0,
    max_kind: "none",
    max_value: null,
    reduced_kind: "breakeven",
  };
  const preview = (costs: object) =>
    fetchBody<LimitsPreview>(`POST /repricer/listings/${id}/limits-preview`, { body: { rule, costs } });
  expect(await preview({})).toMatchObject({ min_price: null, missing: ["buy_cost"] });
  // With a target of 0% the min is the break-even price, so a sale at the min leaves a net profit
  // of exactly 0.00.
  expect(await preview({ buy_cost: "51.10" })).toMatchObject({ missing: [], at_min: { net_profit: "0.00" } });
});

test("automatic repricing wins Buy Boxes within the limits, and analytics counts the prices it sent", async () => {
  const countPriceUpdates = async () =>
    (await fetchBody<RepricerAnalytics>("GET /repricer/analytics?period=today")).totals.price_updates;
  // The entries of the array are awaited one after the other. Both have to be read before
  // automatic repricing is turned on, since they are the baseline for the comparison below.
  const [before, previousUpdateCount] = [await fetchDashboard(), await countPriceUpdates()];
  await fetchBody("PUT /repricer/automation", { body: { enabled: true } });
  control.advance(5 * MINUTE);
  const after = await fetchDashboard();

  // Compares listings by position, so this needs both responses to list the same items in the same
  // order.
  const repricedListings = after.items.filter((it, i) => it.current_price !== before.items[i]!.current_price);
  expect(after.counts.winning).toBeGreaterThan(before.counts.winning);
  // Each changed price must be counted as one update. A price that was sent twice, or counted
  // without being sent, would break the equality.
  expect(await countPriceUpdates()).toBe(previousUpdateCount + repricedListings.length);
  // Looks for repriced listings that shouldn't have been changed or that are outside their limits.
  // A missing max would show up as well, because `Number(null)` is 0 and any price is above that.
  expect(
    repricedListings.filter(
      (it) =>
        !it.enabled ||
        Number(it.current_price) < Number(it.min_price) ||
        Number(it.current_price) > Number(it.max_price),
    ),
  ).toEqual([]);
});

// The note gives the day on which repricing was last switched from on to off. Turning it on
// removes that sentence.
test("says when automatic repricing was turned off", async () => {
  const setAutomation = (enabled: boolean) =>
    fetchBody<RepricerAutomation>("PUT /repricer/automation", { body: { enabled } });
  const { note } = await fetchBody<RepricerAutomation>("GET /repricer/automation");
  expect(note).toMatch(/^It was turned off on Mar 1, 2026\. /);
  expect((await setAutomation(true)).note).not.toContain("turned off");
  control.advance(DAY);
  // The first request turns repricing off on March 2. The second comes a day later, when it is
  // already off, and must not move the date to March 3.
  for (let press = 0; press < 2; press++) {
    expect((await setAutomation(false)).note).toMatch(/^It was turned off on Mar 2, 2026\. /);
    control.advance(DAY);
  }
});

// An explanation contains amounts that were valid when the decision was made. It must not be
// worked out again from the current limits, nor get lost when the service restarts.
test("log entries stay the same after a change and a restart", async () => {
  const { settings_id: id } = await fetchLosingListing();
  await fetchBody("PUT /repricer/automation", { body: { enabled: true } });
  control.advance(5 * MINUTE);
  const { activity } = await fetchDetail(id);
  expect(activity[0]).toMatchObject({
    status: "submitted",
    explanation: expect.stringMatching(/\$\d+\.\d\d/),
  });
  await fetchBody(`PATCH /repricer/listings/${id}`, { body: { min_price: "0.50", map_price: "88.00" } });
  control.restart();
  // The edit adds a decision of its own at the top of the log, so that one is skipped before the
  // comparison.
  expect((await fetchDetail(id)).activity.slice(1)).toEqual(activity);
});

// Covers a listing whose min comes from a profit target, and therefore from the cost of the units
// that will be sold next.
test("the min depends on the units that sell next, and the price follows a corrected cost at the next tick", async () => {
  await fetchBody("PUT /repricer/automation", { body: { enabled: true } });
  control.advance(10 * MINUTE);
  const fetchListings = async () =>
    (await fetchDashboard("channel=amazon&enabled=true&stock=in_stock")).items;
  // Remembers the SKU rather than the row, because the row is a copy of the figures at this time
  // and the test needs them again later.
  const { sku: name } = (await fetchListings()).find(
    (it) => it.limits_source === "profit target" && it.mode !== "manual" && it.strategy_kind === "rule",
  )!;
  const fetchPrices = async () => {
    const { min_price, current_price } = (await fetchListings()).find((it) => it.sku === name)!;
    return { min: Number(min_price), price: Number(current_price) };
  };
  const account = getAccount(getWorkspace());
  const sku = account.findSku(name)!;
  const before = await fetchPrices();
  // Contains what the two lots below have in common. `landed` is in cents, like the offer's price.
  const lot = { sku: name, units: 500, extra: 0, supplier: null };
  // These units cost 1 cent but were bought today, so they sell after the older ones. The min must
  // stay the same. If it used an average over the stock, 500 such units would pull it down.
  account.addLots([{ ...lot, day: account.today, landed: 1 }]);
  control.advance(5 * MINUTE);
  expect((await fetchPrices()).min).toBe(before.min);

  // Using the id and day of the next lot to sell makes this a correction of that lot instead of
  // another purchase. At a price of 20.00, its cost becomes 4000 cents.
  const [next] = account.getStock(sku).remainingLots;
  account.addLots([{ ...lot, id: next!.id, day: next!.day, landed: sku.offer!.price * 2 }]);
  control.advance(5 * MINUTE);
  const { min, price } = await fetchPrices();
  // The cost is now twice the earlier price, and the target adds fees and profit to it, so the min
  // has to be higher than that. The price must follow within the same tick.
  expect(min).toBeGreaterThan(2 * before.price);
  expect(price).toBeGreaterThanOrEqual(min);
});

// Two things depend on whether a new offer has a cost: the unit cost shown and the strategy that
// is assigned to it.
test("a new offer is added to the repricer, with the entered cost until a purchase is on record", async () => {
  const createOffer = async (sku: string, cost?: string) => {
    const offer = { asin: EXAMPLE_PRODUCT.asin, price: "24.99", sku, cost, mode: "submit" };
    await fetchBody("POST /listings/offers", { body: offer });
    // The offer shows up in the repricer without a sync request, but only after a tick.
    control.advance(5 * MINUTE);
    return (await fetchDashboard(`q=${sku}`)).items[0]!;
  };
  const addPurchase = (sku: string, unit_cost: string, acquired_on = "2026-03-01") =>
    fetchBody("POST /finance/cost-lots", { body: { seller_sku: sku, units: 5, unit_cost, acquired_on } });
  await addPurchase("BOUGHT-1", "8");
  // The first offer has its cost from a purchase made beforehand, the second from the amount
  // entered with the offer. Both ways must lead to the same strategy, while the offer without a
  // cost gets another one.
  const [first, later] = [await createOffer("BOUGHT-1"), await createOffer("LISTED-1", "8")];
  expect(later).toMatchObject({ unit_cost: "8.00", strategy_name: first.strategy_name });
  expect((await createOffer("OPEN-1")).strategy_name).not.toBe(first.strategy_name);
  // From here on the purchase at 9 replaces the entered 8. If the free units below counted, the
  // cost would drop to 4.50 as an average of both lots, or to 0.00 because the free lot is older.
  await addPurchase("LISTED-1", "9");
  // Free units from a supplier don't lower the cost.
  await addPurchase("LISTED-1", "0", "2026-02-28");
  expect((await fetchDashboard("q=LISTED-1")).items[0]!.unit_cost).toBe("9.00");
});

// The first listing under this SKU costs 3 a unit and sells out. The second has either its own
// cost of 8 or none at all, and in neither case may the old 3 come back.
test.each([
  [{ fulfillment: "FBA", cost: "8" }, "8.00"],
  [{ fulfillment: "FBM", quantity: 2 }, null],
])("a relisted SKU doesn't use the cost of units that have sold: %j", async (terms, cost) => {
  const offer = { asin: EXAMPLE_PRODUCT.asin, price: "14.99", sku: "OWN-1", mode: "submit" };
  await fetchBody("POST /listings/offers", {
    body: { ...offer, fulfillment: "FBM", quantity: 2, cost: "3" },
  });
  const fetchOwnListing = async () => (await fetchDashboard("q=OWN-1")).items[0]!;
  // Moves on day by day until the quantity is 0. The old units must be gone before the SKU is
  // relisted, or their cost would still be relevant.
  while ((await fetchOwnListing()).inventory.quantity) control.advance(DAY);
  const account = getAccount(getWorkspace());
  account.endListing(account.findSku("OWN-1")!);
  await fetchBody("POST /listings/offers", { body: { ...offer, ...terms } });
  expect((await fetchOwnListing()).unit_cost).toBe(cost);
  // This purchase is entered late and covers the two units that have already been sold. It matches
  // the sold quantity, so it must not become the cost of the new units.
  const late = { seller_sku: "OWN-1", units: 2, unit_cost: "3", acquired_on: "2026-03-01" };
  await fetchBody("POST /finance/cost-lots", { body: late });
  expect((await fetchOwnListing()).unit_cost).toBe(cost);
});

// Four units cost 3 and two were free. Once the paid units have sold, only free ones remain, and
// their cost of 0 must not be taken for a missing cost.
test("free units from a supplier don't count as missing a buy cost", async () => {
  const offer = { asin: EXAMPLE_PRODUCT.asin, price: "14.99", sku: "OWN-1", fulfillment: "FBM", quantity: 6 };
  await fetchBody("POST /listings/offers", { body: { ...offer, mode: "submit" } });
  for (const [units, unit_cost] of [
    [4, "3"],
    [2, "0"],
  ])
    await fetchBody("POST /finance/cost-lots", {
      body: { seller_sku: "OWN-1", units, unit_cost, acquired_on: "2026-03-01" },
    });
  const fetchOwnListing = async () => (await fetchDashboard("q=OWN-1")).items[0]!;
  // Stops as soon as no more than two units are left, which means that the four paid ones have
  // been sold.
  while ((await fetchOwnListing()).inventory.quantity! > 2) control.advance(DAY);
  const { diagnostics } = await fetchDetail((await fetchOwnListing()).settings_id);
  expect(diagnostics.map(({ code }) => code)).not.toContain("cost_of_sold_units");
});

// The test follows the listings of one strategy, so a change to it should affect several prices at
// once.
test("editing a strategy changes its listings' prices at the next tick", async () => {
  const strategies = await fetchBody<Strategy[]>("GET /repricer/strategies");
  const { id, name, description, ...strategy } = strategies.find((it) => it.name === "Buy Box match")!;
  // Returns each SKU together with its price as one string, so that comparing the strings before
  // and after shows which prices have changed.
  const fetchPricesAfter = async (ms: number) => {
    control.advance(ms);
    const { items } = await fetchDashboard(`channel=amazon&enabled=true&strategy_id=${id}&sort=sku`);
    return items.map((it) => `${it.sku} ${it.current_price}`);
  };
  await fetchBody("PUT /repricer/automation", { body: { enabled: true } });
  // The first day lets prices settle after repricing is turned on, so that later differences are
  // more likely to come from the edit.
  await fetchPricesAfter(DAY);
  const before = await fetchPricesAfter(10 * MINUTE);
  const config = { ...strategy.config, adjustment: { mode: "undercut_amount", value: "0.01" } };
  await fetchBody(`PATCH /repricer/strategies/${id}`, { body: { name, description, config } });
  const after = await fetchPricesAfter(5 * MINUTE);
  // A few prices can change within five minutes for other reasons. More than three changes is the
  // sign that the edit took effect.
  expect(after.filter((it) => !before.includes(it)).length).toBeGreaterThan(3);
});

test("automatic repricing refetches stale offers", async () => {
  const { settings_id: id } = await fetchLosingListing();
  await fetchBody("PUT /repricer/automation", { body: { enabled: true } });
  // Each turn is longer than the four hours that an observation may be old. One made before the
  // turn would be at least five hours old, so passing requires a refetch during it.
  for (let turn = 0; turn < 5; turn++) {
    control.advance(5 * HOUR);
    const { buy_box_observed_at } = (await fetchDashboard()).items.find((it) => it.settings_id === id)!;
    expect(getWorkspace().clock.now() - Date.parse(buy_box_observed_at!)).toBeLessThanOrEqual(4 * HOUR);
  }
});

// Starts 25 cents below the usual price and records each distinct distance from it over five
// hours, which is 60 ticks of five minutes.
test("after a sale, the price rises at each interval up to the next offer and keeps the Buy Box", async () => {
  const { id, usual } = await simulatePriceWar(0.25);
  const amountsBelowUsual = new Set<number>();
  for (let tick = 0; tick < 60; tick++) {
    const { settings, buy_box_status } = await fetchDetail(id);
    expect(buy_box_status).toBe("winning");
    // Rounding to whole cents removes floating-point noise, so that 0.25 is stored as 25. The set
    // ignores ticks without a change and keeps the order in which new values appear.
    amountsBelowUsual.add(Math.round((usual - Number(settings.current_price)) * 100));
    control.advance(5 * MINUTE);
  }
  // The price rises by 10 cents at a time: 25, 15 and 5 cents below. The last step is only 5
  // cents, because it stops at the usual price instead of going beyond it.
  expect([...amountsBelowUsual]).toEqual([25, 15, 5, 0]);
});

// Both settings limit how far a price may fall at once. A price that hasn't reached its goal has
// to go on at the next tick, even though nothing in the market has changed.
test.each([
  ["in steps", (step: string) => ({ buy_box: { pursue: { step_amount: step } } })],
  ["within a cap", (step: string) => ({ max_change_amount: step })],
])("a price that is lowered %s continues at each tick", async (_, createConfig) => {
  const { settings_id: id, current_price } = await fetchLosingListing();
  const [win] = await fetchBody<Strategy[]>("GET /repricer/strategies?channel=amazon");
  // Competitors are sorted by price, and this listing is not the cheapest, so the first entry is
  // the rival to undercut by one cent.
  const goal = Number((await fetchDetail(id)).competitors[0]!.landed) - 0.01;
  // Dividing by 2.5 makes the drop take three ticks. From 25.00 to a goal of 20.00 the step is
  // 2.00, and the price goes to 23.00, 21.00 and then 20.00.
  const config = createConfig(((Number(current_price) - goal) / 2.5).toFixed(2));
  await fetchBody(`PATCH /repricer/strategies/${win!.id}`, { body: { name: win!.name, config } });
  await fetchBody(`PATCH /repricer/listings/${id}`, {
    body: { strategy_id: win!.id, min_price: "1", max_price: "999" },
  });
  await fetchBody("PUT /repricer/automation", { body: { enabled: true } });
  for (let tick = 0; tick < 3; tick++) {
    // Checks before each tick that the goal hasn't been reached too early. Half a cent is added so
    // that a floating-point error in `goal` can't decide the result.
    expect(Number((await fetchDetail(id)).settings.current_price)).toBeGreaterThan(goal + 0.005);
    control.advance(5 * MINUTE);
  }
  expect((await fetchDetail(id)).settings.current_price).toBe(goal.toFixed(2));
});

// Runs daily at 14:00 in Berlin, which is 13:00 UTC at the beginning of March. The test doesn't
// turn on automatic repricing, so the workflow has to run without it.
test("a scheduled workflow runs on time, and its pause ends on time", async () => {
  const { settings_id: id, sku } = await fetchLosingListing();
  const workflow = await fetchBody<Workflow>("POST /repricer/workflows", {
    body: {
      name: "Lunch",
      enabled: true,
      trigger: {
        type: "schedule",
        schedule: { kind: "daily", time_local: "14:00", timezone: "Europe/Berlin" },
      },
      filters: { sku_pattern: `*${sku.slice(2)}` },
      actions: [{ type: "pause", price: "50", minutes: 30 }],
    },
  });
  // The hour passes in one jump that includes the scheduled time, and the pause of 30 minutes is
  // still active afterwards.
  control.advance(HOUR);
  expect((await fetchDetail(id)).settings.manual_price).toBe("50.00");
  control.advance(30 * MINUTE);
  expect((await fetchDetail(id)).settings.mode).toBe("automatic");
  // Another day includes the second run. Each run must have changed the one listing that the SKU
  // pattern matches.
  control.advance(DAY);
  expect(await fetchBody<WorkflowRun[]>(`GET /repricer/workflows/${workflow.id}/runs`)).toMatchObject([
    { changed: 1 },
    { changed: 1 },
  ]);
});

/**
 * The Listings page has its own ids for offers, which differ from the repricer's settings ids.
 * Tests use this when they change a price there.
 */
const fetchOffer = async (sku: string) => (await fetchBody<ListingList>(`GET /listings?q=${sku}`)).items[0]!;

test("a price set on the Listings page counts as the last price change", async () => {
  const { settings_id: id, sku } = await fetchLosingListing();
  const { id: offer, min_price } = await fetchOffer(sku);
  // Moves the clock so that the new change has a time of its own. The clock stands still between
  // the next two lines, so `at` is exactly the time of the change.
  control.advance(MINUTE);
  const at = control.service.clock.isoNow();
  await fetchBody(`POST /listings/items/${offer}/price`, { body: { price: min_price } });
  expect((await fetchDetail(id)).settings.last_price_change_at).toBe(at);
  expect((await fetchDashboard("sort=last_change&dir=desc")).items[0]?.sku).toBe(sku);
});

// The repricer must also correct a price that it didn't set itself, if that price is outside the
// limits.
test("a price set on the Listings page returns to the limits of the profit target at the next tick", async () => {
  const fetchRuleListings = async () =>
    (await fetchDashboard("channel=amazon&enabled=true&stock=in_stock")).items.filter(
      (it) => it.limits_source === "profit target" && it.mode !== "manual" && it.strategy_kind === "rule",
    );
  await fetchBody("PUT /repricer/automation", { body: { enabled: true } });
  control.advance(DAY);
  for (const { sku, max_price } of await fetchRuleListings()) {
    const { id } = await fetchOffer(sku);
    // Sets each price one dollar above its max: a max of 30.00 gives 31.00. After one tick, none
    // of these listings may still be above its max.
    await fetchBody(`POST /listings/items/${id}/price`, {
      body: { price: (Number(max_price) + 1).toFixed(2) },
    });
  }
  control.advance(5 * MINUTE);
  expect((await fetchRuleListings()).filter((it) => Number(it.current_price) > Number(it.max_price))).toEqual(
    [],
  );
});

// Here the clock jumps by days without a request in between. The next request has to work out what
// would have happened at each tick, including on which day each price changed.
describe("while the application is closed", () => {
  // Returns the price in cents that applied on an earlier day. The API's current price couldn't
  // show whether a change was dated to the missed tick or to the moment of the request.
  const getShownPrice = (sku: string, daysAgo: number) => {
    const account = getAccount(getWorkspace());
    return account.getShownPrice(account.findSku(sku)!, account.today - daysAgo);
  };

  test("new limits change the price at the next tick, even the first one after automatic repricing is turned on", async () => {
    const { settings_id: id, sku } = await fetchLosingListing();
    // The first round turns repricing on for the first time, and the second finds it on already.
    // The min rises from 300 to 400, so the second check can't pass with the price from the first
    // round.
    for (const min of [300, 400]) {
      await fetchBody("PUT /repricer/automation", { body: { enabled: true } });
      await fetchBody(`PATCH /repricer/listings/${id}`, {
        body: { min_price: String(min), max_price: "500" },
      });
      control.advance(3 * DAY);
      await fetchDashboard();
      // The limits were changed three days ago. A price that was already high enough two days ago
      // can't date from the dashboard request that was just made.
      expect(getShownPrice(sku, 2)).toBeGreaterThanOrEqual(min * 100);
    }
  });

  test("an edited strategy changes the price at the next tick", async () => {
    const { settings_id: id, sku } = await fetchLosingListing();
    const strategies = await fetchBody<Strategy[]>("GET /repricer/strategies");
    const { id: strategy_id, name, config } = strategies.find((it) => it.name === "Buy Box match")!;
    await fetchBody("PUT /repricer/automation", { body: { enabled: true } });
    await fetchBody(`PATCH /repricer/listings/${id}`, {
      body: { strategy_id, min_price: "1", max_price: "999" },
    });
    control.advance(10 * MINUTE);
    const { current_price } = (await fetchDetail(id)).settings;
    const adjustment = { mode: "undercut_pct", value: "20" };
    await fetchBody(`PATCH /repricer/strategies/${strategy_id}`, {
      body: { name, config: { ...config, adjustment } },
    });
    control.advance(3 * DAY);
    await fetchDashboard();
    // 90 times the price in dollars is 90% of it in cents. For an earlier price of 20.00, the
    // price two days ago must be under 1800.
    expect(getShownPrice(sku, 2)).toBeLessThan(90 * Number(current_price));
  });

  // The result may not depend on how often someone looks. The day is divided into either 48 jumps
  // of half an hour or a single jump, and both must end at the same price.
  test.each([
    ["with a request every half hour", 48],
    ["without a request", 1],
  ])("after a price war, the price rises by one step per hour during a day %s", async (_, looks) => {
    const { id, usual } = await simulatePriceWar(4);
    for (let advance = 0; advance < looks; advance++) {
      control.advance(DAY / looks);
      await fetchBody("GET /repricer/automation");
    }
    // At 10 cents an hour, 24 hours add 2.40. With a usual price of 25.00, the price starts at
    // 21.00 and ends at 23.40.
    expect((await fetchDetail(id)).settings.current_price).toBe((usual - 4 + 2.4).toFixed(2));
  });

  // Time during which repricing was off doesn't count toward the rise. After a day off and one
  // tick, the price is up by a single step of 0.10 and not by 2.40.
  test("the price doesn't rise for a day on which automatic repricing was off", async () => {
    const { id, usual } = await simulatePriceWar(4);
    await fetchBody("PUT /repricer/automation", { body: { enabled: false } });
    control.advance(DAY);
    await fetchBody("PUT /repricer/automation", { body: { enabled: true } });
    control.advance(5 * MINUTE);
    expect((await fetchDetail(id)).settings.current_price).toBe((usual - 4 + 0.1).toFixed(2));
  });

  // Two weekly workflows set contradictory limits, so the listing's limits show which one ran
  // last. Weekday 0 is Monday, which makes 4 Friday.
  test("only the last missed run of each workflow is made up for, at its scheduled time", async () => {
    const { settings_id: id, sku } = await fetchLosingListing();
    await fetchBody("PUT /repricer/automation", { body: { enabled: true } });
    const createWeeklyWorkflow = (name: string, weekday: number, min_price: string, max_price: string) =>
      fetchBody("POST /repricer/workflows", {
        body: {
          name,
          enabled: true,
          trigger: { type: "schedule", schedule: { kind: "weekly", time_utc: "06:00", weekdays: [weekday] } },
          filters: { skus: [sku] },
          actions: [{ type: "set_limits", min_price, max_price }],
        },
      });
    await createWeeklyWorkflow("Weekend", 4, "6", "7");
    await createWeeklyWorkflow("Week", 0, "300", "400");
    // January 1, 2001 was a Monday. The remainder after whole weeks is therefore the time since
    // the last Monday at midnight UTC.
    const MONDAY = Date.parse("2001-01-01");
    const intoWeek = (getWorkspace().clock.now() - MONDAY) % (7 * DAY);
    // The first part reaches the next Monday and the five days after it lead to Saturday at
    // midnight. Monday's run and then Friday's run lie in between, so the min of 6 from Friday
    // counts.
    control.advance(7 * DAY - intoWeek + 5 * DAY);
    await fetchDashboard();
    expect((await fetchDetail(id)).settings.min_price).toBe("6.00");
    // From Saturday at midnight, 10.5 days lead to noon on the Tuesday of the week after next.
    // Friday's last run is followed by one on Monday, whose min of 300 must win.
    control.advance(10.5 * DAY);
    await fetchDashboard();
    expect((await fetchDetail(id)).settings.min_price).toBe("300.00");
    // Three days before that Tuesday is Saturday, when Friday's max of 7.00 still applied. Today
    // Monday's min of 300.00 applies. This shows that both runs took effect at their own times.
    expect([getShownPrice(sku, 3), getShownPrice(sku, 0)]).toEqual([
      expect.toSatisfy((price) => price <= 700),
      expect.toSatisfy((price) => price >= 30_000),
    ]);
  });
});

describe("a temporary price", () => {
  const fetchPrice = async (id: string) => (await fetchDetail(id)).settings.current_price;
  // Takes minutes, and reads the dashboard after each jump so that the service catches up before
  // the test goes on.
  const advance = (minutes: number) => {
    control.advance(minutes * MINUTE);
    return fetchDashboard();
  };
  // Null for `minutes` passes through as null for `until`, which means a price without an end. The
  // end is counted from the simulated clock, not from the real one.
  const setFixedPrice = (id: string, price: string, minutes: number | null) =>
    fetchBody<RepricerDecision>(`POST /repricer/listings/${id}/manual-price`, {
      body: {
        price,
        until: minutes && new Date(getWorkspace().clock.now() + minutes * MINUTE).toISOString(),
      },
    });

  // The temporary price lasts 25 minutes. The cases reach its end with requests in between, with a
  // jump of 30 days over it, or with a single jump of an hour that covers the whole time.
  test.each([
    ["while the application is open", [5, 20, 5, 5]],
    ["if the application was closed when it ended", [5, 30 * 24 * 60]],
    ["if the application was closed the whole time", [60]],
  ])("ends and restores the earlier price %s", async (_, steps) => {
    // Three listings with different states to return to: one that is repriced, one with repricing
    // off, and one that already has a fixed price without an end.
    const [repriced, off, fixed] = (
      await fetchDashboard("channel=amazon&enabled=true&stock=in_stock")
    ).items.filter((it) => it.mode === "automatic" && it.strategy_kind === "rule" && !it.hyperdrive) as [
      RepricerListingRow,
      RepricerListingRow,
      RepricerListingRow,
    ];
    await fetchBody(`PATCH /repricer/listings/${off.settings_id}`, { body: { enabled: false } });
    await setFixedPrice(fixed.settings_id, "31.00", null);
    await fetchBody("PUT /repricer/automation", { body: { enabled: true } });
    // One tick lets the earlier prices take effect, so that `before` contains prices that have
    // really been sent.
    await advance(5);
    const ids = [off, fixed, repriced].map((it) => it.settings_id);
    const before = await Promise.all(ids.map(fetchPrice));
    for (const id of ids) await setFixedPrice(id, "99.00", 25);
    const since = getAccount(getWorkspace()).today;
    for (const minutes of steps) await advance(minutes);

    const account = getAccount(getWorkspace());
    // On each later day, the listing with repricing off must show its earlier price in cents, or
    // 0. A day at 99.00 would mean that the end was dated too late.
    for (let day = since + 1; day <= account.today; day++)
      expect([0, Number(before[0]) * 100]).toContain(account.getShownPrice(account.findSku(off.sku)!, day));
    // Only the first two have an exact price to return to. The third follows its strategy again
    // and may get another price, so it is checked for its mode and its max instead.
    expect((await Promise.all(ids.map(fetchPrice))).slice(0, 2)).toEqual(before.slice(0, 2));
    // The permanent fixed price comes back along with its mode. A null end shows that it didn't
    // take over the end of the temporary one.
    expect((await fetchDetail(fixed.settings_id)).settings).toMatchObject({
      mode: "manual",
      manual_until: null,
    });
    const { current_price, max_price, mode } = (await fetchDashboard(`q=${repriced.sku}`)).items[0]!;
    expect(mode).toBe("automatic");
    expect(Number(current_price)).toBeLessThan(Number(max_price));
  });

  // Both listings save their unchanged price again on the Listings page. For the first, the max
  // changes too, which counts as editing a limit. For the second nothing differs, so the request
  // can only mean that someone wants this price.
  test("also ends after a limit was changed, but stays if someone set the same price again", async () => {
    const [one, two] = (await fetchDashboard("channel=amazon&stock=in_stock")).items.filter(
      (it) => it.mode === "automatic" && it.limits_source === "manual" && it.min_price,
    ) as [RepricerListingRow, RepricerListingRow];
    await fetchBody("PUT /repricer/automation", { body: { enabled: true } });
    for (const { settings_id: id, sku } of [one, two]) {
      await fetchBody(`PATCH /repricer/listings/${id}`, { body: { enabled: false } });
      await setFixedPrice(id, "15.00", 60);
      await advance(5);
      const { id: offer, price, min_price, max_price } = await fetchOffer(sku);
      const max = sku === one.sku ? "999.00" : max_price;
      await fetchBody(`POST /listings/items/${offer}/price`, { body: { price, min_price, max_price: max } });
    }
    await advance(60);
    // The first listing returns to its earlier price after the hour, while the second keeps 15.00.
    expect([await fetchPrice(one.settings_id), await fetchPrice(two.settings_id)]).toEqual([
      one.current_price,
      "15.00",
    ]);
  });

  // The temporary price is 30% lower, such as 14.00 instead of 20.00. Rising by 10 cents at a
  // time, the way back would take 60 steps, but it has to be done as soon as the hour is over.
  test("returns to the earlier price at once instead of rising step by step", async () => {
    const { settings_id: id } = await fetchLosingListing();
    await fetchBody("PUT /repricer/automation", { body: { enabled: true } });
    await advance(5);
    const before = await fetchPrice(id);
    await setFixedPrice(id, (0.7 * Number(before)).toFixed(2), 60);
    await advance(30);
    expect(await fetchPrice(id)).not.toBe(before);
    // Together with the 30 minutes before, this makes 65, one tick past the end.
    await advance(35);
    expect(await fetchPrice(id)).toBe(before);
  });

  // The temporary price is the very price that the strategy would choose. When it ends there is
  // nothing to restore, and the explanation must not claim that an ended temporary price is the
  // reason.
  test("becomes the usual price if the strategy keeps it", async () => {
    const { settings_id: id } = await fetchLosingListing();
    const replay = () => fetchBody<RepricerDecision>(`POST /repricer/listings/${id}/replay`);
    // A replay tells which price the strategy wants now, without sending it.
    const { new_price: wanted } = await replay();
    await setFixedPrice(id, String(wanted), 25);
    await fetchBody("PUT /repricer/automation", { body: { enabled: true } });
    await advance(5);
    expect(await fetchPrice(id)).toBe(wanted);
    await advance(30);
    expect(await fetchPrice(id)).toBe(wanted);
    expect((await replay()).explanation).not.toMatch(/^The temporary price has ended/);
  });

  test("only ends when someone submits a decision or sets another price while automatic repricing is off", async () => {
    const { settings_id: id, sku, current_price } = await fetchLosingListing();
    await fetchBody(`PATCH /repricer/listings/${id}`, { body: { enabled: false } });
    // Submits the newest decision in the log. What that is changes during the test: first the
    // temporary price, and after its end the return to the earlier one.
    const submit = async () =>
      fetchBody(`POST /repricer/decisions/${(await fetchDetail(id)).activity[0]!.id}/submit`);
    const hasEndWarning = async () =>
      (await fetchDetail(id)).diagnostics.some(({ code }) => code === "ended_price_stands");
    await setFixedPrice(id, "99.00", 30);
    await submit();
    expect(await hasEndWarning()).toBe(false);
    // With automatic repricing off, nobody sends the earlier price when the hour is over. The
    // offer stays at 99.00, and the diagnostics have to say so until someone submits the decision.
    await advance(60);
    expect([await fetchPrice(id), await hasEndWarning()]).toEqual(["99.00", true]);
    await submit();
    expect([await fetchPrice(id), await hasEndWarning()]).toEqual([current_price, false]);

    await setFixedPrice(id, "99.00", 30);
    await submit();
    // Sets a price of 45.00 in the account itself while the temporary one is active. This replaces
    // the temporary price, so nothing may be restored at its end, even though automatic repricing
    // is now on.
    getAccount(getWorkspace()).setPrices(getAccount(getWorkspace()).findSku(sku)!, { price: 4500 });
    await fetchBody("PUT /repricer/automation", { body: { enabled: true } });
    await advance(60);
    expect(await fetchPrice(id)).toBe("45.00");
  });
});

describe("a fixed price", () => {
  const fetchSettings = async (id: string) => (await fetchDetail(id)).settings;
  // Takes milliseconds, unlike the function of the same name in the tests of temporary prices,
  // which takes minutes.
  const advance = (time: number) => {
    control.advance(time);
    return fetchDashboard();
  };

  test("is shown in the diagnostics until someone resumes automatic pricing, with a warning if it loses money", async () => {
    const { settings_id: id } = await fetchLosingListing();
    const fetchFixedPriceNotes = async () =>
      (await fetchDetail(id)).diagnostics.map((it) => it.message).filter((it) => it.includes("fixed"));
    await fetchBody(`POST /repricer/listings/${id}/manual-price`, { body: { price: "60" } });
    // A price without an end has to stay fixed and be mentioned, even after 60 days.
    control.advance(60 * DAY);
    const isFixed = expect.stringContaining("fixed at $60.00");
    expect(await fetchFixedPriceNotes()).toEqual([isFixed]);
    // A buy cost equal to the price leaves nothing for fees, so a sale loses money. The warning
    // about that comes before the note that the price is fixed.
    await fetchBody(`PATCH /repricer/listings/${id}`, { body: { buy_cost_override: "60" } });
    expect(await fetchFixedPriceNotes()).toEqual([
      expect.stringMatching(/^A sale at the fixed price loses \$/),
      isFixed,
    ]);
    await fetchBody(`POST /repricer/listings/${id}/resume`);
    expect(await fetchFixedPriceNotes()).toEqual([]);
  });

  // The settings of a SKU survive its deletion, but the fixed price belonged to the old offer and
  // must not be applied to the new one.
  test("ends when its offer is deleted, even if the SKU is relisted on the same day", async () => {
    const { settings_id: id, sku, asin } = await fetchLosingListing();
    await fetchBody(`POST /repricer/listings/${id}/manual-price`, { body: { price: "60", until: null } });
    await fetchBody(`POST /listings/items/${(await fetchOffer(sku)).id}/delete`, {
      body: { confirm_sku: sku },
    });
    await fetchBody("POST /listings/offers", { body: { asin, sku, price: "24.99", mode: "submit" } });
    // Repricing is off for this listing, so its strategy can't change the price. If the fixed
    // price had survived, it would be sent and replace the 24.99.
    await fetchBody(`PATCH /repricer/listings/${id}`, { body: { enabled: false } });
    await fetchBody("PUT /repricer/automation", { body: { enabled: true } });
    await advance(DAY);
    expect(await fetchSettings(id)).toMatchObject({ mode: "automatic", current_price: "24.99" });
  });

  // A second run must replace the fixed price from the first, rather than remember it as the
  // earlier price to go back to.
  test("of a workflow replaces the one from an earlier run, and ends when repricing is turned on in bulk", async () => {
    const { settings_id: id, sku } = await fetchLosingListing();
    const createPauseWorkflow = (price: string, minutes: number) => ({
      name: "Sale",
      enabled: true,
      trigger: { type: "new_listing", schedule: null },
      filters: { skus: [sku] },
      actions: [{ type: "pause", price, minutes }],
    });
    // With a higher min, the pause at 2.49 would be raised to that min.
    await fetchBody(`PATCH /repricer/listings/${id}`, { body: { min_price: "1" } });
    const { id: workflow } = await fetchBody<Workflow>("POST /repricer/workflows", {
      body: createPauseWorkflow("2.49", 120),
    });
    const run = () => fetchBody(`POST /repricer/workflows/${workflow}/run`);
    await run();
    await fetchBody(`PUT /repricer/workflows/${workflow}`, { body: createPauseWorkflow("24.90", 90) });
    await run();
    expect((await fetchSettings(id)).manual_price).toBe("24.90");
    // The second pause lasts 90 minutes and has ended by now, but the first one, of 120 minutes,
    // would still be running. If it had been kept, the listing would be back at 2.49 in manual
    // mode.
    await advance(95 * MINUTE);
    expect((await fetchSettings(id)).mode).toBe("automatic");

    await run();
    await fetchBody("POST /repricer/listings/bulk", { body: { settings_ids: [id], action: "enable" } });
    expect((await fetchSettings(id)).mode).toBe("automatic");
  });

  // Repricing is off for this listing, so a failed entry in its log can only come from the fixed
  // price. Twelve ticks are an hour of chances to send it again, and the log must still have a
  // single failure.
  test("isn't sent again if Amazon refuses it", async () => {
    const { items } = await fetchDashboard("channel=amazon&buy_box=winning&stock=in_stock");
    const { settings_id: id } = items.find(({ mode, hyperdrive }) => mode !== "manual" && !hyperdrive)!;
    await fetchBody(`PATCH /repricer/listings/${id}`, { body: { enabled: false } });
    await fetchBody("PUT /repricer/automation", { body: { enabled: true } });
    control.flip({ amazon: "refused" });
    await fetchBody(`POST /repricer/listings/${id}/manual-price`, { body: { price: "99", until: null } });
    for (let tick = 0; tick < 12; tick++) await advance(5 * MINUTE);
    const { activity } = await fetchDetail(id);
    expect(activity.filter(({ status }) => status === "failed")).toHaveLength(1);
  });

  // Unlike a refusal, these answers don't settle whether the price can be set, so another attempt
  // is worthwhile. An unknown outcome keeps its own status, and the other two leave the decision
  // pending.
  test.each(["unknown", "throttled", "permission_missing"])(
    "is sent again at the next tick if Amazon's response was “%s”, and updates its log entry",
    async (answer) => {
      const { settings_id: id } = await fetchLosingListing();
      await fetchBody("PUT /repricer/automation", { body: { enabled: true } });
      control.flip({ amazon: answer });
      await fetchBody(`POST /repricer/listings/${id}/manual-price`, { body: { price: "60", until: null } });
      await advance(5 * MINUTE);
      const [unsent] = (await fetchDetail(id)).activity;
      expect(unsent?.status).toBe(answer === "unknown" ? answer : "pending");
      control.flip({ amazon: "accepted" });
      await advance(5 * MINUTE);
      // The same id shows that the second attempt updated the entry instead of adding another.
      expect((await fetchDetail(id)).activity[0]).toMatchObject({ id: unsent?.id, status: "submitted" });
    },
  );
});

test("a cost file's latest cost for a SKU counts, and the result names unknown SKUs and a min that loses money", async () => {
  const { settings_id: id, sku } = await fetchLosingListing();
  // Puts the SKU in front of each row and returns the number of updated listings, the saved cost
  // and the error messages. A row may contain line breaks, which lets a test add rows for other
  // SKUs.
  const upload = async (...rows: string[]) => {
    const costFile = new File(
      [["sku,cost,date", ...rows.map((row) => `${sku},${row}`)].join("\n")],
      "costs.csv",
    );
    const { updated, errors } = await fetchBody<CostImportResult>("POST /repricer/imports/generic", {
      body: costFile,
    });
    return [updated, (await fetchDetail(id)).settings.buy_cost_override, errors.map(({ error }) => error)];
  };
  await fetchBody(`PATCH /repricer/listings/${id}`, {
    body: { min_price: "15", additional_costs_override: "0" },
  });
  // The dates decide, not the order of the rows: November's cost of 2 wins over January's 1, and
  // also over the 3 in the last row, which has no date.
  expect(await upload("2,2025-11-10", "1,2025-01-10", "3,")).toEqual([1, "2.00", []]);
  const unknownRows = "MUG-1,1,\nMUG-2,1,\nMUG-2,2,";
  // The known SKU is still updated. MUG-2 is in two rows but named once.
  expect(await upload(`2,\n${unknownRows}`)).toEqual([
    1,
    "2.00",
    ["Not found in the repricer: MUG-1, MUG-2."],
  ]);
  // A date that can't be read rejects the row, so nothing is updated and the cost remains 2.00.
  expect(await upload("4,soon")).toEqual([0, "2.00", ["“soon” is not a date. Write it as YYYY-MM-DD."]]);
  // A cost of 70 is far above the min of 15. The cost is saved anyway, and the message is only a
  // warning, which is why the count is 1.
  expect(await upload("70,")).toEqual([
    1,
    "70.00",
    [expect.stringMatching(/^A sale at the min loses \$\d+\.\d\d\.$/)],
  ]);
});

test("warns if the units in stock cost more than the cost entered for a listing", async () => {
  const { settings_id: id, sku, unit_cost } = await fetchLosingListing();
  const fetchCostWarnings = async () =>
    (await fetchDetail(id)).diagnostics
      .filter(({ code }) => code === "cost_outdated")
      .map((it) => it.message);
  // The uploaded cost is the one that the listing already has, with no additional costs, so there
  // is nothing to warn about yet.
  const costs = new File([`sku,cost,additional costs\n${sku},${unit_cost},0`], "costs.csv");
  await fetchBody("POST /repricer/imports/generic", { body: costs });
  expect(await fetchCostWarnings()).toEqual([]);

  // The old lots have to go first, because otherwise their units could be the ones that sell next
  // instead of the expensive ones.
  for (const { id: lot } of await fetchBody<CostLot[]>(`GET /finance/cost-lots?seller_sku=${sku}`))
    await fetchBody(`DELETE /finance/cost-lots/${lot}`);
  const expensiveLot = { seller_sku: sku, units: 5000, unit_cost: "19.40", acquired_on: "2024-06-01" };
  await fetchBody("POST /finance/cost-lots", { body: { ...expensiveLot, extra_costs: {} } });
  expect(await fetchCostWarnings()).toEqual([
    `The costs entered here come to $${unit_cost} a unit, but the units that sell next cost $19.40 in Inventory.`,
  ]);
  // Without entered costs the listing uses those from the inventory, so the two can no longer
  // differ.
  await fetchBody(`PATCH /repricer/listings/${id}`, {
    body: { buy_cost_override: null, additional_costs_override: null },
  });
  expect(await fetchCostWarnings()).toEqual([]);
});

// The note must be based on current costs, and not on those that applied when a min was saved.
test("the settings page names the listings whose min loses money, even if the cost changed later", async () => {
  // The listings of this workspace have to be added by a sync before the dashboard can return
  // them.
  await fetchBody("POST /repricer/listings/sync", { in: "europe" });
  const fetchNote = async () =>
    (await fetchBody<RepricerIntegrations>("GET /repricer/integrations", { in: "europe" })).automation.note;
  const { items } = await fetchBody<RepricerDashboard>("GET /repricer/dashboard", { in: "europe" });
  const [one, ...others] = items.filter(({ currency }) => currency === "EUR").slice(0, 5);
  // Changes the first listing unless another is given as the second argument.
  const save = (change: object, { settings_id } = one!) =>
    fetchBody(`PATCH /repricer/listings/${settings_id}`, { body: change, in: "europe" });
  const limits = { enabled: true, min_price: "60", max_price: "90" };
  await save({ ...limits, buy_cost_override: "0" });
  expect(await fetchNote()).not.toContain("loss");
  const target = { min_kind: "roi", min_value: "5", max_kind: "none", reduced_kind: "breakeven" };
  // The entered cost of 1 leads to a very low min. That min meets its target on paper, but the
  // note has to name the listing nonetheless.
  await save({ min_price: null, limit_rule: { ...target, max_value: null }, buy_cost_override: "1" });
  expect(await fetchNote(), "for a profit target based on a cost that is too low").toContain(
    `because the min or fixed price is too low: ${one!.sku}.`,
  );
  // A min of 60 is only 0.50 above this cost, which doesn't cover the fees.
  await save({ ...limits, buy_cost_override: "59.50" });
  expect(await fetchNote()).toContain(
    `1 repriced listing could sell at a loss, because the min or fixed price is too low: ${one!.sku}.`,
  );

  // The other listings get costs of 100, 200, 300 and 400 at the same min of 60, so their losses
  // grow in this order. The first listing loses the least.
  for (const [i, it] of others.entries()) await save({ ...limits, buy_cost_override: `${i + 1}00` }, it);
  // Reversing the list puts the largest loss first, which is the order that the note has to use.
  const largestFirst = [one!, ...others].map(({ sku }) => sku).toReversed();
  expect(await fetchNote()).toContain(
    `because the min or fixed price is too low: ${largestFirst.join(", ")}.`,
  );
});

test("a file's rows with errors come first, then those that would cause a loss, raise a price or stop repricing", async () => {
  const { settings_id: id, sku } = await fetchLosingListing();
  const otherListing = (await fetchDashboard()).items.find((it) => it.sku !== sku)!;
  await fetchBody(`PATCH /repricer/listings/${id}`, {
    body: { buy_cost_override: "17", additional_costs_override: "0" },
  });
  // Row 2 changes nothing, row 3 sets a min of 1.00 far below the cost of 17, and row 4 has an
  // unknown SKU. Row numbers include the header, so the first listing is in row 2.
  const { rows } = await fetchBody<RepricerCsvPreview>("POST /repricer/listings/csv/preview", {
    body: {
      csv: `sku,min,cost\n${otherListing.sku},,\n${sku},1.00,\nNONE,1.00,`,
    },
  });
  expect(rows.map(({ row }) => row)).toEqual([4, 3, 2]);
  expect(rows[1]?.warnings.join()).toMatch(/A sale at the min loses \$/);

  const rule = { min_kind: "roi", min_value: "20", max_kind: "none", max_value: null };
  await fetchBody(`PATCH /repricer/listings/${id}`, {
    body: { min_price: null, max_price: "50", limit_rule: { ...rule, reduced_kind: "breakeven" } },
  });
  const file = new File([`sku,cost,min,max\n${otherListing.sku},,900,1000\n${sku},60,,`], "per-case.csv");
  expect(
    (await fetchBody<CostImportResult>("POST /repricer/imports/generic", { body: file })).errors,
  ).toMatchObject([
    { line: 2, error: "The current price is below this min." },
    { line: 3, error: expect.stringMatching(/would exceed the max \(\$50.00\)/) },
  ]);
});

// The same file goes through the cost import and the price editor, because both have to compare
// the ASIN with the one that belongs to the SKU. Lowercase letters don't count as a difference.
test("rejects rows of cost and price files that have the wrong product for a SKU", async () => {
  const { sku, asin } = await fetchLosingListing();
  const createCsv = (named: string) => `sku,asin,cost\n${sku},${named},5`;
  const fetchErrors = async (named: string) => {
    const costs = new File([createCsv(named)], "costs.csv");
    const imported = await fetchBody<CostImportPreview>("POST /repricer/imports/generic/preview", {
      body: costs,
    });
    const body = { csv: createCsv(named) };
    const edited = await fetchBody<RepricerCsvPreview>("POST /repricer/listings/csv/preview", { body });
    return [imported.status, edited.rows[0]!.errors];
  };
  expect(await fetchErrors(asin!.toLowerCase())).toEqual(["ready", []]);
  expect(await fetchErrors("B000000000")).toEqual([
    "failed",
    [`Your SKU “${sku}” belongs to ${asin}, not to B000000000.`],
  ]);
});

// The first import creates two listings and the second none, so importing again must not add
// duplicates.
test("imported Walmart items are added to the repricer, and workflows for new listings run on them once", async () => {
  const { id } = await fetchBody<Workflow>("POST /repricer/workflows", {
    body: {
      name: "Begin",
      enabled: true,
      trigger: { type: "new_listing", schedule: null },
      filters: { sku_pattern: "WM-*" },
      actions: [{ type: "enable" }],
    },
  });
  const before = (await fetchDashboard("channel=walmart")).total;
  for (const created of [2, 0]) {
    expect(await fetchBody("POST /repricer/walmart/import")).toMatchObject({ created });
    expect((await fetchDashboard("channel=walmart")).total).toBe(before + 2);
    control.advance(10 * MINUTE);
  }
  const runs = await fetchBody<WorkflowRun[]>(`GET /repricer/workflows/${id}/runs`);
  // Matching against a list of one entry also checks that there was no second run, although the
  // clock advanced after both imports.
  expect(runs).toMatchObject([{ trigger: "new_listing", matched: 2, changed: 2 }]);
});

// A point followed by three digits can be a decimal point or separate thousands. Each request that
// takes an amount must refuse it and name the field, so that 1250 is never saved as 1.25 or the
// other way round.
test("rejects ambiguous amounts", async () => {
  const { settings_id: id } = await fetchLosingListing();
  const path = `/repricer/listings/${id}`;
  const sentence = "“1.250” can mean 1250 or 1.25. Write the one you mean.";
  const pause = { type: "pause", minutes: 5 };
  const workflow = {
    name: "A",
    enabled: true,
    trigger: { type: "new_listing", schedule: null },
    filters: {},
  };
  for (const [request, body, field] of [
    [`PATCH ${path}`, { min_price: "1.250" }, "Min price"],
    [`PATCH ${path}`, { buy_cost_override: "1.250" }, "Buy cost"],
    [`POST ${path}/manual-price`, { price: "1.250" }, "Price"],
    ["POST /repricer/workflows", { ...workflow, actions: [{ ...pause, price: "1.250" }] }, "Action 1 price"],
    [
      "POST /repricer/workflows",
      { ...workflow, filters: { price_min: "1.250" }, actions: [{ type: "disable" }] },
      "Price min",
    ],
    [
      "POST /repricer/strategies",
      {
        name: "A",
        channel: "amazon",
        config: { no_competition: { mode: "custom", custom_price: "1.250" } },
      },
      "No competition custom price",
    ],
  ] as const)
    expect(await sendRequest(request, { body })).toMatchObject({
      status: 422,
      body: { detail: `${field}: ${sentence}` },
    });
});

// Automatic repricing stays on while Amazon can't be reached, so that prices go out again once it
// is connected. Only prices for Amazon wait in the meantime.
test("while Amazon is disconnected, its prices wait, the repricer says why, and Walmart prices are sent", async () => {
  const { settings_id: id } = await fetchLosingListing();
  const [atWalmart] = (await fetchDashboard("channel=walmart")).items;
  const fetchAutomation = () => fetchBody<RepricerAutomation>("GET /repricer/automation");
  await fetchBody("PUT /repricer/automation", { body: { enabled: true } });
  control.advance(5 * MINUTE);
  await fetchDashboard();

  // The changed role only becomes known to the service through the connection check in the next
  // line.
  control.flip({ "integrations.roles": "required_missing" });
  await fetchBody("POST /integrations/amazon_spapi/check");
  expect((await fetchAutomation()).can_enable_reason).toMatch(/lacks the Pricing role/);

  await fetchBody("POST /integrations/amazon_spapi/revoke");
  const reason = "Connect your Amazon seller account first.";
  expect(await fetchAutomation()).toMatchObject({
    enabled: true,
    can_enable: false,
    can_enable_reason: reason,
  });
  // Both listings get the same fixed price, so that the only difference between them is the
  // marketplace.
  for (const it of [id, atWalmart!.settings_id])
    await fetchBody(`POST /repricer/listings/${it}/manual-price`, { body: { price: "60", until: null } });
  control.advance(5 * MINUTE);
  const { activity, diagnostics } = await fetchDetail(id);
  // The decision is kept as pending with the reason, instead of failing for good. The diagnostics
  // give the same reason without calling it blocking.
  expect(activity[0]).toMatchObject({ status: "pending", error: reason });
  expect(diagnostics).toContainEqual(expect.objectContaining({ message: reason, blocking: false }));
  expect(await fetchDetail(atWalmart!.settings_id)).toMatchObject({
    settings: { current_price: "60.00" },
    automation: { can_enable: true },
  });
  // Someone who submits a price by hand gets an immediate refusal instead of a decision that
  // waits.
  expect((await sendRequest(`POST /repricer/listings/${id}/replay/submit`)).status).toBe(409);
});

test("no strategy prices a used copy above a new one", async () => {
  const { skus } = getAccount(getWorkspace());
  const used = skus.filter(({ condition }) => condition.startsWith("used_")).map(({ name }) => name);
  const rows = (await fetchDashboard("channel=amazon")).items.filter(
    (it) => used.includes(it.sku) && it.min_price,
  );
  const overpricedCopies = [];
  for (const { settings_id: id, asin, mode } of rows) {
    if (mode === "manual") continue;
    const [cheapest] = getWorkspace().world.getOffers(getWorkspace().world.findProduct(asin!)!);
    // The wide limits leave the price to the strategy, so a limit can't be what keeps a used copy
    // below the new ones.
    await fetchBody(`PATCH /repricer/listings/${id}`, { body: { min_price: "1", max_price: "900" } });
    const { new_price, old_price } = await fetchBody<RepricerDecision>(
      `POST /repricer/listings/${id}/replay`,
    );
    // A replay without a new price means that the current one stays, so that is what gets
    // compared.
    if (Number(new_price ?? old_price) > cheapest!.price)
      overpricedCopies.push([asin, new_price, cheapest!.price]);
  }
  // The first part makes sure that there were used copies to look at. Without them the loop would
  // find nothing and the test would pass for no reason.
  expect([rows.length > 0, overpricedCopies]).toEqual([true, []]);
});

// The strategy depends on a cost and on the age of the stock. For Walmart, the hint must point to
// the listing's settings, because there are no cost lots to fill in.
test("suggests fixes that work for Walmart, which has no stock ages or cost lots", async () => {
  const { id: strategy_id } = await fetchBody<Strategy>("POST /repricer/strategies", {
    body: { name: "Sell off", channel: "walmart", config: { kind: "liquidation" } },
  });
  const { settings_id: id } = (await fetchDashboard("channel=walmart&stock=in_stock")).items[0]!;
  await fetchBody(`PATCH /repricer/listings/${id}`, { body: { strategy_id } });
  const { diagnostics } = await fetchDetail(id);
  // The array has to match in length too, so any further diagnostic would fail the test.
  expect(diagnostics).toMatchObject([
    { code: "no_cost", fix_hint: "Enter a buy cost under Settings." },
    { code: "no_age" },
  ]);
});

// Comparing the min with the break-even price isn't enough here. The fees at 10.00 are higher than
// at 9.63, so the diagnostics have to work out the profit at the min itself.
test("warns about a min above the break-even price that loses money because of higher fees", async () => {
  const { settings_id: id } = (await fetchDashboard("q=DUNN-2SPV-1169")).items[0]!;
  const costs = { buy_cost_override: "5", additional_costs_override: "0" };
  await fetchBody(`PATCH /repricer/listings/${id}`, { body: { min_price: "10", max_price: "30", ...costs } });
  // The min is above the break-even price of $9.63.
  const codes = (await fetchDetail(id)).diagnostics.map(({ code }) => code);
  expect(codes).toContain("min_loses_money");
});

// The limit's name serves as the file's column, as part of the message and as the end of the
// diagnostic code. The message is compared without regard to case, because the names may be
// capitalized there.
test.each(["min", "map"])("warns about a price below a new %s until it is raised", async (limit) => {
  const {
    settings_id: id,
    sku,
    current_price,
  } = (await fetchDashboard("channel=walmart&enabled=false")).items[0]!;
  // The limit is one dollar above the current price, so saving it puts the price below the limit
  // without changing the price.
  const file = { csv: `sku,${limit}\n${sku},${Number(current_price) + 1}`, channel: "walmart" };
  const { rows } = await fetchBody<RepricerCsvPreview>("POST /repricer/listings/csv/preview", { body: file });
  expect(rows[0]?.warnings).toEqual([
    expect.stringMatching(RegExp(`^The current price is below this ${limit}`, "i")),
  ]);

  await fetchBody("POST /repricer/listings/csv/apply", { body: file });
  const hasWarning = async () =>
    (await fetchDetail(id)).diagnostics.some(({ code }) => code === `below_${limit}`);
  expect(await hasWarning()).toBe(true);
  // Repricing is off for this listing, so the price is only raised when someone submits a
  // decision. The warning must disappear with that.
  await fetchBody(`POST /repricer/listings/${id}/replay/submit`);
  expect(await hasWarning()).toBe(false);
});

// A listing with repricing off keeps its price even if that is below the new MAP. A fixed price is
// still managed by the repricer, so it has to be raised.
test.each([false, true])(
  "with repricing off, a new MAP only raises a fixed price (fixed: %s)",
  async (isFixed) => {
    const {
      settings_id: id,
      sku,
      current_price,
    } = (await fetchDashboard("channel=walmart&enabled=false")).items[0]!;
    const fixed = { price: current_price, until: null };
    if (isFixed) await fetchBody(`POST /repricer/listings/${id}/manual-price`, { body: fixed });
    await fetchBody("PUT /repricer/automation", { body: { enabled: true } });
    const map = (Number(current_price) + 1).toFixed(2);
    await fetchBody("POST /repricer/listings/csv/apply", {
      body: {
        csv: `sku,map\n${sku},${map}`,
        channel: "walmart",
      },
    });
    control.advance(10 * MINUTE);
    // With a current price of 10.00 the MAP is 11.00. The fixed price becomes 11.00, and the other
    // stays at 10.00.
    expect((await fetchDetail(id)).settings.current_price).toBe(isFixed ? map : current_price);
  },
);

// The strategy may go below the profit target, down to break-even. A price in that range is
// intended and must not cause a warning.
test("doesn't warn about a price below the min if the strategy allows it", async () => {
  const { settings_id: id } = await fetchLosingListing();
  const [win] = await fetchBody<Strategy[]>("GET /repricer/strategies?channel=amazon");
  const config = { reduced_profit_range: "allow_to_floor", max_change_pct: null };
  await fetchBody(`PATCH /repricer/strategies/${win!.id}`, { body: { name: win!.name, config } });
  // A target of 300% gives a min well above what the strategy would charge, so the price has to
  // end up between the break-even price and the min.
  const limit_rule = { min_kind: "roi", min_value: "300", max_kind: "none", reduced_kind: "breakeven" };
  const limits = { min_price: null, max_price: "999", limit_rule: { ...limit_rule, max_value: null } };
  await fetchBody(`PATCH /repricer/listings/${id}`, { body: { strategy_id: win!.id, ...limits } });
  await fetchBody(`POST /repricer/listings/${id}/replay/submit`);
  const { settings, diagnostics } = await fetchDetail(id);
  expect(Number(settings.current_price)).toBeLessThan(Number(settings.computed_limits?.min_price));
  expect(diagnostics).toEqual([]);
});

// The strategy may lower the price to break-even, but a target of -15% puts the min even lower
// than that. The lower min has to apply then, and not the break-even price.
test("a profit target below break-even still sets the min when competitors sell for much less", async () => {
  const { settings_id: id } = await fetchLosingListing();
  const [win] = await fetchBody<Strategy[]>("GET /repricer/strategies?channel=amazon");
  const config = { reduced_profit_range: "allow_to_floor", max_change_pct: null };
  await fetchBody(`PATCH /repricer/strategies/${win!.id}`, { body: { name: win!.name, config } });
  const createTarget = (min_value: string) => ({
    limit_rule: { min_kind: "roi", min_value, max_kind: "none", max_value: null, reduced_kind: "breakeven" },
  });
  const limits = { min_price: null, max_price: "999", buy_cost_override: "200" };
  await fetchBody(`PATCH /repricer/listings/${id}`, {
    body: { strategy_id: win!.id, ...limits, ...createTarget("20") },
  });
  await fetchBody(`PATCH /repricer/listings/${id}`, { body: createTarget("-15") });
  await fetchBody(`POST /repricer/listings/${id}/replay/submit`);
  const { settings } = await fetchDetail(id);
  expect(settings.current_price).toBe(settings.computed_limits?.min_price);
  // With a buy cost of 200, a loss of 15% leaves 170 before fees, so the min must be higher than
  // 170.
  expect(Number(settings.current_price)).toBeGreaterThan(170);
});

// The log keeps a limited number of decisions, and new ones push out the old. Analytics and price
// histories for past days must not depend on entries that may be gone.
test("past figures don't change after many more decisions and sales", async () => {
  const [amazon, walmart] = await Promise.all(
    ["amazon", "walmart"].map((it) => fetchDashboard(`channel=${it}&enabled=true&stock=in_stock`)),
  );
  const watchedListings = [amazon!, walmart!].map(
    ({ items }) => items.find(({ mode }) => mode !== "manual")!,
  );
  const sendPrice = async (id: string, price: string) => {
    const decision = await fetchBody<RepricerDecision>(`POST /repricer/listings/${id}/manual-price`, {
      body: { price, until: null },
    });
    await fetchBody(`POST /repricer/decisions/${decision.id}/submit`);
  };
  // Three prices on three days give the past some changes to report. A fourth one follows, and
  // then four days without changes by this test.
  for (const price of ["31", "28", "35"]) {
    for (const { settings_id: id } of watchedListings) await sendPrice(id, price);
    control.advance(DAY);
  }
  for (const { settings_id: id } of watchedListings) await sendPrice(id, "30");
  control.advance(4 * DAY);
  // Collects figures that only concern days before March 5, so nothing that happens later has a
  // reason to change them.
  const fetchPastFigures = async () => {
    const { series, products } = await fetchBody<RepricerAnalytics>(
      "GET /repricer/analytics?period=custom&start=2026-02-20&end=2026-03-04",
    );
    const histories = await Promise.all(watchedListings.map((it) => fetchDetail(it.settings_id)));
    return {
      days: series.map(({ day, price_updates, decisions, buy_box_pct, avg_price_change_pct }) => [
        day,
        price_updates,
        decisions,
        buy_box_pct,
        avg_price_change_pct,
      ]),
      shares: products.map(({ sku, buy_box_pct }) => `${sku} ${buy_box_pct}`).toSorted(),
      prices: histories.map(({ price_history }) => price_history.filter(({ at }) => at < "2026-03-05")),
      changes: histories.map(({ settings }) => settings.last_price_change_at),
    };
  };
  const before = await fetchPastFigures();
  for (const { settings_id: id } of watchedListings)
    for (let i = 0; i < 110; i++) await fetchBody(`POST /repricer/listings/${id}/recompute`);
  expect(await fetchPastFigures()).toEqual(before);
  control.advance(90 * DAY);
  // After 90 days only the analytics are compared. The price history covers no more than the last
  // 30 midnights, so the days from the first comparison are no longer in it.
  const { days, shares } = await fetchPastFigures();
  expect({ days, shares }).toEqual({ days: before.days, shares: before.shares });
});

test("a log that has dropped decisions doesn't continue with the seeded history", async () => {
  const { settings_id: id } = await fetchLosingListing();
  // Adds decisions without moving the clock, so that they have an age of 0, and returns the age of
  // each entry in the log.
  const getAgesAfter = async (rows: number) => {
    for (let i = 0; i < rows; i++) await fetchBody(`POST /repricer/listings/${id}/recompute`);
    return (await fetchDetail(id)).activity.map(
      (it) => getWorkspace().clock.now() - Date.parse(it.created_at),
    );
  };
  // After one decision, the log still continues with the seeded history from more than 30 days
  // ago. After 100 more it is full, and showing the seeded entries would hide the gap left by
  // dropped ones.
  expect(Math.max(...(await getAgesAfter(1)))).toBeGreaterThan(30 * DAY);
  expect(Math.max(...(await getAgesAfter(100)))).toBe(0);
});

test("the default strategy holds the Buy Box most of the time", async () => {
  const { settings_id: id } = await fetchLosingListing();
  const [win] = await fetchBody<Strategy[]>("GET /repricer/strategies?channel=amazon");
  // A min of 0.50 keeps the lower limit from getting in the way, so the result depends on the
  // strategy.
  await fetchBody(`PATCH /repricer/listings/${id}`, { body: { strategy_id: win!.id, min_price: "0.50" } });
  await fetchBody("PUT /repricer/automation", { body: { enabled: true } });
  let winningCount = 0;
  // 96 looks at intervals of 15 minutes cover a day. The listing has to be winning in at least 81
  // of them, or about 84%.
  for (let turn = 0; turn < 96; turn++) {
    control.advance(15 * MINUTE);
    if ((await fetchDetail(id)).buy_box_status === "winning") winningCount++;
  }
  expect(winningCount).toBeGreaterThan(80);
});

test("analytics only includes listings that have been repriced, or all if there are none", async () => {
  const europeOptions = { in: "europe" } as const;
  await fetchBody("POST /repricer/listings/sync", europeOptions);
  // Adds up the listings in the analytics by stock status, and tells whether the note about
  // missing repriced SKUs is there.
  const countListings = async () => {
    const { inventory, notes } = await fetchBody<RepricerAnalytics>(
      "GET /repricer/analytics?period=30d",
      europeOptions,
    );
    const hasBaselineNote = notes.some((note) => note.startsWith("No SKU has been repriced yet"));
    return [sumBy(Object.values(inventory!), (count) => count!), hasBaselineNote];
  };
  const { items } = await fetchBody<RepricerDashboard>("GET /repricer/dashboard?limit=500", europeOptions);
  // Before anything is enabled, all listings are included along with the note. Enabling three of
  // them narrows the figures to those three and removes it.
  expect(await countListings()).toEqual([items.length, true]);
  const settings_ids = items.slice(0, 3).map(({ settings_id }) => settings_id);
  await fetchBody("POST /repricer/listings/bulk", {
    body: { settings_ids, action: "enable" },
    ...europeOptions,
  });
  expect(await countListings()).toEqual([3, false]);
});

// Analytics works out the share for a whole period, while the dashboard shows a single moment.
// Looking at the dashboard often enough has to give nearly the same result.
test("the Buy Box share in analytics matches the dashboard over time, for listings in stock", async () => {
  await fetchBody("PUT /repricer/automation", { body: { enabled: true } });
  control.advance(9 * DAY);
  let averageShare = 0;
  // 28 looks at intervals of six hours cover the seven days that analytics is asked for. Each adds
  // its percentage divided by 28, which makes the sum their average.
  for (let look = 0; look < 28; look++) {
    control.advance(6 * HOUR);
    const all = (await fetchDashboard("channel=amazon&enabled=true")).items;
    // Listings without stock can't win, so including them would lower this average compared with
    // the one in analytics.
    const items = all.filter((it) => it.inventory.status !== "out_of_stock");
    const winning = items.filter((it) => it.buy_box_status === "winning");
    averageShare += (100 * winning.length) / items.length / 28;
  }
  const { totals } = await fetchBody<RepricerAnalytics>("GET /repricer/analytics?period=7d&channel=amazon");
  expect(Math.abs(totals.buy_box_pct! - averageShare)).toBeLessThan(2);
});

test("a one-time workflow can't be set to the past, but can still be renamed and turned off after its run", async () => {
  const body = {
    name: "Sale",
    enabled: true,
    trigger: { type: "schedule", schedule: { kind: "once", at: "2026-03-01T12:30:00Z" } },
    filters: {},
    actions: [{ type: "enable" }],
  };
  const { id } = await fetchBody<Workflow>("POST /repricer/workflows", { body });
  control.advance(HOUR);
  const updateWorkflow = async (changes: object) =>
    (await sendRequest(`PUT /repricer/workflows/${id}`, { body: { ...body, ...changes } })).status;
  expect((await sendRequest("POST /repricer/workflows", { body })).status).toBe(422);
  // The three updates run in this order. The first two don't ask for a new run in the past. The
  // third would turn the workflow on again for a time that has gone by, so it is refused.
  expect([
    await updateWorkflow({ name: "Spring sale" }),
    await updateWorkflow({ enabled: false }),
    await updateWorkflow({}),
  ]).toEqual([200, 200, 422]);
  const runs = await fetchBody<WorkflowRun[]>(`GET /repricer/workflows/${id}/runs`);
  // The hour passed in one jump, but the run has to be dated to 12:30, when it was due. None of
  // the updates may have caused another one.
  expect(runs.map(({ started_at }) => started_at)).toEqual(["2026-03-01T12:30:00.000Z"]);
});

// A min of 45 is above the max of many listings, so the run changes some and fails for more than
// 50.
test("a run's log starts with the listings that couldn't be changed", async () => {
  const { id } = await fetchBody<Workflow>("POST /repricer/workflows", {
    body: {
      name: "Floor",
      enabled: false,
      trigger: { type: "new_listing", schedule: null },
      filters: {},
      actions: [{ type: "set_limits", min_price: "45" }],
    },
  });
  await fetchBody(`POST /repricer/workflows/${id}/run`);
  const [run] = await fetchBody<WorkflowRun[]>(`GET /repricer/workflows/${id}/runs`);
  expect([run!.status, run!.matched - run!.changed]).toEqual(["partial", expect.toSatisfy((it) => it > 50)]);
  // Exactly 50 of these failures have a log entry. If changed listings came first, they would take
  // up some of those places with empty logs.
  expect(run!.log.filter(({ log }) => log.length > 0)).toHaveLength(50);
});

// The min of 21.69 is higher than the pause price of 15, so the price is raised to the min and the
// log says why.
test("a pause doesn't go below the min, and logs that, unless the workflow lowers the min first", async () => {
  const { settings_id: id, sku } = await fetchLosingListing();
  await fetchBody(`PATCH /repricer/listings/${id}`, { body: { min_price: "21.69", max_price: "60" } });
  const pause = { type: "pause", price: "15", minutes: 60 };
  const runWorkflow = async (...actions: object[]) => {
    const workflow = await fetchBody<Workflow>("POST /repricer/workflows", {
      body: {
        name: "Sale",
        enabled: true,
        trigger: { type: "new_listing", schedule: null },
        filters: { skus: [sku] },
        actions,
      },
    });
    await fetchBody(`POST /repricer/workflows/${workflow.id}/run`);
    const [run] = await fetchBody<WorkflowRun[]>(`GET /repricer/workflows/${workflow.id}/runs`);
    return [(await fetchDetail(id)).settings.manual_price, run!.log[0]!.log];
  };
  expect(await runWorkflow(pause)).toEqual(["21.69", ["$15.00 is below its min"]]);
  // Actions take effect in the order given. The min is already 14 when the pause begins, so 15.00
  // is allowed and there is nothing to log.
  expect(await runWorkflow({ type: "set_limits", min_price: "14" }, pause)).toEqual(["15.00", []]);
});

// In New York, 06:00 is 11:00 UTC on March 2, but 10:00 UTC on March 9, because daylight saving
// time starts in between. Adding seven days of 24 hours would be an hour late. Starting exactly at
// a run also checks that the next one is returned and not the same one.
test("a weekly run stays at the same local time when the clocks change", () => {
  const schedule = {
    kind: "weekly" as const,
    time_local: "06:00",
    timezone: "America/New_York",
    weekdays: [0],
  };
  expect(getNextRunTime({ type: "schedule", schedule }, Date.parse("2026-03-02T11:00Z"))).toBe(
    Date.parse("2026-03-09T10:00Z"),
  );
});

test("the default strategy and those that workflows use can't be deleted, and listings lose a deleted one", async () => {
  const [usual, other] = await fetchBody<Strategy[]>("GET /repricer/strategies?channel=amazon");
  const workflows = await fetchBody<Workflow[]>("GET /repricer/workflows");
  const { id, name, ...body } = workflows.find(({ actions }) => actions[0]?.type === "assign_strategy")!;
  // Here the strategy is named inside an age range and not directly in the action, so the check
  // before a deletion has to look there as well.
  const buckets = [{ min_days: 90, strategy_id: other!.id }];
  const updateSteps = (enabled: boolean) =>
    fetchBody(`PUT /repricer/workflows/${id}`, {
      body: { ...body, name, enabled, actions: [{ type: "switch_by_age", buckets }] },
    });
  // Turns off the other workflows, so that the one updated next is the only one that can prevent
  // the deletion.
  for (const it of workflows)
    await fetchBody(`PUT /repricer/workflows/${it.id}`, { body: { ...it, enabled: false } });
  await updateSteps(true);
  expect(await sendRequest(`DELETE /repricer/strategies/${other!.id}`)).toMatchObject({
    status: 409,
    body: { detail: expect.stringContaining(`“${name}”`) },
  });
  // A workflow that is turned off no longer protects the strategies it names.
  await updateSteps(false);
  const countWithoutStrategy = async () =>
    (await fetchDashboard()).items.filter((it) => !it.strategy_name).length;
  const before = await countWithoutStrategy();
  expect((await sendRequest(`DELETE /repricer/strategies/${usual!.id}`)).status).toBe(409);
  await fetchBody(`DELETE /repricer/strategies/${other!.id}`);
  // The strategy's own count of listings says how many must now be without one. The listings
  // themselves stay in the repricer.
  expect(await countWithoutStrategy()).toBe(before + other!.listings);
});

// The offers are saved in the account before the first request to the repricer. They count as
// existing inventory, which isn't added without being asked for, unlike offers created later.
test("offers created before the repricer is first opened aren't added automatically", async () => {
  for (const sku of ["MINE-1", "MINE-2", "MINE-3"])
    getAccount(getWorkspace()).saveListing({
      sku,
      asin: "B0SB000001",
      channel: "FBA",
      condition: "new_new",
      price: 2000,
      min: 1500,
    });
  expect((await fetchDashboard("q=MINE-")).items).toEqual([]);
});
