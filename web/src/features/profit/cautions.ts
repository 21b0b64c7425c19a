/** Reasons not to buy a profitable product. */
import { formatCurrency, toNumberOrNull } from "#shared/format.ts";

export const UNKNOWN_ELIGIBILITY = "Profitable, but eligibility is unknown";

/** Compares a cost with the Max cost. */
export function costRoom(maxCost: unknown, cost: unknown): { fits: boolean; text: string } | null {
  const [most, paid] = [toNumberOrNull(maxCost), toNumberOrNull(cost)];
  if (most === null || paid === null) return null;
  const amount = formatCurrency(Math.abs(most - paid));
  const fits = paid <= most;
  return { fits, text: fits ? `${amount} of room under max cost` : `${amount} over max cost` };
}
