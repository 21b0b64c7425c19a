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
import { accountOf } from "#service/shop/account.ts";
import { testService } from "#service/testing.ts";
import { EXAMPLE } from "#service/world/products.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { nextRunAfter } from "./workflows/schedule.ts";

const { ask, call, control, workspace } = testService();

const table = (query = "") => ask<RepricerDashboard>(`GET /repricer/dashboard?limit=500&${query}`);
const detailOf = (id: string) => ask<RepricerListingDetail>(`GET /repricer/listings/${id}/detail`);

async function losing() {
  const { items } = await table(
    "channel=amazon&buy_box=not_winning&enabled=true&stock=in_stock&has_cost=true",
  );
  return items.find(
    (it) => it.mode !== "manual" && it.limits_source === "manual" && it.strategy_kind === "rule",
  )!;
}

/** Returns a listing that has the Buy Box at `gap` dollars below its usual price, and whose price can rise again. */
async function afterWar(gap: number) {
  const { settings_id: id } = await losing();
  const [win] = await ask<Strategy[]>("GET /repricer/strategies?channel=amazon");
  await ask(`PATCH /repricer/listings/${id}`, { strategy_id: win!.id, min_price: "1", max_price: "999" });
  await ask("PUT /repricer/automation", { enabled: true });
  control.advance(5 * MINUTE);
  const usual = Number((await detailOf(id)).settings.current_price);
  await ask(`PATCH /repricer/listings/${id}`, { max_price: (usual - gap).toFixed(2) });
  control.advance(5 * MINUTE);
  await ask(`PATCH /repricer/listings/${id}`, { max_price: "999" });
  return { id, usual };
}

test("a fixed price is sent once and then applies to the offer", async () => {
  const { settings_id: id, sku } = await losing();
  await ask(`PATCH /repricer/listings/${id}`, { map_price: "77.00" });
  const decision = await ask<RepricerDecision>(`POST /repricer/listings/${id}/manual-price`, {
    price: "70",
    until: null,
  });
  expect(decision).toMatchObject({ status: "computed", new_price: "77.00" });

  control.flip({ amazon: ["throttled", "accepted"] });
  const submit = () => call(`POST /repricer/decisions/${decision.id}/submit`);
  expect((await submit()).status).toBe(429);
  expect((await submit()).body).toMatchObject({ status: "submitted" });
  expect((await submit()).body).toEqual({ detail: { code: "command_already_run" } });
  expect(accountOf(workspace()).sku(sku)?.offer?.price).toBe(7700);
});

test("a deleted listing no longer counts toward the plan's limit", async () => {
  const ids = (await table("channel=amazon")).items.map((it) => it.settings_id);
  const turnOn = (settings_ids: string[]) =>
    ask<RepricerBulkResult>("POST /repricer/listings/bulk", { settings_ids, action: "hyperdrive_on" });
  const { results } = await turnOn(ids);
  const refused = results.find(({ ok }) => !ok)!;
  const account = accountOf(workspace());
  account.remove(account.sku(results.find(({ ok }) => ok)!.sku!)!);
  expect(await turnOn([refused.settings_id])).toMatchObject({ ok: 1 });
});

test("null doesn't change a limit in a bulk edit, but clears it for a single listing", async () => {
  const { settings_id: id, min_price, max_price } = await losing();
  const bulk = (limits: object) =>
    ask<RepricerBulkResult>("POST /repricer/listings/bulk", {
      settings_ids: [id],
      action: "set_limits",
      min_price: null,
      max_price: null,
      map_price: null,
      ...limits,
    });
  await bulk({ map_price: "1" });
  expect((await bulk({ min_price: "9999" })).results[0]?.error).toMatch(/above the max/);
  expect((await detailOf(id)).settings).toMatchObject({ min_price, max_price, map_price: "1.00" });

  await ask(`PATCH /repricer/listings/${id}`, { min_price: null });
  expect((await detailOf(id)).activity[0]).toMatchObject({
    status: "blocked",
    reason_code: "limits_missing",
  });
});

test.each([
  ["roi", "roi_pct", 30],
  ["margin", "margin_pct", 20],
  ["profit", "net_profit", 4],
] as const)("calculates the lowest price that reaches a target for %s", async (min_kind, figure, target) => {
  const rule = { min_kind, min_value: target, max_kind: "none", max_value: null, reduced_kind: "breakeven" };
  const { at_min } = await ask<LimitsPreview>(
    `POST /repricer/listings/${(await losing()).settings_id}/limits-preview`,
    { rule, costs: { buy_cost: "10" } },
  );
  expect(Number(at_min?.[figure]) - target).toBeGreaterThanOrEqual(0);
  expect(Number(at_min?.[figure]) - target).toBeLessThan(0.11);
});

test("a returned unit costs 0, which a profit target doesn't turn into limits", async () => {
  await ask("POST /listings/offers", {
    asin: EXAMPLE.asin,
    price: "24.99",
    sku: "BACK-1",
    condition: "used_good",
    mode: "submit",
  });
  await ask("POST /finance/cost-lots", {
    seller_sku: "BACK-1",
    units: 1,
    unit_cost: "0",
    acquired_on: "2026-03-01",
  });
  control.advance(5 * MINUTE);
  await ask("POST /repricer/listings/sync");
  const { settings_id: id, unit_cost } = (await table("q=BACK-1")).items[0]!;
  const limit_rule = {
    min_kind: "roi",
    min_value: 30,
    max_kind: "roi",
    max_value: 100,
    reduced_kind: "breakeven",
  };
  await ask(`PATCH /repricer/listings/${id}`, { min_price: null, max_price: null, limit_rule });
  const { settings, diagnostics } = await detailOf(id);
  expect({ unit_cost, limits: settings.computed_limits }).toEqual({ unit_cost: "0.00", limits: null });
  expect(diagnostics.map(({ code }) => code)).not.toContain("no_cost");
});

test("a listing in another currency uses its own cost, not the one in the inventory", async () => {
  await ask("POST /repricer/listings/sync");
  const { settings_id: id } = (await table()).items.find(({ currency }) => currency === "CAD")!;
  const rule = {
    min_kind: "roi",
    min_value: 0,
    max_kind: "none",
    max_value: null,
    reduced_kind: "breakeven",
  };
  const preview = (costs: object) =>
    ask<LimitsPreview>(`POST /repricer/listings/${id}/limits-preview`, { rule, costs });
  expect(await preview({})).toMatchObject({ min_price: null, missing: ["buy_cost"] });
  expect(await preview({ buy_cost: "51.10" })).toMatchObject({ missing: [], at_min: { net_profit: "0.00" } });
});

