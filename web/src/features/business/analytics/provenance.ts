/*
 * Describes how far the posted data reaches, based on the settlement and transaction times in the
 * provenance. One part words this for the reader, and another reduces it to a single calendar day.
 * That day can then be compared with chart buckets to tell which ones lie after the last posting.
 */
import type { ProfitProvenance } from "#core/api/records/business-analytics.ts";
import { formatDateTime, parseServerTime } from "#shared/format.ts";
import { NOTHING_POSTED_IN_PERIOD, PROFIT_SOURCES } from "#ui/money/money.ts";

export const LEDGER_SOURCE_LABELS: Partial<Record<string, string>> = {
  settlement: PROFIT_SOURCES.settlement.label,
  transactions: PROFIT_SOURCES.transactions.label,
  mixed: PROFIT_SOURCES.mixed.label,
  none: NOTHING_POSTED_IN_PERIOD,
};

export function provenanceAsOfText({ settlement_through, transactions_through }: ProfitProvenance): string {
  // A source without a time is dropped, so the text names one source, both, or falls through to
  // the "Nothing posted yet" message.
  const parts = [
    settlement_through && `settlements through ${formatDateTime(settlement_through)}`,
    transactions_through && `transactions through ${formatDateTime(transactions_through)}`,
  ].filter(Boolean);
  return parts.length > 0
    ? `As of your latest sync: ${parts.join(", ")}`
    : "Nothing posted yet: no settlement report or Amazon transactions on file";
}

/** Returns the last posted day in the marketplace's time zone, which the buckets also use. */
export function latestPostedDay(provenance: ProfitProvenance): string | null {
  // Times that aren't finite have to go before Math.max, because a single NaN would make the whole
  // result NaN.
  const timestamps = [provenance.settlement_through, provenance.transactions_through]
    .map((time) => parseServerTime(time ?? ""))
    .filter(Number.isFinite);
  if (timestamps.length === 0) return null;
  const latest = new Date(Math.max(...timestamps));
  try {
    // The Swedish locale formats dates as YYYY-MM-DD.
    return latest.toLocaleDateString("sv", { timeZone: provenance.timezone || "UTC" });
  } catch {
    // toLocaleDateString throws a RangeError for a time zone it doesn't know. The day is then
    // taken in UTC, in the same format.
    return latest.toISOString().slice(0, 10);
  }
}

/**
 * Plain string comparison works because YYYY-MM-DD sorts in date order. The slice cuts off a time
 * part, which would otherwise make the latest day itself compare as later. With no latest day,
 * nothing counts as after it.
 */
export const isAfterLatestPostedDay = (day: string, latestDay: string | null) =>
  latestDay !== null && day.slice(0, 10) > latestDay;
