import type { CostOverrides, LimitBreakdown, LimitRule, LimitsPreview } from "#core/api/records/repricer.ts";
import { usualExtra } from "#service/areas/inventory/settings.ts";
import { offeredCost } from "#service/areas/listings/listings.ts";
import { accountOf } from "#service/shop/account.ts";
import { type Cents, centsOf, money, percent } from "#service/shop/money.ts";
import { hasNewPurchase, type ListedSku } from "#service/shop/sku.ts";
import { isPaid } from "#service/shop/stock.ts";
import { feesOf, LOW_PRICE, postageOf } from "#service/world/fees.ts";
import type { Product } from "#service/world/world.ts";
import type { Listing } from "../listings.ts";

const HIGHEST_PRICE = 10_000_000;

export const centsOrNull = (amount: string | number | null | undefined) =>
  amount === null || amount === undefined ? null : centsOf(amount);

interface Overrides {
  buyCost: Cents | null;
  additionalCosts: Cents | null;
  fees: CostOverrides | null;
}

/**
 * The cost that was entered with a new offer. It applies until a purchase is on record. An FBA purchase is recorded
 * with its shipment.
 */
function costAsOffered({ workspace, settings: { sku } }: Listing) {
  const cost = centsOrNull(offeredCost(workspace, sku));
  const extra = usualExtra(workspace, sku);
  return cost === null ? null : { landed: cost + extra, extra, source: "offer" };
}

/**
 * Whether the SKU was listed again without a new purchase. If so, the last purchase's cost no longer applies, because
 * its units have all been sold.
 */
const isRelisted = (own: ListedSku) => own.offer.listed > own.offer.firstListed && !hasNewPurchase(own);

/**
 * Returns the costs entered for the listing. Missing costs come from the next paid unit to sell, the last purchase or
 * the new offer, but only if the listing uses the workspace's currency.
 */
export function costsOf(
  listing: Listing,
  { buyCost, additionalCosts }: Omit<Overrides, "fees"> = listing.settings,
) {
  const { workspace, own, currency } = listing;
  const stock = currency === workspace.marketplace.currency && own ? accountOf(workspace).stock(own) : null;
  const booked = stock && (stock.left.find(isPaid) ?? (isRelisted(own!) ? null : stock.lot));
  const isOfSold = stock?.left.length === 0;
  const lot = booked
    ? { ...booked, source: isOfSold ? "last purchase" : "inventory" }
    : stock && costAsOffered(listing);
  const buy = buyCost ?? (lot ? lot.landed - lot.extra : null);
  const additional = additionalCosts ?? lot?.extra ?? 0;
  const source = buyCost !== null ? "override" : (lot?.source ?? null);
  return { buy, additional, source, unit: buy === null ? null : buy + additional };
}

/**
 * Returns the listing's costs, and functions that calculate its fees and profit at any price. Returns null if the buy
 * cost or the product is unknown.
 */
export function economicsOf(listing: Listing, overrides: Overrides = listing.settings) {
  const { buy, additional } = costsOf(listing, overrides);
  if (buy === null || !listing.product) return null;
  return unitEconomics(listing.product, listing.fulfillment, { buy, additional }, overrides.fees);
}

/**
 * Like `economicsOf`, but for warnings about losses. If the units that sell next cost more than the entered cost, this
 * uses the cost of those units.
 */
export function cautiousEconomicsOf(listing: Listing) {
  const { settings } = listing;
  const booked = { ...settings, buyCost: null, additionalCosts: null };
  const { unit, source } = costsOf(listing, booked);
  const isHigher = source !== "offer" && unit! > costsOf(listing).unit!;
  return economicsOf(listing, isHigher ? booked : settings);
}

export function unitEconomics(
  product: Product,
  fulfillment: Listing["fulfillment"],
  { buy, additional }: Record<"buy" | "additional", Cents>,
  fees: CostOverrides | null = null,
) {
  const rate = fees?.referral_pct == null ? null : Number(fees.referral_pct) / 100;
  const [fee, lowFee, postage] = [fees?.fba_fee, fees?.fba_fee_low_price, fees?.fbm_shipping_cost].map(
    centsOrNull,
  );
  const referral = (price: Cents) =>
    rate === null ? feesOf(product, price).referral : Math.round(price * rate);
  const delivery = (price: Cents) =>
    fulfillment === "FBM"
      ? (postage ?? postageOf(product))
      : ((price < LOW_PRICE ? lowFee : null) ?? fee ?? feesOf(product, price).fulfilment);
  const profit = (price: Cents) => price - buy - additional - referral(price) - delivery(price);
  return { buy, additional, cost: buy + additional, referral, delivery, profit };
}

