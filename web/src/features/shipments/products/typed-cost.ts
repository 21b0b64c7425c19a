import { numberDigits, unclearMoney, withoutCurrency } from "#ui/controls/typed-number.ts";

/** A product's cost as it travels: "$8.50" is "8.50", where one pays in dollars. Null for what is none. */
export function typedCost(text: string, currency?: string | null): string | null {
  const cost = numberDigits(withoutCurrency(text, currency));
  return Number(cost) < 0 || unclearMoney(text) ? null : cost;
}
