/*
 * Serves what is known about a seller's storefront: its events, its products, its checks and the
 * difference between two checks, and also runs a check on request. The reading routes derive their
 * answers from the seller records, whose `checks` are stored oldest first. Titles, images and
 * categories go through `createDetailsFinder`, so they stay null for products whose details
 * haven't been fetched. A requested check runs as a job that leaves the work to `checkStorefront`
 * and then reads the outcome from the seller record.
 */
import { z } from "zod";
import type {
  StorefrontAsinPage,
  StorefrontCheckResult,
  StorefrontCompare,
  StorefrontEvent,
} from "#core/api/records/seller-tracking.ts";
import { DAY, MINUTE, SECOND, toIsoDate, toIsoString, toIsoStringOrNull } from "#service/kernel/clock.ts";
import { repeatable, timestamp } from "#service/kernel/fields.ts";
import { defineJob } from "#service/kernel/jobs.ts";
import { createPageSizeSchema, getNumberedPage, numberedQuery, sortBy } from "#service/kernel/lists.ts";
import { rejectRequest, requireFound } from "#service/kernel/refusal.ts";
import { type Context, get, post } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { formatCount } from "#shared/format.ts";
import { requireSeller } from "./fields.ts";
import { createFollowStatusGetter } from "./follow-status.ts";
import {
  getObservedAsins,
  getSellerName,
  getSightingState,
  isComplete,
  type SellerRecord,
} from "./record.ts";
import { toCheckResponse, toSellerResponse } from "./responses.ts";
import { checkStorefront, getTrackedSellers, getTracking } from "./tracked.ts";

/**
 * Only applies after a complete check, so a failed one can be repeated at once.
 */
const MIN_CHECK_INTERVAL = 15 * MINUTE;

/** Returns a function that finds a product, if Keepa has already returned its details. */
export function createDetailsFinder(workspace: Workspace) {
  // Events about the storefront as a whole have no ASIN, which is why the returned function
  // accepts null.
  const { asinsWithDetails } = getTracking(workspace);
  return (asin: string | null) =>
    asin && asinsWithDetails.has(asin) ? workspace.world.findProduct(asin) : undefined;
}

const eventsSchema = z.object({
  kind: repeatable(z.string()),
  competitor_id: z.string().optional(),
  days: createPageSizeSchema(90, 30),
});

/**
 * Collects the events of the selected sellers from the last `days` days. Without `kind` or
 * `competitor_id`, that filter lets everything through. `competitor_id` is the ID of the record,
 * not the Amazon seller ID.
 */
function getEvents({ workspace, now, parseQuery }: Context): StorefrontEvent[] {
  const { kind: kinds, competitor_id, days } = parseQuery(eventsSchema);
  const findDetails = createDetailsFinder(workspace);
  const sellerEvents = getTrackedSellers(workspace)
    .filter(({ id }) => !competitor_id || id === competitor_id)
    .flatMap((seller) =>
      seller.events
        .filter(({ at, kind }) => at > now - days * DAY && (kinds.length === 0 || kinds.includes(kind)))
        .map((event) => ({ event, seller })),
    );
  // Events are stored per seller, so they have to be sorted again once they are combined. `at` is
  // taken out of the event, and goes out as `occurred_at` instead.
  return sortBy(sellerEvents, ({ event }) => event.at, "desc").map(({ event: { at, ...event }, seller }) => ({
    ...event,
    occurred_at: toIsoString(at),
    title: findDetails(event.asin)?.title ?? null,
    image: findDetails(event.asin)?.image ?? null,
    competitor_id: seller.id,
    competitor_name: getSellerName(workspace, seller),
  }));
}

/**
 * Returns a page of the products found up to `as_of`, the time of a check. Later checks don't shift the pages, because
 * products are never deleted from the record.
 */
function getAsinPage({ workspace, now, parseQuery }: Context, seller: SellerRecord): StorefrontAsinPage {
  // Without `as_of`, the newest check sets the version, or the current time if there are no
  // checks. The response returns the value, so that a client can send it with its requests for
  // further pages.
  const { as_of = seller.checks.at(-1)?.at ?? now, ...paging } = parseQuery(
    numberedQuery.extend({ as_of: timestamp.optional() }),
  );
  const findDetails = createDetailsFinder(workspace);
  const getFollowStatus = createFollowStatusGetter(workspace);
  // This only fixes which products are on the pages, and their order. The state and the removal
  // date still come from the record as it is now.
  const knownProducts = [...seller.products].filter(([, { firstAt }]) => firstAt <= as_of);
  // The newest products come first, so without the filter above, each new product would push the
  // others towards later pages.
  const page = getNumberedPage(
    sortBy(knownProducts, ([, { firstAt }]) => firstAt, "desc"),
    paging,
  );
  return {
    ...page,
    items: page.items.map(([asin, sighting]) => {
      const product = findDetails(asin);
      return {
        asin,
        state: getSightingState(sighting),
        title: product?.title ?? null,
        brand: product?.brand ?? null,
        category: product?.category.name ?? null,
        first_observed_at: toIsoString(sighting.firstAt),
        last_observed_at: toIsoString(sighting.lastAt),
        removed_at: toIsoStringOrNull(sighting.removedAt),
        listed_since: product ? toIsoDate(product.listedAt) : null,
        ...getFollowStatus(asin),
      };
    }),
    as_of: toIsoString(as_of),
    source:
      workspace.mode === "demo" ? "A sample storefront list." : "Keepa's list of what this seller offers.",
  };
}

