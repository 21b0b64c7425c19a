/*
 * Defines the filters of the Product Finder: what each is called, which unit it has and how its
 * value is read from a product's day. The groups are the single source for two views: a lookup by
 * name, which gives access to the value readers, and a plain description without them. Readers get
 * today's `Day`, which calculates its market and offers on first use, so a field only causes the
 * work it needs. Fields that look at past days also carry an effort, which lets a search apply the
 * cheap filters first.
 */
import { GRAMS_PER_POUND } from "#features/keepa/finder-simple-filters.ts";
import { KEEPA_EPOCH } from "#features/keepa/keepa-values.ts";
import { MINUTE } from "#service/kernel/clock.ts";
import { getCategoryPath } from "#service/world/categories.ts";
import { getSizeTier } from "#service/world/fees.ts";
import { getCheckTime } from "#service/world/readings.ts";
import type { Offer } from "#service/world/world.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { Day, getAmazonBuyBoxShare, getBuyBoxShares } from "../days.ts";
import { getFbaFee, getPrimeExclusivePrice, getReferralPct } from "../product/analysis.ts";
import { countRankDrops, roundBoughtCount } from "../rows.ts";
import {
  addNote,
  createFlagField,
  createIdListField,
  createPastDaysReader,
  createPastRangeField,
  createRangeField,
  createTextField,
  createTextListField,
  type Field,
} from "./field.ts";
import { OUT_OF_STOCK_FIELDS, SERIES_GROUPS } from "./series-fields.ts";

/**
 * Each period creates four fields: the rank drops and three Buy Box figures. The Buy Box fields
 * read at most 30 days of a period, so 90 days are read in steps of 3, and 365 days in steps of
 * ceil(365 / 30) = 13. Their shares are therefore based on a sample for every period but the
 * first.
 */
const PERIODS = [30, 90, 180, 365];

/**
 * Package sides are stored in inches but filtered in whole millimeters, so 10 inches become 254.
 */
const MM_PER_INCH = 25.4;

/**
 * Returns whole minutes since Keepa's epoch, the unit of the date filters. Rounding down means
 * that 90 seconds after the epoch is still minute 1.
 */
const toKeepaTime = (ms: number) => Math.floor((ms - KEEPA_EPOCH) / MINUTE);
/**
 * Keeps the order of the offers, and returns an empty list if there are none.
 */
const getSellerIds = (offers: readonly Offer[]) => offers.map(({ seller }) => seller.id);

/**
 * Values must be in the field's declared unit, so a price of 12.99 becomes 1299 cents, and rank
 * 500 among 20,000 products becomes 2.5%. A missing value should stay null, because null matches
 * no filter: `Number(null)` gives 0, which `|| null` turns back. The first offer is the Buy Box
 * winner, so without offers the Buy Box flags are false and its stock is null. For the rank drops,
 * `effort` must come after the spread, or the builder's 0 would replace it. `backInStock` compares
 * only two days, today and seven days ago.
 */
