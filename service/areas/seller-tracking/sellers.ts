import { isDeepStrictEqual } from "node:util";
import { z } from "zod";
import type {
  StorefrontSettings,
  TrackedSeller,
  TrackedSellerDetail,
} from "#core/api/records/seller-tracking.ts";
import { sellerDisplayName } from "#features/seller-tracking/tracked-sellers.ts";
import { hasTag, withTags } from "#service/areas/sourcing/leads/leads.ts";
import { keepaReason } from "#service/kernel/access.ts";
import { searched, sorted } from "#service/kernel/lists.ts";
import { refuse } from "#service/kernel/refusal.ts";
import { type Context, created, del, get, patch, post, put } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { AMAZON } from "#service/world/sellers.ts";
import { countOf } from "#shared/format.ts";
import { BUDGET_CAP, checkAnswer, overviewAnswer, sellerAnswer } from "./answers.ts";
import { keyOf, sellerAt, sellerName, sellerNotes, sellerTags, somePrefs } from "./fields.ts";
import { changeTracked, nameOf, prefsOf, type Tracked } from "./record.ts";
import { demandSellerInput, IS_AMAZON } from "./seller-input.ts";
import {
  noRoomText,
  roomOf,
  startTracking,
  stopTracking,
  trackedOf,
  trackedSellerOf,
  trackingOf,
} from "./tracked.ts";

const highestFirst =
  (by: (seller: TrackedSeller) => number | string | null) => (all: readonly TrackedSeller[]) =>
    sorted(all, by, "desc");

const SORTS = {
  added: (all: readonly TrackedSeller[]) => all,
  name: (all: readonly TrackedSeller[]) => sorted(all, sellerDisplayName),
  new_7d: highestFirst((it) => it.sf_new_7d),
  removed_7d: highestFirst((it) => it.sf_removed_7d),
  last_check: highestFirst((it) => it.sf_last_check_at),
  storefront_size: highestFirst((it) =>
    it.storefront_enabled ? (it.sf_reported_total ?? it.sf_asin_count) : null,
  ),
  rating_pct: highestFirst((it) => it.rating_pct),
  rating_count: highestFirst((it) => it.rating_count),
};

const listQuery = z.object({
  q: z.string().optional(),
  tag: z.string().optional(),
  status: z.enum(["active", "paused"]).optional(),
  mode: z.enum(["storefront"]).optional(),
  sort: keyOf(SORTS).default("added"),
});

function list(member: Context) {
  const { q, tag, status, mode, sort } = member.query(listQuery);
  const all = trackedOf(member.workspace)
    .filter((it) => (!tag || hasTag(it, tag)) && (!status || it.status === status) && (!mode || it.isWatched))
    .map((seller) => sellerAnswer(member, seller));
  return SORTS[sort](
    searched(all, q, (it) => [it.display_name, it.keepa_name, it.seller_id, it.notes, ...(it.tags ?? [])]),
  );
}

function tagCounts({ workspace }: Context) {
  const uses = Map.groupBy(
    trackedOf(workspace).flatMap(({ tags }) => tags),
    (tag) => tag.toLowerCase(),
  );
  return sorted(
    [...uses.values()].map((same) => ({ tag: same[0]!, sellers: same.length })),
    ({ tag }) => tag,
  );
}

const input = z.string().max(2000);

function track(member: Context) {
  const { workspace } = member;
  const given = member.body(z.object({ input, display_name: sellerName.default(null) }));
  const sellerId = demandSellerInput(given.input).seller_id;
  if (sellerId === AMAZON.id) refuse(422, IS_AMAZON);
  if (trackedSellerOf(workspace, sellerId)) refuse(409, "You already track this seller.");
  if (roomOf(workspace) === 0) refuse(409, noRoomText(workspace));
  const seller = startTracking(workspace, { sellerId, name: given.display_name });
  member.note({ target: nameOf(workspace, seller) });
  return created(sellerAnswer(member, seller));
}

const changes = z
  .object({
    display_name: sellerName,
    tags: sellerTags,
    notes: sellerNotes,
    status: z.enum(["active", "paused"]),
    storefront_enabled: z.boolean(),
    prefs: somePrefs,
  })
  .partial();

