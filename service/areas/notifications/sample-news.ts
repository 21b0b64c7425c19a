/** Notifications that don't come from another area: news about the service, and about the market as time passes. */

import { getOpenLeads } from "#service/areas/sourcing/leads/leads.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { DAY, HOUR, toUtcDay } from "#service/kernel/clock.ts";
import { defineRoutine } from "#service/kernel/due.ts";
import { createRandom } from "#service/kernel/random.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { isListed } from "#service/shop/sku.ts";
import { getMarketOn } from "#service/world/market.ts";
import type { Product } from "#service/world/world.ts";
import { formatCount, formatCurrency } from "#shared/format.ts";
import { type NotificationInput, notify } from "./notify.ts";

const SAMPLE_DAYS = 20;

const WELCOME: NotificationInput = {
  plane: "amazon",
  category: "announcements",
  title: "Welcome to Zanquill",
  body: "The Integrations page is where you connect your Amazon seller account and Google Sheets.",
  link: "/integrations",
};

/** News about the service, with its age in hours. */
const SERVICE_NEWS: [number, Omit<NotificationInput, "plane">][] = [
  [
    75,
    {
      category: "product_updates",
      title: "One alert rule for a whole watchlist",
      body: "Open a watchlist and set one rule for up to 50 of its products.",
      link: "/watchlists",
    },
  ],
  [200, { category: "announcements", title: "Maintenance is finished", body: null, link: null }],
];

/** News compares each day with the day before, so a shorter interval would repeat the same news. */
const NEWS_INTERVAL = DAY;

export const ensureSampleNews = defineState("notifications.sample", (workspace: Workspace) => {
  const now = workspace.clock.now();
  const since = workspace.sample ? now - SAMPLE_DAYS * DAY : now;
  notify(workspace, WELCOME, since);
  if (workspace.sample && hasAmazon(workspace)) {
    for (const [hours, news] of SERVICE_NEWS)
      notify(workspace, { ...news, plane: "amazon" }, now - hours * HOUR);
    for (
      let newsTime = Math.ceil(since / NEWS_INTERVAL) * NEWS_INTERVAL;
      newsTime < now;
      newsTime += NEWS_INTERVAL
    )
      notifyAboutMarket(workspace, newsTime);
  }
  return { since };
});

defineRoutine("notifications.market", { every: NEWS_INTERVAL }, (workspace, now) => {
  // Create the past news first, if that hasn't happened yet.
  ensureSampleNews(workspace);
  if (hasAmazon(workspace)) notifyAboutMarket(workspace, now);
});

/** How many of the workspace's products to compare. Only the biggest change since the day before becomes news. */
const MAX_COMPARED_PRODUCTS = 40;
/** Smaller changes in the price or the number of offers aren't news. Both limits are shares of the old value. */
const MIN_CHANGE = { price: 0.05, offers: 0.25 };

interface MarketChange extends Pick<NotificationInput, "severity" | "title" | "body"> {
  asin: string;
  weight: number;
}

/**
 * Returns the products in open leads and in stock. Watchlists are left out, because only alert rules report on them.
 */
const getFollowedAsins = (workspace: Workspace): string[] => [
  ...new Set([
    ...getOpenLeads(workspace).map(({ asin }) => asin),
    ...getAccount(workspace)
      .skus.filter(isListed)
      .flatMap(({ asin, available }) => (asin && available > 0 ? asin : [])),
  ]),
];

function notifyAboutMarket(workspace: Workspace, now: number): void {
  const rng = createRandom(`${workspace.id} notification ${now}`);
  const [biggestChange] = rng
    .sample(getFollowedAsins(workspace), MAX_COMPARED_PRODUCTS)
    .map((asin) => findMarketChange(workspace, asin, now))
    .filter((change) => change !== undefined)
    .sort((a, b) => b.weight - a.weight);
  if (!biggestChange) return;
  const { asin, weight: _, ...news } = biggestChange;
  const target =
    workspace.hasKeepa && rng.chance(0.2)
      ? ({ plane: "keepa", link: `/keepa?asin=${asin}` } as const)
      : ({ plane: "amazon", link: `/research/${asin.toLowerCase()}` } as const);
  notify(workspace, { ...target, category: "sourcing", ...news }, now);
}

/** Returns what other sellers changed since the day before, if anything. */
function findMarketChange({ world }: Workspace, asin: string, now: number): MarketChange | undefined {
  const product = world.findProduct(asin);
  if (!product) return undefined;
  // Unlike the workspace's world, these don't include its own offers.
  const othersYesterday = getMarketOn(product, toUtcDay(now) - 1);
  const othersToday = getMarketOn(product, toUtcDay(now));
  const previousPrice = world.getPrice(product, now - DAY);
  const price = world.getPrice(product, now);
  if (othersYesterday.price === null || previousPrice === null) return undefined;
  if (othersToday.price === null) {
    const title = price === null ? "Nobody offers it now" : "Nobody else offers it now";
    return { asin, weight: 1, severity: "warning", title, body: product.title };
  }
  // If the workspace's own offer is the cheapest, buyers see its price, which isn't news.
  const isOwnPrice = price !== othersToday.price;
  const priceChange = isOwnPrice ? undefined : findPriceChange(product, previousPrice, price);
  return priceChange ?? findSellerChange(product, othersYesterday.offerCount, othersToday.offerCount);
}

function findPriceChange(
  { asin, title: productTitle }: Product,
  previousPrice: number,
  price: number,
): MarketChange | undefined {
  const change = price / previousPrice - 1;
  if (Math.abs(change) < MIN_CHANGE.price) return undefined;
  const title = `Price ${change < 0 ? "dropped" : "rose"} to ${formatCurrency(price)}`;
  const body = `${productTitle} was ${formatCurrency(previousPrice)} the day before.`;
  return { asin, weight: Math.abs(change), title, body };
}

/** Counts all sellers except the workspace itself. */
function findSellerChange(
  { asin, title: productTitle }: Product,
  previousCount: number,
  count: number,
): MarketChange | undefined {
  const change = count - previousCount;
  if (change === 0 || Math.abs(change) < MIN_CHANGE.offers * previousCount) return undefined;
  const title = `${formatCount(Math.abs(change), "seller")} ${change < 0 ? "left" : "joined"} a listing`;
  const body = `${productTitle} now has ${formatCount(count, "offer")} from other sellers.`;
  return { asin, weight: 0, title, body };
}
