import { sumBy } from "#shared/arithmetic.ts";
import type { Books } from "./books.ts";
import type { Day } from "./days.ts";
import type { Cents } from "./money.ts";
import type { Lot, Sku } from "./sku.ts";

export interface Stock {
  /** Available, reserved and inbound. */
  totalUnits: number;
  /** The cost of the held units. Null if there is no lot. */
  value: Cents | null;
  /** Held units that the remaining lots don't cover. They're valued at the cost of `lot`. */
  estimatedUnits: number;
  /** The newest lot that isn't dated in the future. Skips free lots, unless all lots were free. */
  lot: Lot | null;
  /** The parts of the lots that haven't been sold, oldest first. The next sale takes from the first. */
  remainingLots: Lot[];
  futureLots: number;
}

/**
 * Whether the units were paid for. Suppliers sometimes add free units, which don't show what the next ones will cost.
 */
export const isPaid = ({ landed, extra }: Lot) => landed > extra;

/**
 * The oldest units are sold first, so the held units are valued from the newest lot backward. If the older lots cover
 * all held units, the newest lot can't have arrived yet and is skipped.
 */
export function calculateStock(sku: Sku, soldUnits: number, today: Day): Stock {
  const totalUnits = sku.available + sku.reserved + sku.inbound;
  const boughtLots = sku.lots.filter(({ day }) => day <= today);
  const futureLots = sku.lots.length - boughtLots.length;
  const lot = boughtLots.findLast(isPaid) ?? boughtLots.at(-1) ?? null;
  const remainingLots = getRemainingLots(boughtLots, soldUnits);
  const { value, uncoveredUnits } = valueUnits(totalUnits, dropSurplusLots(remainingLots, totalUnits));
  return {
    totalUnits,
    value: lot && value + uncoveredUnits * lot.landed,
    estimatedUnits: lot ? uncoveredUnits : 0,
    lot,
    remainingLots,
    futureLots,
  };
}

/** Returns the parts of the lots that remain after `soldUnits` units were sold, oldest first. */
function getRemainingLots(lots: readonly Lot[], soldUnits: number): Lot[] {
  let remainingUnits = soldUnits;
  return lots.flatMap((lot) => {
    const units = Math.min(remainingUnits, lot.units);
    remainingUnits -= units;
    return units < lot.units ? { ...lot, units: lot.units - units } : [];
  });
}

/** Drops the newest lots if the older ones cover all held units. */
function dropSurplusLots(lots: readonly Lot[], heldUnits: number): Lot[] {
  let surplusUnits = sumBy(lots, ({ units }) => units) - heldUnits;
  const arrivedLots = [...lots];
  while (arrivedLots.length > 0 && arrivedLots.at(-1)!.units <= surplusUnits)
    surplusUnits -= arrivedLots.pop()!.units;
  return arrivedLots;
}

/** Adds up what the units cost, from the newest lot backward. */
function valueUnits(totalUnits: number, lots: readonly Lot[]): { value: Cents; uncoveredUnits: number } {
  let uncoveredUnits = totalUnits;
  let value = 0;
  for (const lot of lots.toReversed()) {
    const units = Math.min(uncoveredUnits, lot.units);
    value += units * lot.landed;
    uncoveredUnits -= units;
  }
  return { value, uncoveredUnits };
}

/** Groups the available units by the days since they arrived, newest first. */
export function getStockAges({ available, arrivals }: Sku, today: Day): { days: number; units: number }[] {
  const ages = [];
  let remainingUnits = available;
  for (let i = arrivals.length - 1; i >= 0 && remainingUnits > 0; i--) {
    const units = Math.min(remainingUnits, arrivals[i]!.units);
    ages.push({ days: today - arrivals[i]!.day, units });
    remainingUnits -= units;
  }
  return ages;
}

export interface SalesPace {
  /** Units ordered in the last 3 full days, posted or not. The next fields cover 7, 30 and 90 days. */
  units3: number;
  units7: number;
  units30: number;
  units90: number;
  /**
   * The average number of units sold per day, weighted over these four periods. Null if there was no sale in 90 days.
   */
  perDay: number | null;
  /** The price of a unit in the latest order of the last 90 days. */
  lastPrice: Cents | null;
  /**
   * Referral and fulfillment fees, or postage, per unit sold in the last 90 days, as a positive amount. Only includes
   * posted sales.
   */
  feesPerUnit: Cents | null;
}

/** Returns the pace of each SKU, by SKU index. */
export function calculateSalesPaces(
  { skus, ledger, lastKnownDay: lastDay }: Books,
  lastPostedDay: Day,
): SalesPace[] {
  const counts = skus.map(() => ({
    units3: 0,
    units7: 0,
    units30: 0,
    units90: 0,
    price: 0,
    fees: 0,
    posted: 0,
  }));
  ledger.forEachLine(
    lastDay - 89,
    lastDay,
    ({ kind, sku, order, units, amount, referral, fulfilment }, day) => {
      const count = counts[sku];
      // Postage for an order that the seller ships.
      const isPostage = kind === "other" && order > 0;
      if (!count || !(isPostage || kind === "sale")) return;
      if (day <= lastPostedDay) {
        count.fees -= referral + fulfilment + (isPostage ? amount : 0);
        count.posted += units;
      }
      if (units === 0) return;
      const age = lastDay - day;
      if (age < 3) count.units3 += units;
      if (age < 7) count.units7 += units;
      if (age < 30) count.units30 += units;
      count.units90 += units;
      count.price = Math.round(amount / units);
    },
  );
  return counts.map(({ price, fees, posted, ...units }) => {
    const { units3, units7, units30, units90 } = units;
    const perDay = (0.1 * units3) / 3 + (0.2 * units7) / 7 + (0.4 * units30) / 30 + (0.3 * units90) / 90;
    return {
      ...units,
      perDay: perDay || null,
      lastPrice: units90 ? price : null,
      feesPerUnit: posted ? Math.round(fees / posted) : null,
    };
  });
}