test("automatic repricing wins Buy Boxes within the limits, and analytics counts the prices it sent", async () => {
  const updates = async () =>
    (await ask<RepricerAnalytics>("GET /repricer/analytics?period=today")).totals.price_updates;
  const [before, sent] = [await table(), await updates()];
  await ask("PUT /repricer/automation", { enabled: true });
  control.advance(5 * MINUTE);
  const after = await table();

  const moved = after.items.filter((it, i) => it.current_price !== before.items[i]!.current_price);
  expect(after.counts.winning).toBeGreaterThan(before.counts.winning);
  expect(await updates()).toBe(sent + moved.length);
  expect(
    moved.filter(
      (it) =>
        !it.enabled ||
        Number(it.current_price) < Number(it.min_price) ||
        Number(it.current_price) > Number(it.max_price),
    ),
  ).toEqual([]);
});

test("says when automatic repricing was turned off", async () => {
  const turn = (enabled: boolean) => ask<RepricerAutomation>("PUT /repricer/automation", { enabled });
  const { note } = await ask<RepricerAutomation>("GET /repricer/automation");
  expect(note).toMatch(/^It was turned off on Mar 1, 2026\. /);
  expect((await turn(true)).note).not.toContain("turned off");
  control.advance(DAY);
  for (let press = 0; press < 2; press++) {
    expect((await turn(false)).note).toMatch(/^It was turned off on Mar 2, 2026\. /);
    control.advance(DAY);
  }
});

test("log entries stay the same after a change and a restart", async () => {
  const { settings_id: id } = await losing();
  await ask("PUT /repricer/automation", { enabled: true });
  control.advance(5 * MINUTE);
  const { activity } = await detailOf(id);
  expect(activity[0]).toMatchObject({
    status: "submitted",
    explanation: expect.stringMatching(/\$\d+\.\d\d/),
  });
  await ask(`PATCH /repricer/listings/${id}`, { min_price: "0.50", map_price: "88.00" });
  control.restart();
  expect((await detailOf(id)).activity.slice(1)).toEqual(activity);
});

test("the min depends on the units that sell next, and the price follows a corrected cost at the next tick", async () => {
  await ask("PUT /repricer/automation", { enabled: true });
  control.advance(10 * MINUTE);
  const listings = async () => (await table("channel=amazon&enabled=true&stock=in_stock")).items;
  const { sku: name } = (await listings()).find(
    (it) => it.limits_source === "profit target" && it.mode !== "manual" && it.strategy_kind === "rule",
  )!;
  const shown = async () => {
    const { min_price, current_price } = (await listings()).find((it) => it.sku === name)!;
    return { min: Number(min_price), price: Number(current_price) };
  };
  const account = accountOf(workspace());
  const sku = account.sku(name)!;
  const before = await shown();
  const lot = { sku: name, units: 500, extra: 0, supplier: null };
  account.addLots([{ ...lot, day: account.today, landed: 1 }]);
  control.advance(5 * MINUTE);
  expect((await shown()).min).toBe(before.min);

  const [next] = account.stock(sku).left;
  account.addLots([{ ...lot, id: next!.id, day: next!.day, landed: sku.offer!.price * 2 }]);
  control.advance(5 * MINUTE);
  const { min, price } = await shown();
  expect(min).toBeGreaterThan(2 * before.price);
  expect(price).toBeGreaterThanOrEqual(min);
});

test("a new offer is added to the repricer, with the entered cost until a purchase is on record", async () => {
  const listed = async (sku: string, cost?: string) => {
    const offer = { asin: EXAMPLE.asin, price: "24.99", sku, cost, mode: "submit" };
    await ask("POST /listings/offers", offer);
    control.advance(5 * MINUTE);
    return (await table(`q=${sku}`)).items[0]!;
  };
  const bought = (sku: string, unit_cost: string, acquired_on = "2026-03-01") =>
    ask("POST /finance/cost-lots", { seller_sku: sku, units: 5, unit_cost, acquired_on });
  await bought("BOUGHT-1", "8");
  const [first, later] = [await listed("BOUGHT-1"), await listed("LISTED-1", "8")];
  expect(later).toMatchObject({ unit_cost: "8.00", strategy_name: first.strategy_name });
  expect((await listed("OPEN-1")).strategy_name).not.toBe(first.strategy_name);
  await bought("LISTED-1", "9");
  // Free units from a supplier don't lower the cost.
  await bought("LISTED-1", "0", "2026-02-28");
  expect((await table("q=LISTED-1")).items[0]!.unit_cost).toBe("9.00");
});

test.each([
  [{ fulfillment: "FBA", cost: "8" }, "8.00"],
  [{ fulfillment: "FBM", quantity: 2 }, null],
])("a relisted SKU doesn't use the cost of units that have sold: %j", async (terms, cost) => {
  const offer = { asin: EXAMPLE.asin, price: "14.99", sku: "OWN-1", mode: "submit" };
  await ask("POST /listings/offers", { ...offer, fulfillment: "FBM", quantity: 2, cost: "3" });
  const own = async () => (await table("q=OWN-1")).items[0]!;
  while ((await own()).inventory.quantity) control.advance(DAY);
  const account = accountOf(workspace());
  account.remove(account.sku("OWN-1")!);
  await ask("POST /listings/offers", { ...offer, ...terms });
  expect((await own()).unit_cost).toBe(cost);
  const late = { seller_sku: "OWN-1", units: 2, unit_cost: "3", acquired_on: "2026-03-01" };
  await ask("POST /finance/cost-lots", late);
  expect((await own()).unit_cost).toBe(cost);
});

test("free units from a supplier don't count as missing a buy cost", async () => {
  const offer = { asin: EXAMPLE.asin, price: "14.99", sku: "OWN-1", fulfillment: "FBM", quantity: 6 };
  await ask("POST /listings/offers", { ...offer, mode: "submit" });
  for (const [units, unit_cost] of [
    [4, "3"],
    [2, "0"],
  ])
    await ask("POST /finance/cost-lots", {
      seller_sku: "OWN-1",
      units,
      unit_cost,
      acquired_on: "2026-03-01",
    });
  const own = async () => (await table("q=OWN-1")).items[0]!;
  while ((await own()).inventory.quantity! > 2) control.advance(DAY);
  const { diagnostics } = await detailOf((await own()).settings_id);
  expect(diagnostics.map(({ code }) => code)).not.toContain("cost_of_sold_units");
});

test("editing a strategy changes its listings' prices at the next tick", async () => {
  const strategies = await ask<Strategy[]>("GET /repricer/strategies");
  const { id, name, description, ...strategy } = strategies.find((it) => it.name === "Buy Box match")!;
  const pricesAfter = async (ms: number) => {
    control.advance(ms);
    const { items } = await table(`channel=amazon&enabled=true&strategy_id=${id}&sort=sku`);
    return items.map((it) => `${it.sku} ${it.current_price}`);
  };
  await ask("PUT /repricer/automation", { enabled: true });
  await pricesAfter(DAY);
  const before = await pricesAfter(10 * MINUTE);
  const config = { ...strategy.config, adjustment: { mode: "undercut_amount", value: "0.01" } };
  await ask(`PATCH /repricer/strategies/${id}`, { name, description, config });
  const after = await pricesAfter(5 * MINUTE);
  expect(after.filter((it) => !before.includes(it)).length).toBeGreaterThan(3);
});

