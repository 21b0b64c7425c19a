import { z } from "zod";
import type { SellerComparison, SellerRefreshResult, SellerResearch } from "#core/api/records/sellers.ts";
import { observedAsins } from "#service/areas/seller-tracking/record.ts";
import { trackedSellerOf } from "#service/areas/seller-tracking/tracked.ts";
import { keepaReason } from "#service/kernel/access.ts";
import { DAY } from "#service/kernel/clock.ts";
import { flag } from "#service/kernel/fields.ts";
import { sorted } from "#service/kernel/lists.ts";
import { found, Refusal } from "#service/kernel/refusal.ts";
import type { Context } from "#service/kernel/route.ts";
import { spendTokens } from "#service/kernel/tokens.ts";
import { readAt } from "#service/world/readings.ts";
import type { Seller } from "#service/world/world.ts";
import { type Found, foundSellers, noteFound } from "./found.ts";
import { SELLER_ID, UNKNOWN_SELLER } from "./lookup.ts";
import { storedRow, wholeProfile } from "./profiles.ts";
import { readingOf } from "./reading.ts";

const MOST_ASINS = 1000;

/**
 * Fetches a seller's profile, or the whole storefront. A storefront is cached for an hour, but a profile is always
 * refetched.
 */
function fetchProfile(member: Context, seller: Seller, { storefront = false, confirm = false } = {}): Found {
  const { workspace, now } = member;
  const read = storefront ? { kind: "storefront" as const } : { kind: "seller" as const, cacheMs: 0 };
  const { cached } = spendTokens(member, confirm, {
    ...read,
    keys: [seller.id],
    purpose: "seller_research",
  });
  const known = foundSellers(workspace).get(seller.id);
  if (cached && known?.storefrontAt) return known;
  return noteFound(workspace, seller, { fetchedAt: now, ...(storefront && { storefrontAt: now }) });
}

/** Returns a seller's stored profile. If it's more than a day old and there are enough tokens, it's refreshed first. */
function openedProfile(member: Context, seller: Seller) {
  let stored = foundSellers(member.workspace).get(seller.id);
  if (!stored) return null;
  try {
    if (member.now - stored.fetchedAt > DAY) stored = fetchProfile(member, seller);
  } catch (error) {
    if (!(error instanceof Refusal && error.status === 429)) throw error;
  }
  return wholeProfile(member.workspace, seller, stored);
}

export function sellerResearch(member: Context, id: string): SellerResearch {
  const { workspace, world } = member;
  const seller = world.seller(id);
  const tracked = trackedSellerOf(workspace, id);
  const keepa = seller && workspace.hasKeepa ? openedProfile(member, seller) : null;
  return {
    display_name: tracked?.name ?? keepa?.name ?? null,
    keepa_available: workspace.hasKeepa,
    keepa_reason: keepaReason(workspace),
    keepa,
    competitor_id: tracked?.id ?? null,
    tracked: tracked !== undefined,
    storefront_monitored: tracked?.isWatched ?? false,
  };
}

export function refreshSeller(member: Context, id: string): SellerRefreshResult {
  const { workspace, world } = member;
  const options = member.body(z.object({ storefront: flag, confirm: flag }));
  const seller = found(world.seller(id), UNKNOWN_SELLER);
  const read = fetchProfile(member, seller, options);
  const { storefront, day } = readingOf(workspace, seller, read.storefrontAt ?? read.fetchedAt);
  const listed = options.storefront ? sorted(storefront, (product) => readAt(product, day), "desc") : [];
  return {
    profile: wholeProfile(workspace, seller, read),
    storefront_asins: listed.slice(0, MOST_ASINS).map(({ asin }) => asin),
    storefront_total: listed.length,
  };
}

const comparisonRequest = z.object({
  seller_ids: z
    .array(z.string().trim().toUpperCase().regex(SELLER_ID, "That isn't a seller ID."))
    .min(2)
    .max(5),
});

/** Compares sellers. This costs no tokens, because it only uses data that the workspace already has. */
export function compareSellers({ workspace, world, body }: Context): SellerComparison {
  const sellers = [...new Set(body(comparisonRequest).seller_ids)].map((id) => {
    const keepa = storedRow(workspace, id);
    const tracked = trackedSellerOf(workspace, id);
    const reading =
      keepa && readingOf(workspace, world.seller(id)!, foundSellers(workspace).get(id)!.fetchedAt);
    const lists = {
      "Keepa's storefront lists": reading?.storefront.map(({ asin }) => asin),
      "Your Seller Tracking": tracked?.baselineAt ? observedAsins(tracked) : undefined,
    };
    return { id, name: keepa?.name ?? id, keepa, lists };
  });

  const pairs = sellers.flatMap((a, place) => sellers.slice(place + 1).map((b) => [a, b] as const));
  const unknown = sellers.filter(({ keepa }) => !keepa).map(({ id }) => id);
  return {
    sellers: sellers.map(({ id, keepa, lists }) => ({
      seller_id: id,
      keepa,
      tracked_storefront_asins: lists["Your Seller Tracking"]?.length ?? null,
    })),
    overlap: pairs.flatMap(([a, b]) =>
      (["Keepa's storefront lists", "Your Seller Tracking"] as const).flatMap((basis) => {
        const theirs = new Set(b.lists[basis]);
        const shared = a.lists[basis]?.filter((asin) => theirs.has(asin)).length;
        return shared ? { a: a.name, b: b.name, shared, basis } : [];
      }),
    ),
    notes: [
      "Keepa's lists can miss listings that sell slowly, so sellers may share more products.",
      ...(workspace.hasKeepa && unknown.length > 0
        ? [`No Keepa profile is stored for ${unknown.join(", ")}: opening a seller fetches it (1 token).`]
        : []),
    ],
    keepa_available: workspace.hasKeepa,
    keepa_reason: keepaReason(workspace),
  };
}
