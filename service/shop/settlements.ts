/*
 * Divides the days from `FIRST_DAY` into consecutive 14-day settlements and derives each payout
 * from the ledger. Closed periods are summed in one pass, then the uploaded amounts are
 * subtracted, and periods with nothing but uploaded lines are dropped. IDs are computed from the
 * start day, so `isFromAmazon` can reverse the formula without a lookup; both must change
 * together.
 */
import type { Books } from "./books.ts";
import { type Day, FIRST_DAY } from "./days.ts";
import type { Cents } from "./money.ts";
import { calculateFigures, sumLines } from "./sums.ts";

export interface Settlement {
  id: string;
  from: Day;
  to: Day;
  paid: Day;
  /** The sum of its lines. */
  payout: Cents;
}

const FIRST_ID = 20_000_000_000;
const IDS_PER_DAY = 104_729;

const SETTLEMENT_DAYS = 14;
const DAYS_TO_BANK = 2;

/**
 * A period counts once its 14th day is posted: `FIRST_DAY + 12` gives 0, `FIRST_DAY + 13` gives 1.
 */
const countClosedSettlements = (lastPostedDay: Day) =>
  Math.max(0, Math.floor((lastPostedDay + 1 - FIRST_DAY) / SETTLEMENT_DAYS));

/** The last day of the latest closed settlement. */
export const getLastSettledDay = (lastPostedDay: Day): Day =>
  FIRST_DAY + countClosedSettlements(lastPostedDay) * SETTLEMENT_DAYS - 1;

/** Whether Amazon provides this settlement, or will once its last days are posted. */
export function isFromAmazon({ hasAmazon, lastDay, lastAmazonDay }: Books, id: string): boolean {
  // Other IDs give a fraction, a day off the 14-day grid or NaN, which all fail the checks below.
  const startDay = (Number(id) - FIRST_ID) / IDS_PER_DAY;
  const lastSettledDay = getLastSettledDay(Math.min(lastDay, lastAmazonDay));
  const isClosed = startDay >= FIRST_DAY && startDay <= lastSettledDay;
  return hasAmazon && isClosed && (startDay - FIRST_DAY) % SETTLEMENT_DAYS === 0;
}

/** The closed settlements that Amazon provided, oldest first. The payouts of uploaded settlements are in `deposits`. */
export function getSettlements(books: Books, lastPostedDay: Day): Settlement[] {
  // Days 0 to 13 after `FIRST_DAY` give index 0, day 14 gives 1.
  const getIndex = (_: unknown, day: Day) => Math.floor((day - FIRST_DAY) / SETTLEMENT_DAYS);
  const sumsBySettlement = sumLines(
    books,
    FIRST_DAY,
    getLastSettledDay(lastPostedDay),
    countClosedSettlements(lastPostedDay),
    getIndex,
  );
  return sumsBySettlement.flatMap((sums, i) => {
    const from = FIRST_DAY + i * SETTLEMENT_DAYS;
    const to = from + SETTLEMENT_DAYS - 1;
    const uploaded = sumUploads(books, from, to);
    // Compares counts because amounts can cancel out to zero.
    const hasAmazonLines = sums.lines !== uploaded.lines;
    if (!hasAmazonLines) return [];
    // `cash` includes reserves, unlike the profit.
    const payout = calculateFigures(sums).cash - uploaded.cash;
    return { id: String(FIRST_ID + from * IDS_PER_DAY), from, to, paid: to + DAYS_TO_BANK, payout };
  });
}

function sumUploads({ uploads }: Books, from: Day, to: Day): { lines: number; cash: Cents } {
  const total = { lines: 0, cash: 0 };
  for (let day = from; day <= to; day++) {
    const upload = uploads.get(day);
    if (!upload) continue;
    total.lines += upload.lines;
    total.cash += upload.cash;
  }
  return total;
}