test("automatic repricing refetches stale offers", async () => {
  const { settings_id: id } = await losing();
  await ask("PUT /repricer/automation", { enabled: true });
  for (let turn = 0; turn < 5; turn++) {
    control.advance(5 * HOUR);
    const { buy_box_observed_at } = (await table()).items.find((it) => it.settings_id === id)!;
    expect(workspace().clock.now() - Date.parse(buy_box_observed_at!)).toBeLessThanOrEqual(4 * HOUR);
  }
});

test("after a sale, the price rises at each interval up to the next offer and keeps the Buy Box", async () => {
  const { id, usual } = await afterWar(0.25);
  const below = new Set<number>();
  for (let tick = 0; tick < 60; tick++) {
    const { settings, buy_box_status } = await detailOf(id);
    expect(buy_box_status).toBe("winning");
    below.add(Math.round((usual - Number(settings.current_price)) * 100));
    control.advance(5 * MINUTE);
  }
  expect([...below]).toEqual([25, 15, 5, 0]);
});

test.each([
  ["in steps", (step: string) => ({ buy_box: { pursue: { step_amount: step } } })],
  ["within a cap", (step: string) => ({ max_change_amount: step })],
])("a price that is lowered %s continues at each tick", async (_, configOf) => {
  const { settings_id: id, current_price } = await losing();
  const [win] = await ask<Strategy[]>("GET /repricer/strategies?channel=amazon");
  const goal = Number((await detailOf(id)).competitors[0]!.landed) - 0.01;
  const config = configOf(((Number(current_price) - goal) / 2.5).toFixed(2));
  await ask(`PATCH /repricer/strategies/${win!.id}`, { name: win!.name, config });
  await ask(`PATCH /repricer/listings/${id}`, { strategy_id: win!.id, min_price: "1", max_price: "999" });
  await ask("PUT /repricer/automation", { enabled: true });
  for (let tick = 0; tick < 3; tick++) {
    expect(Number((await detailOf(id)).settings.current_price)).toBeGreaterThan(goal + 0.005);
    control.advance(5 * MINUTE);
  }
  expect((await detailOf(id)).settings.current_price).toBe(goal.toFixed(2));
});

test("a scheduled workflow runs on time, and its pause ends on time", async () => {
  const { settings_id: id, sku } = await losing();
  const workflow = await ask<Workflow>("POST /repricer/workflows", {
    name: "Lunch",
    enabled: true,
    trigger: {
      type: "schedule",
      schedule: { kind: "daily", time_local: "14:00", timezone: "Europe/Berlin" },
    },
    filters: { sku_pattern: `*${sku.slice(2)}` },
    actions: [{ type: "pause", price: "50", minutes: 30 }],
  });
  control.advance(HOUR);
  expect((await detailOf(id)).settings.manual_price).toBe("50.00");
  control.advance(30 * MINUTE);
  expect((await detailOf(id)).settings.mode).toBe("automatic");
  control.advance(DAY);
  expect(await ask<WorkflowRun[]>(`GET /repricer/workflows/${workflow.id}/runs`)).toMatchObject([
    { changed: 1 },
    { changed: 1 },
  ]);
});

const offerOf = async (sku: string) => (await ask<ListingList>(`GET /listings?q=${sku}`)).items[0]!;

test("a price set on the Listings page counts as the last price change", async () => {
  const { settings_id: id, sku } = await losing();
  const { id: offer, min_price } = await offerOf(sku);
  control.advance(MINUTE);
  const at = control.service.clock.iso();
  await ask(`POST /listings/items/${offer}/price`, { price: min_price });
  expect((await detailOf(id)).settings.last_price_change_at).toBe(at);
  expect((await table("sort=last_change&dir=desc")).items[0]?.sku).toBe(sku);
});

test("a price set on the Listings page returns to the limits of the profit target at the next tick", async () => {
  const ruled = async () =>
    (await table("channel=amazon&enabled=true&stock=in_stock")).items.filter(
      (it) => it.limits_source === "profit target" && it.mode !== "manual" && it.strategy_kind === "rule",
    );
  await ask("PUT /repricer/automation", { enabled: true });
  control.advance(DAY);
  for (const { sku, max_price } of await ruled()) {
    const { id } = await offerOf(sku);
    await ask(`POST /listings/items/${id}/price`, { price: (Number(max_price) + 1).toFixed(2) });
  }
  control.advance(5 * MINUTE);
  expect((await ruled()).filter((it) => Number(it.current_price) > Number(it.max_price))).toEqual([]);
});

describe("while the application is closed", () => {
  const shownPrice = (sku: string, daysAgo: number) => {
    const account = accountOf(workspace());
    return account.shownPrice(account.sku(sku)!, account.today - daysAgo);
  };

  test("new limits change the price at the next tick, even the first one after automatic repricing is turned on", async () => {
    const { settings_id: id, sku } = await losing();
    for (const min of [300, 400]) {
      await ask("PUT /repricer/automation", { enabled: true });
      await ask(`PATCH /repricer/listings/${id}`, { min_price: String(min), max_price: "500" });
      control.advance(3 * DAY);
      await table();
      expect(shownPrice(sku, 2)).toBeGreaterThanOrEqual(min * 100);
    }
  });

  test("an edited strategy changes the price at the next tick", async () => {
    const { settings_id: id, sku } = await losing();
    const strategies = await ask<Strategy[]>("GET /repricer/strategies");
    const { id: strategy_id, name, config } = strategies.find((it) => it.name === "Buy Box match")!;
    await ask("PUT /repricer/automation", { enabled: true });
    await ask(`PATCH /repricer/listings/${id}`, { strategy_id, min_price: "1", max_price: "999" });
    control.advance(10 * MINUTE);
    const { current_price } = (await detailOf(id)).settings;
    const adjustment = { mode: "undercut_pct", value: "20" };
    await ask(`PATCH /repricer/strategies/${strategy_id}`, { name, config: { ...config, adjustment } });
    control.advance(3 * DAY);
    await table();
    expect(shownPrice(sku, 2)).toBeLessThan(90 * Number(current_price));
  });

  test.each([
    ["with a request every half hour", 48],
    ["without a request", 1],
  ])("after a price war, the price rises by one step per hour during a day %s", async (_, looks) => {
    const { id, usual } = await afterWar(4);
    for (let look = 0; look < looks; look++) {
      control.advance(DAY / looks);
      await ask("GET /repricer/automation");
    }
    expect((await detailOf(id)).settings.current_price).toBe((usual - 4 + 2.4).toFixed(2));
  });

  test("the price doesn't rise for a day on which automatic repricing was off", async () => {
    const { id, usual } = await afterWar(4);
    await ask("PUT /repricer/automation", { enabled: false });
    control.advance(DAY);
    await ask("PUT /repricer/automation", { enabled: true });
    control.advance(5 * MINUTE);
    expect((await detailOf(id)).settings.current_price).toBe((usual - 4 + 0.1).toFixed(2));
  });

  test("only the last missed run of each workflow is made up for, at its scheduled time", async () => {
    const { settings_id: id, sku } = await losing();
    await ask("PUT /repricer/automation", { enabled: true });
    const weekly = (name: string, weekday: number, min_price: string, max_price: string) =>
      ask("POST /repricer/workflows", {
        name,
        enabled: true,
        trigger: { type: "schedule", schedule: { kind: "weekly", time_utc: "06:00", weekdays: [weekday] } },
        filters: { skus: [sku] },
        actions: [{ type: "set_limits", min_price, max_price }],
      });
    await weekly("Weekend", 4, "6", "7");
    await weekly("Week", 0, "300", "400");
    const MONDAY = Date.parse("2001-01-01");
    const intoWeek = (workspace().clock.now() - MONDAY) % (7 * DAY);
    control.advance(7 * DAY - intoWeek + 5 * DAY);
    await table();
    expect((await detailOf(id)).settings.min_price).toBe("6.00");
    control.advance(10.5 * DAY);
    await table();
    expect((await detailOf(id)).settings.min_price).toBe("300.00");
    expect([shownPrice(sku, 3), shownPrice(sku, 0)]).toEqual([
      expect.toSatisfy((price) => price <= 700),
      expect.toSatisfy((price) => price >= 30_000),
    ]);
  });
});

