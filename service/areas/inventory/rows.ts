/** Builds a SKU's inventory row from the account's stock and sales, and from the restock plan. */

import { Decimal } from "decimal.js";
import type { InventoryRow, RestockPlanSettings, StockStatus } from "#core/api/records/inventory.ts";
import type { Account } from "#service/shop/account.ts";
import { type Cents, centsToAmount, getPercent, toWholeCents } from "#service/shop/money.ts";
import { isListed, type Sku } from "#service/shop/sku.ts";
import { roundTo, sumBy } from "#shared/arithmetic.ts";
import type { SkuSettings } from "./settings.ts";

/** Amazon charges extra for older units. */
export const AGED_AFTER_DAYS = 180;

/** If a SKU isn't on Amazon, all units that were bought but not sold count as available. */
const applyPurchasedUnits = (account: Account, sku: Sku): Sku => ({
  ...sku,
  available: sumBy(account.getStock(sku).remainingLots, ({ units }) => units),
});

/** The figures of a SKU that was deleted at Amazon. It no longer sells, so there is nothing to reorder. */
const DELETED_FIGURES = { status: "deleted", days_left: null, reorder_now: false, reorder_qty: 0 } as const;

/** The figures of a SKU that was sold, but has neither an offer nor a purchase. */
const UNKNOWN_FIGURES = {
  available: null,
  status: "unknown",
  days_left: null,
  reorder_now: false,
  reorder_qty: null,
} as const;

interface Restock {
  /**
   * If false, inbound units and stock ages are ignored.
   */
  isAtAmazon: boolean;
  plan: RestockPlanSettings;
  /**
   * Lead, target and alert days set here take precedence over the plan. The low stock and
   * overstock limits come from the plan alone.
   */
  ownSettings: SkuSettings;
}

/** Calculates how long the stock lasts, and how many units to reorder. */
function calculateRestock(account: Account, sku: Sku, { isAtAmazon, plan, ownSettings }: Restock) {
  const { perDay: pace } = account.getSalesPace(sku);
  // Without a sales pace there is no number of days, and the null carries over to the figures
  // based on it.
  const calculateDays = (units: number) => (pace === null ? null : roundTo(units / pace, 1));
  // A cleared setting is null and falls back to the plan, just like a missing one.
  const leadDays = ownSettings.lead_days ?? plan.lead_days;
  const targetDays = ownSettings.target_days ?? plan.target_days;
  const alertDays = ownSettings.alert_days ?? plan.alert_days;
  // Counts only what can be sold now, as the status depends on it. The decision to reorder uses
  // daysCovered, which includes inbound units.
  const daysLeft = calculateDays(sku.available);
  const dailyRate = pace === null ? null : roundTo(pace, 3);
  // Include inbound units. Otherwise, the first sale after a reorder would suggest another one.
  const expectedUnits = sku.available + (isAtAmazon ? sku.inbound : 0);
  const daysCovered = calculateDays(expectedUnits);
  // At 0.5 units a day, 21 lead days and 60 target days need 40.5 units, rounded up to 41. With 15
  // units expected, 26 are left to order. The result is negative if more units are expected than
  // needed.
  const reorderUnits =
    dailyRate === null ? null : calculateUnits(dailyRate, leadDays + targetDays) - expectedUnits;

  // The first matching status applies, so the order matters. A SKU without a sales pace is
  // "no_sales" even if it has no stock, and an empty one is "out_of_stock" although it is also
  // below the low stock limit.
  function getStatus(): StockStatus {
    if (daysLeft === null) return "no_sales";
    if (sku.available <= 0) return "out_of_stock";
    // Either limit is enough. With a limit of 2 units and 7 alert days, 3 units selling at 0.5 a
    // day are low, because they last 6 days.
    if (sku.available <= plan.low_stock_units || daysLeft <= alertDays) return "low";
    // One batch over the age limit makes the SKU overstocked, however fast it sells. Exactly 180
    // days isn't over the limit yet.
    const isAged = isAtAmazon && account.getStockAges(sku).some(({ days }) => days > AGED_AFTER_DAYS);
    return isAged || daysLeft > plan.overstock_days ? "overstock" : "healthy";
  }

  // These keys are fields of the row, which spreads this object. With 21 lead days and 7 alert
  // days, reordering is due once the expected units last 28 days or less: at 0.5 a day, that is 14
  // units.
  return {
    daily_rate: dailyRate,
    status: getStatus(),
    days_left: daysLeft,
    reorder_now: daysCovered !== null && daysCovered <= leadDays + alertDays && Number(reorderUnits) > 0,
    reorder_qty: reorderUnits,
    lead_days: leadDays,
    target_days: targetDays,
    alert_days: alertDays,
  };
}

