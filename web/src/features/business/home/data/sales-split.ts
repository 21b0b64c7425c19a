import { sumOf } from "#shared/arithmetic.ts";
import { humanizeLabel, toNumberOrNull } from "#shared/format.ts";

const HALF_CENT = 0.005;

export interface HomeSplitPart {
  key: "fees" | "cogs" | "refunds" | "ads" | "other" | "profit";
  label: string;
  amount: number;
  partial?: boolean;
}

export interface HomeSalesSplit {
  revenue: number;
  parts: HomeSplitPart[];
  /** The amount that the full width of the bar represents. */
  base: number;
  loss: number | null;
  /** Income other than sales, such as reimbursements. */
  credits: number;
}

type SplitInputs = Record<"revenue" | "fees" | "cogs" | "refunds" | "ads" | "profit", number | null> & {
  cogsPartial: boolean;
};

export function salesSplitOf({
  revenue,
  profit,
  cogsPartial: partial,
  ...costs
}: SplitInputs): HomeSalesSplit | null {
  if (revenue === null || revenue <= 0 || profit === null) return null;
  const size = (key: keyof typeof costs) => Math.abs(costs[key] ?? 0);
  const rest = revenue - size("fees") - size("cogs") - size("refunds") - size("ads") - profit;
  const optional: HomeSplitPart[] = [
    { key: "refunds", label: "Refunds", amount: size("refunds") },
    { key: "ads", label: "Advertising", amount: size("ads") },
    { key: "other", label: "Other costs", amount: rest },
  ];
  const parts: HomeSplitPart[] = [
    { key: "fees", label: "Amazon fees", amount: size("fees") },
    { key: "cogs", label: "Cost of goods", amount: size("cogs"), partial },
    ...optional.filter(({ amount }) => amount > HALF_CENT),
  ];
  if (profit > 0) parts.push({ key: "profit", label: "Profit", amount: profit, partial });
  return {
    revenue,
    parts,
    base: Math.max(
      revenue,
      sumOf(parts, ({ amount }) => amount),
    ),
    loss: profit < 0 ? -profit : null,
    credits: rest < -HALF_CENT ? -rest : 0,
  };
}

const FEE_LINE_LABELS = new Map([
  ["referral", "Referral fees"],
  ["fba_fulfillment", "FBA fulfillment"],
  ["storage", "Storage"],
  ["closing", "Closing fees"],
  ["inbound", "Inbound placement"],
  ["removal", "Removals and disposals"],
  ["other", "Other fees"],
]);

export type HomeFeeLine = ReturnType<typeof feeLinesOf>[number];

/** Returns the fees, largest first. */
export const feeLinesOf = (breakdown?: Record<string, unknown>) =>
  Object.entries(breakdown ?? {})
    .map(([key, amount]) => ({
      key,
      label: FEE_LINE_LABELS.get(key) ?? humanizeLabel(key),
      amount: Math.abs(toNumberOrNull(amount) ?? 0),
    }))
    .filter(({ amount }) => amount > HALF_CENT)
    .sort((a, b) => b.amount - a.amount);
