import type { Decimal } from "#core/api/records/common.ts";
import { formatCurrency, toNumberOrNull } from "#shared/format.ts";

/** The groups of costs in a profit breakdown. */
export const BREAKDOWN_SECTIONS = [
  { key: "amazon_fee", label: "Amazon fees", total: "amazon_fees_total" },
  { key: "landed_cost", label: "Landed cost", total: "landed_cost" },
  { key: "other", label: "Other costs", total: "other_costs_total" },
] as const;

export const lacksFees = (missing: readonly string[]): boolean =>
  missing.includes("referral_fee") || missing.includes("fulfillment_fee");

/** Formats a cost as a negative amount. */
export function formatDeduction(cost: Decimal | null): string {
  const amount = Math.abs(toNumberOrNull(cost) ?? 0);
  return `${amount ? "−" : ""}${formatCurrency(amount)}`;
}
