/*
 * Serves the HTTP routes that list, track, edit and remove sellers, and the route for the
 * workspace's daily token budget. Queries and bodies are parsed with zod schemas before any record
 * changes, and the records live in the per-workspace state behind `getTracking`, which the
 * handlers change in place. A seller has two identifiers: the record's own `id`, used in paths and
 * bulk requests, and the Amazon `sellerId`, used to find duplicates. Edits go through
 * `applySellerChanges` and removals through `stopTracking`, which also deletes the notifications.
 * Responses are built after the change, so they show the new state.
 */
import { isDeepStrictEqual } from "node:util";
import { z } from "zod";
import type {
  StorefrontSettings,
  TrackedSeller,
  TrackedSellerDetail,
} from "#core/api/records/seller-tracking.ts";
import { sellerDisplayName } from "#features/seller-tracking/tracked-sellers.ts";
import { hasTag, mergeTags } from "#service/areas/sourcing/leads/leads.ts";
import { getMissingKeepaReason } from "#service/kernel/access.ts";
import { searchItems, sortBy } from "#service/kernel/lists.ts";
import { rejectRequest } from "#service/kernel/refusal.ts";
import { type Context, del, get, patch, post, put, respondCreated } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { AMAZON } from "#service/world/sellers.ts";
import { formatCount } from "#shared/format.ts";
import {
  createKeySchema,
  partialPrefsSchema,
  requireSeller,
  sellerNameSchema,
  sellerNotesSchema,
  sellerTagsSchema,
} from "./fields.ts";
import { applySellerChanges, getPrefs, getSellerName, type SellerRecord } from "./record.ts";
import { createOverviewResponse, MAX_BUDGET, toCheckResponse, toSellerResponse } from "./responses.ts";
import { AMAZON_SELLER_MESSAGE, requireSellerInput } from "./seller-input.ts";
import {
  findTrackedSeller,
  formatLimitMessage,
  getRemainingCapacity,
  getTrackedSellers,
  getTracking,
  startTracking,
  stopTracking,
} from "./tracked.ts";

const createDescendingSort =
  (getValue: (seller: TrackedSeller) => number | string | null) => (sellers: readonly TrackedSeller[]) =>
    sortBy(sellers, getValue, "desc");

/**
 * The `sort` schema is built from this object, and `listSellers` looks up the function by the same
 * key, so an entry added here is also accepted in the query.
 */
const SORTS = {
  // Needs no sorting, because `getTrackedSellers` already returns the sellers in the order in
  // which they were added.
  added: (sellers: readonly TrackedSeller[]) => sellers,
  name: (sellers: readonly TrackedSeller[]) => sortBy(sellers, sellerDisplayName),
  new_7d: createDescendingSort((it) => it.sf_new_7d),
  removed_7d: createDescendingSort((it) => it.sf_removed_7d),
  last_check: createDescendingSort((it) => it.sf_last_check_at),
  storefront_size: createDescendingSort((it) =>
    it.storefront_enabled ? (it.sf_reported_total ?? it.sf_asin_count) : null,
  ),
  rating_pct: createDescendingSort((it) => it.rating_pct),
  rating_count: createDescendingSort((it) => it.rating_count),
};

const listSchema = z.object({
  q: z.string().optional(),
  tag: z.string().optional(),
  status: z.enum(["active", "paused"]).optional(),
  mode: z.enum(["storefront"]).optional(),
  sort: createKeySchema(SORTS).default("added"),
});

/**
 * The filters run on the records, before any response is built. Search and sorting run on the
 * responses, because fields such as `keepa_name` and `sf_new_7d` are read from there.
 */
function listSellers(context: Context) {
  const { q, tag, status, mode, sort } = context.parseQuery(listSchema);
  const sellers = getTrackedSellers(context.workspace)
    .filter(
      (it) =>
        (!tag || hasTag(it, tag)) &&
        (!status || it.status === status) &&
        (mode !== "storefront" || it.isWatched),
    )
    .map((seller) => toSellerResponse(context, seller));
  return SORTS[sort](
    searchItems(sellers, q, (it) => [
      it.display_name,
      it.keepa_name,
      it.seller_id,
      it.notes,
      ...(it.tags ?? []),
    ]),
  );
}

