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
import { DAY, dayOf, HOUR, iso } from "#service/kernel/clock.ts";
import { testService } from "#service/testing.ts";
import { AMAZON } from "#service/world/sellers.ts";

const { ask, call, control } = testService();

const ROOT = "/keepa/competitors";
const sellers = (query = "") => ask<TrackedSeller[]>(`GET ${ROOT}?${query}`);
const overview = () => ask<TrackingOverview>(`GET ${ROOT}/overview`);
const events = (query = "") => ask<StorefrontEvent[]>(`GET ${ROOT}/storefront/events?${query}`);
const checks = (id: string) => ask<StorefrontCheck[]>(`GET ${ROOT}/${id}/storefront/snapshots`);
const feed = (query: string) => ask<StorefrontFeedPage>(`GET ${ROOT}/storefront/feed?${query}`);
const preview = (text: string) => ask<SellerImportPreview>(`POST ${ROOT}/import/preview`, { text });
const largest = () => control.service.world.sellers[1]!;
const trackLargest = () => ask<TrackedSeller>(`POST ${ROOT}`, { input: largest().id });
const sum = (figures: (number | null)[]) => figures.reduce<number>((total, it) => total + (it ?? 0), 0);

it("shows the same figures in the overview, the list, the events, the checks and the feed", async () => {
  await overview();
  control.advance(9 * DAY);
  const [all, whole] = [await sellers(), await overview()];
  const added = await events("days=7&kind=sf_new&kind=sf_new_listing");
  expect((await events("days=7&kind=sf_returned")).length).toBeGreaterThan(0);

  expect(whole.new_products_7d).toBeGreaterThan(0);
  expect([sum(all.map((it) => it.sf_new_7d)), added.length]).toEqual([
    whole.new_products_7d,
    whole.new_products_7d,
  ]);
  expect(await events("days=7&kind=sf_removed")).toHaveLength(whole.removed_7d);
  expect((await feed("")).total).toBe(sum((await sellers("mode=storefront")).map((it) => it.sf_asin_count)));
  for (const { id } of all) {
    const [baseline, ...later] = (await checks(id)).filter((it) => it.asin_count !== null).reverse();
    const since = await ask<StorefrontCompare>(`GET ${ROOT}/${id}/storefront/compare?since=${baseline!.id}`);
    expect(baseline!.asin_count! + since.new_asins.length - since.removed_asins.length).toBe(
      later.at(-1)!.asin_count,
    );
  }
});

it("decides by the product's own date whether a listing is new, even after a restart on another day", async () => {
  const listings = await events("kind=sf_new_listing");
  expect(listings.length).toBeGreaterThan(0);
  control.advance(3 * DAY);
  control.restart();
  const { world } = control.service;
  for (const { asin, details, occurred_at } of listings) {
    const { listedAt } = world.product(asin!)!;
    expect(details?.listed_since).toBe(iso(listedAt));
    expect(Date.parse(occurred_at!) - listedAt).toBeLessThan(30 * DAY);
  }
});

it("still finds new listings after a year without checks, but only simulates the last days of it", async () => {
  await events("");
  control.advance(400 * DAY);
  let found = 0;
  for (let weeks = 0; weeks < 8; weeks++, control.advance(7 * DAY))
    found += (await events("kind=sf_new_listing&days=7")).length;
  expect(found).toBeGreaterThan(0);
  expect((await checks((await sellers())[0]!.id)).length).toBeLessThan(110);
});

it("stores a baseline without notifying, then names the changes, and only reports confirmed removals", async () => {
  const { id, sf_baseline_at } = await trackLargest();
  await ask(`PATCH ${ROOT}/${id}`, { prefs: { removal_confirmations: 3 } });
  const told = async () =>
    (await ask<NotificationPage>("GET /keepa/notifications?limit=200")).items.filter(
      (it) => it.payload?.competitor_id === id,
    );
  control.advance(HOUR);
  expect([sf_baseline_at, (await checks(id)).map((it) => it.status), await told()]).toEqual([
    null,
    ["baseline"],
    [],
  ]);

  control.advance(6 * DAY);
  const removals = (await events(`competitor_id=${id}&kind=sf_removed`)).filter(
    (it) => !it.details?.catch_up,
  );
  expect(new Set(removals.map((it) => it.details?.checks_missing))).toEqual(new Set([3]));
  const [news] = await told();
  expect(news).toMatchObject({ category: "competitors", link: `/competitors/${id}?tab=alerts` });
  const [change] = (await events(`competitor_id=${id}`)).filter(
    (it) => it.asin && it.occurred_at === news!.created_at,
  );
  expect(news!.body).toContain(`: “${change!.title}”`);
});