/** Returns the listing's price, or the latest order's if there is no listing. Prices abroad are in another currency. */
function getPrice(sku: Sku, lastPrice: Cents | null, { isForeign }: { isForeign: boolean }) {
  // This comes first, so that a foreign listing doesn't bring its price into sums in the
  // workspace's currency.
  if (isForeign) return { price: null, source: null };
  if (isListed(sku)) return { price: sku.offer.price, source: "listing" as const };
  return { price: lastPrice, source: lastPrice === null ? null : ("last_order" as const) };
}

/**
 * Names where the available units come from. For unlisted SKUs, applyPurchasedUnits derives them
 * from the remaining cost lots.
 */
function getStockSource({ isUnlisted, isAtAmazon }: Record<"isUnlisted" | "isAtAmazon", boolean>) {
  if (isUnlisted) return "cost_lots";
  return isAtAmazon ? "fba_inventory" : "listings_report";
}

/**
 * Amounts stay in cents until the row is put together. A missing figure is null and makes those
 * that depend on it null as well, rather than counting as zero.
 */
export function buildInventoryRow(
  account: Account,
  accountSku: Sku,
  plan: RestockPlanSettings,
  ownSettings: SkuSettings,
  { isBundle, isSuppressed, isForeign }: Record<"isBundle" | "isSuppressed" | "isForeign", boolean>,
): InventoryRow {
  const isUnlisted = accountSku.offer === null && account.getStock(accountSku).totalUnits === 0;
  // From here on, use this SKU instead of accountSku. For an unlisted one it is a copy with the
  // purchased units, so the stock has to be requested again below.
  const sku = isUnlisted ? applyPurchasedUnits(account, accountSku) : accountSku;
  const isAtAmazon = !isUnlisted && sku.channel === "FBA";
  const { totalUnits, value, estimatedUnits, lot } = account.getStock(sku);
  const { lastPrice, feesPerUnit, ...unitsSold } = account.getSalesPace(sku);
  // The offer is still on record but no longer listed. This can't coincide with isUnlisted, which
  // requires that there is no offer.
  const isRemoved = sku.offer !== null && !isListed(sku);
  const restock = calculateRestock(account, sku, { isAtAmazon, plan, ownSettings });
  const { price, source: priceSource } = getPrice(sku, lastPrice, { isForeign });
  // With a price of 2000 cents, fees of 600 and a landed cost of 900, the proceeds are 1400 and
  // the profit is 500.
  const proceeds = price === null || feesPerUnit === null ? null : price - feesPerUnit;
  const profit = proceeds === null || !lot ? null : proceeds - lot.landed;

  function getListingStatus() {
    if (!sku.offer) return null;
    if (isRemoved) return "Inactive";
    return isSuppressed ? "Suppressed" : "Active";
  }

  // The order of the spreads matters, as later ones replace earlier fields. The fixed figures for
  // deleted and unknown SKUs come last to override the restock figures, and the unknown ones also
  // set the available units to null.
  return {
    seller_sku: sku.name,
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
    stock_source: getStockSource({ isUnlisted, isAtAmazon }),
    listing_status: getListingStatus(),
    is_bundle: isBundle,
    hidden: ownSettings.hidden ?? false,
    available: sku.available,
    inbound: isAtAmazon ? sku.inbound : null,
    reserved: isAtAmazon ? sku.reserved : null,
    unfulfillable: isAtAmazon ? sku.unsellable : null,
    units_3d: unitsSold.units3,
    units_7d: unitsSold.units7,
    units_30d: unitsSold.units30,
    units_90d: unitsSold.units90,
    ...restock,
    price: centsToAmount(price),
    price_source: priceSource,
    fees_per_unit: isForeign ? null : centsToAmount(feesPerUnit),
    landed_unit_cost: centsToAmount(lot?.landed ?? null),
    profit_per_unit: centsToAmount(profit),
    roi_pct: getPercent(profit, lot?.landed ?? null),
    profit_per_day:
      profit === null || restock.daily_rate === null ? null : centsToAmount(profit * restock.daily_rate),
    value_at_cost: centsToAmount(value),
    value_estimated_units: estimatedUnits,
    expected_sales_value: price === null ? null : centsToAmount(price * totalUnits),
    lots: sku.lots.length,
    ...calculateSourcing(ownSettings, proceeds),
    ...(isRemoved && DELETED_FIGURES),
    ...(isUnlisted && sku.lots.length === 0 && UNKNOWN_FIGURES),
  };
}

