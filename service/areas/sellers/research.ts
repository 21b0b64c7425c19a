/*
 * Answers three kinds of request: research on one seller, a refresh of its profile or storefront,
 * and a comparison of several sellers. Paid reads go through fetchProfile, which spends tokens
 * first and then records the seller in the workspace. Responses are built from that record, and
 * storefront lists are taken for the day of the fetch, not for today.
 */
import { z } from "zod";
import type { SellerComparison, SellerRefreshResult, SellerResearch } from "#core/api/records/sellers.ts";
import { getObservedAsins } from "#service/areas/seller-tracking/record.ts";
import { findTrackedSeller } from "#service/areas/seller-tracking/tracked.ts";
import { getMissingKeepaReason } from "#service/kernel/access.ts";
import { DAY } from "#service/kernel/clock.ts";
import { flag } from "#service/kernel/fields.ts";
import { sortBy } from "#service/kernel/lists.ts";
import { HttpError, requireFound } from "#service/kernel/refusal.ts";
import type { Context } from "#service/kernel/route.ts";
import { spendTokens } from "#service/kernel/tokens.ts";
import { getCheckTime } from "#service/world/readings.ts";
import type { Seller } from "#service/world/world.ts";
import { type FoundSeller, getFoundSellers, recordFoundSeller } from "./found.ts";
import { SELLER_ID_PATTERN, UNKNOWN_SELLER_MESSAGE } from "./lookup.ts";
import { findProfileRow, getFullProfile } from "./profiles.ts";
import { getSellerSnapshot } from "./seller-snapshot.ts";

const MAX_ASINS = 1000;

/**
 * Fetches a seller's profile, or the whole storefront. A storefront is cached for an hour, but a profile is always
 * refetched.
 */
function fetchProfile(
  context: Context,
  seller: Seller,
  { storefront = false, confirm = false } = {},
): FoundSeller {
  const { workspace, now } = context;
  const readOptions = storefront ? { kind: "storefront" as const } : { kind: "seller" as const, cacheMs: 0 };
  // Tokens are spent before anything is recorded, so if this throws, the stored record and its
  // timestamps stay as they were.
  const { cached } = spendTokens(context, {
    isConfirmed: confirm,
    reads: [{ ...readOptions, keys: [seller.id], purpose: "seller_research" }],
  });
  const foundSeller = getFoundSellers(workspace).get(seller.id);
  // A cached storefront keeps its record, so storefrontAt still tells when the list was really
  // fetched. A list fetched at 10:00 and requested again at 10:30 stays dated 10:00. Recording it
  // again would make old data look new.
  if (cached && foundSeller?.storefrontAt) return foundSeller;
  return recordFoundSeller(workspace, seller, { fetchedAt: now, ...(storefront && { storefrontAt: now }) });
}

/** Returns a seller's stored profile. If it's more than a day old and there are enough tokens, it's refreshed first. */
function getCurrentProfile(context: Context, seller: Seller) {
  let foundSeller = getFoundSellers(context.workspace).get(seller.id);
  if (!foundSeller) return null;
  try {
    // The variable is only reassigned when the fetch succeeds, so a failure leaves the older
    // record in place for the profile below.
    if (context.now - foundSeller.fetchedAt > DAY) foundSeller = fetchProfile(context, seller);
  } catch (error) {
    // Only status 429 is swallowed, because an older profile is still worth showing. Any other
    // error has to reach the caller.
    if (!(error instanceof HttpError && error.status === 429)) throw error;
  }
  return getFullProfile(context.workspace, seller, foundSeller);
}

export function getSellerResearch(context: Context, id: string): SellerResearch {
  const { workspace, world } = context;
  const seller = world.findSeller(id);
  const trackedSeller = findTrackedSeller(workspace, id);
  // An unknown seller or a workspace without Keepa gives null instead of an error, and no tokens
  // are spent. The tracked seller's data is still returned.
  const keepa = seller && workspace.hasKeepa ? getCurrentProfile(context, seller) : null;
  return {
    display_name: trackedSeller?.name ?? keepa?.name ?? null,
    keepa_available: workspace.hasKeepa,
    keepa_reason: getMissingKeepaReason(workspace),
    keepa,
    competitor_id: trackedSeller?.id ?? null,
    tracked: trackedSeller !== undefined,
    storefront_monitored: trackedSeller?.isWatched ?? false,
  };
}

