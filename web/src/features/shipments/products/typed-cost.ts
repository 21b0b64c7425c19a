import { numberDigits, unclearMoney } from "#ui/controls/typed-number.ts";

/** A product's cost as it travels: "€8.50" is "8.50". Null for what is none. */
export function typedCost(text: string): string | null {
  const cost = numberDigits(text, " ", "¤");
  return Number(cost) < 0 || unclearMoney(text) ? null : cost;
}
