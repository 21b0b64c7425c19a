import type { Books } from "./books.ts";
import type { Day } from "./days.ts";
import type { CostedLine, Kind } from "./ledger.ts";
import { type Cents, percent } from "./money.ts";
import type { Sku } from "./sku.ts";

const nothing = () => ({
  /** 0 if nothing was posted. */
  lines: 0,
  /**
   * The number of orders. It can be added up over days, but not over products, because an order with two SKUs counts
   * for both.
   */
  orders: 0,
  units: 0,
  refundedUnits: 0,
  withoutCost: 0,
  revenue: 0,
  refunds: 0,
  promotions: 0,
  referral: 0,
  fulfilment: 0,
  storage: 0,
  otherFees: 0,
  advertising: 0,
  reimbursements: 0,
  other: 0,
  /** Money that Amazon holds back and pays out later. It's part of the cash, but not of the profit. */
  reserve: 0,
  cost: 0,
});

/** Counts, and amounts in cents. Amounts have Amazon's sign, except `cost`, which is positive. */
export type Sums = ReturnType<typeof nothing>;

const FIELDS = Object.keys(nothing()) as (keyof Sums)[];

/** Adds up the sums of several days, for example of a week or month. */
export function addUp(parts: Iterable<Sums>): Sums {
  const total = nothing();
  for (const part of parts) for (const field of FIELDS) total[field] += part[field];
  return total;
}

/** The field to which a line's `amount` is added. Sales and refunds have their own fields. */
const FIELD_OF = {
  storage: "storage",
  advertising: "advertising",
  reimbursement: "reimbursements",
  fee: "otherFees",
  other: "other",
  reserve: "reserve",
} satisfies Partial<Record<Kind, keyof Sums>>;

/** Adds each line to the sums at the index that `placeOf` returns. A negative index leaves the line out. */
export function sumLines(
  { ledger }: Books,
  from: Day,
  to: Day,
  places: number,
  placeOf: (line: CostedLine, day: Day) => number,
): Sums[] {
  const all = Array.from({ length: places }, nothing);
  const lastOrder = new Int32Array(places);
  ledger.each(from, to, (line, day) => {
    const place = placeOf(line, day);
    if (place < 0 || line.kind === "cancelled") return;
    const sums = all[place]!;
    sums.lines++;
    sums.referral += line.referral;
    sums.fulfilment += line.fulfilment;
    sums.promotions += line.promotion;
    if (line.kind === "sale") {
      sums.revenue += line.amount;
      sums.units += line.units;
      sums.cost += line.cost;
      sums.withoutCost += line.withoutCost;
      if (line.order && line.order !== lastOrder[place]) sums.orders++;
      lastOrder[place] = line.order;
    } else if (line.kind === "refund") {
      sums.refunds += line.amount;
      sums.refundedUnits += line.units;
    } else {
      sums[FIELD_OF[line.kind]] += line.amount;
    }
  });
  return all;
}

/** Only returns groups with anything posted. Lines without a SKU have the key null. */
export function sumGroups<Key>(
  books: Books,
  from: Day,
  to: Day,
  keyOf: (sku: Sku) => Key,
): Map<Key | null, Sums> {
  const places = new Map<Key | null, number>([[null, 0]]);
  const placeOf = books.skus.map((sku) => {
    const key = keyOf(sku);
    if (!places.has(key)) places.set(key, places.size);
    return places.get(key)!;
  });
  const all = sumLines(books, from, to, places.size, ({ sku }) => placeOf[sku] ?? 0);
  return new Map([...places].flatMap(([key, place]) => (all[place]!.lines ? [[key, all[place]!]] : [])));
}

export interface Figures extends Sums {
  /** Amazon's fees, without advertising. */
  fees: Cents;
  /** The profit before the cost of goods: everything posted except reserves. */
  posted: Cents;
  /** Everything posted, including reserves. */
  cash: Cents;
  /** The profit after all known costs. It's too high unless `withoutCost` is 0. */
  partialProfit: Cents;
  /** Null if the cost of a sold unit is unknown. All figures that depend on the profit are then null too. */
  profit: Cents | null;
  profitPerUnit: Cents | null;
  marginPct: number | null;
  roiPct: number | null;
  averageOrder: Cents | null;
  /** As a percentage of the units sold. */
  refundRatePct: number | null;
  costCoveragePct: number | null;
}

export function figuresOf(sums: Sums): Figures {
  const { revenue, units, orders, cost, withoutCost } = sums;
  const fees = sums.referral + sums.fulfilment + sums.storage + sums.otherFees;
  const posted =
    revenue + sums.refunds + sums.promotions + fees + sums.advertising + sums.reimbursements + sums.other;
  const profit = withoutCost === 0 ? posted - cost : null;
  return {
    ...sums,
    fees,
    posted,
    cash: posted + sums.reserve,
    partialProfit: posted - cost,
    profit,
    profitPerUnit: profit !== null && units ? Math.round(profit / units) : null,
    marginPct: percent(profit, revenue),
    roiPct: percent(profit, cost),
    averageOrder: orders ? Math.round(revenue / orders) : null,
    refundRatePct: percent(sums.refundedUnits, units),
    costCoveragePct: percent(units - withoutCost, units),
  };
}
