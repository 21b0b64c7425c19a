import { z } from "zod";
import type {
  KeepaComparison,
  KeepaOffer,
  KeepaOffersAnswer,
  KeepaOffersEstimate,
  KeepaRowList,
} from "#core/api/records/keepa.ts";
import { asin, flag } from "#service/kernel/fields.ts";
import { found } from "#service/kernel/refusal.ts";
import { type Context, get, post } from "#service/kernel/route.ts";
import { estimateTokens, spendTokens, uncachedKeys } from "#service/kernel/tokens.ts";
import type { Offer } from "#service/world/world.ts";
import { historyReads, KEEPA_READ, OFFERS_PER_PAGE, rowsRead } from "../reads.ts";
import { keepaRow } from "../rows.ts";
import { productHistory } from "../series.ts";
import { MAX_BULK_ASINS } from "../tokens.ts";
import { analysisOf, MOST_OFFERS } from "./analysis.ts";
import { simulationOf } from "./simulation.ts";

type OfProduct = Context & { params: { asin: string } };

const productOf = ({ world }: Context, id: string) =>
  found(world.product(id.toUpperCase()), `Keepa has no product ${id}.`);

const asinList = (least: number, most: number) =>
  z.object({ asins: z.array(asin).min(least).max(most), confirm: flag });

/** Skips products that Keepa doesn't know. */
function rowsOf(member: Context): KeepaRowList {
  const { asins, confirm } = member.body(asinList(1, MAX_BULK_ASINS));
  const products = [...new Set(asins)].flatMap((id) => member.world.product(id) ?? []);
  const meta = spendTokens(member, confirm, rowsRead(products, "product_summary"));
  return { rows: products.map((product) => keepaRow(member, product)), meta };
}

function comparisonOf(member: Context): KeepaComparison {
  const { asins, confirm } = member.body(asinList(2, 10));
  const products = [...new Set(asins)].map((id) => productOf(member, id));
  spendTokens(member, confirm, ...historyReads(products, OFFERS_PER_PAGE, "compare"));
  return {
    items: products.map((product) => ({
      summary: keepaRow(member, product),
      series: productHistory(member, product, ["BUY_BOX_SHIPPING", "NEW"]),
    })),
  };
}

function offersAsked(member: OfProduct) {
  const product = productOf(member, member.params.asin);
  const { offers_count: count, confirm } = member.query(
    z.object({ offers_count: z.coerce.number().int().min(1).max(MOST_OFFERS).default(20), confirm: flag }),
  );
  return { product, count, confirm, reads: historyReads([product], count, "competition") };
}

const keepaOffer = ({ seller, fulfillment, price, stock }: Offer): KeepaOffer => ({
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

function offersOf(member: OfProduct): KeepaOffersAnswer {
  const { product, count, confirm, reads } = offersAsked(member);
  spendTokens(member, confirm, ...reads);
  const offers = member.world.offers(product);
  return {
    offers: offers.slice(0, count).map(keepaOffer),
    offers_note: offers.length > count ? `The ${count} lowest of ${offers.length} offers.` : null,
  };
}

function offersEstimateOf(member: OfProduct): KeepaOffersEstimate {
  const { reads } = offersAsked(member);
  return {
    tokens: estimateTokens(member, ...reads),
    cached: reads.every((read) => uncachedKeys(member, read).length === 0),
    sample: member.workspace.mode === "demo",
  };
}

export const productRoutes = [
  post("/keepa/products", KEEPA_READ, rowsOf),
  post("/keepa/products/summary", KEEPA_READ, rowsOf),
  get("/keepa/products/:asin", KEEPA_READ, (member) =>
    analysisOf(member, productOf(member, member.params.asin)),
  ),
  post("/keepa/products/:asin/simulate", KEEPA_READ, (member) =>
    simulationOf(member, productOf(member, member.params.asin)),
  ),
  post("/keepa/compare", KEEPA_READ, comparisonOf),
  get("/keepa/research/:asin", KEEPA_READ, offersOf),
  get("/keepa/research/:asin/estimate", KEEPA_READ, offersEstimateOf),
];