/**
 * Counts tags without regard to case. If one seller has "Tools" and two later ones have "tools",
 * the result is a single entry, "Tools" with 3 sellers, spelled as on the seller added first. The
 * count is one of tag entries, so it relies on no seller having the same tag twice.
 */
function countTags({ workspace }: Context) {
  const spellingsByTag = Map.groupBy(
    getTrackedSellers(workspace).flatMap(({ tags }) => tags),
    (tag) => tag.toLowerCase(),
  );
  // A group only exists once it has a member, so `spellings[0]` is always defined.
  return sortBy(
    [...spellingsByTag.values()].map((spellings) => ({ tag: spellings[0]!, sellers: spellings.length })),
    ({ tag }) => tag,
  );
}

const inputSchema = z.string().max(2000);

/**
 * `startTracking` leaves the duplicate and limit checks to its caller, so every refusal has to
 * come before it.
 */
function trackSeller(context: Context) {
  const { workspace } = context;
  const request = context.parseBody(
    z.object({ input: inputSchema, display_name: sellerNameSchema.default(null) }),
  );
  // The ID comes back in upper case, so an ID typed in lower case still matches a seller that is
  // already tracked.
  const sellerId = requireSellerInput(request.input).seller_id;
  if (sellerId === AMAZON.id) rejectRequest(422, AMAZON_SELLER_MESSAGE);
  if (findTrackedSeller(workspace, sellerId)) rejectRequest(409, "You already track this seller.");
  // The capacity never goes below 0, so this also refuses when a workspace has more sellers than
  // its limit. Outside live mode, the 26th seller is refused.
  if (getRemainingCapacity(workspace) === 0) rejectRequest(409, formatLimitMessage(workspace));
  const seller = startTracking(workspace, { sellerId, name: request.display_name });
  context.addAuditDetails({ target: getSellerName(workspace, seller) });
  return respondCreated(toSellerResponse(context, seller));
}

const changesSchema = z
  .object({
    display_name: sellerNameSchema,
    tags: sellerTagsSchema,
    notes: sellerNotesSchema,
    status: z.enum(["active", "paused"]),
    storefront_enabled: z.boolean(),
    prefs: partialPrefsSchema,
  })
  .partial();

/**
 * Translates the field names of the API into those of the record. The defaults only replace fields
 * that are absent, so a `display_name` of null isn't replaced by the old name.
 */
function updateSeller(context: Context, seller: SellerRecord) {
  const {
    display_name: name = seller.name,
    storefront_enabled: isWatched = seller.isWatched,
    tags = seller.tags,
    ...rest
  } = context.parseBody(changesSchema);
  // Merging into an empty list replaces the seller's old tags instead of adding to them.
  const uniqueTags = mergeTags([], tags);
  applySellerChanges(seller, { ...rest, name, isWatched, tags: uniqueTags }, context.now);
  // Comes after the change, so the audit entry has the new name.
  context.addAuditDetails({ target: getSellerName(context.workspace, seller) });
  return toSellerResponse(context, seller);
}

/**
 * `tags` and `prefs` have defaults because `runBulkAction` builds the changes for all actions
 * before it picks one, so even "pause" needs a list of tags.
 */
const bulkSchema = z.object({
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
  tags: sellerTagsSchema.default([]),
  prefs: partialPrefsSchema.default({}),
});

/**
 * Taken before and after a bulk change to see whether it had an effect. The copy is shallow: a
 * change to `tags` is only noticed if it assigns a new array.
 */
const getEditableFields = (seller: SellerRecord) => {
  const { name, notes, tags, status, isWatched } = seller;
  return { name, notes, tags, status, isWatched, ...getPrefs(seller) };
};

