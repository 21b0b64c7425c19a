import { z } from "zod";
import type { ObservedSeller, ObservedSellerListPage, ObservedSellerRow } from "#core/api/records/sellers.ts";
import { keepaNameOf } from "#service/areas/seller-tracking/record.ts";
import { trackedOf } from "#service/areas/seller-tracking/tracked.ts";
import { DAY, dayOf, iso, isoDate } from "#service/kernel/clock.ts";
import { asin, flag } from "#service/kernel/fields.ts";
import { numberedPage, numberedQuery, searched, sorted, sortedByKey } from "#service/kernel/lists.ts";
import { refuse } from "#service/kernel/refusal.ts";
import type { Context } from "#service/kernel/route.ts";
import { averageOf, shareOf, tally } from "#service/kernel/statistics.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { AMAZON } from "#service/world/sellers.ts";
import type { Product } from "#service/world/world.ts";
import { feedbackOf, isFba, type Sighting, sightingsOf } from "./sightings.ts";

const MOST_NAMES = 10;
const MOST_PRICE_CHANGES = 20;

const period = (usual: number) => z.coerce.number().int().min(1).max(365).default(usual);

function ownProducts(workspace: Workspace) {
  const account = accountOf(workspace);
  return ({ asin }: Product) => account.skusOf(asin).length > 0;
}

/**
 * Returns a function that summarizes a seller's sightings. Amazon doesn't return seller names, so they come from Seller
 * Tracking.
 */
function rollUpIn(workspace: Workspace) {
  const names = new Map(
    trackedOf(workspace).map((it) => [it.sellerId, it.name || keepaNameOf(workspace, it)]),
  );
  const isOwn = ownProducts(workspace);
  return (sightings: Sighting[]) => {
    const { seller } = sightings[0]!;
    const products = [...new Set(sightings.map(({ product }) => product))];
    const times = sightings.map(({ at }) => at);
    return {
      seller_id: seller.id,
      display_name: names.get(seller.id) ?? undefined,
      is_amazon: seller === AMAZON,
      tracked: names.has(seller.id),
      products: products.length,
      brands: new Set(products.map(({ brand }) => brand)).size,
      offers: sightings.length,
      fba_pct: shareOf(sightings, isFba) ?? undefined,
      avg_price:
        averageOf(
          sightings.map(({ price }) => price),
          2,
        ) ?? undefined,
      featured_offers: sightings.filter(({ buyBox }) => buyBox).length,
      ...(feedbackOf(sightings[0]!) ?? { feedback_pct: undefined, feedback_count: 0 }),
      shared_with_you: products.filter(isOwn).length,
      first_observed_at: iso(Math.min(...times)),
      last_observed_at: iso(Math.max(...times)),
    } satisfies ObservedSellerRow;
  };
}

const listQuery = numberedQuery.extend({
  q: z.string().optional(),
  brand: z.string().optional(),
  asin: asin.optional(),
  min_products: z.coerce.number().int().min(0).default(0),
  fulfillment: z.enum(["any", "fba", "fbm"]).default("any"),
  tracked_only: flag,
  include_amazon: z.stringbool().default(true),
  days: period(90),
  sort: z.string().default("products"),
});

const ORDERS: Record<string, (row: ReturnType<ReturnType<typeof rollUpIn>>) => number> = {
  products: (row) => row.products,
  offers: (row) => row.offers,
  featured: (row) => row.featured_offers,
  shared: (row) => row.shared_with_you,
  feedback: (row) => row.feedback_count,
  recent: (row) => Date.parse(row.last_observed_at),
};

export function observedSellers({ workspace, query }: Context): ObservedSellerListPage {
  const asked = query(listQuery);
  const all = sightingsOf(workspace, asked.days);
  // The brand and ASIN filters only select sellers. The sellers' figures still include all of their products.
  const products = [...new Set(all.map(({ product }) => product))];
  const wanted = new Set(
    searched(products, asked.brand, ({ brand }) => [brand]).filter(
      ({ asin }) => !asked.asin || asin === asked.asin,
    ),
  );
  const rows = [...Map.groupBy(all, ({ seller }) => seller).values()]
    .filter((own) => own.some(({ product }) => wanted.has(product)))
    .map(rollUpIn(workspace))
    .filter(
      ({ products, fba_pct = 0, tracked, is_amazon }) =>
        products >= asked.min_products &&
        (asked.fulfillment === "any" || (asked.fulfillment === "fba") === fba_pct >= 50) &&
        (tracked || !asked.tracked_only) &&
        (asked.include_amazon || !is_amazon),
    );
  const matches = searched(rows, asked.q, (row) => [row.seller_id, row.display_name]);
  return {
    ...numberedPage(sortedByKey(matches, ORDERS, `-${asked.sort}`), asked),
    coverage_note: `Counted from the offer lists this workspace fetched in the last ${asked.days} days; Amazon returns at most 20 offers per product.`,
  };
}

export function observedSeller({ workspace, world, query }: Context, id: string): ObservedSeller {
  const { days } = query(z.object({ days: period(180) }));
  const seller = world.seller(id);
  const sightings = sightingsOf(workspace, days, seller ? world.productsOf(seller) : []).filter(
    (it) => it.seller === seller,
  );
  if (sightings.length === 0) refuse(404, "This workspace hasn't observed that seller.");

  const row = rollUpIn(workspace)(sightings);
  const isOwn = ownProducts(workspace);
  const byProduct = sorted(
    [...Map.groupBy(sightings, ({ product }) => product)],
    ([, own]) => own.at(-1)!.at,
    "desc",
  );
  const largest = (nameOf: (product: Product) => string) =>
    tally(byProduct.map(([product]) => nameOf(product))).slice(0, MOST_NAMES);
  const changes = byProduct.flatMap(([{ asin, title }, own]) =>
    own
      .slice(1)
      .map(({ price, at }, before) => ({ asin, title, old: own[before]!.price, new: price, at: iso(at) })),
  );
  return {
    summary: {
      display_name: row.display_name ?? null,
      products: row.products,
      offers: row.offers,
      brands: row.brands,
      fba_pct: row.fba_pct ?? null,
      feedback_pct: row.feedback_pct ?? null,
      last_observed_at: row.last_observed_at,
    },
    brands: largest(({ brand }) => brand).map(([brand, products]) => ({ brand, products })),
    categories: largest(({ category }) => category.name).map(([category, products]) => ({
      category,
      products,
    })),
    history: offersByDay(sightings),
    products: byProduct.map(([product, own]) => {
      const last = own.at(-1)!;
      return {
        asin: product.asin,
        title: product.title,
        brand: product.brand,
        category: product.category.name,
        subcategory: product.subcategory,
        fulfillment: last.fulfillment,
        price: last.price.toFixed(2),
        is_featured_offer: last.buyBox,
        in_your_inventory: isOwn(product),
        first_observed_at: iso(own[0]!.at),
        last_observed_at: iso(last.at),
        observations: own.length,
      };
    }),
    price_changes: sorted(
      changes.filter((it) => it.old !== it.new),
      ({ at }) => at,
      "desc",
    ).slice(0, MOST_PRICE_CHANGES),
  };
}

/** Returns every day from the first to the last, including those without a sighting. */
function offersByDay(sightings: Sighting[]): ObservedSeller["history"] {
  const byDay = Map.groupBy(sightings, ({ at }) => dayOf(at));
  const first = Math.min(...byDay.keys());
  return Array.from({ length: Math.max(...byDay.keys()) - first + 1 }, (_, n) => ({
    date: isoDate((first + n) * DAY),
    offers: byDay.get(first + n)?.length ?? 0,
  }));
}
