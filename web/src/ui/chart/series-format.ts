/*
 * Turns numbers into text by their unit, in two levels of detail: in full for tooltips and short
 * for axis ticks. Both functions switch on the unit, treat an absent one as "number", and use the
 * currency for "dollars" alone.
 */
import type { SeriesUnit } from "#core/api/records/keepa.ts";
import {
  formatCompact,
  formatCurrency,
  formatDecimal,
  formatInteger,
  getCurrencySymbol,
} from "#shared/format.ts";

export type { SeriesUnit };

/** Formats a value in full, for tooltips. */
export function formatSeriesValue(value: number, unit: SeriesUnit = "number", currency?: string): string {
  switch (unit) {
    case "dollars":
      return formatCurrency(value, currency) ?? "";
    case "rank":
      return `#${formatInteger(value)}`;
    case "count":
      return formatInteger(value) ?? "";
    case "percent":
      return `${formatDecimal(value)}%`;
    case "rating":
      return formatDecimal(value) ?? "";
    case "number":
      return formatDecimal(value, 2) ?? "";
  }
}

/** Formats a value in a short form, for an axis. Ranks start at 1, so ticks below 1 have no label. */
export function formatAxisTick(value: number, unit: SeriesUnit = "number", currency?: string): string {
  const magnitude = Math.abs(value);
  switch (unit) {
    case "dollars":
      // Tests the magnitude, so that -2500 is shortened just as 2500 is.
      if (magnitude >= 1000) return `${getCurrencySymbol(currency)}${formatCompact(value)}`;
      // Below 1000, a whole amount such as 20 has no decimals, while 2.5 becomes "2.50".
      return `${getCurrencySymbol(currency)}${Number.isInteger(value) ? value : value.toFixed(2)}`;
    case "rank":
      if (value <= 0) return "";
      return `#${magnitude >= 10_000 ? formatCompact(value) : formatInteger(value)}`;
    case "percent":
      return `${value}%`;
    default:
      // Covers counts, ratings and plain numbers.
      return magnitude >= 10_000 ? formatCompact(value) : (formatDecimal(value, 2) ?? "");
  }
}