it.each([
  ["usual", []],
  ["bounce", ["Not sent by email: email to the address is paused."]],
])("notifies only by email, or in the app if that fails (%s)", async (mailbox, lines) => {
  control.flip({ "notifications.email": mailbox });
  const { id } = await trackLargest();
  await ask(`PATCH ${ROOT}/${id}`, { prefs: { in_app: false, email: true } });
  for (let days = 0; days < 3; days++, control.advance(DAY)) await sellers();
  const { items } = await ask<NotificationPage>("GET /keepa/notifications?limit=200");
  const told = items.filter(({ payload }) => payload?.competitor_id === id);
  expect([...new Set(told.map(({ body }) => body!.split("\n")[1]))]).toEqual(lines);
});

it("compares slow changes of a price or storefront with the last reported value", async () => {
  const { id } = await trackLargest();
  const { world, clock } = control.service;
  const [{ market }, today] = [world, dayOf(clock.now())];
  const daysSince = (at = clock.now()) => Math.max(dayOf(at) - today, 0);
  const shop = world.storefront(largest(), clock.now()).slice(0, 30);
  vi.spyOn(world, "market").mockImplementation((product, at) => ({
    ...market(product, at),
    price: 38 + daysSince(at),
  }));
  vi.spyOn(world, "storefront").mockImplementation((_, at) => shop.slice(0, 20 + daysSince(at)));
  const prefs = { alert_price: true, price_watch_limit: 1, count_change_min: 3, price_change_min_usd: "2" };
  await ask(`PATCH ${ROOT}/${id}`, { prefs });
  for (let days = 0; days < 7; days++, control.advance(DAY)) await sellers();
  const lines = async (kind: string) =>
    (await events(`competitor_id=${id}&kind=${kind}`)).map(({ line }) => line).reverse();
  expect(await lines("sf_price")).toEqual([
    "The Buy Box rose 5%, from $38.00 to $40.00.",
    "The Buy Box rose 5%, from $40.00 to $42.00.",
  ]);
  expect(await lines("sf_count")).toEqual([
    "The storefront grew from 20 to 23 products.",
    "The storefront grew from 23 to 26 products.",
  ]);
});

it("leaves sellers overdue when the daily budget is used up, and catches up when it's raised", async () => {
  await ask(`PUT ${ROOT}/settings`, { storefront_daily_tokens: 20 });
  control.advance(2 * DAY);
  const short = await overview();
  expect([short.budget_short, short.storefront_on_schedule < short.storefront]).toEqual([true, true]);

  expect(await ask(`PUT ${ROOT}/settings`, { storefront_daily_tokens: 1e6 })).toMatchObject({
    clamped: true,
    storefront_daily_tokens: short.monitor_budget_cap,
  });
  control.advance(HOUR);
  expect(await overview()).toMatchObject({ budget_short: false, storefront_on_schedule: short.storefront });
});

it.each(["usual", "always"])("checks on request, but not twice within minutes (jobs: %s)", async (jobs) => {
  control.flip({ jobs });
  const check = (id: string) => call<StorefrontCheckResult>(`POST ${ROOT}/${id}/storefront/check`);
  const { id } = await trackLargest();
  expect((await check(id)).body).toMatchObject({
    ran: true,
    snapshot: { status: "baseline", trigger: "manual" },
  });
  expect((await check(id)).status).toBe(409);

  const nobody = await ask<TrackedSeller>(`POST ${ROOT}`, { input: "A0000000000000" });
  expect((await check(nobody.id)).body).toMatchObject({
    ran: false,
    seller: { sf_status: "error", sf_last_error: "Keepa doesn't know a seller with this ID." },
  });
});

it("the pages of a version don't change while checks run", async () => {
  const { id } = await trackLargest();
  control.advance(HOUR);
  const read = (query = "") =>
    ask<StorefrontAsinPage>(`GET ${ROOT}/${id}/storefront/asins?page_size=500${query}`);
  const first = await read();
  control.advance(10 * DAY);
  const asinsOf = ({ items }: StorefrontAsinPage) => items.map(({ asin }) => asin);
  expect(asinsOf(await read(`&as_of=${first.as_of}`))).toEqual(asinsOf(first));
  expect((await read()).total).toBeGreaterThan(first.total);
});

