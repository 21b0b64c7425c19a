import { sumOf } from "#shared/arithmetic.ts";
import type { Books } from "./books.ts";
import type { Day } from "./days.ts";
import type { Cents } from "./money.ts";
import type { Lot, Sku } from "./sku.ts";

export interface Stock {
  /** Available, reserved and inbound. */
  held: number;
  /** The cost of the held units. Null if there is no lot. */
  value: Cents | null;
  /** Held units that the remaining lots don't cover. They're valued at the cost of `lot`. */
  estimatedUnits: number;
  /** The newest lot that isn't dated in the future. Skips free lots, unless all lots were free. */
  lot: Lot | null;
  /** The parts of the lots that haven't been sold, oldest first. The next sale takes from the first. */
  left: Lot[];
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
export function stockOf(sku: Sku, taken: number, today: Day): Stock {
  const held = sku.available + sku.reserved + sku.inbound;
  const lots = sku.lots.filter(({ day }) => day <= today);
  const futureLots = sku.lots.length - lots.length;
  const lot = lots.findLast(isPaid) ?? lots.at(-1) ?? null;
  const left = leftOf(lots, taken);
  let spare = sumOf(left, ({ units }) => units) - held;
  let place = left.length - 1;
  for (; place >= 0 && left[place]!.units <= spare; place--) spare -= left[place]!.units;
  let open = held;
  let value = 0;
  for (; place >= 0 && open > 0; place--) {
    const units = Math.min(open, left[place]!.units);
    value += units * left[place]!.landed;
    open -= units;
  }
  return {
    held,
    value: lot && value + open * lot.landed,
    estimatedUnits: lot ? open : 0,
    lot,
    left,
    futureLots,
  };
}

/** Returns the parts of the lots that remain after `taken` units were sold, oldest first. */
function leftOf(lots: readonly Lot[], taken: number): Lot[] {
  let open = taken;
  return lots.flatMap((lot) => {
    const units = Math.min(open, lot.units);
    open -= units;
    return units < lot.units ? { ...lot, units: lot.units - units } : [];
  });
}

/** Groups the available units by the days since they arrived, newest first. */
export function agesOf({ available, arrivals }: Sku, today: Day): { days: number; units: number }[] {
  const ages = [];
  let open = available;
  for (let i = arrivals.length - 1; i >= 0 && open > 0; i--) {
    const units = Math.min(open, arrivals[i]!.units);
    ages.push({ days: today - arrivals[i]!.day, units });
    open -= units;
  }
  return ages;
}

export interface Pace {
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
export function pacesOf({ skus, ledger, knownThrough: through }: Books, postedThrough: Day): Pace[] {
  const counts = skus.map(() => ({
    units3: 0,
    units7: 0,
    units30: 0,
    units90: 0,
    price: 0,
    fees: 0,
    posted: 0,
  }));
  ledger.each(through - 89, through, ({ kind, sku, order, units, amount, referral, fulfilment }, day) => {
    const count = counts[sku];
    // Postage for an order that the seller ships.
    const isPostage = kind === "other" && order > 0;
    if (!count || !(isPostage || kind === "sale")) return;
    if (day <= postedThrough) {
      count.fees -= referral + fulfilment + (isPostage ? amount : 0);
      count.posted += units;
    }
    if (units === 0) return;
    const age = through - day;
    if (age < 3) count.units3 += units;
    if (age < 7) count.units7 += units;
    if (age < 30) count.units30 += units;
    count.units90 += units;
    count.price = Math.round(amount / units);
  });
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
