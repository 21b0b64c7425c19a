import type { CostOverrides, LimitBreakdown, LimitRule, LimitsPreview } from "#core/api/records/repricer.ts";
import { getUsualExtraCost } from "#service/areas/inventory/settings.ts";
import { findOfferedCost } from "#service/areas/listings/listings.ts";
import { getAccount } from "#service/shop/account.ts";
import { type Cents, centsToAmount, getPercent, toWholeCents } from "#service/shop/money.ts";
import { hasNewPurchase, type ListedSku } from "#service/shop/sku.ts";
import { isPaid } from "#service/shop/stock.ts";
import { getAmazonFees, getPostage, LOW_PRICE_LIMIT } from "#service/world/fees.ts";
import type { Product } from "#service/world/world.ts";
import type { Listing } from "../listings.ts";

const MAX_PRICE = 10_000_000;

export const toCentsOrNull = (amount: string | number | null | undefined) =>
  amount === null || amount === undefined ? null : toWholeCents(amount);

interface Overrides {
  buyCost: Cents | null;
  additionalCosts: Cents | null;
  fees: CostOverrides | null;
}

/**
 * The cost that was entered with a new offer. It applies until a purchase is on record. An FBA purchase is recorded
 * with its shipment.
 */
function getOfferCosts({ workspace, settings: { sku } }: Listing) {
  const cost = toCentsOrNull(findOfferedCost(workspace, sku));
  const extra = getUsualExtraCost(workspace, sku);
  return cost === null ? null : { landed: cost + extra, extra, source: "offer" };
}

/**
 * Whether the SKU was listed again without a new purchase. If so, the last purchase's cost no longer applies, because
 * its units have all been sold.
 */
const isRelisted = (amazonSku: ListedSku) =>
  amazonSku.offer.listed > amazonSku.offer.firstListed && !hasNewPurchase(amazonSku);

/** Returns the lot or offer whose cost applies to the next sale, if the listing uses the workspace's currency. */
function findRecordedCosts(listing: Listing) {
  const { workspace, amazonSku, currency } = listing;
  if (!amazonSku || currency !== workspace.marketplace.currency) return null;
  const { remainingLots, lot: lastLot } = getAccount(workspace).getStock(amazonSku);
  const nextPaidLot = remainingLots.find(isPaid);
  if (nextPaidLot) return { ...nextPaidLot, source: "inventory" };
  if (lastLot && !isRelisted(amazonSku))
    return { ...lastLot, source: remainingLots.length === 0 ? "last purchase" : "inventory" };
  return getOfferCosts(listing);
}

/**
 * Returns the costs entered for the listing. Missing costs come from the next paid unit to sell, the last purchase or
 * the new offer, but only if the listing uses the workspace's currency.
 */
export function getCosts(
  listing: Listing,
  { buyCost, additionalCosts }: Omit<Overrides, "fees"> = listing.settings,
) {
  const recordedCosts = findRecordedCosts(listing);
  const recordedBuyCost = recordedCosts ? recordedCosts.landed - recordedCosts.extra : null;
  const buy = buyCost ?? recordedBuyCost;
  const additional = additionalCosts ?? recordedCosts?.extra ?? 0;
  const source = buyCost !== null ? "override" : (recordedCosts?.source ?? null);
  return { buy, additional, source, unitCost: buy === null ? null : buy + additional };
}

/**
 * Returns the listing's costs, and functions that calculate its fees and profit at any price. Returns null if the buy
 * cost or the product is unknown.
 */
export function getEconomics(listing: Listing, overrides: Overrides = listing.settings) {
  const { buy, additional } = getCosts(listing, overrides);
  if (buy === null || !listing.product) return null;
  return calculateEconomics(listing.product, listing.fulfillment, { buy, additional }, overrides.fees);
}

/**
 * Like `getEconomics`, but for warnings about losses. If the units that sell next cost more than the entered cost, this
 * uses the cost of those units.
 */
export function getCautiousEconomics(listing: Listing) {
  const { settings } = listing;
  const settingsWithoutCosts = { ...settings, buyCost: null, additionalCosts: null };
  const { unitCost: recordedCost, source } = getCosts(listing, settingsWithoutCosts);
  const { unitCost: currentCost } = getCosts(listing);
  const isRecordedCostHigher = source !== "offer" && (recordedCost ?? 0) > (currentCost ?? 0);
  return getEconomics(listing, isRecordedCostHigher ? settingsWithoutCosts : settings);
}

export function calculateEconomics(
  product: Product,
  fulfillment: Listing["fulfillment"],
  { buy, additional }: Record<"buy" | "additional", Cents>,
  fees: CostOverrides | null = null,
) {
  const referralRate = fees?.referral_pct == null ? null : Number(fees.referral_pct) / 100;
  const fbaFee = toCentsOrNull(fees?.fba_fee);
  const lowPriceFbaFee = toCentsOrNull(fees?.fba_fee_low_price);
  const postage = toCentsOrNull(fees?.fbm_shipping_cost);
  const getReferralFee = (price: Cents) =>
    referralRate === null ? getAmazonFees(product, price).referral : Math.round(price * referralRate);
  function getDeliveryCost(price: Cents): Cents {
    if (fulfillment === "FBM") return postage ?? getPostage(product);
    if (lowPriceFbaFee !== null && price < LOW_PRICE_LIMIT) return lowPriceFbaFee;
    return fbaFee ?? getAmazonFees(product, price).fulfilment;
  }
  const getProfit = (price: Cents) =>
    price - buy - additional - getReferralFee(price) - getDeliveryCost(price);
  return { buy, additional, cost: buy + additional, getReferralFee, getDeliveryCost, getProfit };
}

