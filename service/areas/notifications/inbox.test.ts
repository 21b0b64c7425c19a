import { expect, test } from "vitest";
import type { NotificationPage, NotificationSummary } from "#core/api/records/notifications.ts";
import { connectAmazon } from "#service/areas/integrations/amazon.ts";
import { changeLead, leadsOf } from "#service/areas/sourcing/leads/leads.ts";
import { devToken } from "#service/identity/identity.ts";
import { DAY, iso } from "#service/kernel/clock.ts";
import type { Person } from "#service/kernel/samples.ts";
import type { Role } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { isListed } from "#service/shop/sku.ts";
import { testService } from "#service/testing.ts";
import { isNavPath } from "#shared/app-routes.ts";
import { formatCurrency } from "#shared/format.ts";

const { ask, call, control, workspace } = testService();

const summary = async () => (await ask<NotificationSummary>("GET /notifications/summary")).all!;

test("every notification links to a page of the app", async () => {
  const { items } = await ask<NotificationPage>("GET /notifications?limit=100");
  expect(items.length).toBeGreaterThan(20);
  expect(items.filter(({ link }) => link && !isNavPath(link.split("?")[0]))).toEqual([]);
});

const memberAt = (role: Role) =>
  `/organization/members/${[...workspace().members].find(([, theirs]) => theirs === role)![0]}`;

test.each<[string, () => unknown, Person[]]>([
  ["was removed", () => ask(`DELETE ${memberAt("viewer")}`), ["admin"]],
  ["was changed", () => ask(`PATCH ${memberAt("viewer")}`, { role: "analyst" }), ["admin", "viewer"]],
  ["was changed", () => ask(`PATCH ${memberAt("admin")}`, { role: "viewer" }), ["admin"]],
  [
    "joined",
    async () => {
      await ask("POST /organization/invitations", { email: "kim@example.com", role: "owner" });
      devToken(control.service, { email: "kim@example.com" });
    },
    ["owner", "admin"],
  ],
])(
  "when a member %s, notifies the other owners and admins, and the member concerned",
  async (what, act, hear) => {
    await act();
    const told = (["owner", "admin", "analyst", "viewer"] as const).map(async (as) => {
      const { status, body } = await call<NotificationPage>("GET /notifications?group=account", undefined, {
        as,
      });
      return status === 200 && body.items.some(({ title }) => title.includes(what)) ? [as] : [];
    });
    expect((await Promise.all(told)).flat()).toEqual(hear);
  },
);

test("new notifications arrive as time passes, even after a restart", async () => {
  const before = await summary();
  control.restart();
  control.advance(2 * DAY);
  expect((await summary()).total).toBeGreaterThan(before.total);
});

test.each(["live", "setup"] as const)(
  "the %s workspace only gets market news about its open leads and its stock, and each change only once",
  async (name) => {
    // The notification bell loads before anyone has connected Amazon.
    await ask("GET /notifications/summary", undefined, { in: name });
    if (name === "setup") connectAmazon(workspace(name), workspace(name).clock.now());
    const closed = leadsOf(workspace(name)).filter((_, i) => i % 2 === 0);
    for (const lead of closed) changeLead(workspace(name), lead, { status: "rejected" });
    const since = iso(workspace(name).clock.now());
    control.advance(30 * DAY);
    const all = await ask<NotificationPage>("GET /notifications?group=deals&limit=200", undefined, {
      in: name,
    });
    const items = all.items.filter(({ created_at }) => created_at > since);
    const asins = items.map(({ link }) => link!.split("/").at(-1)!.toUpperCase());
    expect(asins.length).toBeGreaterThan(0);
    const told = items.map(({ title, body, created_at }) => `${title} ${body} ${created_at.slice(0, 10)}`);
    expect(new Set(told).size).toBe(told.length);
    const isFollowed = (asin: string) =>
      accountOf(workspace(name)).skusOf(asin).some(isListed) ||
      leadsOf(workspace(name)).some((lead) => lead.status !== "rejected" && lead.asin === asin);
    expect(asins.filter((asin) => !isFollowed(asin))).toEqual([]);
  },
);

test("price news compares the prices that buyers saw, even if the workspace's own offer was the cheapest", async () => {
  await summary();
  control.advance(30 * DAY);
  const { items } = await ask<NotificationPage>("GET /notifications?group=deals&limit=200");
  const told = items.filter(({ title }) => /^Price (dropped|rose)/.test(title));
  expect(told.length).toBeGreaterThan(0);
  const { world } = workspace();
  for (const { title, body, link, created_at } of told) {
    const product = world.product(link!.split("/").at(-1)!.toUpperCase())!;
    const at = Date.parse(created_at);
    const [before, price] = [at - DAY, at].map((it) => formatCurrency(world.price(product, it)));
    expect(`${title} ${body}`).toContain(`to ${price} ${product.title} was ${before} the`);
  }
});

test("paging through unread notifications doesn't skip any while they are being marked as read", async () => {
  const { unread } = await summary();
  const seen: string[] = [];
  for (let cursor: string | null = ""; cursor !== null; ) {
    const page: NotificationPage = await ask(
      `GET /notifications?unread_only=true&limit=3${cursor && `&cursor=${cursor}`}`,
    );
    for (const { id } of page.items) {
      seen.push(id);
      await ask(`POST /notifications/${id}/read`);
    }
    cursor = page.next_cursor ?? null;
  }
  expect(unread).toBeGreaterThan(3);
  expect([seen.length, (await summary()).unread]).toEqual([unread, 0]);
});

const stockCandles = (quantity: number) =>
  accountOf(workspace()).list({
    sku: "CANDLE",
    asin: "B000000000",
    channel: "FBM",
    condition: "new_new",
    price: 999,
    quantity,
  });

/** Returns the low-stock notifications that a member got about the candles. */
async function toldOfCandles(as: "owner" | "analyst") {
  const { items } = await ask<NotificationPage>("GET /notifications?group=alerts&limit=100", undefined, {
    as,
  });
  return items.flatMap(({ title, body }) => {
    const [left] = /CANDLE \(\d+ left\)/.exec(body ?? "") ?? [];
    return left ? [[title.replace(/^.* down/, "down"), left]] : [];
  });
}

test("reports each drop to a member's threshold once, and only to that member", async () => {
  await ask("PUT /me/notifications", { low_stock_units: 5000 });
  for (const quantity of [5001, 5000, 4000, 6000, 3000]) {
    stockCandles(quantity);
    control.advance(DAY);
    await summary();
  }
  control.restart();
  expect(await toldOfCandles("owner")).toEqual([
    ["down to 5,000 units or fewer", "CANDLE (3000 left)"],
    ["down to 5,000 units or fewer", "CANDLE (5000 left)"],
  ]);
  expect(await toldOfCandles("analyst")).toEqual([]);
});

test("doesn't warn about a SKU that is hidden from restocking", async () => {
  await ask("PUT /me/notifications", { low_stock_units: 5000 });
  await summary();
  stockCandles(5001);
  control.advance(DAY);
  await ask("POST /inventory/hide", { skus: ["CANDLE"], hidden: true });
  stockCandles(4000);
  control.advance(DAY);
  expect(await toldOfCandles("owner")).toEqual([]);
});
