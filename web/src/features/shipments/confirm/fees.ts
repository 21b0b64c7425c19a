import type { FeeLine, PricedOption, TransportOption } from "#core/api/records/shipments.ts";
import { roundTo, sum } from "#shared/arithmetic.ts";
import { formatCurrency } from "#shared/format.ts";

/** Returns fees minus discounts for each currency, in order of appearance. */
function feeTotals({ fees, discounts }: PricedOption): Map<string, number> {
  const totals = new Map<string, number>();
  const addFee = (sign: number, { value }: FeeLine) => {
    if (value?.amount == null) return;
    const currency = value.code ?? "USD";
    const total = (totals.get(currency) ?? 0) + sign * value.amount;
    // Remove floating-point noise. Otherwise, equal fees could differ.
    totals.set(currency, roundTo(total, 6));
  };
  for (const fee of fees ?? []) addFee(1, fee);
  for (const discount of discounts ?? []) addFee(-1, discount);
  return totals;
}

export const feeText = (option: PricedOption): string =>
  [...feeTotals(option)]
    .map(([currency, total]) => formatCurrency(total, currency) ?? "Unknown")
    .join(" + ") || "No fee";

/** Adds up the totals of all currencies without converting them. */
export const getTotalFee = (option: PricedOption) => sum([...feeTotals(option).values()]);

/** Adds up what the carriers quoted. Returns null if they quoted no costs. */
export function formatTotalQuote(options: readonly (TransportOption | undefined)[]): string | null {
  const fees = options.map((option) => ({ value: option?.quote?.cost }));
  return getTotalFee({ fees }) > 0 ? feeText({ fees }) : null;
}

/** Returns the cheapest option. If several cost the same, returns the first. */
export const findCheapestOption = <Option extends PricedOption>(
  options: readonly Option[],
): Option | undefined => options.toSorted((a, b) => getTotalFee(a) - getTotalFee(b))[0];
