import type { ProfitResult } from "#core/api/records/calculator.ts";
import type { Decimal } from "#core/api/records/common.ts";
import { formatCurrency, toNumberOrNull } from "#ui/format.ts";

/** The groups in which the costs of a unit are shown, each with its total. */
export const BREAKDOWN_SECTIONS = [
  { key: "amazon_fee", label: "Amazon fees", total: "amazon_fees_total" },
  { key: "landed_cost", label: "Landed cost", total: "landed_cost" },
  { key: "other", label: "Other costs", total: "other_costs_total" },
] as const;

type GroupKey = (typeof BREAKDOWN_SECTIONS)[number]["key"];

const GROUP_INPUTS: Record<GroupKey, readonly string[]> = {
  amazon_fee: ["referral_fee", "fulfillment_fee"],
  landed_cost: ["acquisition_cost"],
  other: [],
};

/** Whether an input of the group is missing; without any lines it isn't empty then, but unknown. */
export const missingInGroup = (group: GroupKey, { missing_inputs }: Pick<ProfitResult, "missing_inputs">) =>
  GROUP_INPUTS[group].some((input) => missing_inputs.includes(input));

/** A cost as something that is taken off. */
export function formatDeduction(cost: Decimal | null): string {
  const amount = Math.abs(toNumberOrNull(cost) ?? 0);
  return `${amount ? "−" : ""}${formatCurrency(amount)}`;
}
