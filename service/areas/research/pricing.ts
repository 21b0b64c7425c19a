/** Calculates a product's profit with a user's sourcing settings, for product pages, leads and lists. */

import { Decimal } from "decimal.js";
import type { CalculatorInputs, Fulfillment, ProfitResult } from "#core/api/records/profit.ts";
import type { SourcingSettings } from "#core/api/records/sourcing.ts";
import { calculateProfit } from "#service/areas/profit/profit.ts";
import { DAY } from "#service/kernel/clock.ts";
import { averagePastDays } from "#service/kernel/statistics.ts";
import { centsToAmount } from "#service/shop/money.ts";
import {
  getAmazonFees,
  getPlacementFee,
  getStorageFee,
  LOW_PRICE_LIMIT,
  MIN_REFERRAL_FEE,
} from "#service/world/fees.ts";
import { getPrimePrice } from "#service/world/market.ts";
import { getCheckedDays } from "#service/world/readings.ts";
import type { Product, World } from "#service/world/world.ts";
import { roundMeanToCents } from "#shared/arithmetic.ts";
import { getSimulatedFault } from "./simulated-faults.ts";

/**
 * Amounts are decimal strings in dollars, and null means that the amount isn't known yet.
 */
export interface SaleTerms {
  price: string | null;
  cost: string | null;
  fulfillment: Fulfillment;
}

/** Amazon's fees for one unit at one price, in dollars. */
export interface FeeQuote {
  /**
   * The price that the fees were quoted for. It can differ from the price of the sale that is
   * being calculated.
   */
  price: string;
  referral: string;
  /** Only charged if Amazon ships the order. */
  fulfilment: string | null;
}

/** Returns the number of days in a time frame such as "avg90". */
export const parseTimeframeDays = (timeframe: `avg${number}`) => Number(timeframe.slice(3));

const isUsedCondition = ({ analysis_condition }: SourcingSettings) => analysis_condition === "used";

/** Returns the Buy Box price for the condition in the settings. */
export const getBuyBoxPrice = (world: World, product: Product, criteria: SourcingSettings, at: number) =>
  isUsedCondition(criteria)
    ? (world.getUsedOffers(product, at)[0]?.price ?? null)
    : world.getPrice(product, at);

/** Returns the price to use if the user hasn't entered one, and the alternatives to it. */
export function getDefaultPrice(world: World, product: Product, criteria: SourcingSettings, at: number) {
  // Reads the price for the condition in the settings at any time, so the current price and the
  // average below follow the same rule.
  const getPrice = (time: number) => getBuyBoxPrice(world, product, criteria, time);
  const price = getPrice(at);
  const featuredPrice = price?.toFixed(2) ?? null;
  // Used offers have no Prime price, so this stays null for them.
  const primePrice = isUsedCondition(criteria) ? null : (getPrimePrice(product, price)?.toFixed(2) ?? null);
  const timeframe = criteria.ranks_prices_timeframe;

  if (timeframe !== "current") {
    // The checked days are day numbers, and multiplying by DAY turns each into the timestamp that
    // the price lookup expects.
    const average = averagePastDays(
      getCheckedDays(product, at, parseTimeframeDays(timeframe)).map((day) => getPrice(day * DAY)),
    );
    // Only the main price is averaged. The Prime price offered as an alternative is still the one
    // at the time of the analysis.
    return {
      price: average === null ? null : roundMeanToCents(average).toFixed(2),
      basis: "average",
      regular: null,
      prime: primePrice,
    };
  }
  // The Prime price is used only if the setting asks for it and there is one. The featured price
  // is then kept as `regular`, so both can be shown.
  return primePrice && criteria.sale_price_prime_exclusive
    ? { price: primePrice, basis: "prime_exclusive", regular: featuredPrice, prime: primePrice }
    : {
        price: featuredPrice,
        basis: isUsedCondition(criteria) ? "used" : "featured",
        regular: null,
        prime: primePrice,
      };
}

/**
 * Returns null if there is no price or if the product simulates missing fees, so callers must
 * treat the fees as unknown, not as zero.
 */
export function quoteFees(product: Product, price: string | null): FeeQuote | null {
  if (price === null || getSimulatedFault(product) === "no-fees") return null;
  // Rounding is needed because 19.99 * 100 gives 1998.9999999999998 in floating point, while the
  // fees expect whole cents.
  const { referral, fulfilment } = getAmazonFees(product, Math.round(Number(price) * 100));
  return { price, referral: centsToAmount(referral), fulfilment: centsToAmount(fulfilment) };
}

/** Dates with the regular and the peak storage rate. */
const [REGULAR_RATE_DATE, PEAK_RATE_DATE] = [Date.UTC(2025, 3), Date.UTC(2025, 10)];
/** Stock that is spread across several countries is stored longer. */
const PAN_EU_STORAGE_FACTOR = 1.25;
const CEP_SURCHARGE_CENTS = 26;

