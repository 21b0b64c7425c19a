import { numberDigits, unclearMoney, withoutCurrency } from "#ui/controls/typed-number.ts";

/** Scanned while the caret was still in the field. */
const BARCODE = /^\d{11}/;

/** A product's cost as it travels: "$8.50" is "8.50", where one pays in dollars. Null for what is none. */
export function typedCost(text: string, currency?: string | null): string | null {
  const cost = numberDigits(withoutCurrency(text, currency));
  return Number(cost) < 0 || BARCODE.test(text) || unclearMoney(text) ? null : cost;
}
