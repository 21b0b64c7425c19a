/** Reasons not to buy a profitable product. */
import { formatCurrency, toNumberOrNull } from "#shared/format.ts";

export const UNKNOWN_ELIGIBILITY = "Profitable, but eligibility is unknown";

/** Compares a cost with the Max cost. */
export function compareWithMaxCost(
  maxCost: unknown,
  cost: unknown,
): { isWithinMaxCost: boolean; text: string } | null {
  const [maxAmount, costAmount] = [toNumberOrNull(maxCost), toNumberOrNull(cost)];
  if (maxAmount === null || costAmount === null) return null;
  const amount = formatCurrency(Math.abs(maxAmount - costAmount));
  const isWithinMaxCost = costAmount <= maxAmount;
  return {
    isWithinMaxCost,
    text: isWithinMaxCost ? `${amount} of room under max cost` : `${amount} over max cost`,
  };
}