/**
 * Adds up the changes since an earlier check, which `since` names by its ID rather than by a date.
 * Incomplete checks are left out. Without `since`, the last two complete checks are compared, and
 * if there are fewer than two, nothing counts as added or removed.
 */
function compareChecks({ workspace, parseQuery }: Context, seller: SellerRecord): StorefrontCompare {
  const { since } = parseQuery(z.object({ since: z.string().optional() }));
  const checks = seller.checks.filter(isComplete);
  const earlierCheck = since
    ? requireFound(
        checks.find(({ id }) => id === since),
        "This check doesn't exist.",
      )
    : checks.at(-2);

  // Products that came and went between the two checks count as neither added nor removed.
  const added = new Set<string>();
  const removed = new Set<string>();
  // Starts after the earlier check, because that check's own changes are already part of its list.
  for (const check of earlierCheck ? checks.slice(checks.indexOf(earlierCheck) + 1) : []) {
    // `delete` returns true if the ASIN was in the other set, and the two changes then cancel out.
    // A product added in one check and removed in the next leaves `added` again and never enters
    // `removed`.
    for (const asin of check.added) if (!removed.delete(asin)) added.add(asin);
    for (const asin of check.removed) if (!added.delete(asin)) removed.add(asin);
  }

  const findDetails = createDetailsFinder(workspace);
  const getFollowStatus = createFollowStatusGetter(workspace);
  const listedAsins = getObservedAsins(seller);
  // Categories are only known for these products, so the counts in `categories` can add up to less
  // than `total_asins`. `categories_enriched` says how many products they cover.
  const detailedProducts = listedAsins.map(findDetails).filter((product) => product !== undefined);
  const missingCount = [...seller.products.values()].filter(
    (it) => getSightingState(it) === "missing",
  ).length;
  // Products that are in neither the leads nor a watchlist are offered as opportunities, newest
  // first.
  const unfollowedAsins = listedAsins.filter(
    (asin) => !getFollowStatus(asin).in_leads && !getFollowStatus(asin).in_watchlist,
  );
  return {
    seller_id: seller.sellerId,
    source: workspace.mode === "demo" ? "sample" : "keepa",
    observed_at: toIsoStringOrNull(checks.at(-1)?.at),
    previous_observed_at: toIsoStringOrNull(earlierCheck?.at),
    total_asins: listedAsins.length,
    new_asins: [...added],
    removed_asins: [...removed],
    overlap_leads: listedAsins.filter((asin) => getFollowStatus(asin).in_leads),
    overlap_watchlists: listedAsins.filter((asin) => getFollowStatus(asin).in_watchlist),
    opportunities: sortBy(unfollowedAsins, (asin) => seller.products.get(asin)?.firstAt, "desc"),
    categories: Object.fromEntries(
      Array.from(
        Map.groupBy(detailedProducts, ({ category }) => category.name),
        ([name, products]) => [name, products.length],
      ),
    ),
    categories_enriched: detailedProducts.length,
    notes: [
      ...(missingCount > 0
        ? [`Not in the latest list, but not counted as removed yet: ${formatCount(missingCount, "product")}.`]
        : []),
      "A product in this storefront isn't necessarily profitable.",
    ],
  };
}

/**
 * Takes the seller's ID and looks the record up itself, so a seller that is no longer tracked is
 * refused when the job runs.
 */
const checkStorefrontJob = defineJob(
  "seller-tracking.check",
  2 * SECOND,
  (context, id: string): StorefrontCheckResult => {
    const seller = requireSeller({ ...context, params: { id } });
    // Has to be read before the check runs, to tell afterwards whether a new one was recorded.
    const previousCheck = seller.checks.at(-1);
    if (!seller.isWatched) rejectRequest(409, { reason: "Storefront monitoring is off for this seller." });
    // After a complete check at 10:00, requests are refused until 10:15.
    if (previousCheck && isComplete(previousCheck) && context.now - previousCheck.at < MIN_CHECK_INTERVAL)
      rejectRequest(409, {
        code: "checked_recently",
        reason: "This storefront was checked minutes ago. Keepa has nothing newer yet.",
      });
    // False means that the list couldn't be read. The job still succeeds then, and the seller in
    // the response carries the problem.
    const ran = checkStorefront(context, seller);
    const check = seller.checks.at(-1);
    // If the last check is still the same object, none was recorded, and `snapshot` is null
    // instead of an old result.
    return {
      ran,
      snapshot: check && check !== previousCheck ? toCheckResponse(check) : null,
      seller: toSellerResponse(context, seller),
    };
  },
);

/**
 * The list of snapshots is reversed to put the newest first. `map` has made a new array by then,
 * so the order in the record stays as it is.
 */
export const storefrontRoutes = [
  get("/keepa/competitors/storefront/events", "member", getEvents),
  get("/keepa/competitors/:id/storefront/asins", "member", (context) =>
    getAsinPage(context, requireSeller(context)),
  ),
  get("/keepa/competitors/:id/storefront/compare", "member", (context) =>
    compareChecks(context, requireSeller(context)),
  ),
  get("/keepa/competitors/:id/storefront/snapshots", "member", (context) =>
    requireSeller(context).checks.map(toCheckResponse).reverse(),
  ),
  post(
    "/keepa/competitors/:id/storefront/check",
    { permission: "work", requirements: ["keepa"], audit: "tracked_seller.check" },
    (context) => {
      // Finds the seller before the job starts, so that an unknown ID is refused here and the
      // audit entry can name the seller.
      const seller = requireSeller(context);
      context.addAuditDetails({ target: getSellerName(context.workspace, seller) });
      return checkStorefrontJob.runImmediately(context, seller.id);
    },
  ),
];
