/** What a product earns under a member's buying criteria: the same on its page, in a lead and in every list. */
import { Decimal } from "decimal.js";
import type { CalculatorInputs, Fulfillment, ProfitResult } from "#core/api/records/profit.ts";
import type { SourcingSettings } from "#core/api/records/sourcing.ts";
import { calculateProfit } from "#service/areas/profit/profit.ts";
import { feesOf } from "#service/world/fees.ts";
import type { Product } from "#service/world/world.ts";

export interface Terms {
  price: string | null;
  cost: string | null;
  fulfillment: Fulfillment;
}

/** Amazon's fees for one unit at one price, in dollars. */
export interface FeeQuote {
  price: string;
  referral: string;
  /** Only a quote for FBA has one. */
  fulfilment: string | null;
}

const dollars = (cents: number) => (cents / 100).toFixed(2);

export function quoteFees(product: Product, { price, fulfillment }: Omit<Terms, "cost">): FeeQuote | null {
  if (price === null) return null;
  const { referral, fulfilment } = feesOf(product, Math.round(Number(price) * 100));
  return {
    price,
    referral: dollars(referral),
    fulfilment: fulfillment === "FBA" ? dollars(fulfilment) : null,
  };
}

/** With a quote that was made at another price, the referral fee follows the price and the rest stays. */
export function profitInputs(
  product: Product,
  criteria: SourcingSettings,
  terms: Terms,
  quote = quoteFees(product, terms),
): CalculatorInputs {
  const isFba = terms.fulfillment === "FBA";
  const own = (name: keyof SourcingSettings) => String(criteria[name] ?? 0);
  const forFba = (amount: Decimal.Value) => (isFba ? String(amount) : "0");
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
    inbound_placement_fee: forFba(own("inbound_placement_fee_per_unit")),
    storage_fee: forFba(new Decimal(own("storage_fee_per_unit")).mul(own("storage_months"))),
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
      amount: quoteFees(product, terms)?.referral ?? quote.referral,
      tier_basis: "whole",
      min_fee: "0",
    },
    fulfillment_fee: isFba ? (quote?.fulfilment ?? null) : "0",
    fulfillment_bands: [],
  };
}

export const profitOf = (
  product: Product,
  criteria: SourcingSettings,
  terms: Terms,
  quote?: FeeQuote | null,
): ProfitResult => calculateProfit(profitInputs(product, criteria, terms, quote), criteria);
