import { getAmbiguityError, normalizeNumber, removeCurrency } from "#ui/controls/typed-number.ts";

/** Matches a barcode that was scanned while the field had the focus. */
const BARCODE = /^\d{11}/;

/**
 * Parses a typed cost: "$1,045.50" becomes "1045.50" if the currency is dollars. Returns null if the text isn't a cost.
 */
export function parseCost(text: string, currency?: string | null): string | null {
  const cost = normalizeNumber(removeCurrency(text, currency), ",");
  return Number(cost) < 0 || BARCODE.test(text) || getAmbiguityError(text) ? null : cost;
}