type Economics = NonNullable<ReturnType<typeof economicsOf>>;

/**
 * Returns the lowest price that reaches the target. Fees jump at `LOW_PRICE`, so prices below and above it are searched
 * separately.
 */
function priceFor({ cost, profit }: Economics, kind: LimitRule["min_kind"], target: number): Cents | null {
  const wanted = (price: Cents) => ({ roi: cost / 100, margin: price / 100, profit: 100 })[kind] * target;
  const reaches = (price: Cents) => profit(price) >= wanted(price) - 1e-6;
  let [low, high] = reaches(LOW_PRICE - 1) ? [1, LOW_PRICE - 1] : [LOW_PRICE, HIGHEST_PRICE];
  if (!reaches(high)) return null;
  while (low < high) {
    const middle = Math.floor((low + high) / 2);
    if (reaches(middle)) high = middle;
    else low = middle + 1;
  }
  return low;
}

/**
 * Calculates the limits from a profit target. Units that cost nothing, such as returned ones, get no limits, because
 * their max would be far below the market price.
 */
function limitsByRule(economics: Economics, rule: LimitRule) {
  if (economics.buy === 0) return { min: null, max: null };
  const min = rule.min_value === null ? null : priceFor(economics, rule.min_kind, Number(rule.min_value));
  if (rule.max_kind === "none" || rule.max_value === null) return { min, max: null };
  const value = Number(rule.max_value);
  return {
    min,
    max:
      rule.max_kind === "multiple_of_min"
        ? min && Math.round(min * value)
        : priceFor(economics, rule.max_kind, value),
  };
}

export const breakEven = (economics: Economics) => priceFor(economics, "profit", 0);

/** The limits that apply. A manual limit overrides the one from the profit target. */
export function limitsOf(listing: Listing) {
  const { prices, settings } = listing;
  const economics = settings.rule && economicsOf(listing);
  const ruled = economics && settings.rule && limitsByRule(economics, settings.rule);
  const isRuled = Boolean(ruled) && prices.min === null;
  return {
    min: prices.min ?? ruled?.min ?? null,
    max: prices.max ?? ruled?.max ?? null,
    map: prices.map,
    isRuled,
  };
}

/** Returns the loss from a sale at this price, or 0 if there is no loss or the costs are unknown. */
export const lossAt = (economics: Economics | null, price: Cents | null): Cents =>
  price === null ? 0 : Math.max(0, -(economics?.profit(price) ?? 0));

function breakdown(
  economics: Economics,
  { fulfillment }: Listing,
  price: Cents | null,
): LimitBreakdown | null {
  if (price === null) return null;
  const line = (key: string, label: string, amount: Cents) => ({ key, label, amount: money(amount) });
  const profit = economics.profit(price);
  return {
    price: money(price),
    lines: [
      line("buy_cost", "Buy cost", economics.buy),
      line("additional_costs", "Additional costs", economics.additional),
      line("referral_fee", "Referral fee", economics.referral(price)),
      line("delivery", fulfillment === "FBA" ? "FBA fee" : "Shipping you pay", economics.delivery(price)),
    ],
    net_profit: money(profit),
    roi_pct: percent(profit, economics.cost),
    margin_pct: percent(profit, price),
  };
}

export function previewLimits(listing: Listing, rule: LimitRule, overrides: Overrides): LimitsPreview {
  const economics = economicsOf(listing, overrides);
  const { min, max } = economics ? limitsByRule(economics, rule) : { min: null, max: null };
  const lacks = {
    buy_cost: !costsOf(listing, overrides).buy,
    product_data: !listing.product,
    target: rule.min_value === null,
  };
  return {
    min_price: money(min),
    max_price: money(max),
    floor: money(economics && breakEven(economics)),
    missing: Object.entries(lacks).flatMap(([name, isMissing]) => (isMissing ? name : [])),
    detail: { min_above_max: min !== null && max !== null && min > max },
    at_min: economics && breakdown(economics, listing, min),
    at_max: economics && breakdown(economics, listing, max),
  };
}