describe("a temporary price", () => {
  const priceOf = async (id: string) => (await detailOf(id)).settings.current_price;
  const look = (minutes: number) => {
    control.advance(minutes * MINUTE);
    return table();
  };
  const fix = (id: string, price: string, minutes: number | null) =>
    ask<RepricerDecision>(`POST /repricer/listings/${id}/manual-price`, {
      price,
      until: minutes && new Date(workspace().clock.now() + minutes * MINUTE).toISOString(),
    });

  test.each([
    ["while the application is open", [5, 20, 5, 5]],
    ["if the application was closed when it ended", [5, 30 * 24 * 60]],
    ["if the application was closed the whole time", [60]],
  ])("ends and restores the earlier price %s", async (_, steps) => {
    const [repriced, off, fixed] = (await table("channel=amazon&enabled=true&stock=in_stock")).items.filter(
      (it) => it.mode === "automatic" && it.strategy_kind === "rule" && !it.hyperdrive,
    ) as [RepricerListingRow, RepricerListingRow, RepricerListingRow];
    await ask(`PATCH /repricer/listings/${off.settings_id}`, { enabled: false });
    await fix(fixed.settings_id, "31.00", null);
    await ask("PUT /repricer/automation", { enabled: true });
    await look(5);
    const ids = [off, fixed, repriced].map((it) => it.settings_id);
    const before = await Promise.all(ids.map(priceOf));
    for (const id of ids) await fix(id, "99.00", 25);
    const since = accountOf(workspace()).today;
    for (const minutes of steps) await look(minutes);

    const account = accountOf(workspace());
    for (let day = since + 1; day <= account.today; day++)
      expect([0, Number(before[0]) * 100]).toContain(account.shownPrice(account.sku(off.sku)!, day));
    expect((await Promise.all(ids.map(priceOf))).slice(0, 2)).toEqual(before.slice(0, 2));
    expect((await detailOf(fixed.settings_id)).settings).toMatchObject({
      mode: "manual",
      manual_until: null,
    });
    const { current_price, max_price, mode } = (await table(`q=${repriced.sku}`)).items[0]!;
    expect(mode).toBe("automatic");
    expect(Number(current_price)).toBeLessThan(Number(max_price));
  });

  test("also ends after a limit was changed, but stays if someone set the same price again", async () => {
    const [one, two] = (await table("channel=amazon&stock=in_stock")).items.filter(
      (it) => it.mode === "automatic" && it.limits_source === "manual" && it.min_price,
    ) as [RepricerListingRow, RepricerListingRow];
    await ask("PUT /repricer/automation", { enabled: true });
    for (const { settings_id: id, sku } of [one, two]) {
      await ask(`PATCH /repricer/listings/${id}`, { enabled: false });
      await fix(id, "15.00", 60);
      await look(5);
      const { id: offer, price, min_price, max_price } = await offerOf(sku);
      const max = sku === one.sku ? "999.00" : max_price;
      await ask(`POST /listings/items/${offer}/price`, { price, min_price, max_price: max });
    }
    await look(60);
    expect([await priceOf(one.settings_id), await priceOf(two.settings_id)]).toEqual([
      one.current_price,
      "15.00",
    ]);
  });

  test("returns to the earlier price at once instead of rising step by step", async () => {
    const { settings_id: id } = await losing();
    await ask("PUT /repricer/automation", { enabled: true });
    await look(5);
    const before = await priceOf(id);
    await fix(id, (0.7 * Number(before)).toFixed(2), 60);
    await look(30);
    expect(await priceOf(id)).not.toBe(before);
    await look(35);
    expect(await priceOf(id)).toBe(before);
  });

  test("becomes the usual price if the strategy keeps it", async () => {
    const { settings_id: id } = await losing();
    const replay = () => ask<RepricerDecision>(`POST /repricer/listings/${id}/replay`);
    const { new_price: wanted } = await replay();
    await fix(id, String(wanted), 25);
    await ask("PUT /repricer/automation", { enabled: true });
    await look(5);
    expect(await priceOf(id)).toBe(wanted);
    await look(30);
    expect(await priceOf(id)).toBe(wanted);
    expect((await replay()).explanation).not.toMatch(/^The temporary price has ended/);
  });

  test("only ends when someone submits a decision or sets another price while automatic repricing is off", async () => {
    const { settings_id: id, sku, current_price } = await losing();
    await ask(`PATCH /repricer/listings/${id}`, { enabled: false });
    const submit = async () => ask(`POST /repricer/decisions/${(await detailOf(id)).activity[0]!.id}/submit`);
    const warnsOfEnd = async () =>
      (await detailOf(id)).diagnostics.some(({ code }) => code === "ended_price_stands");
    await fix(id, "99.00", 30);
    await submit();
    expect(await warnsOfEnd()).toBe(false);
    await look(60);
    expect([await priceOf(id), await warnsOfEnd()]).toEqual(["99.00", true]);
    await submit();
    expect([await priceOf(id), await warnsOfEnd()]).toEqual([current_price, false]);

    await fix(id, "99.00", 30);
    await submit();
    accountOf(workspace()).setPrices(accountOf(workspace()).sku(sku)!, { price: 4500 });
    await ask("PUT /repricer/automation", { enabled: true });
    await look(60);
    expect(await priceOf(id)).toBe("45.00");
  });
});