/** Returns the storage cost per unit, in cents. */
function estimateStorageFee(product: Product, criteria: SourcingSettings): number {
  const storageFactor = criteria.european_fulfillment === "PAN_EU" ? PAN_EU_STORAGE_FACTOR : 1;
  // Two months in the settings become 2.5 months with PAN_EU.
  const months = Number(criteria.storage_months) * storageFactor;
  // A flat amount per unit that doesn't grow with the months. Without any storage time it isn't
  // charged.
  const surcharge = criteria.enable_cep_storage && months > 0 ? CEP_SURCHARGE_CENTS : 0;
  // Date.UTC counts months from 0, so the two rate dates fall in April and November.
  const rateDate = criteria.use_peak_storage ? PEAK_RATE_DATE : REGULAR_RATE_DATE;
  return getStorageFee(product, months, rateDate) + surcharge;
}

/**
 * Returns the inputs for a product's profit calculation. If the fees were quoted for another price, only the referral
 * fee is adjusted.
 */
export function buildProfitInputs(
  product: Product,
  criteria: SourcingSettings,
  terms: SaleTerms,
  quote = quoteFees(product, terms.price),
): CalculatorInputs {
  const isFba = terms.fulfillment === "FBA";
  // Settings that aren't set become "0", so the calculation receives an amount for each of them.
  const getSetting = (name: keyof SourcingSettings) => String(criteria[name] ?? 0);
  // Inbound freight, placement and storage arise only if Amazon ships the order. For other sales
  // they are "0".
  const getFbaCost = (amount: Decimal.Value) => (isFba ? String(amount) : "0");
  // A setting above 0 replaces the estimate. A setting of 0 counts as not set, so the estimate
  // applies.
  const getSettingOrDefault = (name: keyof SourcingSettings, cents: number) =>
    Number(getSetting(name)) > 0 ? getSetting(name) : centsToAmount(cents);
  // Inbound shipping is the rate times the weight plus the amount per unit: 0.50 * 2 + 0.10 gives
  // 1.10. The referral fee is calculated again for the actual sale price and falls back to the
  // quoted amount if that fails. Without a quote both it and the FBA fulfillment fee stay null, so
  // they count as missing rather than free. If the seller ships, the fulfillment fee is "0" and
  // the shipping appears as a custom cost instead.
  return {
    sale_price: terms.price,
    acquisition_cost: terms.cost,
    acquisition_tax_pct: getSetting("acquisition_tax_pct"),
    supplier_shipping: "0",
    inbound_shipping: getFbaCost(
      new Decimal(getSetting("inbound_shipping_per_lb"))
        .mul(product.weight)
        .add(getSetting("inbound_shipping_per_unit"))
        .toFixed(2),
    ),
    prep_cost: getSetting("prep_cost"),
    variable_closing_fee: "0",
    other_amazon_fees: "0",
    inbound_placement_fee: getFbaCost(
      getSettingOrDefault(
        "inbound_placement_fee_per_unit",
        getPlacementFee(product, criteria.inbound_placement),
      ),
    ),
    storage_fee: getFbaCost(
      getSettingOrDefault("storage_fee_per_unit", estimateStorageFee(product, criteria)),
    ),
    advertising_pct: getSetting("advertising_pct"),
    advertising_per_unit: "0",
    returns_allowance_pct: getSetting("returns_allowance_pct"),
    overhead_per_unit: getSetting("overhead_per_unit"),
    misc_fee_pct_of_cost: getSetting("misc_fee_pct"),
    roi_basis: criteria.roi_basis,
    custom_costs: isFba
      ? []
      : [{ label: "Shipping to the buyer", amount: getSetting("fbm_shipping_per_unit"), kind: "per_unit" }],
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
function buildFeeSchedule(
  product: Product,
  { fulfillment }: SaleTerms,
  quote: FeeQuote,
): Partial<CalculatorInputs> {
  // Decimal keeps the percentage exact: 0.07 * 100 would be 7.000000000000001 in floating point.
  const rate_pct = new Decimal(product.category.referralRate).mul(100).toString();
  const getFee = (cents: number) => centsToAmount(getAmazonFees(product, cents).fulfilment);
  // The fulfillment fee depends on which side of the low-price limit the price is, so there are
  // two bands. The first ends one cent below the limit, and the second has no upper end. For sales
  // that the seller ships, or without a quoted fee, the spread adds nothing.
  return {
    referral_fee: {
      mode: "schedule",
      tiers: [{ up_to: null, rate_pct }],
      tier_basis: "whole",
      min_fee: centsToAmount(MIN_REFERRAL_FEE),
    },
    ...(fulfillment === "FBA" &&
      quote.fulfilment !== null && {
        fulfillment_fee: null,
        fulfillment_bands: [
          { up_to: centsToAmount(LOW_PRICE_LIMIT - 1), fee: getFee(LOW_PRICE_LIMIT - 1) },
          { up_to: null, fee: getFee(LOW_PRICE_LIMIT) },
        ],
      }),
  };
}

/**
 * The default quote applies only if the argument is left out. An explicit null is kept: the fees
 * then stay unknown, and no fee schedule is passed.
 */
export const getProductProfit = (
  product: Product,
  criteria: SourcingSettings,
  terms: SaleTerms,
  quote = quoteFees(product, terms.price),
): ProfitResult =>
  calculateProfit(
    buildProfitInputs(product, criteria, terms, quote),
    criteria,
    quote ? buildFeeSchedule(product, terms, quote) : {},
  );
