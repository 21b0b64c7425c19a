import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { DataPlane } from "#core/api/records/common.ts";
import type { WatchItem, Watchlist } from "#core/api/records/sourcing.ts";
import { lastChecks } from "#service/areas/alerts/last-checks.ts";
import { analysedAt } from "#service/areas/research/kept-analyses.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { DAY, dayOf, iso, isoOrNull } from "#service/kernel/clock.ts";
import { amount, asin } from "#service/kernel/fields.ts";
import { sorted } from "#service/kernel/lists.ts";
import { random } from "#service/kernel/random.ts";
import { found, refuse } from "#service/kernel/refusal.ts";
import { type Context, created, del, get, post } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";
import { leadEligibility } from "./leads/figures.ts";
import { findLead, leadsOf } from "./leads/leads.ts";

type Watched = Pick<WatchItem, "id" | "asin" | "target_buy_cost" | "note" | "source" | "created_at">;

interface List {
  id: string;
  plane: DataPlane;
  name: string;
  items: Watched[];
}

const SAMPLE_LISTS: [DataPlane, string, number][] = [
  ["amazon", "Q4 candidates", 9],
  ["amazon", "Waiting for a better price", 5],
  ["keepa", "Q4 candidates", 4],
  ["keepa", "Price drops", 6],
];

const lists = stateOf("sourcing.watchlists", (workspace: Workspace): List[] => {
  const { world, clock, sample, hasKeepa } = workspace;
  const dice = random(`${workspace.id} watchlists`);
  return SAMPLE_LISTS.filter(
    ([plane]) => sample && (plane === "keepa" ? hasKeepa : hasAmazon(workspace)),
  ).map(([plane, name, count]) => ({
    id: dice.uuid(),
    plane,
    name,
    items: dice.sample(leadsOf(workspace, plane), count).map(({ asin, origin, discoveredAt }, i) => {
      const { price } = world.market(world.product(asin)!, discoveredAt);
      return {
        id: dice.uuid(),
        asin,
        target_buy_cost: price && i % 4 < 3 ? Math.round(price * 4) / 10 : null,
        note: i % 4 === 1 ? "Buy when the supplier's next sale starts." : null,
        source: origin,
        created_at: iso(Math.min(discoveredAt + DAY, clock.now())),
      };
    }),
  }));
});

/** Returns the watchlists of one plane, or of both. */
export const watchlistsOf = (workspace: Workspace, plane?: DataPlane): readonly List[] =>
  lists(workspace).filter((list) => !plane || list.plane === plane);

export const isWatched = (workspace: Workspace, asin: string, plane?: DataPlane) =>
  watchlistsOf(workspace, plane).some(({ items }) => items.some((item) => item.asin === asin));

/** Returns the latest data that the workspace has on a product. Watchlists never ask Amazon for more. */
function sightingOf(workspace: Workspace, plane: DataPlane, asin: string) {
  const product = workspace.world.product(asin);
  if (!product) return undefined;
  const seen = (source: string, at: number) => ({
    product,
    at,
    source: workspace.mode === "demo" ? "sample" : source,
  });
  if (plane === "keepa" && workspace.hasKeepa) return seen("keepa", workspace.world.market(product).at);

  const lead = findLead(workspace, asin, plane);
  const looks = [
    seen("lead", lead?.analysis?.at ?? 0),
    seen("amazon_spapi", (plane === "amazon" && analysedAt(workspace, asin)) || 0),
    seen("alerts", lastChecks(workspace).get(asin) ?? 0),
  ];
  return sorted(looks, ({ at }) => at, "desc").find(({ at }) => at > 0);
}

/** Returns the last price change up to a given time. */
function lastChange({ world }: Workspace, product: Product, at: number): WatchItem["last_change"] {
  const to_value = world.price(product, at);
  let since = dayOf(at);
  for (let day = since - 1; to_value !== null && day >= dayOf(product.listedAt); day--) {
    const from_value = world.price(product, day * DAY);
    if (from_value === to_value) since = day;
    else if (from_value !== null) return { from_value, to_value, at: iso(since * DAY) };
  }
  return null;
}

function itemAnswer(workspace: Workspace, plane: DataPlane, item: Watched): WatchItem {
  const { asin } = item;
  const product = workspace.world.product(asin);
  const seen = sightingOf(workspace, plane, asin);
  return {
    ...item,
    // The title and image are shown even if the workspace has no data on the product.
    title: product?.title ?? null,
    image_url: product?.image ?? null,
    price: seen ? workspace.world.price(seen.product, seen.at) : null,
    last_change: seen ? lastChange(workspace, seen.product, seen.at) : null,
    eligibility: leadEligibility(workspace, findLead(workspace, asin) ?? { asin, analysis: null }),
    figures_source: seen?.source ?? null,
    observed_at: isoOrNull(seen?.at),
  };
}

const listAnswer = (workspace: Workspace, { id, plane, name, items }: List): Watchlist => ({
  id,
  name,
  items: items.map((item) => itemAnswer(workspace, plane, item)),
});

const listAt = ({ workspace, plane, params }: Context & { params: { list: string } }) =>
  found(
    watchlistsOf(workspace, plane).find(({ id }) => id === params.list),
    "This watchlist was deleted.",
  );

const newItem = z.object({
  asin,
  target_buy_cost: amount.transform(Number).nullable().default(null),
  note: z.string().trim().max(500).nullable().default(null),
  source: z.string().default("manual"),
});

export const watchlistRoutes = [
  get("[/keepa]/watchlists", "member", ({ workspace, plane }) =>
    watchlistsOf(workspace, plane).map((list) => listAnswer(workspace, list)),
  ),
  post("[/keepa]/watchlists", { right: "work", audit: "watchlist.create" }, ({ workspace, plane, body }) => {
    const { name } = body(z.object({ name: z.string().trim().min(1).max(120) }));
    if (watchlistsOf(workspace, plane).some((list) => list.name.toLowerCase() === name.toLowerCase()))
      refuse(409, `There's already a watchlist named "${name}".`);
    const list = { id: randomUUID(), plane, name, items: [] };
    lists(workspace).push(list);
    return created(listAnswer(workspace, list));
  }),
  del("[/keepa]/watchlists/:list", { right: "work", audit: "watchlist.delete" }, (member) => {
    const list = listAt(member);
    const all = lists(member.workspace);
    member.note({ target: list.name });
    all.splice(all.indexOf(list), 1);
  }),
  /** Adding a product again updates its target cost and note. */
  post("[/keepa]/watchlists/:list/items", { right: "work", audit: "watchlist.add_item" }, (member) => {
    const { workspace, plane } = member;
    const list = listAt(member);
    const input = member.body(newItem);
    member.note({ target: list.name, details: { asin: input.asin } });
    const held = list.items.find((item) => item.asin === input.asin);
    if (held) {
      held.target_buy_cost = input.target_buy_cost ?? held.target_buy_cost;
      held.note = input.note ?? held.note;
      return itemAnswer(workspace, plane, held);
    }
    const item = {
      ...input,
      id: randomUUID(),
      created_at: iso(member.now),
    };
    list.items.push(item);
    return created(itemAnswer(workspace, plane, item));
  }),
  del(
    "[/keepa]/watchlists/:list/items/:item",
    { right: "work", audit: "watchlist.remove_item" },
    (member) => {
      const { name, items } = listAt(member);
      const item = found(
        items.find(({ id }) => id === member.params.item),
        "This product was already removed.",
      );
      member.note({ target: name, details: { asin: item.asin } });
      items.splice(items.indexOf(item), 1);
    },
  ),
];
