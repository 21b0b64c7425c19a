/** The notifications of a sample workspace that no area of this service writes. More come as its clock moves on. */

import { leadsOf } from "#service/areas/sourcing/leads/leads.ts";
import { watchlistsOf } from "#service/areas/sourcing/watchlists.ts";
import { DAY, dayOf, HOUR } from "#service/kernel/clock.ts";
import { task } from "#service/kernel/due.ts";
import { type Random, random } from "#service/kernel/random.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { isListed } from "#service/shop/sku.ts";
import { marketOn } from "#service/world/market.ts";
import { countOf, formatCurrency } from "#ui/format.ts";
import { membersFrom, type News, notify } from "./notify.ts";

const SEEDED_DAYS = 20;

const WELCOME: News = {
  plane: "amazon",
  category: "announcements",
  title: "Welcome to Zanquill",
  body: "The Integrations page is where you connect your Amazon seller account and Google Sheets.",
  link: "/integrations",
};

const NEW_SIGN_IN: News = {
  plane: "amazon",
  category: "security",
  severity: "critical",
  title: "Sign-in from a new computer",
  body: "If this wasn't you, change your password now.",
  link: "/settings/account",
};

/** With their age in hours. */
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

/** How long it takes until the next look at what the workspace follows. */
const pause = (dice: Random) => Math.round(dice.between(6, 14) * HOUR);

export const sampleNews = stateOf("notifications.sample", (workspace: Workspace) => {
  const dice = random(`${workspace.id} notifications`);
  const now = workspace.clock.now();
  const since = workspace.sample ? now - SEEDED_DAYS * DAY : now;
  notify(workspace, WELCOME, since);
  if (workspace.sample && workspace.mode !== "setup") {
    notify(workspace, { ...NEW_SIGN_IN, to: membersFrom(workspace, "owner") }, now - 7 * HOUR);
    for (const [hours, news] of OF_THE_SERVICE)
      notify(workspace, { ...news, plane: "amazon" }, now - hours * HOUR);
    for (let at = since + pause(dice); at < now; at += pause(dice)) tellMarketNews(workspace, dice, at);
    arrive(workspace, now + pause(dice));
  }
  return { since };
});

const arrive = task<void>("notifications.arrive", (workspace, _, at): void => {
  const dice = random(`${workspace.id} notification ${at}`);
  tellMarketNews(workspace, dice, at);
  arrive(workspace, at + pause(dice));
});

/** Of so many products that the workspace follows, the one that changed most since the day before is told. */
const LOOKED_AT = 40;
/** A smaller step of the price, or of the number of offers, is no news. */
const LEAST = { price: 0.05, offers: 0.25 };

interface Change extends Pick<News, "category" | "severity" | "title" | "body"> {
  asin: string;
  weight: number;
}

/** What the workspace watches, considers or has in stock. */
const followed = (workspace: Workspace): string[] => [
  ...new Set([
    ...watchlistsOf(workspace).flatMap(({ items }) => items.map(({ asin }) => asin)),
    ...leadsOf(workspace).map(({ asin }) => asin),
    ...accountOf(workspace)
      .skus.filter(isListed)
      .flatMap(({ asin, available }) => (asin && available > 0 ? asin : [])),
  ]),
];

function tellMarketNews(workspace: Workspace, dice: Random, at: number): void {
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
  notify(workspace, { ...place, ...news }, at);
}

/** What other sellers did since the day before. */
function changeOf({ world }: Workspace, asin: string, at: number): Change | undefined {
  const product = world.product(asin);
  if (!product) return undefined;
  const before = marketOn(product, dayOf(at) - 1);
  const today = marketOn(product, dayOf(at));
  const price = world.price(product, at);
  if (before.price === null) return undefined;
  if (today.price === null) {
    const title = price === null ? "Nobody offers it now" : "Nobody else offers it now";
    return { asin, weight: 1, category: "sourcing", severity: "warning", title, body: product.title };
  }
  const step = today.price / before.price - 1;
  // Where one's own offer is the cheapest, the price that buyers see is another.
  if (Math.abs(step) >= LEAST.price && price === today.price) {
    const title = `Price ${step < 0 ? "dropped" : "rose"} to ${formatCurrency(price)}`;
    const body = `${product.title} was ${formatCurrency(before.price)} the day before.`;
    return { asin, weight: Math.abs(step), category: "price", title, body };
  }
  const difference = today.offerCount - before.offerCount;
  if (difference === 0 || Math.abs(difference) < LEAST.offers * before.offerCount) return undefined;
  const title = `${countOf(Math.abs(difference), "seller")} ${difference < 0 ? "left" : "joined"} a listing`;
  const body = `${product.title} now has ${countOf(today.offerCount, "offer")} from other sellers.`;
  return { asin, weight: 0, category: "sourcing", title, body };
}
