/*
 * Splits revenue into costs and profit for a bar, and lists the individual fees. `salesSplitOf`
 * assigns whatever the known figures don't explain to other costs or to credits. Costs and fees
 * may arrive with either sign, because only their absolute amounts are used.
 */
import { sumBy } from "#shared/arithmetic.ts";
import { humanizeLabel, toNumberOrNull } from "#shared/format.ts";

const HALF_CENT = 0.005;

export interface HomeSplitPart {
  key: "fees" | "cogs" | "refunds" | "ads" | "other" | "profit";
  label: string;
  amount: number;
  isPartial?: boolean;
}

export interface HomeSalesSplit {
  revenue: number;
  parts: HomeSplitPart[];
  /** The amount that the full width of the bar represents. */
  base: number;
  /**
   * A positive amount, or null if there's no loss.
   */
  loss: number | null;
  /** Income other than sales, such as reimbursements. */
  credits: number;
}

type SplitInputs = Record<"revenue" | "fees" | "cogs" | "refunds" | "ads" | "profit", number | null> & {
  isCogsPartial: boolean;
};

export function salesSplitOf({
  revenue,
  profit,
  isCogsPartial,
  ...costs
}: SplitInputs): HomeSalesSplit | null {
  // Without positive sales or a known profit, there's nothing meaningful to divide.
  if (revenue === null || revenue <= 0 || profit === null) return null;
  const getCost = (key: keyof typeof costs) => Math.abs(costs[key] ?? 0);
  // An unknown cost counts as 0 and so ends up in the remainder. With sales of 200, known costs of
  // 120 and a profit of 60, 20 remain as other costs. With a profit of 90, the remainder is -10,
  // which becomes credits of 10 and widens the base to 210.
  const remainder =
    revenue - getCost("fees") - getCost("cogs") - getCost("refunds") - getCost("ads") - profit;
  const optionalParts: HomeSplitPart[] = [
    { key: "refunds", label: "Refunds", amount: getCost("refunds") },
    { key: "ads", label: "Advertising", amount: getCost("ads") },
    { key: "other", label: "Other costs", amount: remainder },
  ];
  // Fees and goods stay in the list even at 0, while the optional parts need more than half a
  // cent.
  const parts: HomeSplitPart[] = [
    { key: "fees", label: "Amazon fees", amount: getCost("fees") },
    { key: "cogs", label: "Cost of goods", amount: getCost("cogs"), isPartial: isCogsPartial },
    ...optionalParts.filter(({ amount }) => amount > HALF_CENT),
  ];
  if (profit > 0) parts.push({ key: "profit", label: "Profit", amount: profit, isPartial: isCogsPartial });
  return {
    revenue,
    parts,
    base: Math.max(
      revenue,
      sumBy(parts, ({ amount }) => amount),
    ),
    loss: profit < 0 ? -profit : null,
    credits: remainder < -HALF_CENT ? -remainder : 0,
  };
}

/**
 * Other keys get a label made from the key itself.
 */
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