describe("a fixed price", () => {
  const settingsOf = async (id: string) => (await detailOf(id)).settings;
  const look = (time: number) => {
    control.advance(time);
    return table();
  };

  test("is shown in the diagnostics until someone resumes automatic pricing, with a warning if it loses money", async () => {
    const { settings_id: id } = await losing();
    const notes = async () =>
      (await detailOf(id)).diagnostics.map((it) => it.message).filter((it) => it.includes("fixed"));
    await ask(`POST /repricer/listings/${id}/manual-price`, { price: "60" });
    control.advance(60 * DAY);
    const isFixed = expect.stringContaining("fixed at $60.00");
    expect(await notes()).toEqual([isFixed]);
    await ask(`PATCH /repricer/listings/${id}`, { buy_cost_override: "60" });
    expect(await notes()).toEqual([expect.stringMatching(/^A sale at the fixed price loses \$/), isFixed]);
    await ask(`POST /repricer/listings/${id}/resume`);
    expect(await notes()).toEqual([]);
  });

  test("ends when its offer is deleted, even if the SKU is relisted on the same day", async () => {
    const { settings_id: id, sku, asin } = await losing();
    await ask(`POST /repricer/listings/${id}/manual-price`, { price: "60", until: null });
    await ask(`POST /listings/items/${(await offerOf(sku)).id}/delete`, { confirm_sku: sku });
    await ask("POST /listings/offers", { asin, sku, price: "24.99", mode: "submit" });
    await ask(`PATCH /repricer/listings/${id}`, { enabled: false });
    await ask("PUT /repricer/automation", { enabled: true });
    await look(DAY);
    expect(await settingsOf(id)).toMatchObject({ mode: "automatic", current_price: "24.99" });
  });

  test("of a workflow replaces the one from an earlier run, and ends when repricing is turned on in bulk", async () => {
    const { settings_id: id, sku } = await losing();
    const pause = (price: string, minutes: number) => ({
      name: "Sale",
      enabled: true,
      trigger: { type: "new_listing", schedule: null },
      filters: { skus: [sku] },
      actions: [{ type: "pause", price, minutes }],
    });
    await ask(`PATCH /repricer/listings/${id}`, { min_price: "1" });
    const { id: workflow } = await ask<Workflow>("POST /repricer/workflows", pause("2.49", 120));
    const run = () => ask(`POST /repricer/workflows/${workflow}/run`);
    await run();
    await ask(`PUT /repricer/workflows/${workflow}`, pause("24.90", 90));
    await run();
    expect((await settingsOf(id)).manual_price).toBe("24.90");
    await look(95 * MINUTE);
    expect((await settingsOf(id)).mode).toBe("automatic");

    await run();
    await ask("POST /repricer/listings/bulk", { settings_ids: [id], action: "enable" });
    expect((await settingsOf(id)).mode).toBe("automatic");
  });

  test("isn't sent again if Amazon refuses it", async () => {
    const { items } = await table("channel=amazon&buy_box=winning&stock=in_stock");
    const { settings_id: id } = items.find(({ mode, hyperdrive }) => mode !== "manual" && !hyperdrive)!;
    await ask(`PATCH /repricer/listings/${id}`, { enabled: false });
    await ask("PUT /repricer/automation", { enabled: true });
    control.flip({ amazon: "refused" });
    await ask(`POST /repricer/listings/${id}/manual-price`, { price: "99", until: null });
    for (let tick = 0; tick < 12; tick++) await look(5 * MINUTE);
    const { activity } = await detailOf(id);
    expect(activity.filter(({ status }) => status === "failed")).toHaveLength(1);
  });

  test.each(["unknown", "throttled", "permission_missing"])(
    "is sent again at the next tick if Amazon's response was “%s”, and updates its log entry",
    async (answer) => {
      const { settings_id: id } = await losing();
      await ask("PUT /repricer/automation", { enabled: true });
      control.flip({ amazon: answer });
      await ask(`POST /repricer/listings/${id}/manual-price`, { price: "60", until: null });
      await look(5 * MINUTE);
      const [unsent] = (await detailOf(id)).activity;
      expect(unsent?.status).toBe(answer === "unknown" ? answer : "pending");
      control.flip({ amazon: "accepted" });
      await look(5 * MINUTE);
      expect((await detailOf(id)).activity[0]).toMatchObject({ id: unsent?.id, status: "submitted" });
    },
  );
});

test("a cost file's latest cost for a SKU counts, and a min that loses money gets a warning", async () => {
  const { settings_id: id, sku } = await losing();
  const upload = async (...rows: string[]) => {
    const file = new File([["sku,cost,date", ...rows.map((row) => `${sku},${row}`)].join("\n")], "costs.csv");
    const { updated, errors } = await ask<CostImportResult>("POST /repricer/imports/generic", file);
    return [updated, (await detailOf(id)).settings.buy_cost_override, errors.map(({ error }) => error)];
  };
  await ask(`PATCH /repricer/listings/${id}`, { min_price: "15", additional_costs_override: "0" });
  expect(await upload("2,2025-11-10", "1,2025-01-10", "3,")).toEqual([1, "2.00", []]);
  expect(await upload("4,soon")).toEqual([0, "2.00", ["“soon” is not a date. Write it as YYYY-MM-DD."]]);
  expect(await upload("70,")).toEqual([
    1,
    "70.00",
    [expect.stringMatching(/^A sale at the min loses \$\d+\.\d\d\.$/)],
  ]);
});

test("warns if the units in stock cost more than the cost entered for a listing", async () => {
  const { settings_id: id, sku, unit_cost } = await losing();
  const told = async () =>
    (await detailOf(id)).diagnostics.filter(({ code }) => code === "cost_outdated").map((it) => it.message);
  const costs = new File([`sku,cost,additional costs\n${sku},${unit_cost},0`], "costs.csv");
  await ask("POST /repricer/imports/generic", costs);
  expect(await told()).toEqual([]);

  for (const { id: lot } of await ask<CostLot[]>(`GET /finance/cost-lots?seller_sku=${sku}`))
    await ask(`DELETE /finance/cost-lots/${lot}`);
  const dearer = { seller_sku: sku, units: 5000, unit_cost: "19.40", acquired_on: "2024-06-01" };
  await ask("POST /finance/cost-lots", { ...dearer, extra_costs: {} });
  expect(await told()).toEqual([
    `The costs entered here come to $${unit_cost} a unit, but the units that sell next cost $19.40 in Inventory.`,
  ]);
  await ask(`PATCH /repricer/listings/${id}`, { buy_cost_override: null, additional_costs_override: null });
  expect(await told()).toEqual([]);
});

