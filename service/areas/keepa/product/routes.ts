/*
 * Serves the Keepa endpoints for single products, product lists, comparisons and offers. The list,
 * comparison and offer handlers parse the request, look up the products, describe the Keepa reads
 * and pass them to `spendTokens` before they build an answer. The estimate shares its parsing with
 * the offers handler, so both describe the same reads, but it only prices them. Analysis and
 * profit simulation are handed to their own modules once the product is found.
 */
import { z } from "zod";
import type {
  KeepaComparison,
  KeepaOffer,
  KeepaOffersAnswer,
  KeepaOffersEstimate,
  KeepaRowList,
} from "#core/api/records/keepa.ts";
import { asin, flag } from "#service/kernel/fields.ts";
import { requireFound } from "#service/kernel/refusal.ts";
import { type Context, get, post } from "#service/kernel/route.ts";
import { estimateTokens, findUncachedKeys, spendTokens } from "#service/kernel/tokens.ts";
import type { Offer } from "#service/world/world.ts";
import { createHistoryReads, createRowsRead, KEEPA_ACCESS, OFFERS_PER_PAGE } from "../reads.ts";
import { createKeepaRow } from "../rows.ts";
import { getProductHistory } from "../series.ts";
import { MAX_BULK_ASINS } from "../tokens.ts";
import { analyzeProduct, MAX_OFFERS } from "./analysis.ts";
import { simulateProfit } from "./simulation.ts";

type ProductContext = Context & { params: { asin: string } };

/**
 * Uppercases the ID first, so that a lowercase ASIN in a path finds its product too. An unknown ID
 * is refused with a message that repeats it as typed.
 */
const requireProduct = ({ world }: Context, id: string) =>
  requireFound(world.findProduct(id.toUpperCase()), `Keepa has no product ${id}.`);

/**
 * The limits count the entries as sent, before the handlers remove duplicates.
 */
const createAsinListSchema = (min: number, max: number) =>
  z.object({ asins: z.array(asin).min(min).max(max), confirm: flag });

/** Skips products that Keepa doesn't know. */
function getProductRows(context: Context): KeepaRowList {
  const { asins, confirm } = context.parseBody(createAsinListSchema(1, MAX_BULK_ASINS));
  // The set gives a repeated ASIN one row and one key in the read. Unknown products are dropped
  // before the tokens are worked out, so the read doesn't include them.
  const products = [...new Set(asins)]
    .map((id) => context.world.findProduct(id))
    .filter((product) => product !== undefined);
  const meta = spendTokens(context, {
    isConfirmed: confirm,
    reads: [createRowsRead(products, "product_summary")],
  });
  return { rows: products.map((product) => createKeepaRow(context, product)), meta };
}

function compareProducts(context: Context): KeepaComparison {
  const { asins, confirm } = context.parseBody(createAsinListSchema(2, 10));
  // Unlike the product list, one unknown ASIN refuses the whole comparison, and it does so before
  // any tokens are spent.
  const products = [...new Set(asins)].map((id) => requireProduct(context, id));
  spendTokens(context, {
    isConfirmed: confirm,
    reads: createHistoryReads(products, OFFERS_PER_PAGE, "compare"),
  });
  // Each item pairs today's row with two full price histories, the Buy Box and the lowest
  // third-party offer.
  return {
    items: products.map((product) => ({
      summary: createKeepaRow(context, product),
      series: getProductHistory(context, product, ["BUY_BOX_SHIPPING", "NEW"]),
    })),
  };
}

/**
 * Shared by the offers route and its estimate, so that the estimate can't drift from the reads
 * that are later paid for.
 */
function parseOffersRequest(context: ProductContext) {
  const product = requireProduct(context, context.params.asin);
  const { offers_count: count, confirm } = context.parseQuery(
    z.object({ offers_count: z.coerce.number().int().min(1).max(MAX_OFFERS).default(20), confirm: flag }),
  );
  // Offers are read in pages of 10, so the default of 20 needs two pages and 21 would need three.
  return { product, count, confirm, reads: createHistoryReads([product], count, "competition") };
}

/**
 * Amazon's own offers count as FBA and Prime as well, because both flags only rule out FBM.
 */
const toKeepaOffer = ({ seller, fulfillment, price, stock }: Offer): KeepaOffer => ({
  seller_id: seller.id,
  seller_name: seller.name,
  seller_country: seller.country,
  condition: "New",
  is_live: true,
  is_fba: fulfillment !== "FBM",
  is_amazon: fulfillment === "AMZ",
  is_prime: fulfillment !== "FBM",
  total_price: price.toFixed(2),
  stock,
  rating_pct: seller.rating,
  rating_count: seller.ratingCount,
});

function getOffers(context: ProductContext): KeepaOffersAnswer {
  const { product, count, confirm, reads } = parseOffersRequest(context);
  spendTokens(context, { isConfirmed: confirm, reads });
  // The world returns all offers, so the answer is cut to the requested count. The note appears
  // only if something was cut: with 12 offers and a count of 10 it says "The 10 lowest of 12
  // offers."
  const offers = context.world.getOffers(product);
  return {
    offers: offers.slice(0, count).map(toKeepaOffer),
    offers_note: offers.length > count ? `The ${count} lowest of ${offers.length} offers.` : null,
  };
}

function estimateOffers(context: ProductContext): KeepaOffersEstimate {
  const { reads } = parseOffersRequest(context);
  // Nothing is spent here. `cached` is true only if neither the history nor any offers page has a
  // key that still needs reading.
  return {
    tokens: estimateTokens(context, ...reads),
    cached: reads.every((read) => findUncachedKeys(context, read).length === 0),
    sample: context.workspace.mode === "demo",
  };
}

/**
 * Both list paths share one handler, so they take the same body and cost the same. All routes use
 * the same access rule.
 */
export const productRoutes = [
  post("/keepa/products", KEEPA_ACCESS, getProductRows),
  post("/keepa/products/summary", KEEPA_ACCESS, getProductRows),
  get("/keepa/products/:asin", KEEPA_ACCESS, (context) =>
    analyzeProduct(context, requireProduct(context, context.params.asin)),
  ),
  post("/keepa/products/:asin/simulate", KEEPA_ACCESS, (context) =>
    simulateProfit(context, requireProduct(context, context.params.asin)),
  ),
  post("/keepa/compare", KEEPA_ACCESS, compareProducts),
  get("/keepa/research/:asin", KEEPA_ACCESS, getOffers),
  get("/keepa/research/:asin/estimate", KEEPA_ACCESS, estimateOffers),
];
