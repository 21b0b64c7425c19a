import { sumOf } from "#shared/arithmetic.ts";
import type { Books } from "./books.ts";
import type { Day } from "./days.ts";
import type { Cents } from "./money.ts";
import type { Lot, Sku } from "./sku.ts";

export interface Stock {
  /** Available, reserved and inbound. */
  held: number;
  /** The held units at cost; null without a lot. */
  value: Cents | null;
  /** Held units beyond what is left of the lots, valued at the newest one. */
  estimatedUnits: number;
  /** The newest lot that isn't dated in the future, and isn't free if another was paid. */
  lot: Lot | null;
  /** What no sale has taken of the lots so far, oldest first: the next sale takes the first. */
  left: Lot[];
  futureLots: number;
}

/** Free units, as a supplier adds them, say nothing of what the next ones cost. */
export const isPaid = ({ landed, extra }: Lot) => landed > extra;

/**
 * The oldest units are sold first, so those held are valued from the newest lot backwards: the newest of which any can
 * have come, as what is left of the older ones doesn't cover all that is held.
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

/** What is left of purchases once so many units have been taken, the oldest first. */
function leftOf(lots: readonly Lot[], taken: number): Lot[] {
  let open = taken;
  return lots.flatMap((lot) => {
    const units = Math.min(open, lot.units);
    open -= units;
    return units < lot.units ? { ...lot, units: lot.units - units } : [];
  });
}

/** The available units by the days since they arrived, youngest first. */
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
  /** Units ordered in the last so many whole days, posted or not. */
  units3: number;
  units7: number;
  units30: number;
  units90: number;
  /** The four rates blended; null without a sale in 90 days. */
  perDay: number | null;
  /** Of a unit in the latest order of those days. */
  lastPrice: Cents | null;
  /** Referral and fulfilment fee, or postage, of a unit sold in those days, as far as posted; positive. */
  feesPerUnit: Cents | null;
}

/** By the SKU's index. */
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
    // The label of an order that the seller sends.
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