const FIELD_GROUPS: Record<string, Field[]> = {
  ...SERIES_GROUPS,
  "Deals & coupons": [
    createFlagField(
      "isPrimeExclusive",
      "Prime-exclusive price active",
      (today) => getPrimeExclusivePrice(today) !== null,
    ),
    createRangeField(
      "current_PRIME_EXCL",
      "Prime-exclusive price",
      "cents",
      (today) => Math.round(100 * Number(getPrimeExclusivePrice(today))) || null,
    ),
  ],
  Fees: [
    createRangeField("fbaFees", "FBA pick & pack fee", "cents", getFbaFee),
    createRangeField("referralFeePercent", "Referral fee", "percent", ({ product }) =>
      getReferralPct(product),
    ),
  ],
  "Sales rank & demand": [
    addNote(
      createRangeField("monthlySold", "Bought in past month", "count", ({ market }) =>
        roundBoughtCount(market.monthlySales),
      ),
      "Amazon's bracketed figure, shown from 50",
    ),
    createRangeField(
      "salesRankTopPct",
      "Sales rank, top % of its category",
      "float",
      ({ rank, product }) => rank && (100 * rank) / product.category.size,
    ),
    ...PERIODS.map((days) => ({
      ...createRangeField(
        `salesRankDrops${days}`,
        `Sales rank drops (${days} days)`,
        "count",
        ({ product }, context) => countRankDrops(context, product, days),
      ),
      effort: days / 3,
    })),
  ],
  "Buy Box": [
    createFlagField(
      "buyBoxIsAmazon",
      "Amazon holds the Buy Box",
      ({ offers }) => offers[0]?.fulfillment === "AMZ",
    ),
    createFlagField(
      "buyBoxIsFBA",
      "An FBA seller holds the Buy Box",
      ({ offers }) => offers[0]?.fulfillment === "FBA",
    ),
    createTextListField("buyBoxSellerId", "Buy Box seller IDs", ({ offers }) =>
      getSellerIds(offers.slice(0, 1)),
    ),
    ...PERIODS.flatMap((days) => [
      createPastRangeField(
        `buyBoxStatsAmazon${days}`,
        `Amazon's Buy Box share (${days} days)`,
        "percent",
        createPastDaysReader(days, getAmazonBuyBoxShare),
      ),
      createPastRangeField(
        `buyBoxStatsTopSeller${days}`,
        `Top seller's Buy Box share (${days} days)`,
        "percent",
        createPastDaysReader(days, (past) => getBuyBoxShares(past)[0]?.share_pct ?? null),
      ),
      createPastRangeField(
        `buyBoxStatsSellerCount${days}`,
        `Buy Box winners (${days} days)`,
        "count",
        createPastDaysReader(days, (past) => getBuyBoxShares(past).length),
      ),
    ]),
  ],
  "Offers & competition": [
    createRangeField("totalOfferCount", "All offers", "count", ({ market }) => market.offerCount),
    createRangeField("offerCountFBA", "FBA sellers", "count", ({ market }) => market.fbaCount),
    createRangeField(
      "offerCountFBM",
      "FBM sellers",
      "count",
      ({ market }) => market.offerCount - market.fbaCount,
    ),
    createTextListField("sellerIds", "Offered by seller IDs", ({ offers }) => getSellerIds(offers)),
  ],
  "Stock & availability": [
    addNote(
      createIdListField("availabilityAmazon", "Amazon's availability", ({ hasAmazon }) =>
        hasAmazon ? 0 : -1,
      ),
      "-1 no offer, 0 in stock, 1 pre-order, 3 back-ordered, 4 delayed",
    ),
    createRangeField(
      "buyBoxStock",
      "Stock of the Buy Box seller",
      "count",
      ({ offers }) => offers[0]?.stock ?? null,
    ),
    createRangeField("totalStock", "Stock of all sellers", "count", ({ offers }) =>
      sumBy(offers, ({ stock }) => stock),
    ),
    createFlagField(
      "backInStock",
      "Back in stock since last week",
      ({ price, product, dayNumber }, context) =>
        price !== null && new Day(context, product, dayNumber - 7).price === null,
    ),
    ...OUT_OF_STOCK_FIELDS,
  ],
  Category: [
    createIdListField("rootCategory", "Top-level category IDs", ({ product }) => product.category.id),
    createIdListField("categories_include", "Within category IDs", ({ product }) =>
      getCategoryPath(product.leaf).map(({ id }) => id),
    ),
    createIdListField("categories_exclude", "Outside category IDs", ({ product }) =>
      getCategoryPath(product.leaf).map(({ id }) => id),
    ),
  ],
  "Product details": [
    addNote(
      createTextField("title", "Title", ({ product }) => product.title),
      "Contains every word",
    ),
    createTextListField("brand", "Brand", ({ product }) => product.brand),
    createTextListField("productGroup", "Product group", ({ product }) => product.subcategory),
    createTextListField("eanList", "UPC or EAN", ({ product }) => [product.upc, product.ean]),
  ],
  "Reviews & content": [
    createFlagField("hasReviews", "Has reviews", ({ market }) => market.reviewCount > 0),
    createRangeField(
      "titleLength",
      "Characters in the title",
      "count",
      ({ product }) => product.title.length,
    ),
  ],
  "Size & weight": [
    createRangeField("packageWeight", "Package weight", "grams", ({ product }) =>
      Math.round(product.weight * GRAMS_PER_POUND),
    ),
    ...["Length", "Width", "Height"].map((side, i) =>
      createRangeField(`package${side}`, `Package ${side.toLowerCase()}`, "mm", ({ product }) =>
        Math.round(product.dimensions[i]! * MM_PER_INCH),
      ),
    ),
    addNote(
      createTextListField("sizeTier", "FBA size tier", ({ product }) => getSizeTier(product)),
      "Small standard, Large standard or Large bulky",
    ),
  ],
  Variations: [
    createTextListField("color", "Color", ({ product }) => product.color),
    createTextListField("size", "Size", ({ product }) => product.size),
  ],
  "Compliance & handling": [
    createFlagField("isHazMat", "Hazardous material", ({ product }) => product.hazmat),
    createFlagField("isOversize", "Oversize", ({ product }) => getSizeTier(product) === "Large bulky"),
  ],
  "Other attributes": [createTextListField("asins", "ASINs", ({ product }) => product.asin)],
  Dates: [
    createRangeField("listedSince", "Listed since", "minutes", ({ product }) =>
      toKeepaTime(product.listedAt),
    ),
    createRangeField("trackingSince", "Tracked since", "minutes", ({ product }) =>
      toKeepaTime(product.listedAt),
    ),
    createRangeField("lastUpdate", "Last updated", "minutes", ({ product, dayNumber }, { now }) =>
      toKeepaTime(Math.min(now, getCheckTime(product, dayNumber))),
    ),
  ],
};

/**
 * Names must be unique across all groups, because a later field would silently replace an earlier
 * one with the same name. They must not be empty either: the parser of pasted filters looks up an
 * empty name to get undefined for an unknown label. That parser also builds names from a prefix, a
 * number of days and a base name, so renaming a field can break its measures.
 */
export const FIELDS: ReadonlyMap<string, Field> = new Map(
  Object.values(FIELD_GROUPS).flatMap((fields) => fields.map((field) => [field.name, field])),
);

/**
 * Copies only the descriptive properties, which leaves out the `getValue` functions and the
 * effort. Groups and fields keep the order in which they are defined above. The count comes from
 * the map, so it is the number of distinct names.
 */
export const CATALOGUE = {
  groups: Object.entries(FIELD_GROUPS).map(([group, fields]) => ({
    group,
    fields: fields.map(({ name, label, unit, kind, note }) => ({ name, label, unit, kind, note })),
  })),
  field_count: FIELDS.size,
};
