import { z } from "zod";
import type { KeepaRow, KeepaStorefrontCriterion, KeepaStorefrontReport } from "#core/api/records/keepa.ts";
import { sellerIdFromInput } from "#features/sellers/seller-search.ts";
import { isLead } from "#service/areas/sourcing/leads/leads.ts";
import { isWatched } from "#service/areas/sourcing/watchlists.ts";
import { dayOf, iso } from "#service/kernel/clock.ts";
import { flag } from "#service/kernel/fields.ts";
import { pageSize, sorted } from "#service/kernel/lists.ts";
import { found } from "#service/kernel/refusal.ts";
import { type Context, post } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import { tally } from "#service/kernel/statistics.ts";
import { spendTokens } from "#service/kernel/tokens.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Product, Seller } from "#service/world/world.ts";
import { KEEPA_READ, rowsRead } from "./reads.ts";
import { markedRows } from "./rows.ts";
import { MAX_BULK_ASINS } from "./tokens.ts";

const MOST_NAMES = 8;

/** Names that start with "min" are lower limits. All others are upper limits. */
const CRITERIA = {
  min_price: "buy_box",
  max_price: "buy_box",
  max_bsr: "bsr",
  max_offers: "offers",
  min_monthly_sold: "monthly_sold",
  max_volatility_pct: "volatility_90d_pct",
  max_amazon_presence_pct: "amazon_presence_90d_pct",
} as const satisfies Record<KeepaStorefrontCriterion, keyof KeepaRow>;

const request = z.object({
  seller: z.string().trim().min(1).max(2000),
  limit: pageSize(MAX_BULK_ASINS, 50),
  criteria: z.record(z.string(), z.number().nullable()).nullish(),
  confirm: flag,
});

const meets = (row: KeepaRow, criteria: Record<string, number | null>) =>
  Object.entries(CRITERIA).every(([name, figure]) => {
    const [bound = null, value] = [criteria[name], row[figure]];
    return bound === null || (value !== null && (name.startsWith("min") ? value >= bound : value <= bound));
  });

const mostFrequent = (products: readonly Product[], nameOf: (product: Product) => string) =>
  Object.fromEntries(tally(products.map(nameOf)).slice(0, MOST_NAMES));

/** For each seller ID, the time of the last storefront analysis, and of the last one on an earlier day. */
const looks = stateOf(
  "keepa.storefront-looks",
  (_: Workspace) => new Map<string, { at: number; before?: number }>(),
);

function noteLook({ workspace, world, now }: Context, seller: Seller): KeepaStorefrontReport["changes"] {
  const last = looks(workspace).get(seller.id);
  const before = last && dayOf(last.at) < dayOf(now) ? last.at : last?.before;
  looks(workspace).set(seller.id, { at: now, before });
  if (before === undefined) return null;
  const asinsAt = (at: number) => new Set(world.storefront(seller, at).map(({ asin }) => asin));
  const [then, today] = [asinsAt(before), asinsAt(now)];
  return {
    since: iso(before),
    new: [...today].filter((it) => !then.has(it)),
    removed: [...then].filter((it) => !today.has(it)),
  };
}

function storefront(member: Context): KeepaStorefrontReport {
  const { workspace, world } = member;
  const { seller: typed, limit, criteria, confirm } = member.body(request);
  const seller = found(
    world.seller(sellerIdFromInput(typed).toUpperCase()),
    "Keepa doesn't know this seller. Check the seller ID or the storefront URL.",
  );
  const listed = sorted(world.storefront(seller), (product) => world.market(product).rank);
  const analyzed = listed.slice(0, limit);
  const purpose = "storefront_analysis";
  const meta = spendTokens(
    member,
    confirm,
    { kind: "storefront", keys: [seller.id], purpose },
    rowsRead(analyzed, purpose),
  );

  const rows = markedRows(member, analyzed);
  return {
    seller_id: seller.id,
    name: seller.name,
    total_listed: listed.length,
    analyzed: rows.length,
    rating: seller.rating,
    rating_count: seller.ratingCount,
    overlap: {
      leads: listed.filter(({ asin }) => isLead(workspace, asin)).length,
      watchlists: listed.filter(({ asin }) => isWatched(workspace, asin)).length,
    },
    brands: mostFrequent(listed, ({ brand }) => brand),
    categories: mostFrequent(listed, ({ category }) => category.name),
    changes: noteLook(member, seller),
    rows,
    candidates: criteria && rows.filter((row) => meets(row, criteria)),
    note: "The best-ranked listings come first. A product in this storefront isn't necessarily profitable.",
    meta,
  };
}

export const storefrontRoutes = [post("/keepa/storefronts", KEEPA_READ, storefront)];