test("the settings page names the listings whose min loses money, even if the cost changed later", async () => {
  await ask("POST /repricer/listings/sync", undefined, { in: "europe" });
  const told = async () =>
    (await ask<RepricerIntegrations>("GET /repricer/integrations", undefined, { in: "europe" })).automation
      .note;
  const { items } = await ask<RepricerDashboard>("GET /repricer/dashboard", undefined, { in: "europe" });
  const [one, ...others] = items.filter(({ currency }) => currency === "EUR").slice(0, 5);
  const save = (change: object, { settings_id } = one!) =>
    ask(`PATCH /repricer/listings/${settings_id}`, change, { in: "europe" });
  const limits = { enabled: true, min_price: "60", max_price: "90" };
  await save({ ...limits, buy_cost_override: "0" });
  expect(await told()).not.toContain("loss");
  const target = { min_kind: "roi", min_value: "5", max_kind: "none", reduced_kind: "breakeven" };
  await save({ min_price: null, limit_rule: { ...target, max_value: null }, buy_cost_override: "1" });
  expect(await told(), "for a profit target based on a cost that is too low").toContain(
    `because the min or fixed price is too low: ${one!.sku}.`,
  );
  await save({ ...limits, buy_cost_override: "59.50" });
  expect(await told()).toContain(
    `1 repriced listing could sell at a loss, because the min or fixed price is too low: ${one!.sku}.`,
  );

  for (const [i, it] of others.entries()) await save({ ...limits, buy_cost_override: `${i + 1}00` }, it);
  const largestFirst = [one!, ...others].map(({ sku }) => sku).toReversed();
  expect(await told()).toContain(`because the min or fixed price is too low: ${largestFirst.join(", ")}.`);
});

test("a file's rows with errors come first, then those that would cause a loss, raise a price or stop repricing", async () => {
  const { settings_id: id, sku } = await losing();
  const fine = (await table()).items.find((it) => it.sku !== sku)!;
  await ask(`PATCH /repricer/listings/${id}`, { buy_cost_override: "17", additional_costs_override: "0" });
  const { rows } = await ask<RepricerCsvPreview>("POST /repricer/listings/csv/preview", {
    csv: `sku,min,cost\n${fine.sku},,\n${sku},1.00,\nNONE,1.00,`,
  });
  expect(rows.map(({ row }) => row)).toEqual([4, 3, 2]);
  expect(rows[1]?.warnings.join()).toMatch(/A sale at the min loses \$/);

  const rule = { min_kind: "roi", min_value: "20", max_kind: "none", max_value: null };
  await ask(`PATCH /repricer/listings/${id}`, {
    min_price: null,
    max_price: "50",
    limit_rule: { ...rule, reduced_kind: "breakeven" },
  });
  const file = new File([`sku,cost,min,max\n${fine.sku},,900,1000\n${sku},60,,`], "per-case.csv");
  expect((await ask<CostImportResult>("POST /repricer/imports/generic", file)).errors).toMatchObject([
    { line: 2, error: "The current price is below this min." },
    { line: 3, error: expect.stringMatching(/would exceed the max \(\$50.00\)/) },
  ]);
});

test("rejects rows of cost and price files that have the wrong product for a SKU", async () => {
  const { sku, asin } = await losing();
  const file = (named: string) => `sku,asin,cost\n${sku},${named},5`;
  const errorsOf = async (named: string) => {
    const costs = new File([file(named)], "costs.csv");
    const imported = await ask<CostImportPreview>("POST /repricer/imports/generic/preview", costs);
    const body = { csv: file(named) };
    const edited = await ask<RepricerCsvPreview>("POST /repricer/listings/csv/preview", body);
    return [imported.status, edited.rows[0]!.errors];
  };
  expect(await errorsOf(asin!.toLowerCase())).toEqual(["ready", []]);
  expect(await errorsOf("B000000000")).toEqual([
    "failed",
    [`Your SKU “${sku}” belongs to ${asin}, not to B000000000.`],
  ]);
});

test("imported Walmart items are added to the repricer, and workflows for new listings run on them once", async () => {
  const { id } = await ask<Workflow>("POST /repricer/workflows", {
    name: "Begin",
    enabled: true,
    trigger: { type: "new_listing", schedule: null },
    filters: { sku_pattern: "WM-*" },
    actions: [{ type: "enable" }],
  });
  const before = (await table("channel=walmart")).total;
  for (const created of [2, 0]) {
    expect(await ask("POST /repricer/walmart/import")).toMatchObject({ created });
    expect((await table("channel=walmart")).total).toBe(before + 2);
    control.advance(10 * MINUTE);
  }
  const runs = await ask<WorkflowRun[]>(`GET /repricer/workflows/${id}/runs`);
  expect(runs).toMatchObject([{ trigger: "new_listing", matched: 2, changed: 2 }]);
});

test("rejects ambiguous amounts", async () => {
  const { settings_id: id } = await losing();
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
    expect(await call(request, body)).toMatchObject({
      status: 422,
      body: { detail: `${field}: ${sentence}` },
    });
});

test("while Amazon is disconnected, its prices wait, the repricer says why, and Walmart prices are sent", async () => {
  const { settings_id: id } = await losing();
  const [atWalmart] = (await table("channel=walmart")).items;
  const automation = () => ask<RepricerAutomation>("GET /repricer/automation");
  await ask("PUT /repricer/automation", { enabled: true });
  control.advance(5 * MINUTE);
  await table();

  control.flip({ "integrations.roles": "required_missing" });
  await ask("POST /integrations/amazon_spapi/check");
  expect((await automation()).can_enable_reason).toMatch(/lacks the Pricing role/);

  await ask("POST /integrations/amazon_spapi/revoke");
  const reason = "Connect your Amazon seller account first.";
  expect(await automation()).toMatchObject({ enabled: true, can_enable: false, can_enable_reason: reason });
  for (const it of [id, atWalmart!.settings_id])
    await ask(`POST /repricer/listings/${it}/manual-price`, { price: "60", until: null });
  control.advance(5 * MINUTE);
  const { activity, diagnostics } = await detailOf(id);
  expect(activity[0]).toMatchObject({ status: "pending", error: reason });
  expect(diagnostics).toContainEqual(expect.objectContaining({ message: reason, blocking: false }));
  expect(await detailOf(atWalmart!.settings_id)).toMatchObject({
    settings: { current_price: "60.00" },
    automation: { can_enable: true },
  });
  expect((await call(`POST /repricer/listings/${id}/replay/submit`)).status).toBe(409);
});

test("no strategy prices a used copy above a new one", async () => {
  const { skus } = accountOf(workspace());
  const used = skus.filter(({ condition }) => condition.startsWith("used_")).map(({ sku }) => sku);
  const rows = (await table("channel=amazon")).items.filter((it) => used.includes(it.sku) && it.min_price);
  const tooDear = [];
  for (const { settings_id: id, asin, mode } of rows) {
    if (mode === "manual") continue;
    const [cheapest] = workspace().world.offers(workspace().world.product(asin!)!);
    await ask(`PATCH /repricer/listings/${id}`, { min_price: "1", max_price: "900" });
    const { new_price, old_price } = await ask<RepricerDecision>(`POST /repricer/listings/${id}/replay`);
    if (Number(new_price ?? old_price) > cheapest!.price) tooDear.push([asin, new_price, cheapest!.price]);
  }
  expect([rows.length > 0, tooDear]).toEqual([true, []]);
});

