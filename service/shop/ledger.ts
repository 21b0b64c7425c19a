import { type Day, FIRST_DAY } from "./days.ts";
import type { Cents } from "./money.ts";

const KINDS = [
  "sale",
  "refund",
  "cancelled",
  "storage",
  "advertising",
  "reimbursement",
  "fee",
  "other",
  "reserve",
] as const;
export type LineKind = (typeof KINDS)[number];

/** One posting. Amounts have Amazon's sign: charges are negative. */
export interface Line {
  kind: LineKind;
  /** The SKU's index, or `NO_SKU`. */
  sku: number;
  /** The order's number, or 0. Sales of the same order are stored one after another. */
  order: number;
  units: number;
  amount: Cents;
  referral: Cents;
  fulfilment: Cents;
  promotion: Cents;
}

export interface CostedLine extends Line {
  /** The cost of the units sold, as a positive number. */
  cost: Cents;
  /** Units sold that no lot covers. */
  unitsWithoutCost: number;
}

export const NO_SKU = -1;

/** Creates a line that only has a kind, an amount and, optionally, a SKU. */
export const createLine = (kind: LineKind, amount: Cents, sku = NO_SKU): Line => ({
  kind,
  sku,
  order: 0,
  units: 0,
  amount,
  referral: 0,
  fulfilment: 0,
  promotion: 0,
});

/** The offset of each field within a line. */
const [KIND, SKU, ORDER, UNITS, AMOUNT, REFERRAL, FULFILMENT, PROMOTION, COST, UNITS_WITHOUT_COST] = [
  0, 1, 2, 3, 4, 5, 6, 7, 8, 9,
];

/** How many numbers a line takes up. */
const LINE_WIDTH = 10;
const SALE = KINDS.indexOf("sale");

/** All lines, as one typed array per day. Objects would take eight times as much memory. */
export class Ledger {
  readonly #days: (Int32Array | undefined)[] = [];

  add(day: Day, lines: readonly Line[]): void {
    const previousCells = this.#days[day - FIRST_DAY] ?? [];
    const cells = new Int32Array(previousCells.length + lines.length * LINE_WIDTH);
    cells.set(previousCells);
    let position = previousCells.length;
    for (const line of lines) {
      cells[position + KIND] = KINDS.indexOf(line.kind);
      cells[position + SKU] = line.sku;
      cells[position + ORDER] = line.order;
      cells[position + UNITS] = line.units;
      cells[position + AMOUNT] = line.amount;
      cells[position + REFERRAL] = line.referral;
      cells[position + FULFILMENT] = line.fulfilment;
      cells[position + PROMOTION] = line.promotion;
      position += LINE_WIDTH;
    }
    this.#days[day - FIRST_DAY] = cells;
  }

  getFirstDay(): Day | null {
    const offset = this.#days.findIndex((cells) => cells?.length);
    return offset < 0 ? null : FIRST_DAY + offset;
  }

  /**
   * Visits the lines of these days, oldest first. `line` is always the same object with new values, so don't keep it.
   */
  forEachLine(from: Day, to: Day, visit: (line: CostedLine, day: Day) => void): void {
    const line = { ...createLine("other", 0), cost: 0, unitsWithoutCost: 0 };
    const last = Math.min(to, FIRST_DAY + this.#days.length - 1);
    for (let day = Math.max(from, FIRST_DAY); day <= last; day++) {
      const cells = this.#days[day - FIRST_DAY];
      for (let position = 0; cells && position < cells.length; position += LINE_WIDTH) {
        line.kind = KINDS[cells[position + KIND]!]!;
        line.sku = cells[position + SKU]!;
        line.order = cells[position + ORDER]!;
        line.units = cells[position + UNITS]!;
        line.amount = cells[position + AMOUNT]!;
        line.referral = cells[position + REFERRAL]!;
        line.fulfilment = cells[position + FULFILMENT]!;
        line.promotion = cells[position + PROMOTION]!;
        line.cost = cells[position + COST]!;
        line.unitsWithoutCost = cells[position + UNITS_WITHOUT_COST]!;
        visit(line, day);
      }
    }
  }

  /**
   * Assigns a cost to every sale. Uses up the oldest lots first, but never lots dated after the sale. Returns how many
   * units of each SKU's lots have been sold, by SKU index.
   */
  assignCosts(skus: readonly { lots: readonly { day: Day; units: number; landed: Cents }[] }[]): Int32Array {
    const soldUnits = new Int32Array(skus.length);
    const lotIndexes = new Int32Array(skus.length);
    const unitsTakenFromLot = new Int32Array(skus.length);
    for (const [offset, cells] of this.#days.entries()) {
      for (let position = 0; cells && position < cells.length; position += LINE_WIDTH) {
        if (cells[position + KIND] !== SALE) continue;
        const sku = cells[position + SKU]!;
        let remainingUnits = cells[position + UNITS]!;
        let cost = 0;
        while (remainingUnits > 0 && sku !== NO_SKU) {
          const lot = skus[sku]!.lots[lotIndexes[sku]!];
          if (!lot || lot.day > FIRST_DAY + offset) break;
          const units = Math.min(remainingUnits, lot.units - unitsTakenFromLot[sku]!);
          cost += units * lot.landed;
          remainingUnits -= units;
          unitsTakenFromLot[sku]! += units;
          if (unitsTakenFromLot[sku] === lot.units) {
            lotIndexes[sku]!++;
            unitsTakenFromLot[sku] = 0;
          }
        }
        if (sku !== NO_SKU) soldUnits[sku]! += cells[position + UNITS]! - remainingUnits;
        cells[position + COST] = cost;
        cells[position + UNITS_WITHOUT_COST] = remainingUnits;
      }
    }
    return soldUnits;
  }
}
