/** Builds a SKU's inventory row from the account's stock and sales, and from the restock plan. */

import { Decimal } from "decimal.js";
import type { InventoryRow, RestockPlanSettings, StockStatus } from "#core/api/records/inventory.ts";
import type { Account } from "#service/shop/account.ts";
import { type Cents, centsOf, money, percent } from "#service/shop/money.ts";
import { isListed, type Sku } from "#service/shop/sku.ts";
import { rounded, sumOf } from "#shared/arithmetic.ts";
import type { OwnSettings } from "./settings.ts";

/** Amazon charges extra for older units. */
export const AGED_AFTER_DAYS = 180;

/** If a SKU isn't on Amazon, all units that were bought but not sold count as available. */
const countedByPurchases = (account: Account, sku: Sku): Sku => ({
  ...sku,
  available: sumOf(account.stock(sku).left, ({ units }) => units),
});

/** The figures of a SKU that was deleted at Amazon. It no longer sells, so there is nothing to reorder. */
const DELETED = { status: "deleted", days_left: null, reorder_now: false, reorder_qty: 0 } as const;

/** The figures of a SKU that was sold, but has neither an offer nor a purchase. */
const UNCOUNTED = {
  available: null,
  status: "unknown",
  days_left: null,
  reorder_now: false,
  reorder_qty: null,
} as const;

export function rowOf(
  account: Account,
  known: Sku,
  plan: RestockPlanSettings,
  own: OwnSettings,
  { isBundle, isSuppressed, isForeign }: Record<"isBundle" | "isSuppressed" | "isForeign", boolean>,
): InventoryRow {
  const isUnlisted = known.offer === null && account.stock(known).held === 0;
  const sku = isUnlisted ? countedByPurchases(account, known) : known;
  const isAtAmazon = !isUnlisted && sku.channel === "FBA";
  const inbound = isAtAmazon ? sku.inbound : null;
  const { held, value, estimatedUnits, lot } = account.stock(sku);
  const { perDay: pace, lastPrice, feesPerUnit, ...sold } = account.pace(sku);
  const isRemoved = sku.offer !== null && !isListed(sku);
  const daysOf = (units: number) => pace && rounded(units / pace, 1);
  const daysLeft = daysOf(sku.available);
  const perDay = pace && rounded(pace, 3);
  const lead = own.lead_days ?? plan.lead_days;
  const target = own.target_days ?? plan.target_days;
  const alert = own.alert_days ?? plan.alert_days;
  // Include inbound units. Otherwise, the first sale after a reorder would suggest another one.
  const expected = sku.available + (inbound ?? 0);
  const covered = daysOf(expected);
  const missing = perDay && unitsFor(perDay, lead + target) - expected;
  const price = isForeign ? null : isListed(sku) ? sku.offer.price : lastPrice;
  const proceeds = price === null || feesPerUnit === null ? null : price - feesPerUnit;
  const profit = proceeds === null || !lot ? null : proceeds - lot.landed;

  function listingStatus() {
    if (!sku.offer) return null;
    if (isRemoved) return "Inactive";
    return isSuppressed ? "Suppressed" : "Active";
  }

  function status(): StockStatus {
    if (daysLeft === null) return "no_sales";
    if (sku.available <= 0) return "out_of_stock";
    if (sku.available <= plan.low_stock_units || daysLeft <= alert) return "low";
    const isAged = isAtAmazon && account.ages(sku).some(({ days }) => days > AGED_AFTER_DAYS);
    return isAged || daysLeft > plan.overstock_days ? "overstock" : "healthy";
  }

  return {
    seller_sku: sku.sku,
    asin: sku.asin,
    fnsku: sku.fnsku,
    identifiers: sku.product
      ? [
          { type: "UPC", value: sku.product.upc },
          { type: "EAN", value: sku.product.ean },
        ]
      : [],
    title: sku.title,
    image: sku.product?.image ?? null,
    channel: isUnlisted ? "UNLISTED" : sku.channel,
    stock_source: isUnlisted ? "cost_lots" : isAtAmazon ? "fba_inventory" : "listings_report",
    listing_status: listingStatus(),
    is_bundle: isBundle,
    hidden: own.hidden ?? false,
    available: sku.available,
    inbound,
    reserved: isAtAmazon ? sku.reserved : null,
    unfulfillable: isAtAmazon ? sku.unsellable : null,
    units_3d: sold.units3,
    units_7d: sold.units7,
    units_30d: sold.units30,
    units_90d: sold.units90,
    daily_rate: perDay,
    status: status(),
    days_left: daysLeft,
    reorder_now: covered !== null && covered <= lead + alert && Number(missing) > 0,
    reorder_qty: missing,
    lead_days: lead,
    target_days: target,
    alert_days: alert,
    price: money(price),
    price_source: price === null ? null : isListed(sku) ? "listing" : "last_order",
    fees_per_unit: isForeign ? null : money(feesPerUnit),
    landed_unit_cost: money(lot?.landed ?? null),
    profit_per_unit: money(profit),
    roi_pct: percent(profit, lot?.landed ?? null),
    profit_per_day: profit === null || perDay === null ? null : money(profit * perDay),
    value_at_cost: money(value),
    value_estimated_units: estimatedUnits,
    expected_sales_value: price === null ? null : money(price * held),
    lots: sku.lots.length,
    ...sourcingOf(own, proceeds),
    ...(isRemoved && DELETED),
    ...(isUnlisted && sku.lots.length === 0 && UNCOUNTED),
  };
}

/** Calculates in whole thousandths. With floats, 0.07 × 100 is slightly more than 7 and would round up to 8. */
const unitsFor = (perDay: number, days: number) => Math.ceil((Math.round(perDay * 1000) * days) / 1000);

/** Calculates the cost and ROI of buying again. Each discount applies to the price after the previous one. */
function sourcingOf(own: OwnSettings, proceeds: Cents | null) {
  const set = {
    source_name: own.source_name ?? null,
    source_url: own.source_url ?? null,
    source_price: own.source_price ?? null,
    coupon_pct: own.coupon_pct ?? null,
    gift_card_pct: own.gift_card_pct ?? null,
    cashback_pct: own.cashback_pct ?? null,
    roi_target_pct: own.roi_target_pct ?? null,
    prep_cost: own.prep_cost ?? null,
    labeling_cost: own.labeling_cost ?? null,
    freight_cost: own.freight_cost ?? null,
    other_cost: own.other_cost ?? null,
    notes: own.notes ?? null,
  };
  if (set.source_price === null)
    return { ...set, effective_source_cost: null, projected_roi_pct: null, meets_roi_target: null };

  const discounts = [set.coupon_pct, set.gift_card_pct, set.cashback_pct].map(Number);
  const source = centsOf(
    discounts.reduce(
      (left, off) => left.mul(new Decimal(100).sub(off)).div(100),
      new Decimal(set.source_price),
    ),
  );
  const extras = [set.prep_cost, set.labeling_cost, set.freight_cost, set.other_cost].map(Number);
  const landed = extras.reduce((sum, extra) => sum + Math.round(extra * 100), source);
  const roi = percent(proceeds === null ? null : proceeds - landed, landed);
  return {
    ...set,
    effective_source_cost: money(source),
    projected_roi_pct: roi,
    meets_roi_target: roi === null || set.roi_target_pct === null ? null : roi >= Number(set.roi_target_pct),
  };
}
