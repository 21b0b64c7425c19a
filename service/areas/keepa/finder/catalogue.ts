import { GRAMS_PER_POUND } from "#features/keepa/finder-simple-filters.ts";
import { KEEPA_EPOCH } from "#features/keepa/keepa-values.ts";
import { MINUTE } from "#service/kernel/clock.ts";
import { pathOf } from "#service/world/categories.ts";
import { sizeTierOf } from "#service/world/fees.ts";
import { readAt } from "#service/world/readings.ts";
import type { Offer } from "#service/world/world.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { amazonBuyBoxShare, buyBoxShares, Day } from "../days.ts";
import { keepaFbaFee, primeExclusivePrice, referralPct } from "../product/analysis.ts";
import { boughtBracket, rankDrops } from "../rows.ts";
import { type Field, ids, lookingBack, noted, pastRange, range, text, texts, yesNo } from "./field.ts";
import { OUT_OF_STOCK_FIELDS, SERIES_GROUPS } from "./series-fields.ts";

const WINDOWS = [30, 90, 180, 365];

const MM_PER_INCH = 25.4;

const keepaTime = (ms: number) => Math.floor((ms - KEEPA_EPOCH) / MINUTE);
const sellerIds = (offers: readonly Offer[]) => offers.map(({ seller }) => seller.id);

