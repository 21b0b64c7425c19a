import type { Books } from "./books.ts";
import { type Day, FIRST_DAY } from "./days.ts";
import type { Cents } from "./money.ts";
import { figuresOf, sumLines } from "./sums.ts";

export interface Settlement {
  id: string;
  from: Day;
  to: Day;
  paid: Day;
  /** The sum of its lines. */
  payout: Cents;
}

const FIRST_ID = 20_000_000_000;
const IDS_A_DAY = 104_729;

const DAYS = 14;
const DAYS_TO_BANK = 2;

const countClosed = (postedThrough: Day) => Math.max(0, Math.floor((postedThrough + 1 - FIRST_DAY) / DAYS));

/** The last day of the latest closed settlement. */
export const settledThrough = (postedThrough: Day): Day => FIRST_DAY + countClosed(postedThrough) * DAYS - 1;

/** Whether Amazon provides this settlement, or will once its last days are posted. */
export function isOwn({ hasAmazon, through, until }: Books, id: string): boolean {
  const from = (Number(id) - FIRST_ID) / IDS_A_DAY;
  const last = settledThrough(Math.min(through, until));
  return hasAmazon && from >= FIRST_DAY && from <= last && (from - FIRST_DAY) % DAYS === 0;
}

/** The closed settlements that Amazon provided, oldest first. The payouts of uploaded settlements are in `deposits`. */
export function settlementsOf(books: Books, postedThrough: Day): Settlement[] {
  const placeOf = (_: unknown, day: Day) => Math.floor((day - FIRST_DAY) / DAYS);
  const all = sumLines(books, FIRST_DAY, settledThrough(postedThrough), countClosed(postedThrough), placeOf);
  return all.flatMap((sums, i) => {
    const from = FIRST_DAY + i * DAYS;
    const to = from + DAYS - 1;
    let { lines } = sums;
    let payout = figuresOf(sums).cash;
    for (let day = from; day <= to; day++) {
      const uploaded = books.uploads.get(day);
      lines -= uploaded?.lines ?? 0;
      payout -= uploaded?.cash ?? 0;
    }
    return lines
      ? { id: String(FIRST_ID + from * IDS_A_DAY), from, to, paid: to + DAYS_TO_BANK, payout }
      : [];
  });
}
