/*
 * Holds the wording of the inventory pages: labels, help texts and tones for statuses, and small
 * formatters that turn a row's figures into display text. The functions are pure and read one row
 * or value at a time. Where a figure is missing they return null or the "unknown" tone, which
 * leaves it to the caller to decide what to show. The service's own notes pass through a list of
 * replacements, so that they use the same terms as the labels here.
 */
import type { InventoryRow, StockStatus } from "#core/api/records/inventory.ts";
import { formatDecimal, toNumberOrNull } from "#shared/format.ts";
import type { Tone } from "#ui/display/tone.tsx";

/**
 * Keyed by the full StockStatus type, so adding a status there fails to compile until it has a
 * text here. The table below spreads these entries, which keeps both in step.
 */
export const INVENTORY_STOCK_STATUSES: Record<
  StockStatus,
  { label: string; description: string; tone: Tone }
> = {
  out_of_stock: { label: "Out of stock", description: "Selling, but no units left to sell.", tone: "fail" },
  low: { label: "Low", description: "Below your low-stock units or alert days.", tone: "warn" },
  healthy: { label: "Healthy", description: "Enough stock for your alert window.", tone: "pass" },
  overstock: {
    label: "Overstock",
    description: "More days of stock than your overstock limit, or units aged 181+ days.",
    tone: "neutral",
  },
  no_sales: {
    label: "No sales",
    description: "No sales in the last 90 days to measure a pace against.",
    tone: "unknown",
  },
};

/** Includes the statuses that have no filter. */
const STATUS_DISPLAY: Record<InventoryRow["status"], { label: string; description: string; tone: Tone }> = {
  ...INVENTORY_STOCK_STATUSES,
  unknown: {
    label: "Unknown",
    description: "Add its buy costs to see how many units are left.",
    tone: "unknown",
  },
  deleted: {
    label: "Deleted",
    description: "Deleted at Amazon, so there is nothing to reorder.",
    tone: "unknown",
  },
};

export const getStatusDisplay = ({ status }: InventoryRow) => STATUS_DISPLAY[status];

export const STOCK_AT_COST_LABEL = "Stock at cost";
export const BUY_COST_NOTE =
  "Buy costs you add or import value the stock Amazon reports; on their own they don't count as inventory.";
export const SEARCH_PLACEHOLDER = "Search SKU, ASIN, UPC or title";
export const UNKNOWN_ROI_REASON = "Needs a source price, your price and settled fees";

/**
 * These texts describe formulas that are not calculated here, so they must change along with the
 * calculation. For reorder, a pace of 2 a day, 21 lead days, 45 target days, 30 available and 20
 * inbound give 2 × 66 − 50 = 82 units. For projected ROI, a price of 20, fees of 6, a source cost
 * of 8 and extras of 2 give 4 ÷ 10 = 40%.
 */
export const INVENTORY_COLUMN_HELP = {
  status:
    "Your stock against your restock settings: out of stock, low, healthy, overstock or no sales. The second pill is selling eligibility: what Amazon said when your account was last checked.",
  days_left:
    "Units available ÷ your sales pace. The pace blends your last 3, 7, 30 and 90 days; the notch on the bar is your reorder point (lead + alert days).",
  reorder:
    "Pace × (lead + target days) − available − inbound. Reorder now when days left are at or below lead + alert days, inbound units included.",
  stock_at_cost:
    "What the units you hold cost you, first in first out from your buy costs (unit cost + extra per-unit costs). * means some units go beyond your recorded buy costs and use the latest landed cost.",
  available: "Units you can sell now: FBA fulfillable, or your FBM quantity.",
  inbound: "Units in shipments on their way to Amazon.",
  roi: "Profit per unit (price − Amazon fees − landed cost) ÷ landed cost. Fees are your last 90 days of settlements.",
  pace: "Blended units sold per day: your 3, 7, 30 and 90-day rates.",
  source_cost: "Your source price after coupon, gift card and cashback.",
  price: "Your listing price on Amazon, else your last order's price.",
  projected_roi:
    "If you buy again at the source cost: (price − Amazon fees − source cost − default extra costs) ÷ (source cost + default extra costs).",
  profit_per_day: "Profit per unit at your current cost × sales pace.",
};

/**
 * Slow sellers get a second decimal, because one decimal would round a pace of 0.04 down to zero.
 * A null rate stays null and doesn't become "0/day".
 */
export const formatPace = (rate: number | null) =>
  rate === null ? null : `${formatDecimal(rate, rate < 1 ? 2 : 1)}/day`;

const PRICE_SOURCES = {
  listing: "Your listing price",
  last_order: "Your last order's price",
  settled_average: "Average settled price (90 days)",
};

export const priceSourceLabel = (source: InventoryRow["price_source"]) =>
  (source && PRICE_SOURCES[source]) ?? null;

/**
 * The order here is the order in the summary. The keys must be fields of the row, and "as const"
 * keeps them as literal types so that the lookup is type-checked.
 */
const DISCOUNTS = [
  ["coupon_pct", "coupon"],
  ["gift_card_pct", "gift card"],
  ["cashback_pct", "cashback"],
] as const;

export function discountSummary(row: InventoryRow): string | null {
  // An empty array makes flatMap drop the entry, so discounts that are missing or zero don't
  // appear. A coupon of 10, no gift card and a cashback of 5 give "10% coupon · 5% cashback".
  const discounts = DISCOUNTS.flatMap(([key, name]) => {
    const percent = toNumberOrNull(row[key]);
    return percent ? `${percent}% ${name}` : [];
  });
  return discounts.join(" · ") || null;
}

/**
 * The order of the checks matters. A loss is "fail" even if the row counts as meeting its target,
 * and a return that isn't negative is "neutral" when there is no target result to judge it by.
 */
export function getProjectedRoiTone({ projected_roi_pct, meets_roi_target }: InventoryRow): Tone {
  const roi = toNumberOrNull(projected_roi_pct);
  if (roi === null) return "unknown";
  if (meets_roi_target === false || roi < 0) return "fail";
  return meets_roi_target ? "pass" : "neutral";
}

/**
 * Applied from top to bottom, each to the result of the one before. The word boundary after "lot"
 * keeps the singular pattern away from "lots". The last pattern also takes the space before the
 * bracket, so "Cost Lots (Finances API)," ends as "buy costs,".
 */
const REPLACEMENTS: [RegExp, string][] = [
  [/\bValue at cost\b/g, STOCK_AT_COST_LABEL],
  [/\bcost (lots|records)\b/gi, "buy costs"],
  [/\bcost lot\b/gi, "buy cost"],
  [/\byour lots\b/gi, "your buy costs"],
  [/\bis listed as Unlisted\b/g, "is listed with the source “Your purchases”"],
  [/\s*\((Orders|Finances|Reports|Listings) API\)/g, ""],
];

/** Rewrites the service's notes in the terms that these pages use. */
export const rewordInventoryNotes = (notes: readonly string[]) =>
  notes
    .filter((note) => !/^\s*sample\b/i.test(note))
    .map((note) =>
      REPLACEMENTS.reduce((text, [pattern, replacement]) => text.replace(pattern, replacement), note),
    );