test("suggests fixes that work for Walmart, which has no stock ages or cost lots", async () => {
  const { id: strategy_id } = await ask<Strategy>("POST /repricer/strategies", {
    name: "Sell off",
    channel: "walmart",
    config: { kind: "liquidation" },
  });
  const { settings_id: id } = (await table("channel=walmart&stock=in_stock")).items[0]!;
  await ask(`PATCH /repricer/listings/${id}`, { strategy_id });
  const { diagnostics } = await detailOf(id);
  expect(diagnostics).toMatchObject([
    { code: "no_cost", fix_hint: "Enter a buy cost under Settings." },
    { code: "no_age" },
  ]);
});

test("warns about a min above the break-even price that loses money because of higher fees", async () => {
  const { settings_id: id } = (await table("q=DUNN-2SPV-1169")).items[0]!;
  const costs = { buy_cost_override: "5", additional_costs_override: "0" };
  await ask(`PATCH /repricer/listings/${id}`, { min_price: "10", max_price: "30", ...costs });
  // The min is above the break-even price of $9.63.
  const codes = (await detailOf(id)).diagnostics.map(({ code }) => code);
  expect(codes).toContain("min_loses_money");
});

test.each(["min", "map"])("warns about a price below a new %s until it is raised", async (limit) => {
  const { settings_id: id, sku, current_price } = (await table("channel=walmart&enabled=false")).items[0]!;
  const file = { csv: `sku,${limit}\n${sku},${Number(current_price) + 1}`, channel: "walmart" };
  const { rows } = await ask<RepricerCsvPreview>("POST /repricer/listings/csv/preview", file);
  expect(rows[0]?.warnings).toEqual([
    expect.stringMatching(RegExp(`^The current price is below this ${limit}`, "i")),
  ]);

  await ask("POST /repricer/listings/csv/apply", file);
  const isTold = async () => (await detailOf(id)).diagnostics.some(({ code }) => code === `below_${limit}`);
  expect(await isTold()).toBe(true);
  await ask(`POST /repricer/listings/${id}/replay/submit`);
  expect(await isTold()).toBe(false);
});

test.each([false, true])(
  "with repricing off, a new MAP only raises a fixed price (fixed: %s)",
  async (isFixed) => {
    const { settings_id: id, sku, current_price } = (await table("channel=walmart&enabled=false")).items[0]!;
    const fixed = { price: current_price, until: null };
    if (isFixed) await ask(`POST /repricer/listings/${id}/manual-price`, fixed);
    await ask("PUT /repricer/automation", { enabled: true });
    const map = (Number(current_price) + 1).toFixed(2);
    await ask("POST /repricer/listings/csv/apply", { csv: `sku,map\n${sku},${map}`, channel: "walmart" });
    control.advance(10 * MINUTE);
    expect((await detailOf(id)).settings.current_price).toBe(isFixed ? map : current_price);
  },
);

test("doesn't warn about a price below the min if the strategy allows it", async () => {
  const { settings_id: id } = await losing();
  const [win] = await ask<Strategy[]>("GET /repricer/strategies?channel=amazon");
  const config = { reduced_profit_range: "allow_to_floor", max_change_pct: null };
  await ask(`PATCH /repricer/strategies/${win!.id}`, { name: win!.name, config });
  const limit_rule = { min_kind: "roi", min_value: "300", max_kind: "none", reduced_kind: "breakeven" };
  const limits = { min_price: null, max_price: "999", limit_rule: { ...limit_rule, max_value: null } };
  await ask(`PATCH /repricer/listings/${id}`, { strategy_id: win!.id, ...limits });
  await ask(`POST /repricer/listings/${id}/replay/submit`);
  const { settings, diagnostics } = await detailOf(id);
  expect(Number(settings.current_price)).toBeLessThan(Number(settings.computed_limits?.min_price));
  expect(diagnostics).toEqual([]);
});

test("a profit target below break-even still sets the min when competitors sell for much less", async () => {
  const { settings_id: id } = await losing();
  const [win] = await ask<Strategy[]>("GET /repricer/strategies?channel=amazon");
  const config = { reduced_profit_range: "allow_to_floor", max_change_pct: null };
  await ask(`PATCH /repricer/strategies/${win!.id}`, { name: win!.name, config });
  const target = (min_value: string) => ({
    limit_rule: { min_kind: "roi", min_value, max_kind: "none", max_value: null, reduced_kind: "breakeven" },
  });
  const limits = { min_price: null, max_price: "999", buy_cost_override: "200" };
  await ask(`PATCH /repricer/listings/${id}`, { strategy_id: win!.id, ...limits, ...target("20") });
  await ask(`PATCH /repricer/listings/${id}`, target("-15"));
  await ask(`POST /repricer/listings/${id}/replay/submit`);
  const { settings } = await detailOf(id);
  expect(settings.current_price).toBe(settings.computed_limits?.min_price);
  expect(Number(settings.current_price)).toBeGreaterThan(170);
});