/** Calculates in whole thousandths. With floats, 0.07 × 100 is slightly more than 7 and would round up to 8. */
const calculateUnits = (perDay: number, days: number) => Math.ceil((Math.round(perDay * 1000) * days) / 1000);

/** Calculates the cost and ROI of buying again. Each discount applies to the price after the previous one. */
function calculateSourcing(ownSettings: SkuSettings, proceeds: Cents | null) {
  // Lists each field, so that missing settings become null and the internal ones stay out of the
  // row. The lead, target and alert days are absent because calculateRestock already returns the
  // values in effect.
  const settings = {
    source_name: ownSettings.source_name ?? null,
    source_url: ownSettings.source_url ?? null,
    source_price: ownSettings.source_price ?? null,
    coupon_pct: ownSettings.coupon_pct ?? null,
    gift_card_pct: ownSettings.gift_card_pct ?? null,
    cashback_pct: ownSettings.cashback_pct ?? null,
    roi_target_pct: ownSettings.roi_target_pct ?? null,
    prep_cost: ownSettings.prep_cost ?? null,
    labeling_cost: ownSettings.labeling_cost ?? null,
    freight_cost: ownSettings.freight_cost ?? null,
    other_cost: ownSettings.other_cost ?? null,
    notes: ownSettings.notes ?? null,
  };
  if (settings.source_price === null)
    return { ...settings, effective_source_cost: null, projected_roi_pct: null, meets_roi_target: null };

  // A missing discount becomes 0 and leaves the price unchanged. For example, 20.00 with a 10%
  // coupon and 5% cashback goes to 18.00 and then 17.10, or 1710 cents. Decimals keep these steps
  // exact until the final rounding.
  const discounts = [settings.coupon_pct, settings.gift_card_pct, settings.cashback_pct].map(Number);
  const sourceCost = toWholeCents(
    discounts.reduce(
      (price, discount) => price.mul(new Decimal(100).sub(discount)).div(100),
      new Decimal(settings.source_price),
    ),
  );
  const extras = [settings.prep_cost, settings.labeling_cost, settings.freight_cost, settings.other_cost].map(
    Number,
  );
  // Starts from the source cost in cents and rounds each extra to cents before adding it: 1710
  // plus a prep cost of 0.50 is 1760.
  const landedCost = extras.reduce((sum, extra) => sum + Math.round(extra * 100), sourceCost);
  const roi = getPercent(proceeds === null ? null : proceeds - landedCost, landedCost);
  // Reaching the target exactly counts as meeting it. Without an ROI or a target the answer is
  // null, which is different from missing the target.
  return {
    ...settings,
    effective_source_cost: centsToAmount(sourceCost),
    projected_roi_pct: roi,
    meets_roi_target:
      roi === null || settings.roi_target_pct === null ? null : roi >= Number(settings.roi_target_pct),
  };
}
