import type { Books } from "./books.ts";
import type { Day } from "./days.ts";
import type { CostedLine, LineKind } from "./ledger.ts";
import { type Cents, getPercent } from "./money.ts";
import type { Sku } from "./sku.ts";

const createEmptySums = () => ({
  /** 0 if nothing was posted. */
  lines: 0,
  /**
   * The number of orders. It can be added up over days, but not over products, because an order with two SKUs counts
   * for both.
   */
  orders: 0,
  units: 0,
  refundedUnits: 0,
  unitsWithoutCost: 0,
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
export type Sums = ReturnType<typeof createEmptySums>;

const FIELDS = Object.keys(createEmptySums()) as (keyof Sums)[];

/** Adds up the sums of several days, for example of a week or month. */
export function addSums(parts: Iterable<Sums>): Sums {
  const total = createEmptySums();
  for (const part of parts) for (const field of FIELDS) total[field] += part[field];
  return total;
}

/** The field to which a line's `amount` is added. Sales and refunds have their own fields. */
const FIELD_BY_KIND = {
  storage: "storage",
  advertising: "advertising",
  reimbursement: "reimbursements",
  fee: "otherFees",
  other: "other",
  reserve: "reserve",
} satisfies Partial<Record<LineKind, keyof Sums>>;

/** The group index of lines to leave out. */
export const NO_GROUP = -1;

/** Adds each line to the sums at the index that `getGroupIndex` returns. */
export function sumLines(
  { ledger }: Books,
  from: Day,
  to: Day,
  groupCount: number,
  getGroupIndex: (line: CostedLine, day: Day) => number,
): Sums[] {
  const groups = Array.from({ length: groupCount }, createEmptySums);
  const lastOrder = new Int32Array(groupCount);
  ledger.forEachLine(from, to, (line, day) => {
    const groupIndex = getGroupIndex(line, day);
    if (groupIndex === NO_GROUP || line.kind === "cancelled") return;
    const sums = groups[groupIndex]!;
    sums.lines++;
    sums.referral += line.referral;
    sums.fulfilment += line.fulfilment;
    sums.promotions += line.promotion;
    if (line.kind === "sale") {
      sums.revenue += line.amount;
      sums.units += line.units;
      sums.cost += line.cost;
      sums.unitsWithoutCost += line.unitsWithoutCost;
      if (line.order && line.order !== lastOrder[groupIndex]) sums.orders++;
      lastOrder[groupIndex] = line.order;
    } else if (line.kind === "refund") {
      sums.refunds += line.amount;
      sums.refundedUnits += line.units;
    } else {
      sums[FIELD_BY_KIND[line.kind]] += line.amount;
    }
  });
  return groups;
}

/** Only returns groups with anything posted. Lines without a SKU have the key null. */
export function sumGroups<Key>(
  books: Books,
  from: Day,
  to: Day,
  getKey: (sku: Sku) => Key,
): Map<Key | null, Sums> {
  const groupWithoutSku = 0;
  const indexByKey = new Map<Key | null, number>([[null, groupWithoutSku]]);
  const indexBySku = books.skus.map((sku) => {
    const key = getKey(sku);
    if (!indexByKey.has(key)) indexByKey.set(key, indexByKey.size);
    return indexByKey.get(key)!;
  });
  const groups = sumLines(books, from, to, indexByKey.size, ({ sku }) => indexBySku[sku] ?? groupWithoutSku);
  const sumsByKey = new Map<Key | null, Sums>();
  for (const [key, index] of indexByKey) {
    const sums = groups[index]!;
    if (sums.lines > 0) sumsByKey.set(key, sums);
  }
  return sumsByKey;
}

export interface Figures extends Sums {
  /** Amazon's fees, without advertising. */
  fees: Cents;
  /** The profit before the cost of goods: everything posted except reserves. */
  posted: Cents;
  /** Everything posted, including reserves. */
  cash: Cents;
  /** The profit after all known costs. It's too high unless `unitsWithoutCost` is 0. */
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

export function calculateFigures(sums: Sums): Figures {
  const { revenue, units, orders, cost, unitsWithoutCost } = sums;
  const fees = sums.referral + sums.fulfilment + sums.storage + sums.otherFees;
  const posted =
    revenue + sums.refunds + sums.promotions + fees + sums.advertising + sums.reimbursements + sums.other;
  const profit = unitsWithoutCost === 0 ? posted - cost : null;
  return {
    ...sums,
    fees,
    posted,
    cash: posted + sums.reserve,
    partialProfit: posted - cost,
    profit,
    profitPerUnit: profit !== null && units ? Math.round(profit / units) : null,
    marginPct: getPercent(profit, revenue),
    roiPct: getPercent(profit, cost),
    averageOrder: orders ? Math.round(revenue / orders) : null,
    refundRatePct: getPercent(sums.refundedUnits, units),
    costCoveragePct: getPercent(units - unitsWithoutCost, units),
  };
}