it("only fills in details without confirmation if they are free", async () => {
  const { id } = await trackLargest();
  control.advance(HOUR);
  const { items } = await feed(`competitor_id=${id}&page_size=100`);
  const asins = items.filter((it) => it.details_stale).map((it) => it.asin);
  const fill = (confirm: boolean) => ask(`POST ${ROOT}/storefront/details`, { asins, confirm });
  expect(asins.length).toBeGreaterThan(0);
  expect([await fill(false), await fill(true)]).toEqual([{ updated: 0 }, { updated: asins.length }]);
  const ids = await ask<StorefrontFeedIds>(`GET ${ROOT}/storefront/feed/ids?competitor_id=${id}`);
  expect(ids.asins.slice(0, 100)).toEqual(items.map((it) => it.asin));
});

it("reads a pasted list, and imports the rows that are ready", async () => {
  const [known] = await sellers();
  const { rows } = await preview(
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
  const result = await ask<SellerImportResult>(`POST ${ROOT}/import`, {
    rows,
    tags: ["z"],
    prefs: { email: true },
    update_existing: true,
  });
  expect([result.created, result.updated, result.skipped.length]).toEqual([3, 1, 3]);
  expect((await ask<TrackedSellerDetail>(`GET ${ROOT}/${known!.id}/detail`)).seller).toMatchObject({
    tags: [...known!.tags!, "x", "y", "z"],
    prefs: { ...known!.prefs, email: true },
  });
});

it.each([
  ["Seller ID\nA1B2C3D4E5F6G7, Acme", [["ready", "Acme"]]],
  ["Name\tSeller ID\nAcme Tools\tA1B2C3D4E5F6G7", [["ready", "Acme Tools"]]],
  ['seller, name\nA1B2C3D4E5F6G7,"Acme, Inc"', [["ready", "Acme, Inc"]]],
  ["Adventures", [["invalid", null]]],
])("doesn't mistake a heading or a name for a seller in %j", async (text, expected) => {
  expect((await preview(text)).rows.map(({ status, name }) => [status, name])).toEqual(expected);
});

it("reads up to 500 entries of a file by its header, and stops importing at the seller limit", async () => {
  const lines = Array.from({ length: 501 }, (_, n) => `Shop ${n},A${String(n).padStart(13, "0")}`);
  const file = new File([["Name,Seller", ...lines].join("\n")], "sellers.csv");
  const how = { in: "setup" } as const;
  const { rows, room, truncated } = await ask<SellerImportPreview>(
    `POST ${ROOT}/import/preview-file`,
    file,
    how,
  );
  expect([rows.length, truncated, rows[0]]).toMatchObject([
    500,
    true,
    { line: 2, name: "Shop 0", status: "ready" },
  ]);
  expect(await ask(`POST ${ROOT}/import`, { rows }, how)).toMatchObject({
    created: room,
    skipped: { length: 500 - room! },
  });
  expect((await call(`POST ${ROOT}`, { input: largest().id }, how)).status).toBe(409);
});

it("only counts the sellers that a bulk action changed, and refuses preferences that are out of range", async () => {
  const all = await sellers();
  const ids = all.map(({ id }) => id);
  const bulk = (action: string, more = {}) => call(`POST ${ROOT}/bulk`, { ids, action, ...more });
  expect((await bulk("pause")).body).toEqual({
    updated: all.filter((it) => it.status === "active").length,
    removed: 0,
  });
  expect((await bulk("set_prefs", { prefs: { removal_confirmations: 500 } })).status).toBe(422);
  expect((await bulk("remove")).body).toEqual({ updated: 0, removed: all.length });
  expect([await events(), (await feed("")).total]).toEqual([[], 0]);
});

it("deletes the alerts of a seller that is no longer tracked", async () => {
  const told = async () =>
    (await ask<NotificationPage>("GET /keepa/notifications?group=tracking&limit=200")).items.map(
      ({ payload }) => payload?.competitor_id,
    );
  const before = await told();
  const [first, second] = new Set(before);
  await ask(`DELETE ${ROOT}/${first}`);
  await ask(`POST ${ROOT}/bulk`, { ids: [second], action: "remove" });
  expect(await told()).toEqual(before.filter((id) => id !== first && id !== second));
});
