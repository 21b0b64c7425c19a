/*
 * Checks the inbox from the side of its readers: who gets a notification, what it says, and how
 * often. Most tests follow the same path: they change members, leads, stock or settings, advance
 * the clock, then fetch the inbox, because news depends on the time that has passed. Some restart
 * the service in between to show that notifications neither get lost nor appear twice. Expected
 * lists are in a fixed order, either by role or newest first.
 */
import { expect, test } from "vitest";
import type { NotificationPage, NotificationSummary } from "#core/api/records/notifications.ts";
import { connectAmazon } from "#service/areas/integrations/amazon.ts";
import { changeLead, getLeads } from "#service/areas/sourcing/leads/leads.ts";
import { signInDeveloper } from "#service/identity/identity.ts";
import { DAY, toIsoString } from "#service/kernel/clock.ts";
import type { Person } from "#service/kernel/samples.ts";
import type { Role } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { isListed } from "#service/shop/sku.ts";
import { testService } from "#service/testing.ts";
import { isNavPath } from "#shared/app-routes.ts";
import { formatCurrency } from "#shared/format.ts";

const { fetchBody, sendRequest, control, getWorkspace } = testService();

const fetchSummary = async () => (await fetchBody<NotificationSummary>("GET /notifications/summary")).all!;

test("every notification links to a page of the app", async () => {
  const { items } = await fetchBody<NotificationPage>("GET /notifications?limit=100");
  // Makes sure that the next check has something to examine, as an empty inbox would pass it.
  expect(items.length).toBeGreaterThan(20);
  // Only the path is looked up, so the query string is cut off. Notifications without a link are
  // fine.
  expect(items.filter(({ link }) => link && !isNavPath(link.split("?")[0]))).toEqual([]);
});

/**
 * Builds the path of the first member with the role. The cases below call it inside functions, so
 * the lookup happens when the test runs, not when the table is built.
 */
const getMemberPath = (role: Role) =>
  `/organization/members/${[...getWorkspace().members].find(([, theirs]) => theirs === role)![0]}`;

// Each case has a part of the title, the change, and the roles that should be told. The owner
// makes the first three changes and so isn't listed. In the last one the new member acts, so the
// owner is told too.
test.each<[string, () => unknown, Person[]]>([
  ["was removed", () => fetchBody(`DELETE ${getMemberPath("viewer")}`), ["admin"]],
  [
    "was changed",
    () => fetchBody(`PATCH ${getMemberPath("viewer")}`, { body: { role: "analyst" } }),
    ["admin", "viewer"],
  ],
  [
    "was changed",
    () => fetchBody(`PATCH ${getMemberPath("admin")}`, { body: { role: "viewer" } }),
    ["admin"],
  ],
  [
    "joined",
    async () => {
      await fetchBody("POST /organization/invitations", {
        body: { email: "kim@example.com", role: "owner" },
      });
      signInDeveloper(control.service, { email: "kim@example.com" });
    },
    ["owner", "admin"],
  ],
])(
  "when a member %s, notifies the other owners and admins, and the member concerned",
  async (event, changeMember, expectedRecipients) => {
    await changeMember();
    const recipients = (["owner", "admin", "analyst", "viewer"] as const).map(async (as) => {
      // Uses sendRequest because a removed member no longer gets a 200 here. That counts as not
      // notified instead of failing the test.
      const { status, body } = await sendRequest<NotificationPage>("GET /notifications?group=account", {
        as,
      });
      return status === 200 && body.items.some(({ title }) => title.includes(event)) ? [as] : [];
    });
    expect((await Promise.all(recipients)).flat()).toEqual(expectedRecipients);
  },
);

test("new notifications arrive as time passes, even after a restart", async () => {
  const before = await fetchSummary();
  // The restart comes before the two days pass, so the new notifications have to come from
  // reloaded state.
  control.restart();
  control.advance(2 * DAY);
  expect((await fetchSummary()).total).toBeGreaterThan(before.total);
});

test.each(["live", "setup"] as const)(
  "the %s workspace only gets market news about its open leads and its stock, and each change only once",
  async (name) => {
    // The notification bell loads before anyone has connected Amazon.
    await fetchBody("GET /notifications/summary", { in: name });
    if (name === "setup") connectAmazon(getWorkspace(name), getWorkspace(name).clock.now());
    // Rejects every other lead, so that open and closed leads exist side by side during the 30
    // days.
    const closedLeads = getLeads(getWorkspace(name)).filter((_, i) => i % 2 === 0);
    for (const lead of closedLeads) changeLead(getWorkspace(name), lead, { status: "rejected" });
    const since = toIsoString(getWorkspace(name).clock.now());
    control.advance(30 * DAY);
    const all = await fetchBody<NotificationPage>("GET /notifications?group=deals&limit=200", { in: name });
    // Earlier news may be about leads that were still open then, so only later news counts.
    const items = all.items.filter(({ created_at }) => created_at > since);
    const asins = items.map(({ link }) => link!.split("/").at(-1)!.toUpperCase());
    expect(asins.length).toBeGreaterThan(0);
    // Includes the day, so the same text may return on another day but not twice on one.
    const newsTexts = items.map(
      ({ title, body, created_at }) => `${title} ${body} ${created_at.slice(0, 10)}`,
    );
    expect(new Set(newsTexts).size).toBe(newsTexts.length);
    const isFollowed = (asin: string) =>
      getAccount(getWorkspace(name)).getSkusByAsin(asin).some(isListed) ||
      getLeads(getWorkspace(name)).some((lead) => lead.status !== "rejected" && lead.asin === asin);
    expect(asins.filter((asin) => !isFollowed(asin))).toEqual([]);
  },
);

