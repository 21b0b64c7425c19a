/*
 * Stores watchlists of products for each data plane and serves the routes that manage them. A
 * stored item holds only the ASIN and what a member entered or the sample set. Title, price, last
 * price change and eligibility are worked out anew for each response, from the newest data that
 * the workspace already has. Handlers find a list through getWatchlists, which returns a copy, so
 * adding or deleting a list has to go through getLists.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { DataPlane } from "#core/api/records/common.ts";
import type { WatchItem, Watchlist } from "#core/api/records/sourcing.ts";
import { getLastCheckTimes } from "#service/areas/alerts/last-checks.ts";
import { getAnalysisTime } from "#service/areas/research/saved-analyses.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { DAY, toIsoString, toIsoStringOrNull, toUtcDay } from "#service/kernel/clock.ts";
import { amount, asin } from "#service/kernel/fields.ts";
import { sortBy } from "#service/kernel/lists.ts";
import { createRandom } from "#service/kernel/random.ts";
import { rejectRequest, requireFound } from "#service/kernel/refusal.ts";
import { type Context, del, get, post, respondCreated } from "#service/kernel/route.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";
import { getLeadEligibility } from "./leads/figures.ts";
import { findLead, getLeads } from "./leads/leads.ts";

type StoredItem = Pick<WatchItem, "id" | "asin" | "target_buy_cost" | "note" | "source" | "created_at">;

interface StoredList {
  id: string;
  plane: DataPlane;
  name: string;
  items: StoredItem[];
}

/**
 * The plane, the name and the number of leads to pick. A name may appear once in each plane.
 */
const SAMPLE_LISTS: [DataPlane, string, number][] = [
  ["amazon", "Q4 candidates", 9],
  ["amazon", "Waiting for a better price", 5],
  ["keepa", "Q4 candidates", 4],
  ["keepa", "Price drops", 6],
];

const getLists = defineState("sourcing.watchlists", (workspace: Workspace): StoredList[] => {
  const { world, clock, sample, hasKeepa } = workspace;
  const rng = createRandom(`${workspace.id} watchlists`);
  // Leaves out the lists of a plane that the workspace can't use, and all of them when it has no
  // sample data.
  return SAMPLE_LISTS.filter(
    ([plane]) => sample && (plane === "keepa" ? hasKeepa : hasAmazon(workspace)),
  ).map(([plane, name, count]) => ({
    id: rng.uuid(),
    plane,
    name,
    items: rng.sample(getLeads(workspace, plane), count).map(({ asin, origin, discoveredAt }, i) => {
      // The target cost starts from the price when the lead was found: 24.99 gives round(99.96) /
      // 10 = 10. If the price is null or 0, there is no target.
      const { price } = world.getMarket(world.findProduct(asin)!, discoveredAt);
      return {
        id: rng.uuid(),
        asin,
        // Three of four products have a target, of about 40% of the price.
        target_buy_cost: price && i % 4 < 3 ? Math.round(price * 4) / 10 : null,
        note: i % 4 === 1 ? "Buy when the supplier's next sale starts." : null,
        source: origin,
        created_at: toIsoString(Math.min(discoveredAt + DAY, clock.now())),
      };
    }),
  }));
});

/** Returns the watchlists of one plane, or of both. */
export const getWatchlists = (workspace: Workspace, plane?: DataPlane): readonly StoredList[] =>
  getLists(workspace).filter((list) => !plane || list.plane === plane);

export const isWatched = (workspace: Workspace, asin: string, plane?: DataPlane) =>
  getWatchlists(workspace, plane).some(({ items }) => items.some((item) => item.asin === asin));

/** Returns the latest data that the workspace has on a product. Watchlists never ask Amazon for more. */
function findLatestData(workspace: Workspace, plane: DataPlane, asin: string) {
  // An unknown product has no data at all, and the response then shows null for its price, last
  // change and source.
  const product = workspace.world.findProduct(asin);
  if (!product) return undefined;
  // In demo mode the source is "sample", wherever the time came from.
  const createCandidate = (source: string, at: number) => ({
    product,
    at,
    source: workspace.mode === "demo" ? "sample" : source,
  });
  // With Keepa connected, its market data settles the matter, and leads and alerts aren't
  // consulted.
  if (plane === "keepa" && workspace.hasKeepa)
    return createCandidate("keepa", workspace.world.getMarket(product).at);

  const candidates: ReturnType<typeof createCandidate>[] = [];
  const lead = findLead(workspace, asin, plane);
  if (lead?.analysis) candidates.push(createCandidate("lead", lead.analysis.at));
  // Saved analyses count only for the Amazon plane. The alert checks below count for both.
  const analysisTime = plane === "amazon" ? getAnalysisTime(workspace, asin) : undefined;
  if (analysisTime !== undefined) candidates.push(createCandidate("amazon_spapi", analysisTime));
  const checkTime = getLastCheckTimes(workspace).get(asin);
  if (checkTime !== undefined) candidates.push(createCandidate("alerts", checkTime));
  // The newest time wins. Without candidates this is undefined.
  return sortBy(candidates, ({ at }) => at, "desc")[0];
}

