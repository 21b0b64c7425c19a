import { sumOf } from "#ui/arithmetic.ts";
import type { Books, Shown } from "./books.ts";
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
export function leftOf(lots: readonly Lot[], taken: number): Lot[] {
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

const RATES = [
  { name: "units3", days: 3, weight: 0.1 },
  { name: "units7", days: 7, weight: 0.2 },
  { name: "units30", days: 30, weight: 0.4 },
  { name: "units90", days: 90, weight: 0.3 },
] as const;

/** A single order stands for at least so many days: it makes no pace. */
const LEAST_DAYS = 14;

/**
 * Of the newest 90 days on which buyers could have had it, looked for in half a year: their number, that of those
 * without a gap up to now, and the first. With less, the pace of what has run out rises while the shelf stands empty.
 * Without an offer nobody can tell.
 */
function daysOnOffer({ offer }: Sku, { days, prices }: Shown, through: Day) {
  const found = { onOffer: 0, unbroken: 0, since: through };
  let place = days.length - 1;
  for (let day = through; day > through - 180 && found.onOffer < 90; day--) {
    while (place > 0 && days[place]! > day) place--;
    if (offer && !(days[place]! <= day && prices[place]! > 0)) continue;
    if (found.unbroken === through - day) found.unbroken++;
    found.onOffer++;
    found.since = day;
  }
  return found;
}

type Sold = Record<
  (typeof RATES)[number]["name"] | "onOffer" | "unbroken" | "units" | "orders" | "soldDays",
  number
>;

/**
 * A rate with a day without stock gives way to that of all the days on offer, and so does each while the shelf is empty:
 * the last sales before that are more than usual.
 */
function paceOf({ offer, available }: Sku, sold: Sold): number {
  const isOut = offer !== null && available === 0;
  // Sales from reports may be from before the offer.
  const usual = sold.units / Math.max(sold.onOffer, sold.soldDays, LEAST_DAYS / sold.orders);
  return sumOf(
    RATES,
    ({ name, days, weight }) => weight * (sold.unbroken >= days && !isOut ? sold[name] / days : usual),
  );
}

/** By the SKU's index. */
export function pacesOf({ skus, shown, ledger, knownThrough: through }: Books, postedThrough: Day): Pace[] {
  const first = through - 89;
  const counts = skus.map((sku, index) => {
    const { since, ...days } = daysOnOffer(sku, shown[index]!, through);
    return {
      ...days,
      since: Math.min(first, since),
      units: 0,
      orders: 0,
      soldDays: 0,
      lastSold: 0,
      units3: 0,
      units7: 0,
      units30: 0,
      units90: 0,
      price: 0,
      fees: 0,
      posted: 0,
    };
  });
  ledger.each(through - 179, through, ({ kind, sku, order, units, amount, referral, fulfilment }, day) => {
    const count = counts[sku];
    // The label of an order that the seller sends.
    const isPostage = kind === "other" && order > 0;
    if (!count || day < count.since || !(isPostage || kind === "sale")) return;
    if (day <= postedThrough && day >= first) {
      count.fees -= referral + fulfilment + (isPostage ? amount : 0);
      count.posted += units;
    }
    if (units === 0) return;
    const age = through - day;
    if (age < 3) count.units3 += units;
    if (age < 7) count.units7 += units;
    if (age < 30) count.units30 += units;
    if (age < 90) count.units90 += units;
    count.units += units;
    count.orders++;
    if (day !== count.lastSold) count.soldDays++;
    count.lastSold = day;
    count.price = Math.round(amount / units);
  });
  return counts.map((sold, index) => {
    const { units3, units7, units30, units90, price, fees, posted } = sold;
    const sku = skus[index]!;
    const perDay = units90 ? paceOf(sku, sold) : null;
    return {
      units3,
      units7,
      units30,
      units90,
      perDay,
      lastPrice: units90 ? price : null,
      feesPerUnit: posted ? Math.round(fees / posted) : null,
    };
  });
}