test("price news compares the prices that buyers saw, even if the workspace's own offer was the cheapest", async () => {
  await fetchSummary();
  control.advance(30 * DAY);
  const { items } = await fetchBody<NotificationPage>("GET /notifications?group=deals&limit=200");
  const priceNews = items.filter(({ title }) => /^Price (dropped|rose)/.test(title));
  expect(priceNews.length).toBeGreaterThan(0);
  const { world } = getWorkspace();
  for (const { title, body, link, created_at } of priceNews) {
    const product = world.findProduct(link!.split("/").at(-1)!.toUpperCase())!;
    const at = Date.parse(created_at);
    // The price one day before the news and the price at the time of the news.
    const [before, price] = [at - DAY, at].map((it) => formatCurrency(world.getPrice(product, it)));
    // The expected text runs across the end of the title and the start of the body, which is why
    // the two are joined with a space.
    expect(`${title} ${body}`).toContain(`to ${price} ${product.title} was ${before} the`);
  }
});

test("paging through unread notifications doesn't skip any while they are being marked as read", async () => {
  const { unread } = await fetchSummary();
  const seenIds: string[] = [];
  for (let cursor: string | null = ""; cursor !== null; ) {
    const page: NotificationPage = await fetchBody(
      `GET /notifications?unread_only=true&limit=3${cursor && `&cursor=${cursor}`}`,
    );
    for (const { id } of page.items) {
      seenIds.push(id);
      // Marking items at once shrinks the unread list between pages. A cursor that counted
      // positions would then skip three items per page.
      await fetchBody(`POST /notifications/${id}/read`);
    }
    cursor = page.next_cursor ?? null;
  }
  // More than one page is needed, or the cursor would never be used.
  expect(unread).toBeGreaterThan(3);
  expect([seenIds.length, (await fetchSummary()).unread]).toEqual([unread, 0]);
});

/**
 * Saving the same SKU again changes its quantity, which is how the tests below move the stock up
 * and down.
 */
const stockCandles = (quantity: number) =>
  getAccount(getWorkspace()).saveListing({
    sku: "CANDLE",
    asin: "B000000000",
    channel: "FBM",
    condition: "new_new",
    price: 999,
    quantity,
  });

/** Returns the low-stock notifications that a member got about the candles. */
async function fetchCandleWarnings(as: "owner" | "analyst") {
  const { items } = await fetchBody<NotificationPage>("GET /notifications?group=alerts&limit=100", { as });
  return items.flatMap(({ title, body }) => {
    // Other alerts don't match and are dropped. For the candles, only the end of the title and the
    // remaining quantity are kept.
    const [left] = /CANDLE \(\d+ left\)/.exec(body ?? "") ?? [];
    return left ? [[title.replace(/^.* down/, "down"), left]] : [];
  });
}

test("reports each drop to a member's threshold once, and only to that member", async () => {
  await fetchBody("PUT /me/notifications", { body: { low_stock_units: 5000 } });
  // 5001 is above the threshold, 5000 reaches it and warns, and 4000 is still below it and stays
  // silent. 6000 rises above it again, so 3000 warns a second time.
  for (const quantity of [5001, 5000, 4000, 6000, 3000]) {
    stockCandles(quantity);
    control.advance(DAY);
    await fetchSummary();
  }
  control.restart();
  expect(await fetchCandleWarnings("owner")).toEqual([
    ["down to 5,000 units or fewer", "CANDLE (3000 left)"],
    ["down to 5,000 units or fewer", "CANDLE (5000 left)"],
  ]);
  // Only the owner set this threshold, so the analyst gets no warning about it.
  expect(await fetchCandleWarnings("analyst")).toEqual([]);
});

test("doesn't warn about a SKU that is hidden from restocking", async () => {
  await fetchBody("PUT /me/notifications", { body: { low_stock_units: 5000 } });
  await fetchSummary();
  stockCandles(5001);
  control.advance(DAY);
  // Hidden while the stock is still above the threshold, so the fall to 4000 would otherwise cause
  // a warning.
  await fetchBody("POST /inventory/hide", { body: { skus: ["CANDLE"], hidden: true } });
  stockCandles(4000);
  control.advance(DAY);
  expect(await fetchCandleWarnings("owner")).toEqual([]);
});