/** Returns the last price change up to a given time. */
function findLastPriceChange({ world }: Workspace, product: Product, at: number): WatchItem["last_change"] {
  const to_value = world.getPrice(product, at);
  if (to_value === null) return null;
  // Holds the earliest day known to have the current price. Say the price is 20 on day 100 and
  // also at the start of days 99 and 98, but 25 on day 97: this moves back to 98, and the result
  // is a change from 25 to 20 on day 98.
  let firstDay = toUtcDay(at);
  // Samples one price per UTC day, so a change that is undone within a day goes unnoticed. The
  // walk stops at the day of listing.
  for (let day = firstDay - 1; day >= toUtcDay(product.listedAt); day--) {
    const from_value = world.getPrice(product, day * DAY);
    // Days without a price are skipped. They neither move the date of the change nor end the
    // search.
    if (from_value === to_value) firstDay = day;
    else if (from_value !== null) return { from_value, to_value, at: toIsoString(firstDay * DAY) };
  }
  return null;
}

function toItemResponse(workspace: Workspace, plane: DataPlane, item: StoredItem): WatchItem {
  const { asin } = item;
  const product = workspace.world.findProduct(asin);
  // Price and last change are both read as of this data's time and not as of now, so they agree
  // with observed_at. Eligibility is separate: it uses a lead from either plane, or a bare ASIN if
  // there is none.
  const latestData = findLatestData(workspace, plane, asin);
  return {
    ...item,
    // The title and image are shown even if the workspace has no data on the product.
    title: product?.title ?? null,
    image_url: product?.image ?? null,
    price: latestData ? workspace.world.getPrice(latestData.product, latestData.at) : null,
    last_change: latestData ? findLastPriceChange(workspace, latestData.product, latestData.at) : null,
    eligibility: getLeadEligibility(workspace, findLead(workspace, asin) ?? { asin, analysis: null }),
    figures_source: latestData?.source ?? null,
    observed_at: toIsoStringOrNull(latestData?.at),
  };
}

const toListResponse = (workspace: Workspace, { id, plane, name, items }: StoredList): Watchlist => ({
  id,
  name,
  items: items.map((item) => toItemResponse(workspace, plane, item)),
});

/**
 * Looks only in the plane of the request, so the ID of a Keepa list is refused on the Amazon
 * route.
 */
const requireList = ({ workspace, plane, params }: Context & { params: { list: string } }) =>
  requireFound(
    getWatchlists(workspace, plane).find(({ id }) => id === params.list),
    "This watchlist was deleted.",
  );

/**
 * Null stands for "not given" in the target cost and the note, which matters when the product is
 * already on the list.
 */
const newItem = z.object({
  asin,
  target_buy_cost: amount.transform(Number).nullable().default(null),
  note: z.string().trim().max(500).nullable().default(null),
  source: z.string().default("manual"),
});

export const watchlistRoutes = [
  get("[/keepa]/watchlists", "member", ({ workspace, plane }) =>
    getWatchlists(workspace, plane).map((list) => toListResponse(workspace, list)),
  ),
  post(
    "[/keepa]/watchlists",
    { permission: "work", audit: "watchlist.create" },
    ({ workspace, plane, parseBody }) => {
      const { name } = parseBody(z.object({ name: z.string().trim().min(1).max(120) }));
      // Names are compared without case and only within the plane.
      if (getWatchlists(workspace, plane).some((list) => list.name.toLowerCase() === name.toLowerCase()))
        rejectRequest(409, `There's already a watchlist named "${name}".`);
      const list = { id: randomUUID(), plane, name, items: [] };
      getLists(workspace).push(list);
      return respondCreated(toListResponse(workspace, list));
    },
  ),
  del("[/keepa]/watchlists/:list", { permission: "work", audit: "watchlist.delete" }, (member) => {
    const list = requireList(member);
    const lists = getLists(member.workspace);
    member.addAuditDetails({ target: list.name });
    // The found list is the stored object itself, so indexOf finds it in the original array.
    lists.splice(lists.indexOf(list), 1);
  }),
  /** Adding a product again updates its target cost and note. */
  post("[/keepa]/watchlists/:list/items", { permission: "work", audit: "watchlist.add_item" }, (member) => {
    const { workspace, plane } = member;
    const list = requireList(member);
    const input = member.parseBody(newItem);
    member.addAuditDetails({ target: list.name, details: { asin: input.asin } });
    // A list has at most one item per ASIN. Adding it again keeps the item's ID, source and
    // creation time.
    const existingItem = list.items.find((item) => item.asin === input.asin);
    if (existingItem) {
      // A missing or null value keeps the earlier one, so adding a product again with only a note
      // doesn't lose its target cost.
      existingItem.target_buy_cost = input.target_buy_cost ?? existingItem.target_buy_cost;
      existingItem.note = input.note ?? existingItem.note;
      return toItemResponse(workspace, plane, existingItem);
    }
    const item = {
      ...input,
      id: randomUUID(),
      created_at: toIsoString(member.now),
    };
    list.items.push(item);
    return respondCreated(toItemResponse(workspace, plane, item));
  }),
  del(
    "[/keepa]/watchlists/:list/items/:item",
    { permission: "work", audit: "watchlist.remove_item" },
    (member) => {
      const { name, items } = requireList(member);
      const item = requireFound(
        items.find(({ id }) => id === member.params.item),
        "This product was already removed.",
      );
      member.addAuditDetails({ target: name, details: { asin: item.asin } });
      items.splice(items.indexOf(item), 1);
    },
  ),
];