export type Economics = NonNullable<ReturnType<typeof getEconomics>>;

/** Allows for rounding errors when comparing profits, in cents. */
const TOLERANCE = 1e-6;

/**
 * Returns the lowest price that reaches the target, or null if no price does. The target is a percentage of the cost or
 * of the price, or a profit in dollars.
 */
function findLowestPrice(
  { cost, getProfit }: Economics,
  kind: LimitRule["min_kind"],
  target: number,
): Cents | null {
  const getRequiredProfit = (price: Cents) =>
    ({ roi: cost / 100, margin: price / 100, profit: 100 })[kind] * target;
  const reachesTarget = (price: Cents) => getProfit(price) >= getRequiredProfit(price) - TOLERANCE;
  // Fees jump at this limit, so search only the prices on one side of it.
  let [low, high] = reachesTarget(LOW_PRICE_LIMIT - 1)
    ? [1, LOW_PRICE_LIMIT - 1]
    : [LOW_PRICE_LIMIT, MAX_PRICE];
  if (!reachesTarget(high)) return null;
  while (low < high) {
    const middle = Math.floor((low + high) / 2);
    if (reachesTarget(middle)) high = middle;
    else low = middle + 1;
  }
  return low;
}

/**
 * Calculates the limits from a profit target. Units that cost nothing, such as returned ones, get no limits, because
 * their max would be far below the market price.
 */
function calculateLimits(economics: Economics, rule: LimitRule) {
  if (economics.buy === 0) return { min: null, max: null };
  const min =
    rule.min_value === null ? null : findLowestPrice(economics, rule.min_kind, Number(rule.min_value));
  if (rule.max_kind === "none" || rule.max_value === null) return { min, max: null };
  const maxValue = Number(rule.max_value);
  if (rule.max_kind === "multiple_of_min") return { min, max: min && Math.round(min * maxValue) };
  return { min, max: findLowestPrice(economics, rule.max_kind, maxValue) };
}

export const getBreakEvenPrice = (economics: Economics) => findLowestPrice(economics, "profit", 0);

/** The limits that apply. A manual limit overrides the one from the profit target. */
export function getLimits(listing: Listing) {
  const { prices, settings } = listing;
  const economics = settings.rule && getEconomics(listing);
  const ruleLimits = economics && settings.rule && calculateLimits(economics, settings.rule);
  const isFromRule = Boolean(ruleLimits) && prices.min === null;
  return {
    min: prices.min ?? ruleLimits?.min ?? null,
    max: prices.max ?? ruleLimits?.max ?? null,
    map: prices.map,
    isFromRule,
  };
}

/** Returns the loss from a sale at this price, or 0 if there is no loss or the costs are unknown. */
export const getLoss = (economics: Economics | null, price: Cents | null): Cents =>
  price === null ? 0 : Math.max(0, -(economics?.getProfit(price) ?? 0));

function createBreakdown(
  economics: Economics,
  { fulfillment }: Listing,
  price: Cents | null,
): LimitBreakdown | null {
  if (price === null) return null;
  const createLine = (key: string, label: string, amount: Cents) => ({
    key,
    label,
    amount: centsToAmount(amount),
  });
  const profit = economics.getProfit(price);
  return {
    price: centsToAmount(price),
    lines: [
      createLine("buy_cost", "Buy cost", economics.buy),
      createLine("additional_costs", "Additional costs", economics.additional),
      createLine("referral_fee", "Referral fee", economics.getReferralFee(price)),
      createLine(
        "delivery",
        fulfillment === "FBA" ? "FBA fee" : "Shipping you pay",
        economics.getDeliveryCost(price),
      ),
    ],
    net_profit: centsToAmount(profit),
    roi_pct: getPercent(profit, economics.cost),
    margin_pct: getPercent(profit, price),
  };
}

export function previewLimits(listing: Listing, rule: LimitRule, overrides: Overrides): LimitsPreview {
  const economics = getEconomics(listing, overrides);
  const { min, max } = economics ? calculateLimits(economics, rule) : { min: null, max: null };
  const missingValues = {
    buy_cost: !getCosts(listing, overrides).buy,
    product_data: !listing.product,
    target: rule.min_value === null,
  };
  return {
    min_price: centsToAmount(min),
    max_price: centsToAmount(max),
    floor: centsToAmount(economics && getBreakEvenPrice(economics)),
    missing: Object.entries(missingValues)
      .filter(([, isMissing]) => isMissing)
      .map(([name]) => name),
    detail: { min_above_max: min !== null && max !== null && min > max },
    at_min: economics && createBreakdown(economics, listing, min),
    at_max: economics && createBreakdown(economics, listing, max),
  };
}
