/** Calculates a product's profit with a user's sourcing settings, for product pages, leads and lists. */

import { Decimal } from "decimal.js";
import type { CalculatorInputs, Fulfillment, ProfitResult } from "#core/api/records/profit.ts";
import type { SourcingSettings } from "#core/api/records/sourcing.ts";
import { calculateProfit } from "#service/areas/profit/profit.ts";
import { DAY } from "#service/kernel/clock.ts";
import { averageOfDays } from "#service/kernel/statistics.ts";
import { money } from "#service/shop/money.ts";
import { feesOf, LEAST_REFERRAL, LOW_PRICE, placementFee, storageFee } from "#service/world/fees.ts";
import { primePrice } from "#service/world/market.ts";
import { readDays } from "#service/world/readings.ts";
import type { Product, World } from "#service/world/world.ts";
import { meanToCents } from "#shared/arithmetic.ts";
import { quirkOf } from "./quirks.ts";

export interface Terms {
  price: string | null;
  cost: string | null;
  fulfillment: Fulfillment;
}

/** Amazon's fees for one unit at one price, in dollars. */
export interface FeeQuote {
  price: string;
  referral: string;
  /** Only charged if Amazon ships the order. */
  fulfilment: string | null;
}

/** Returns the number of days in a time frame such as "avg90". */
export const daysOf = (timeframe: `avg${number}`) => Number(timeframe.slice(3));

const isForUsed = ({ analysis_condition }: SourcingSettings) => analysis_condition === "used";

/** Returns the Buy Box price for the condition in the settings. */
export const buyBoxAt = (world: World, product: Product, criteria: SourcingSettings, at: number) =>
  isForUsed(criteria) ? (world.usedOffers(product, at)[0]?.price ?? null) : world.price(product, at);

/** Returns the price to use if the user hasn't entered one, and the alternatives to it. */
export function salePriceOf(world: World, product: Product, criteria: SourcingSettings, at: number) {
  const priceAt = (then: number) => buyBoxAt(world, product, criteria, then);
  const price = priceAt(at);
  const featured = price?.toFixed(2) ?? null;
  const prime = isForUsed(criteria) ? null : (primePrice(product, price)?.toFixed(2) ?? null);
  const timeframe = criteria.ranks_prices_timeframe;

  if (timeframe !== "current") {
    const average = averageOfDays(readDays(product, at, daysOf(timeframe)).map((day) => priceAt(day * DAY)));
    return {
      price: average === null ? null : meanToCents(average).toFixed(2),
      basis: "average",
      regular: null,
      prime,
    };
  }
  return prime && criteria.sale_price_prime_exclusive
    ? { price: prime, basis: "prime_exclusive", regular: featured, prime }
    : { price: featured, basis: isForUsed(criteria) ? "used" : "featured", regular: null, prime };
}

export function quoteFees(product: Product, price: string | null): FeeQuote | null {
  if (price === null || quirkOf(product) === "no-fees") return null;
  const { referral, fulfilment } = feesOf(product, Math.round(Number(price) * 100));
  return { price, referral: money(referral), fulfilment: money(fulfilment) };
}

/** Dates with the regular and the peak storage rate. */
const [SPRING, AUTUMN] = [Date.UTC(2025, 3), Date.UTC(2025, 10)];
/** Stock that is spread across several countries is stored longer. */
const PAN_EU_STORAGE = 1.25;
const CEP_SURCHARGE = 26;

/** Returns the storage cost per unit, in cents. */
function storageEstimate(product: Product, criteria: SourcingSettings): number {
  const months =
    Number(criteria.storage_months) * (criteria.european_fulfillment === "PAN_EU" ? PAN_EU_STORAGE : 1);
  const surcharge = criteria.enable_cep_storage && months > 0 ? CEP_SURCHARGE : 0;
  return storageFee(product, months, criteria.use_peak_storage ? AUTUMN : SPRING) + surcharge;
}

/**
 * Returns the inputs for a product's profit calculation. If the fees were quoted for another price, only the referral
 * fee is adjusted.
 */
export function profitInputs(
  product: Product,
  criteria: SourcingSettings,
  terms: Terms,
  quote = quoteFees(product, terms.price),
): CalculatorInputs {
  const isFba = terms.fulfillment === "FBA";
  const own = (name: keyof SourcingSettings) => String(criteria[name] ?? 0);
  const forFba = (amount: Decimal.Value) => (isFba ? String(amount) : "0");
  const ownOr = (name: keyof SourcingSettings, cents: number) =>
    Number(own(name)) > 0 ? own(name) : money(cents);
  return {
    sale_price: terms.price,
    acquisition_cost: terms.cost,
    acquisition_tax_pct: own("acquisition_tax_pct"),
    supplier_shipping: "0",
    inbound_shipping: forFba(
      new Decimal(own("inbound_shipping_per_lb"))
        .mul(product.weight)
        .add(own("inbound_shipping_per_unit"))
        .toFixed(2),
    ),
    prep_cost: own("prep_cost"),
    variable_closing_fee: "0",
    other_amazon_fees: "0",
    inbound_placement_fee: forFba(
      ownOr("inbound_placement_fee_per_unit", placementFee(product, criteria.inbound_placement)),
    ),
    storage_fee: forFba(ownOr("storage_fee_per_unit", storageEstimate(product, criteria))),
    advertising_pct: own("advertising_pct"),
    advertising_per_unit: "0",
    returns_allowance_pct: own("returns_allowance_pct"),
    overhead_per_unit: own("overhead_per_unit"),
    misc_fee_pct_of_cost: own("misc_fee_pct"),
    roi_basis: criteria.roi_basis,
    custom_costs: isFba
      ? []
      : [{ label: "Shipping to the buyer", amount: own("fbm_shipping_per_unit"), kind: "per_unit" }],
    fee_source: "user_input",
    referral_fee: quote && {
      mode: "amount",
      amount: quoteFees(product, terms.price)?.referral ?? quote.referral,
      tier_basis: "whole",
      min_fee: "0",
    },
    fulfillment_fee: isFba ? (quote?.fulfilment ?? null) : "0",
    fulfillment_bands: [],
  };
}

/** Returns the fees at any price, to find the break-even price. Fees that weren't quoted stay unknown. */
function scheduleOf(product: Product, { fulfillment }: Terms, quote: FeeQuote): Partial<CalculatorInputs> {
  const rate_pct = new Decimal(product.category.referralRate).mul(100).toString();
  const feeAt = (cents: number) => money(feesOf(product, cents).fulfilment);
  return {
    referral_fee: {
      mode: "schedule",
      tiers: [{ up_to: null, rate_pct }],
      tier_basis: "whole",
      min_fee: money(LEAST_REFERRAL),
    },
    ...(fulfillment === "FBA" &&
      quote.fulfilment !== null && {
        fulfillment_fee: null,
        fulfillment_bands: [
          { up_to: money(LOW_PRICE - 1), fee: feeAt(LOW_PRICE - 1) },
          { up_to: null, fee: feeAt(LOW_PRICE) },
        ],
      }),
  };
}

export const profitOf = (
  product: Product,
  criteria: SourcingSettings,
  terms: Terms,
  quote = quoteFees(product, terms.price),
): ProfitResult =>
  calculateProfit(
    profitInputs(product, criteria, terms, quote),
    criteria,
    quote ? scheduleOf(product, terms, quote) : {},
  );
