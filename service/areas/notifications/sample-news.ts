/** Notifications that don't come from another area: news about the service, and about the market as time passes. */

import { openLeads } from "#service/areas/sourcing/leads/leads.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { DAY, dayOf, HOUR } from "#service/kernel/clock.ts";
import { routine } from "#service/kernel/due.ts";
import { random } from "#service/kernel/random.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { isListed } from "#service/shop/sku.ts";
import { marketOn } from "#service/world/market.ts";
import { countOf, formatCurrency } from "#shared/format.ts";
import { type News, notify } from "./notify.ts";

const SEEDED_DAYS = 20;

const WELCOME: News = {
  plane: "amazon",
  category: "announcements",
  title: "Welcome to Zanquill",
  body: "The Integrations page is where you connect your Amazon seller account and Google Sheets.",
  link: "/integrations",
};

/** News about the service, with its age in hours. */
const OF_THE_SERVICE: [number, Omit<News, "plane">][] = [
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
const EVERY = DAY;

export const sampleNews = stateOf("notifications.sample", (workspace: Workspace) => {
  const now = workspace.clock.now();
  const since = workspace.sample ? now - SEEDED_DAYS * DAY : now;
  notify(workspace, WELCOME, since);
  if (workspace.sample && hasAmazon(workspace)) {
    for (const [hours, news] of OF_THE_SERVICE)
      notify(workspace, { ...news, plane: "amazon" }, now - hours * HOUR);
    for (let at = Math.ceil(since / EVERY) * EVERY; at < now; at += EVERY) tellMarketNews(workspace, at);
  }
  return { since };
});

routine("notifications.market", { every: EVERY }, (workspace, at) => {
  // Create the past news first, if that hasn't happened yet.
  sampleNews(workspace);
  if (hasAmazon(workspace)) tellMarketNews(workspace, at);
});

/** How many of the workspace's products to compare. Only the biggest change since the day before becomes news. */
const LOOKED_AT = 40;
/** Smaller changes in the price or the number of offers aren't news. Both limits are shares of the old value. */
const LEAST = { price: 0.05, offers: 0.25 };

interface Change extends Pick<News, "severity" | "title" | "body"> {
  asin: string;
  weight: number;
}

/**
 * Returns the products in open leads and in stock. Watchlists are left out, because only alert rules report on them.
 */
const followed = (workspace: Workspace): string[] => [
  ...new Set([
    ...openLeads(workspace).map(({ asin }) => asin),
    ...accountOf(workspace)
      .skus.filter(isListed)
      .flatMap(({ asin, available }) => (asin && available > 0 ? asin : [])),
  ]),
];

function tellMarketNews(workspace: Workspace, at: number): void {
  const dice = random(`${workspace.id} notification ${at}`);
  const [latest] = dice
    .sample(followed(workspace), LOOKED_AT)
    .flatMap((asin) => changeOf(workspace, asin, at) ?? [])
    .sort((a, b) => b.weight - a.weight);
  if (!latest) return;
  const { asin, weight: _, ...news } = latest;
  const place =
    workspace.hasKeepa && dice.chance(0.2)
      ? ({ plane: "keepa", link: `/keepa?asin=${asin}` } as const)
      : ({ plane: "amazon", link: `/research/${asin.toLowerCase()}` } as const);
  notify(workspace, { ...place, category: "sourcing", ...news }, at);
}

/** Returns what other sellers changed since the day before, if anything. */
function changeOf({ world }: Workspace, asin: string, at: number): Change | undefined {
  const product = world.product(asin);
  if (!product) return undefined;
  const before = marketOn(product, dayOf(at) - 1);
  const today = marketOn(product, dayOf(at));
  const [priceBefore, price] = [world.price(product, at - DAY), world.price(product, at)];
  if (before.price === null || priceBefore === null) return undefined;
  if (today.price === null) {
    const title = price === null ? "Nobody offers it now" : "Nobody else offers it now";
    return { asin, weight: 1, severity: "warning", title, body: product.title };
  }
  const step = today.price / priceBefore - 1;
  // Skip this if the workspace's own offer is the cheapest, because buyers then see that price.
  if (Math.abs(step) >= LEAST.price && price === today.price) {
    const title = `Price ${step < 0 ? "dropped" : "rose"} to ${formatCurrency(price)}`;
    const body = `${product.title} was ${formatCurrency(priceBefore)} the day before.`;
    return { asin, weight: Math.abs(step), title, body };
  }
  const difference = today.offerCount - before.offerCount;
  if (difference === 0 || Math.abs(difference) < LEAST.offers * before.offerCount) return undefined;
  const title = `${countOf(Math.abs(difference), "seller")} ${difference < 0 ? "left" : "joined"} a listing`;
  const body = `${product.title} now has ${countOf(today.offerCount, "offer")} from other sellers.`;
  return { asin, weight: 0, title, body };
}