function update(member: Context, seller: Tracked) {
  const {
    display_name: name = seller.name,
    storefront_enabled: isWatched = seller.isWatched,
    tags = seller.tags,
    ...rest
  } = member.body(changes);
  changeTracked(seller, { ...rest, name, isWatched, tags: withTags([], tags) }, member.now);
  member.note({ target: nameOf(member.workspace, seller) });
  return sellerAnswer(member, seller);
}

const bulkRequest = z.object({
  ids: z.array(z.string()).max(5000),
  action: z.enum([
    "pause",
    "resume",
    "add_tags",
    "remove_tags",
    "storefront_on",
    "storefront_off",
    "remove",
    "set_prefs",
  ]),
  tags: sellerTags.default([]),
  prefs: somePrefs.default({}),
});

const enteredIn = (seller: Tracked) => {
  const { name, notes, tags, status, isWatched } = seller;
  return { name, notes, tags, status, isWatched, ...prefsOf(seller) };
};

/** Applies an action to several sellers. `updated` only counts those that it changed. */
function bulk(member: Context) {
  const { ids, action, tags, prefs } = member.body(bulkRequest);
  const { sellers } = trackingOf(member.workspace);
  const named = [...new Set(ids)].flatMap((id) => sellers.get(id) ?? []);
  member.note({ target: countOf(named.length, "seller"), details: { action } });
  if (action === "remove") {
    stopTracking(member.workspace, new Set(named.map(({ id }) => id)));
    return { updated: 0, removed: named.length };
  }
  const changed = named.filter((seller) => {
    const before = enteredIn(seller);
    const change: Partial<Tracked> = {
      pause: { status: "paused" as const },
      resume: { status: "active" as const },
      add_tags: { tags: withTags(seller.tags, tags) },
      remove_tags: { tags: seller.tags.filter((tag) => !hasTag({ tags }, tag)) },
      storefront_on: { isWatched: true },
      storefront_off: { isWatched: false },
      set_prefs: { prefs },
    }[action];
    changeTracked(seller, change, member.now);
    return !isDeepStrictEqual(before, enteredIn(seller));
  });
  return { updated: changed.length, removed: 0 };
}

const settingsAnswer = (workspace: Workspace): StorefrontSettings => ({
  storefront_daily_tokens: trackingOf(workspace).budget,
  max_storefront_daily_tokens: BUDGET_CAP,
});

export const sellerRoutes = [
  post("/competitors/parse", { right: "member", audit: false }, ({ body }) =>
    demandSellerInput(body(z.object({ input })).input),
  ),
  get("/keepa/competitors", "member", list),
  post("/keepa/competitors", { right: "work", audit: "tracked_seller.create" }, track),
  get("/keepa/competitors/overview", "member", overviewAnswer),
  get("/keepa/competitors/tags", "member", tagCounts),
  post("/keepa/competitors/bulk", { right: "work", audit: "tracked_seller.bulk" }, bulk),
  get("/keepa/competitors/settings", "member", ({ workspace }) => settingsAnswer(workspace)),
  put(
    "/keepa/competitors/settings",
    { right: "manage", audit: "monitoring_budget.update" },
    ({ workspace, body }) => {
      const wished = body(z.object({ storefront_daily_tokens: z.int().min(0) })).storefront_daily_tokens;
      trackingOf(workspace).budget = Math.min(wished, BUDGET_CAP);
      return { ...settingsAnswer(workspace), clamped: wished > BUDGET_CAP };
    },
  ),
  get("/keepa/competitors/:id/detail", "member", (member): TrackedSellerDetail => {
    const seller = sellerAt(member);
    const last = seller.checks.at(-1);
    return {
      seller: sellerAnswer(member, seller),
      keepa_available: member.workspace.hasKeepa,
      keepa_reason: keepaReason(member.workspace),
      last_snapshot: last ? checkAnswer(last) : null,
    };
  }),
  patch("/keepa/competitors/:id", { right: "work", audit: "tracked_seller.update" }, (member) =>
    update(member, sellerAt(member)),
  ),
  del("/keepa/competitors/:id", { right: "work", audit: "tracked_seller.delete" }, (member) => {
    const seller = sellerAt(member);
    member.note({ target: nameOf(member.workspace, seller) });
    stopTracking(member.workspace, new Set([seller.id]));
  }),
];