test("past figures don't change after many more decisions and sales", async () => {
  const [amazon, walmart] = await Promise.all(
    ["amazon", "walmart"].map((it) => table(`channel=${it}&enabled=true&stock=in_stock`)),
  );
  const watched = [amazon!, walmart!].map(({ items }) => items.find(({ mode }) => mode !== "manual")!);
  const sent = async (id: string, price: string) => {
    const decision = await ask<RepricerDecision>(`POST /repricer/listings/${id}/manual-price`, {
      price,
      until: null,
    });
    await ask(`POST /repricer/decisions/${decision.id}/submit`);
  };
  for (const price of ["31", "28", "35"]) {
    for (const { settings_id: id } of watched) await sent(id, price);
    control.advance(DAY);
  }
  for (const { settings_id: id } of watched) await sent(id, "30");
  control.advance(4 * DAY);
  const past = async () => {
    const { series, products } = await ask<RepricerAnalytics>(
      "GET /repricer/analytics?period=custom&start=2026-02-20&end=2026-03-04",
    );
    const histories = await Promise.all(watched.map((it) => detailOf(it.settings_id)));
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
  const before = await past();
  for (const { settings_id: id } of watched)
    for (let i = 0; i < 110; i++) await ask(`POST /repricer/listings/${id}/recompute`);
  expect(await past()).toEqual(before);
  control.advance(90 * DAY);
  const { days, shares } = await past();
  expect({ days, shares }).toEqual({ days: before.days, shares: before.shares });
});

test("a log that has dropped decisions doesn't continue with the seeded history", async () => {
  const { settings_id: id } = await losing();
  const agesAfter = async (rows: number) => {
    for (let i = 0; i < rows; i++) await ask(`POST /repricer/listings/${id}/recompute`);
    return (await detailOf(id)).activity.map((it) => workspace().clock.now() - Date.parse(it.created_at));
  };
  expect(Math.max(...(await agesAfter(1)))).toBeGreaterThan(30 * DAY);
  expect(Math.max(...(await agesAfter(100)))).toBe(0);
});

test("the default strategy holds the Buy Box most of the time", async () => {
  const { settings_id: id } = await losing();
  const [win] = await ask<Strategy[]>("GET /repricer/strategies?channel=amazon");
  await ask(`PATCH /repricer/listings/${id}`, { strategy_id: win!.id, min_price: "0.50" });
  await ask("PUT /repricer/automation", { enabled: true });
  let held = 0;
  for (let turn = 0; turn < 96; turn++) {
    control.advance(15 * MINUTE);
    if ((await detailOf(id)).buy_box_status === "winning") held++;
  }
  expect(held).toBeGreaterThan(80);
});

test("analytics only includes listings that have been repriced, or all if there are none", async () => {
  const there = { in: "europe" } as const;
  await ask("POST /repricer/listings/sync", undefined, there);
  const counted = async () => {
    const { inventory, notes } = await ask<RepricerAnalytics>(
      "GET /repricer/analytics?period=30d",
      undefined,
      there,
    );
    const saysSo = notes.some((note) => note.startsWith("No SKU has been repriced yet"));
    return [sumOf(Object.values(inventory!), (count) => count!), saysSo];
  };
  const { items } = await ask<RepricerDashboard>("GET /repricer/dashboard?limit=500", undefined, there);
  expect(await counted()).toEqual([items.length, true]);
  const settings_ids = items.slice(0, 3).map(({ settings_id }) => settings_id);
  await ask("POST /repricer/listings/bulk", { settings_ids, action: "enable" }, there);
  expect(await counted()).toEqual([3, false]);
});

test("the Buy Box share in analytics matches the dashboard over time, for listings in stock", async () => {
  await ask("PUT /repricer/automation", { enabled: true });
  control.advance(9 * DAY);
  let seen = 0;
  for (let look = 0; look < 28; look++) {
    control.advance(6 * HOUR);
    const all = (await table("channel=amazon&enabled=true")).items;
    const items = all.filter((it) => it.inventory.status !== "out_of_stock");
    const winning = items.filter((it) => it.buy_box_status === "winning");
    seen += (100 * winning.length) / items.length / 28;
  }
  const { totals } = await ask<RepricerAnalytics>("GET /repricer/analytics?period=7d&channel=amazon");
  expect(Math.abs(totals.buy_box_pct! - seen)).toBeLessThan(2);
});

test("a one-time workflow can't be set to the past, but can still be renamed and turned off after its run", async () => {
  const body = {
    name: "Sale",
    enabled: true,
    trigger: { type: "schedule", schedule: { kind: "once", at: "2026-03-01T12:30:00Z" } },
    filters: {},
    actions: [{ type: "enable" }],
  };
  const { id } = await ask<Workflow>("POST /repricer/workflows", body);
  control.advance(HOUR);
  const put = async (changes: object) =>
    (await call(`PUT /repricer/workflows/${id}`, { ...body, ...changes })).status;
  expect((await call("POST /repricer/workflows", body)).status).toBe(422);
  expect([await put({ name: "Spring sale" }), await put({ enabled: false }), await put({})]).toEqual([
    200, 200, 422,
  ]);
  const runs = await ask<WorkflowRun[]>(`GET /repricer/workflows/${id}/runs`);
  expect(runs.map(({ started_at }) => started_at)).toEqual(["2026-03-01T12:30:00.000Z"]);
});

test("a run's log starts with the listings that couldn't be changed", async () => {
  const { id } = await ask<Workflow>("POST /repricer/workflows", {
    name: "Floor",
    enabled: false,
    trigger: { type: "new_listing", schedule: null },
    filters: {},
    actions: [{ type: "set_limits", min_price: "45" }],
  });
  await ask(`POST /repricer/workflows/${id}/run`);
  const [run] = await ask<WorkflowRun[]>(`GET /repricer/workflows/${id}/runs`);
  expect([run!.status, run!.matched - run!.changed]).toEqual(["partial", expect.toSatisfy((it) => it > 50)]);
  expect(run!.log.filter(({ log }) => log.length > 0)).toHaveLength(50);
});

test("a pause doesn't go below the min, and logs that, unless the workflow lowers the min first", async () => {
  const { settings_id: id, sku } = await losing();
  await ask(`PATCH /repricer/listings/${id}`, { min_price: "21.69", max_price: "60" });
  const pause = { type: "pause", price: "15", minutes: 60 };
  const pausedBy = async (...actions: object[]) => {
    const workflow = await ask<Workflow>("POST /repricer/workflows", {
      name: "Sale",
      enabled: true,
      trigger: { type: "new_listing", schedule: null },
      filters: { skus: [sku] },
      actions,
    });
    await ask(`POST /repricer/workflows/${workflow.id}/run`);
    const [run] = await ask<WorkflowRun[]>(`GET /repricer/workflows/${workflow.id}/runs`);
    return [(await detailOf(id)).settings.manual_price, run!.log[0]!.log];
  };
  expect(await pausedBy(pause)).toEqual(["21.69", ["$15.00 is below its min"]]);
  expect(await pausedBy({ type: "set_limits", min_price: "14" }, pause)).toEqual(["15.00", []]);
});

test("a weekly run stays at the same local time when the clocks change", () => {
  const schedule = {
    kind: "weekly" as const,
    time_local: "06:00",
    timezone: "America/New_York",
    weekdays: [0],
  };
  expect(nextRunAfter({ type: "schedule", schedule }, Date.parse("2026-03-02T11:00Z"))).toBe(
    Date.parse("2026-03-09T10:00Z"),
  );
});

test("the default strategy and those that workflows use can't be deleted, and listings lose a deleted one", async () => {
  const [usual, other] = await ask<Strategy[]>("GET /repricer/strategies?channel=amazon");
  const workflows = await ask<Workflow[]>("GET /repricer/workflows");
  const { id, name, ...body } = workflows.find(({ actions }) => actions[0]?.type === "assign_strategy")!;
  const buckets = [{ min_days: 90, strategy_id: other!.id }];
  const assigns = (enabled: boolean) =>
    ask(`PUT /repricer/workflows/${id}`, {
      ...body,
      name,
      enabled,
      actions: [{ type: "switch_by_age", buckets }],
    });
  for (const it of workflows) await ask(`PUT /repricer/workflows/${it.id}`, { ...it, enabled: false });
  await assigns(true);
  expect(await call(`DELETE /repricer/strategies/${other!.id}`)).toMatchObject({
    status: 409,
    body: { detail: expect.stringContaining(`“${name}”`) },
  });
  await assigns(false);
  const without = async () => (await table()).items.filter((it) => !it.strategy_name).length;
  const before = await without();
  expect((await call(`DELETE /repricer/strategies/${usual!.id}`)).status).toBe(409);
  await ask(`DELETE /repricer/strategies/${other!.id}`);
  expect(await without()).toBe(before + other!.listings);
});

test("offers created before the repricer is first opened aren't added automatically", async () => {
  for (const sku of ["MINE-1", "MINE-2", "MINE-3"])
    accountOf(workspace()).list({
      sku,
      asin: "B0SB000001",
      channel: "FBA",
      condition: "new_new",
      price: 2000,
      min: 1500,
    });
  expect((await table("q=MINE-")).items).toEqual([]);
});
