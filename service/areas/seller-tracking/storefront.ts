import { z } from "zod";
import type {
  StorefrontAsinPage,
  StorefrontCheckResult,
  StorefrontCompare,
  StorefrontEvent,
} from "#core/api/records/seller-tracking.ts";
import { DAY, iso, isoDate, isoOrNull, MINUTE, SECOND } from "#service/kernel/clock.ts";
import { listOf, moment } from "#service/kernel/fields.ts";
import { job } from "#service/kernel/jobs.ts";
import { numberedPage, numberedQuery, pageSize, sorted } from "#service/kernel/lists.ts";
import { found, refuse } from "#service/kernel/refusal.ts";
import { type Context, get, post } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { countOf } from "#shared/format.ts";
import { checkAnswer, sellerAnswer } from "./answers.ts";
import { sellerAt } from "./fields.ts";
import { followedProducts } from "./followed.ts";
import { isComplete, nameOf, observedAsins, stateOfSighting, type Tracked } from "./record.ts";
import { checkStorefront, trackedOf, trackingOf } from "./tracked.ts";

const PAUSE_BETWEEN_CHECKS = 15 * MINUTE;

/** Returns a function that finds a product, if Keepa has already returned its details. */
export function detailsOf(workspace: Workspace) {
  const { detailed } = trackingOf(workspace);
  return (asin: string | null) => (asin && detailed.has(asin) ? workspace.world.product(asin) : undefined);
}

const eventsQuery = z.object({
  kind: listOf(z.string()),
  competitor_id: z.string().optional(),
  days: pageSize(90, 30),
});

function events({ workspace, now, query }: Context): StorefrontEvent[] {
  const { kind: kinds, competitor_id, days } = query(eventsQuery);
  const details = detailsOf(workspace);
  const all = trackedOf(workspace)
    .filter(({ id }) => !competitor_id || id === competitor_id)
    .flatMap((seller) =>
      seller.events
        .filter(({ at, kind }) => at > now - days * DAY && (kinds.length === 0 || kinds.includes(kind)))
        .map((event) => ({ event, seller })),
    );
  return sorted(all, ({ event }) => event.at, "desc").map(({ event: { at, ...event }, seller }) => ({
    ...event,
    occurred_at: iso(at),
    title: details(event.asin)?.title ?? null,
    image: details(event.asin)?.image ?? null,
    competitor_id: seller.id,
    competitor_name: nameOf(workspace, seller),
  }));
}

/**
 * Returns a page of the products found up to `as_of`, the time of a check. Later checks don't shift the pages, because
 * products are never deleted from the record.
 */
function asins({ workspace, now, query }: Context, seller: Tracked): StorefrontAsinPage {
  const { as_of = seller.checks.at(-1)?.at ?? now, ...paging } = query(
    numberedQuery.extend({ as_of: moment.optional() }),
  );
  const details = detailsOf(workspace);
  const followed = followedProducts(workspace);
  const known = [...seller.products].filter(([, { firstAt }]) => firstAt <= as_of);
  const page = numberedPage(
    sorted(known, ([, { firstAt }]) => firstAt, "desc"),
    paging,
  );
  return {
    ...page,
    items: page.items.map(([asin, sighting]) => {
      const product = details(asin);
      return {
        asin,
        state: stateOfSighting(sighting),
        title: product?.title ?? null,
        brand: product?.brand ?? null,
        category: product?.category.name ?? null,
        first_observed_at: iso(sighting.firstAt),
        last_observed_at: iso(sighting.lastAt),
        removed_at: isoOrNull(sighting.removedAt),
        listed_since: product ? isoDate(product.listedAt) : null,
        ...followed(asin),
      };
    }),
    as_of: iso(as_of),
    source:
      workspace.mode === "demo" ? "A sample storefront list." : "Keepa's list of what this seller offers.",
  };
}

function compare({ workspace, query }: Context, seller: Tracked): StorefrontCompare {
  const { since } = query(z.object({ since: z.string().optional() }));
  const checks = seller.checks.filter(isComplete);
  const earlier = since
    ? found(
        checks.find(({ id }) => id === since),
        "This check doesn't exist.",
      )
    : checks.at(-2);

  // Products that came and went between the two checks count as neither added nor removed.
  const [added, removed] = [new Set<string>(), new Set<string>()];
  for (const check of earlier ? checks.slice(checks.indexOf(earlier) + 1) : []) {
    for (const asin of check.added) if (!removed.delete(asin)) added.add(asin);
    for (const asin of check.removed) if (!added.delete(asin)) removed.add(asin);
  }

  const details = detailsOf(workspace);
  const followed = followedProducts(workspace);
  const listed = observedAsins(seller);
  const described = listed.flatMap((asin) => details(asin) ?? []);
  const missing = [...seller.products.values()].filter((it) => stateOfSighting(it) === "missing").length;
  const unfollowed = listed.filter((asin) => !followed(asin).in_leads && !followed(asin).in_watchlist);
  return {
    seller_id: seller.sellerId,
    source: workspace.mode === "demo" ? "sample" : "keepa",
    observed_at: isoOrNull(checks.at(-1)?.at),
    previous_observed_at: isoOrNull(earlier?.at),
    total_asins: listed.length,
    new_asins: [...added],
    removed_asins: [...removed],
    overlap_leads: listed.filter((asin) => followed(asin).in_leads),
    overlap_watchlists: listed.filter((asin) => followed(asin).in_watchlist),
    opportunities: sorted(unfollowed, (asin) => seller.products.get(asin)?.firstAt, "desc"),
    categories: Object.fromEntries(
      Array.from(
        Map.groupBy(described, ({ category }) => category.name),
        ([name, own]) => [name, own.length],
      ),
    ),
    categories_enriched: described.length,
    notes: [
      ...(missing > 0
        ? [`Not in the latest list, but not counted as removed yet: ${countOf(missing, "product")}.`]
        : []),
      "A product in this storefront isn't necessarily profitable.",
    ],
  };
}

const checkNow = job("seller-tracking.check", 2 * SECOND, (by, id: string): StorefrontCheckResult => {
  const seller = sellerAt({ ...by, params: { id } });
  const before = seller.checks.at(-1);
  if (!seller.isWatched) refuse(409, { reason: "Storefront monitoring is off for this seller." });
  if (before && isComplete(before) && by.now - before.at < PAUSE_BETWEEN_CHECKS)
    refuse(409, {
      code: "checked_recently",
      reason: "This storefront was checked minutes ago. Keepa has nothing newer yet.",
    });
  const ran = checkStorefront(by, seller);
  const check = seller.checks.at(-1);
  return {
    ran,
    snapshot: check && check !== before ? checkAnswer(check) : null,
    seller: sellerAnswer(by, seller),
  };
});

export const storefrontRoutes = [
  get("/keepa/competitors/storefront/events", "member", events),
  get("/keepa/competitors/:id/storefront/asins", "member", (member) => asins(member, sellerAt(member))),
  get("/keepa/competitors/:id/storefront/compare", "member", (member) => compare(member, sellerAt(member))),
  get("/keepa/competitors/:id/storefront/snapshots", "member", (member) =>
    sellerAt(member).checks.map(checkAnswer).reverse(),
  ),
  post(
    "/keepa/competitors/:id/storefront/check",
    { right: "work", needs: ["keepa"], audit: "tracked_seller.check" },
    (member) => {
      const seller = sellerAt(member);
      member.note({ target: nameOf(member.workspace, seller) });
      return checkNow.orAtOnce(member, seller.id);
    },
  ),
];
