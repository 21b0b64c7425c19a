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
export type Kind = (typeof KINDS)[number];

/** One posting. Amounts have Amazon's sign: charges are negative. */
export interface Line {
  kind: Kind;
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
  withoutCost: number;
}

export const NO_SKU = -1;

/** Creates a line that only has a kind, an amount and, optionally, a SKU. */
export const charge = (kind: Kind, amount: Cents, sku = NO_SKU): Line => ({
  kind,
  sku,
  order: 0,
  units: 0,
  amount,
  referral: 0,
  fulfilment: 0,
  promotion: 0,
});

/** How many numbers a line takes up: one for each field of `CostedLine`, in the same order. */
const WIDTH = 10;
const SALE = KINDS.indexOf("sale");

/** All lines, as one typed array per day. Objects would take eight times as much memory. */
export class Ledger {
  readonly #days: (Int32Array | undefined)[] = [];

  add(day: Day, lines: readonly Line[]): void {
    const before = this.#days[day - FIRST_DAY] ?? [];
    const cells = new Int32Array(before.length + lines.length * WIDTH);
    cells.set(before);
    let at = before.length;
    for (const line of lines) {
      cells[at] = KINDS.indexOf(line.kind);
      cells[at + 1] = line.sku;
      cells[at + 2] = line.order;
      cells[at + 3] = line.units;
      cells[at + 4] = line.amount;
      cells[at + 5] = line.referral;
      cells[at + 6] = line.fulfilment;
      cells[at + 7] = line.promotion;
      at += WIDTH;
    }
    this.#days[day - FIRST_DAY] = cells;
  }

  firstDay(): Day | null {
    const offset = this.#days.findIndex((cells) => cells?.length);
    return offset < 0 ? null : FIRST_DAY + offset;
  }

  /**
   * Visits the lines of these days, oldest first. `line` is always the same object with new values, so don't keep it.
   */
  each(from: Day, to: Day, visit: (line: CostedLine, day: Day) => void): void {
    const line = { ...charge("other", 0), cost: 0, withoutCost: 0 };
    const last = Math.min(to, FIRST_DAY + this.#days.length - 1);
    for (let day = Math.max(from, FIRST_DAY); day <= last; day++) {
      const cells = this.#days[day - FIRST_DAY];
      for (let at = 0; cells && at < cells.length; at += WIDTH) {
        line.kind = KINDS[cells[at]!]!;
        line.sku = cells[at + 1]!;
        line.order = cells[at + 2]!;
        line.units = cells[at + 3]!;
        line.amount = cells[at + 4]!;
        line.referral = cells[at + 5]!;
        line.fulfilment = cells[at + 6]!;
        line.promotion = cells[at + 7]!;
        line.cost = cells[at + 8]!;
        line.withoutCost = cells[at + 9]!;
        visit(line, day);
      }
    }
  }

  /**
   * Assigns a cost to every sale. Uses up the oldest lots first, but never lots dated after the sale. Returns how many
   * units of each SKU's lots have been sold, by SKU index.
   */
  cost(skus: readonly { lots: readonly { day: Day; units: number; landed: Cents }[] }[]): Int32Array {
    const all = new Int32Array(skus.length);
    const place = new Int32Array(skus.length);
    const taken = new Int32Array(skus.length);
    for (const [offset, cells] of this.#days.entries()) {
      for (let at = 0; cells && at < cells.length; at += WIDTH) {
        if (cells[at] !== SALE) continue;
        const sku = cells[at + 1]!;
        let open = cells[at + 3]!;
        let cost = 0;
        while (open > 0 && sku !== NO_SKU) {
          const lot = skus[sku]!.lots[place[sku]!];
          if (!lot || lot.day > FIRST_DAY + offset) break;
          const units = Math.min(open, lot.units - taken[sku]!);
          cost += units * lot.landed;
          open -= units;
          taken[sku]! += units;
          if (taken[sku] === lot.units) {
            place[sku]!++;
            taken[sku] = 0;
          }
        }
        if (sku !== NO_SKU) all[sku]! += cells[at + 3]! - open;
        cells[at + 8] = cost;
        cells[at + 9] = open;
      }
    }
    return all;
  }
}