/** Applies an action to several sellers. `updated` only counts those that it changed. */
function runBulkAction(context: Context) {
  const { ids, action, tags, prefs } = context.parseBody(bulkSchema);
  const { sellers } = getTracking(context.workspace);
  // Repeated IDs count once, and unknown IDs are skipped without an error: of `[a, a, x]`, where
  // `x` isn't tracked, one seller remains.
  const selectedSellers = [...new Set(ids)]
    .map((id) => sellers.get(id))
    .filter((seller) => seller !== undefined);
  context.addAuditDetails({ target: formatCount(selectedSellers.length, "seller"), details: { action } });
  if (action === "remove") {
    stopTracking(context.workspace, new Set(selectedSellers.map(({ id }) => id)));
    return { updated: 0, removed: selectedSellers.length };
  }
  // This filter also makes the changes: it applies the action to each seller and keeps those whose
  // fields differ afterwards. Resuming a seller that is already active isn't counted.
  const changedSellers = selectedSellers.filter((seller) => {
    const previousFields = getEditableFields(seller);
    // "remove" has returned above, so every action that is left has an entry here.
    const change: Partial<SellerRecord> = {
      pause: { status: "paused" as const },
      resume: { status: "active" as const },
      add_tags: { tags: mergeTags(seller.tags, tags) },
      remove_tags: { tags: seller.tags.filter((tag) => !hasTag({ tags }, tag)) },
      storefront_on: { isWatched: true },
      storefront_off: { isWatched: false },
      set_prefs: { prefs },
    }[action];
    applySellerChanges(seller, change, context.now);
    return !isDeepStrictEqual(previousFields, getEditableFields(seller));
  });
  return { updated: changedSellers.length, removed: 0 };
}

const createSettingsResponse = (workspace: Workspace): StorefrontSettings => ({
  storefront_daily_tokens: getTracking(workspace).budget,
  max_storefront_daily_tokens: MAX_BUDGET,
});

/**
 * Reading needs the "member" permission, changing sellers needs "work", and changing the budget
 * needs "manage". The parse route is a POST that stores nothing, so it isn't audited.
 */
export const sellerRoutes = [
  post("/competitors/parse", { permission: "member", audit: false }, ({ parseBody }) =>
    requireSellerInput(parseBody(z.object({ input: inputSchema })).input),
  ),
  get("/keepa/competitors", "member", listSellers),
  post("/keepa/competitors", { permission: "work", audit: "tracked_seller.create" }, trackSeller),
  get("/keepa/competitors/overview", "member", createOverviewResponse),
  get("/keepa/competitors/tags", "member", countTags),
  post("/keepa/competitors/bulk", { permission: "work", audit: "tracked_seller.bulk" }, runBulkAction),
  get("/keepa/competitors/settings", "member", ({ workspace }) => createSettingsResponse(workspace)),
  put(
    "/keepa/competitors/settings",
    { permission: "manage", audit: "monitoring_budget.update" },
    ({ workspace, parseBody }) => {
      // 0 is accepted, and stops scheduled checks: the tokens spent today are then never below the
      // budget.
      const requestedBudget = parseBody(
        z.object({ storefront_daily_tokens: z.int().min(0) }),
      ).storefront_daily_tokens;
      // A budget that is too high is lowered to the maximum instead of refused, and `clamped`
      // tells the client. The response reads the stored budget, so it has to be created after this
      // assignment.
      getTracking(workspace).budget = Math.min(requestedBudget, MAX_BUDGET);
      return { ...createSettingsResponse(workspace), clamped: requestedBudget > MAX_BUDGET };
    },
  ),
  get("/keepa/competitors/:id/detail", "member", (context): TrackedSellerDetail => {
    const seller = requireSeller(context);
    // Checks are stored oldest first, so the last one is the newest. A seller without checks gets
    // null.
    const lastCheck = seller.checks.at(-1);
    return {
      seller: toSellerResponse(context, seller),
      keepa_available: context.workspace.hasKeepa,
      keepa_reason: getMissingKeepaReason(context.workspace),
      last_snapshot: lastCheck ? toCheckResponse(lastCheck) : null,
    };
  }),
  patch("/keepa/competitors/:id", { permission: "work", audit: "tracked_seller.update" }, (context) =>
    updateSeller(context, requireSeller(context)),
  ),
  del("/keepa/competitors/:id", { permission: "work", audit: "tracked_seller.delete" }, (context) => {
    const seller = requireSeller(context);
    context.addAuditDetails({ target: getSellerName(context.workspace, seller) });
    stopTracking(context.workspace, new Set([seller.id]));
  }),
];