const GROUPS: Record<string, Field[]> = {
  ...SERIES_GROUPS,
  "Deals & coupons": [
    yesNo("isPrimeExclusive", "Prime-exclusive price active", (today) => primeExclusivePrice(today) !== null),
    range(
      "current_PRIME_EXCL",
      "Prime-exclusive price",
      "cents",
      (today) => Math.round(100 * Number(primeExclusivePrice(today))) || null,
    ),
  ],
  Fees: [
    range("fbaFees", "FBA pick & pack fee", "cents", keepaFbaFee),
    range("referralFeePercent", "Referral fee", "percent", ({ product }) => referralPct(product)),
  ],
  "Sales rank & demand": [
    noted(
      range("monthlySold", "Bought in past month", "count", ({ market }) =>
        boughtBracket(market.monthlySales),
      ),
      "Amazon's bracketed figure, shown from 50",
    ),
    range(
      "salesRankTopPct",
      "Sales rank, top % of its category",
      "float",
      ({ rank, product }) => rank && (100 * rank) / product.category.size,
    ),
    ...WINDOWS.map((days) => ({
      ...range(`salesRankDrops${days}`, `Sales rank drops (${days} days)`, "count", ({ product }, reader) =>
        rankDrops(reader, product, days),
      ),
      effort: days / 3,
    })),
  ],
  "Buy Box": [
    yesNo("buyBoxIsAmazon", "Amazon holds the Buy Box", ({ offers }) => offers[0]?.fulfillment === "AMZ"),
    yesNo("buyBoxIsFBA", "An FBA seller holds the Buy Box", ({ offers }) => offers[0]?.fulfillment === "FBA"),
    texts("buyBoxSellerId", "Buy Box seller IDs", ({ offers }) => sellerIds(offers.slice(0, 1))),
    ...WINDOWS.flatMap((days) => [
      pastRange(
        `buyBoxStatsAmazon${days}`,
        `Amazon's Buy Box share (${days} days)`,
        "percent",
        lookingBack(days, amazonBuyBoxShare),
      ),
      pastRange(
        `buyBoxStatsTopSeller${days}`,
        `Top seller's Buy Box share (${days} days)`,
        "percent",
        lookingBack(days, (past) => buyBoxShares(past)[0]?.share_pct ?? null),
      ),
      pastRange(
        `buyBoxStatsSellerCount${days}`,
        `Buy Box winners (${days} days)`,
        "count",
        lookingBack(days, (past) => buyBoxShares(past).length),
      ),
    ]),
  ],
  "Offers & competition": [
    range("totalOfferCount", "All offers", "count", ({ market }) => market.offerCount),
    range("offerCountFBA", "FBA sellers", "count", ({ market }) => market.fbaCount),
    range("offerCountFBM", "FBM sellers", "count", ({ market }) => market.offerCount - market.fbaCount),
    texts("sellerIds", "Offered by seller IDs", ({ offers }) => sellerIds(offers)),
  ],
  "Stock & availability": [
    noted(
      ids("availabilityAmazon", "Amazon's availability", ({ hasAmazon }) => (hasAmazon ? 0 : -1)),
      "-1 no offer, 0 in stock, 1 pre-order, 3 back-ordered, 4 delayed",
    ),
    range("buyBoxStock", "Stock of the Buy Box seller", "count", ({ offers }) => offers[0]?.stock ?? null),
    range("totalStock", "Stock of all sellers", "count", ({ offers }) => sumOf(offers, ({ stock }) => stock)),
    yesNo(
      "backInStock",
      "Back in stock since last week",
      ({ price, product, number }, reader) =>
        price !== null && new Day(reader, product, number - 7).price === null,
    ),
    ...OUT_OF_STOCK_FIELDS,
  ],
  Category: [
    ids("rootCategory", "Top-level category IDs", ({ product }) => product.category.id),
    ids("categories_include", "Within category IDs", ({ product }) =>
      pathOf(product.leaf).map(({ id }) => id),
    ),
    ids("categories_exclude", "Outside category IDs", ({ product }) =>
      pathOf(product.leaf).map(({ id }) => id),
    ),
  ],
  "Product details": [
    noted(
      text("title", "Title", ({ product }) => product.title),
      "Contains every word",
    ),
    texts("brand", "Brand", ({ product }) => product.brand),
    texts("productGroup", "Product group", ({ product }) => product.subcategory),
    texts("eanList", "UPC or EAN", ({ product }) => [product.upc, product.ean]),
  ],
  "Reviews & content": [
    yesNo("hasReviews", "Has reviews", ({ market }) => market.reviewCount > 0),
    range("titleLength", "Characters in the title", "count", ({ product }) => product.title.length),
  ],
  "Size & weight": [
    range("packageWeight", "Package weight", "grams", ({ product }) =>
      Math.round(product.weight * GRAMS_PER_POUND),
    ),
    ...["Length", "Width", "Height"].map((side, i) =>
      range(`package${side}`, `Package ${side.toLowerCase()}`, "mm", ({ product }) =>
        Math.round(product.dimensions[i]! * MM_PER_INCH),
      ),
    ),
    noted(
      texts("sizeTier", "FBA size tier", ({ product }) => sizeTierOf(product)),
      "Small standard, Large standard or Large bulky",
    ),
  ],
  Variations: [
    texts("color", "Color", ({ product }) => product.color),
    texts("size", "Size", ({ product }) => product.size),
  ],
  "Compliance & handling": [
    yesNo("isHazMat", "Hazardous material", ({ product }) => product.hazmat),
    yesNo("isOversize", "Oversize", ({ product }) => sizeTierOf(product) === "Large bulky"),
  ],
  "Other attributes": [texts("asins", "ASINs", ({ product }) => product.asin)],
  Dates: [
    range("listedSince", "Listed since", "minutes", ({ product }) => keepaTime(product.listedAt)),
    range("trackingSince", "Tracked since", "minutes", ({ product }) => keepaTime(product.listedAt)),
    range("lastUpdate", "Last updated", "minutes", ({ product, number }, { now }) =>
      keepaTime(Math.min(now, readAt(product, number))),
    ),
  ],
};

export const FIELDS: ReadonlyMap<string, Field> = new Map(
  Object.values(GROUPS).flatMap((fields) => fields.map((field) => [field.name, field])),
);

export const CATALOGUE = {
  groups: Object.entries(GROUPS).map(([group, fields]) => ({
    group,
    fields: fields.map(({ name, label, unit, kind, note }) => ({ name, label, unit, kind, note })),
  })),
  field_count: FIELDS.size,
};
