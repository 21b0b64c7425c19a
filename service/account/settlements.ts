/*
 * Cuts the posted books into back-to-back periods of 14 days from FIRST_DAY and gives the payout
 * of each closed one. The end of the closed range and the number of periods both come from
 * countClosed, so they always match.
 */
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

const DAYS = 14;
const DAYS_TO_BANK = 2;

/**
 * A period counts once its last day is posted: through FIRST_DAY + 12 gives 0, through FIRST_DAY +
 * 13 gives 1.
 */
const countClosed = (postedThrough: Day) => Math.max(0, Math.floor((postedThrough + 1 - FIRST_DAY) / DAYS));

/** The last day of the last settlement that has closed. */
export const settledThrough = (postedThrough: Day): Day => FIRST_DAY + countClosed(postedThrough) * DAYS - 1;

/** The closed ones, oldest first. */
export function settlementsOf(books: Books, postedThrough: Day): Settlement[] {
  const placeOf = (_: unknown, day: Day) => Math.floor((day - FIRST_DAY) / DAYS);
  const all = sumLines(books, FIRST_DAY, settledThrough(postedThrough), countClosed(postedThrough), placeOf);
  return all.flatMap((sums, i) => {
    const from = FIRST_DAY + i * DAYS;
    const to = from + DAYS - 1;
    const id = String(20_000_000_000 + from * 104_729);
    // A period without lines is dropped, but the ids of later ones don't shift, because they
    // derive from the start day.
    return sums.lines ? { id, from, to, paid: to + DAYS_TO_BANK, payout: figuresOf(sums).posted } : [];
  });
}
