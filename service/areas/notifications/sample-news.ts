/** The notifications of a sample workspace that no area of this service writes. More come as its clock moves on. */
import { DAY, HOUR } from "#service/kernel/clock.ts";
import { task } from "#service/kernel/due.ts";
import { type Random, random } from "#service/kernel/random.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { countOf, formatCurrency, formatInteger } from "#ui/format.ts";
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

/** How long it takes until the next one comes. */
const pause = (dice: Random) => Math.round(dice.between(1, 6) * HOUR);

export const sampleNews = stateOf("notifications.sample", (workspace: Workspace) => {
  const dice = random(`${workspace.id} notifications`);
  const now = workspace.clock.now();
  const since = workspace.sample ? now - SEEDED_DAYS * DAY : now;
  notify(workspace, WELCOME, since);
  if (workspace.sample && workspace.mode !== "setup") {
    notify(workspace, { ...NEW_SIGN_IN, to: membersFrom(workspace, "owner") }, now - 7 * HOUR);
    for (const [hours, news] of OF_THE_SERVICE)
      notify(workspace, { ...news, plane: "amazon" }, now - hours * HOUR);
    for (let at = since + pause(dice); at < now; at += pause(dice))
      notify(workspace, marketNews(workspace, dice, at), at);
    arrive(workspace, now + pause(dice));
  }
  return { since };
});

const arrive = task<void>("notifications.arrive", (workspace, _, at): void => {
  const dice = random(`${workspace.id} notification ${at}`);
  notify(workspace, marketNews(workspace, dice, at), at);
  arrive(workspace, at + pause(dice));
});

/** Tells what really happened to some product of the marketplace that day. */
function marketNews({ world, hasKeepa }: Workspace, dice: Random, at: number): News {
  const product = dice.pick(world.products);
  const { asin, title: name } = product;
  const today = world.market(product, at);
  const before = world.market(product, at - 7 * DAY);
  const place =
    hasKeepa && dice.chance(0.2)
      ? ({ plane: "keepa", link: `/keepa?asin=${asin}` } as const)
      : ({ plane: "amazon", link: `/research/${asin.toLowerCase()}` } as const);
  const about = (category: string, title: string, body: string): News => ({
    ...place,
    category,
    title,
    body,
  });

  if (today.price === null)
    return { ...about("sourcing", "Nobody offers it now", name), severity: "warning" };
  const price = formatCurrency(today.price);
  if (before.price !== null && Math.abs(today.price - before.price) / before.price > 0.04) {
    const word = today.price < before.price ? "dropped" : "rose";
    return about(
      "price",
      `Price ${word} to ${price}`,
      `${name} was ${formatCurrency(before.price)} a week ago.`,
    );
  }
  if (today.offerCount < before.offerCount) {
    const left = countOf(before.offerCount - today.offerCount, "seller");
    return about(
      "sourcing",
      `${left} left a listing`,
      `${name} now has ${countOf(today.offerCount, "offer")}.`,
    );
  }
  const standing = today.rank === null ? "Unranked" : `Ranked #${formatInteger(today.rank)}`;
  return about("sourcing", `${standing} in ${product.category.name}`, `${name} sells at ${price}.`);
}
