/*
 * Handles a request to analyze one seller's storefront and returns a report on its products. The
 * seller text is resolved first, then the listings are sorted by rank and cut to the requested
 * number, and tokens are spent before the rows are built. Totals, overlap and name counts cover
 * the whole storefront, while rows and candidates cover just the cut. A map of analysis times,
 * kept per workspace between requests, lets the report say which ASINs came or went.
 */
import { z } from "zod";
import type { KeepaRow, KeepaStorefrontCriterion, KeepaStorefrontReport } from "#core/api/records/keepa.ts";
import { sellerIdFromInput } from "#features/sellers/seller-search.ts";
import { isLead } from "#service/areas/sourcing/leads/leads.ts";
import { isWatched } from "#service/areas/sourcing/watchlists.ts";
import { toIsoString, toUtcDay } from "#service/kernel/clock.ts";
import { flag } from "#service/kernel/fields.ts";
import { createPageSizeSchema, sortBy } from "#service/kernel/lists.ts";
import { requireFound } from "#service/kernel/refusal.ts";
import { type Context, post } from "#service/kernel/route.ts";
import { defineState } from "#service/kernel/state.ts";
import { countNames } from "#service/kernel/statistics.ts";
import { spendTokens } from "#service/kernel/tokens.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Product, Seller } from "#service/world/world.ts";
import { createRowsRead, KEEPA_ACCESS } from "./reads.ts";
import { getRowsWithIpRisk } from "./rows.ts";
import { MAX_BULK_ASINS } from "./tokens.ts";

const MAX_NAMES = 8;

/** Names that start with "min" are lower limits. All others are upper limits. */
const CRITERION_FIELDS = {
  min_price: "buy_box",
  max_price: "buy_box",
  max_bsr: "bsr",
  max_offers: "offers",
  min_monthly_sold: "monthly_sold",
  max_volatility_pct: "volatility_90d_pct",
  max_amazon_presence_pct: "amazon_presence_90d_pct",
} as const satisfies Record<KeepaStorefrontCriterion, keyof KeepaRow>;

/**
 * The seller text is trimmed before its length is checked, so spaces alone are refused. Criteria
 * may have arbitrary names, because `meetsCriteria` looks up just the names in `CRITERION_FIELDS`
 * and ignores the rest.
 */
const requestSchema = z.object({
  seller: z.string().trim().min(1).max(2000),
  limit: createPageSizeSchema(MAX_BULK_ASINS, 50),
  criteria: z.record(z.string(), z.number().nullable()).nullish(),
  confirm: flag,
});

const meetsCriteria = (row: KeepaRow, criteria: Record<string, number | null>) =>
  Object.entries(CRITERION_FIELDS).every(([name, field]) => {
    // An absent name and a null both mean no limit, but 0 is a real limit.
    const limit = criteria[name] ?? null;
    const value = row[field];
    if (limit === null) return true;
    // Once a limit is set, a row without that figure fails it, whether the limit is a lower or an
    // upper one.
    if (value === null) return false;
    // Limits are inclusive. With min_price 20 and max_price 40, a buy box of 40 passes both and 41
    // fails the second.
    return name.startsWith("min") ? value >= limit : value <= limit;
  });

const countMostFrequent = (products: readonly Product[], getName: (product: Product) => string) =>
  Object.fromEntries(countNames(products.map(getName)).slice(0, MAX_NAMES));

/** For each seller ID, the time of the last storefront analysis, and of the last one on an earlier day. */
const getLastAnalyses = defineState(
  "keepa.storefront-looks",
  (_: Workspace) => new Map<string, { at: number; before?: number }>(),
);

/** Stores the time of this analysis, and returns what changed since the last one on an earlier day. */
function recordAnalysis(
  { workspace, world, now }: Context,
  seller: Seller,
): KeepaStorefrontReport["changes"] {
  const lastAnalysis = getLastAnalyses(workspace).get(seller.id);
  const isFromToday = lastAnalysis && toUtcDay(lastAnalysis.at) >= toUtcDay(now);
  // A repeat on the same UTC day keeps comparing with the earlier day. After analyses on Monday
  // and on Tuesday at 10:00, one on Tuesday at 15:00 still compares with Monday, and one on
  // Wednesday compares with Tuesday at 15:00.
  const previousTime = isFromToday ? lastAnalysis.before : lastAnalysis?.at;
  // This must come before the early return. Otherwise a seller's first analysis would never be
  // stored, and later ones would have nothing to compare with.
  getLastAnalyses(workspace).set(seller.id, { at: now, before: previousTime });
  if (previousTime === undefined) return null;
  const getAsinsAt = (time: number) => new Set(world.getStorefront(seller, time).map(({ asin }) => asin));
  const previousAsins = getAsinsAt(previousTime);
  const currentAsins = getAsinsAt(now);
  return {
    since: toIsoString(previousTime),
    new: [...currentAsins].filter((it) => !previousAsins.has(it)),
    removed: [...previousAsins].filter((it) => !currentAsins.has(it)),
  };
}

function analyzeStorefront(context: Context): KeepaStorefrontReport {
  const { workspace, world } = context;
  const { seller: sellerInput, limit, criteria, confirm } = context.parseBody(requestSchema);
  const seller = requireFound(
    world.findSeller(sellerIdFromInput(sellerInput).toUpperCase()),
    "Keepa doesn't know this seller. Check the seller ID or the storefront URL.",
  );
  // Sort before slicing, because `limit` keeps the front of the list.
  const listedProducts = sortBy(world.getStorefront(seller), (product) => world.getMarket(product).rank);
  const analyzedProducts = listedProducts.slice(0, limit);
  const purpose = "storefront_analysis";
  // The rows read covers the cut list, so `limit` also decides how many products are paid for.
  const meta = spendTokens(context, {
    isConfirmed: confirm,
    reads: [{ kind: "storefront", keys: [seller.id], purpose }, createRowsRead(analyzedProducts, purpose)],
  });

  const rows = getRowsWithIpRisk(context, analyzedProducts);
  // With 300 listings and a limit of 50, `total_listed` is 300 but candidates are picked from the
  // rows of 50 products. Empty criteria let all rows through, while null criteria make
  // `candidates` null.
  return {
    seller_id: seller.id,
    name: seller.name,
    total_listed: listedProducts.length,
    analyzed: rows.length,
    rating: seller.rating,
    rating_count: seller.ratingCount,
    overlap: {
      leads: listedProducts.filter(({ asin }) => isLead(workspace, asin)).length,
      watchlists: listedProducts.filter(({ asin }) => isWatched(workspace, asin)).length,
    },
    brands: countMostFrequent(listedProducts, ({ brand }) => brand),
    categories: countMostFrequent(listedProducts, ({ category }) => category.name),
    changes: recordAnalysis(context, seller),
    rows,
    candidates: criteria && rows.filter((row) => meetsCriteria(row, criteria)),
    note: "The best-ranked listings come first. A product in this storefront isn't necessarily profitable.",
    meta,
  };
}

export const storefrontRoutes = [post("/keepa/storefronts", KEEPA_ACCESS, analyzeStorefront)];