export function refreshSeller(context: Context, id: string): SellerRefreshResult {
  const { workspace, world } = context;
  const options = context.parseBody(z.object({ storefront: flag, confirm: flag }));
  const seller = requireFound(world.findSeller(id), UNKNOWN_SELLER_MESSAGE);
  const foundSeller = fetchProfile(context, seller, options);
  const { storefront, day } = getSellerSnapshot(
    workspace,
    seller,
    foundSeller.storefrontAt ?? foundSeller.fetchedAt,
  );
  // Sorting comes before the cut to MAX_ASINS, so the products with the latest check times are
  // kept. With 1,200 products, 1,000 ASINs are returned while the total still says 1,200. Without
  // the storefront option, the list is empty and the total is 0.
  const listedProducts = options.storefront
    ? sortBy(storefront, (product) => getCheckTime(product, day), "desc")
    : [];
  return {
    profile: getFullProfile(workspace, seller, foundSeller),
    storefront_asins: listedProducts.slice(0, MAX_ASINS).map(({ asin }) => asin),
    storefront_total: listedProducts.length,
  };
}

/**
 * The limits of 2 and 5 apply to the IDs as sent. Duplicates are removed later, so the same ID
 * sent twice passes and gives one seller without any overlap.
 */
const comparisonRequest = z.object({
  seller_ids: z
    .array(z.string().trim().toUpperCase().regex(SELLER_ID_PATTERN, "That isn't a seller ID."))
    .min(2)
    .max(5),
});

/** The lists that two sellers can be compared by, under the names that the response uses. */
const OVERLAP_BASES = ["Keepa's storefront lists", "Your Seller Tracking"] as const;

interface ComparedSeller {
  name: string;
  lists: Record<(typeof OVERLAP_BASES)[number], readonly string[] | undefined>;
}

/** Counts the products that both sellers offer, in each kind of list. */
function findOverlap(a: ComparedSeller, b: ComparedSeller): SellerComparison["overlap"] {
  // A missing list on either side counts as no shared products, and the filter then drops that
  // basis. Lists of X, Y, Z and Y, Z give 2.
  return OVERLAP_BASES.map((basis) => {
    const asins = new Set(b.lists[basis]);
    const shared = a.lists[basis]?.filter((asin) => asins.has(asin)).length ?? 0;
    return { a: a.name, b: b.name, shared, basis };
  }).filter(({ shared }) => shared > 0);
}

/** Compares sellers. This costs no tokens, because it only uses data that the workspace already has. */
export function compareSellers({ workspace, world, parseBody }: Context): SellerComparison {
  const sellers = [...new Set(parseBody(comparisonRequest).seller_ids)].map((id) => {
    const keepa = findProfileRow(workspace, id);
    const trackedSeller = findTrackedSeller(workspace, id);
    const snapshot =
      keepa &&
      getSellerSnapshot(workspace, world.findSeller(id)!, getFoundSellers(workspace).get(id)!.fetchedAt);
    // The keys must match OVERLAP_BASES. A tracked seller without a baseline gets undefined rather
    // than an empty list, so the response says null instead of 0.
    const lists = {
      "Keepa's storefront lists": snapshot?.storefront.map(({ asin }) => asin),
      "Your Seller Tracking": trackedSeller?.baselineAt ? getObservedAsins(trackedSeller) : undefined,
    };
    return { id, name: keepa?.name ?? id, keepa, lists };
  });

  // Each seller is only paired with those after it, so no pair appears twice. Sellers 1, 2 and 3
  // give 1-2, 1-3 and 2-3.
  const overlap = sellers.flatMap((seller, index) =>
    sellers.slice(index + 1).flatMap((otherSeller) => findOverlap(seller, otherSeller)),
  );
  const idsWithoutProfile = sellers.filter(({ keepa }) => !keepa).map(({ id }) => id);
  return {
    sellers: sellers.map(({ id, keepa, lists }) => ({
      seller_id: id,
      keepa,
      tracked_storefront_asins: lists["Your Seller Tracking"]?.length ?? null,
    })),
    overlap,
    notes: [
      "Keepa's lists can miss listings that sell slowly, so sellers may share more products.",
      ...(workspace.hasKeepa && idsWithoutProfile.length > 0
        ? [
            `No Keepa profile is stored for ${idsWithoutProfile.join(", ")}: opening a seller fetches it (1 token).`,
          ]
        : []),
    ],
    keepa_available: workspace.hasKeepa,
    keepa_reason: getMissingKeepaReason(workspace),
  };
}
