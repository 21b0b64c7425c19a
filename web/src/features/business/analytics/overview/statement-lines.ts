import type { ProfitFigures } from "#core/api/records/business-analytics.ts";
import { formatInteger, toNumberOrNull } from "#shared/format.ts";

type Cents = number | null;

function cents(amount: unknown): Cents {
  const number = toNumberOrNull(amount);
  return number === null ? null : Math.round(number * 100);
}

/** Returns null if any part is unknown. */
function knownSum(...parts: Cents[]): Cents {
  return parts.reduce((sum, part) => (sum === null || part === null ? null : sum + part), 0);
}

const negated = (amount: Cents) => amount && -amount;
const textOf = (amount: Cents) => (amount === null ? null : (amount / 100).toFixed(2));

interface LineDefinition {
  id: string;
  label: string;
  kind: "income" | "cost" | "detail" | "subtotal";
  value: (figures: ProfitFigures) => Cents;
  remark?: (figures: ProfitFigures) => { note: string; partial?: true } | false;
  /** Hides the line if its amount is zero or unknown in both periods. */
  optional?: true;
}

const bySubtype: LineDefinition["remark"] = ({ fees }) =>
  fees.subtypes_complete === false && {
    partial: true,
    note: "Some fees came without a subtype; the subtype lines may be understated.",
  };

const STATEMENT_LINES: LineDefinition[] = [
  { id: "revenue", label: "Revenue", kind: "income", value: (it) => cents(it.revenue) },
  { id: "refunds", label: "Refunds", kind: "cost", value: (it) => cents(it.refunds) },
  { id: "fees_total", label: "Amazon fees", kind: "cost", value: (it) => cents(it.fees.total) },
  {
    id: "fees_referral",
    label: "Referral",
    kind: "detail",
    value: (it) => cents(it.fees.referral),
    remark: bySubtype,
  },
  {
    id: "fees_fba",
    label: "FBA fulfillment",
    kind: "detail",
    value: (it) => cents(it.fees.fba_fulfillment),
    remark: bySubtype,
  },
  {
    id: "fees_storage",
    label: "Storage",
    kind: "detail",
    value: (it) => cents(it.fees.storage),
    remark: bySubtype,
  },
  {
    id: "fees_other",
    label: "Other Amazon fees",
    kind: "detail",
    value: ({ fees }) => knownSum(cents(fees.closing), cents(fees.other), cents(fees.unclassified)),
    remark: () => ({ note: "Closing fees, subscription, other Amazon fees and fees without a subtype." }),
  },
  {
    id: "ad_spend",
    label: "Ad spend",
    kind: "cost",
    value: (it) => (it.ad_spend == null ? null : cents(it.fees.advertising)),
    remark: (it) =>
      it.ad_spend == null && {
        note: "Unknown: no advertising charges reported (Amazon Ads isn't connected).",
      },
  },
  {
    id: "promotions",
    label: "Promotions",
    kind: "cost",
    value: (it) => cents(it.promotions),
    optional: true,
  },
  {
    id: "reimbursements",
    label: "Reimbursements",
    kind: "income",
    value: (it) => cents(it.reimbursements),
    optional: true,
  },
  {
    id: "other",
    label: "Other posted amounts",
    kind: "income",
    value: (it) => cents(it.other),
    optional: true,
  },
  {
    id: "profit_before_cogs",
    label: "Profit before cost of goods",
    kind: "subtotal",
    value: (it) => cents(it.profit_before_cogs),
  },
  {
    id: "cogs",
    label: "Cost of goods",
    kind: "cost",
    value: (it) => negated(cents(it.cogs)),
    remark: ({ cogs_complete, missing_cost_units: units }) =>
      cogs_complete === false && {
        partial: true,
        note: `${formatInteger(units) ?? "Some"} sold ${Number(units) === 1 ? "unit has" : "units have"} no buy cost, so cost of goods is understated.`,
      },
  },
];

export interface StatementLine extends Pick<LineDefinition, "id" | "label" | "kind"> {
  value: string | null;
  change: string | null;
  /** The share of the revenue, in percent. */
  share: number | null;
  partial?: boolean;
  note?: string;
}

export function buildStatementLines(totals: ProfitFigures, before: ProfitFigures | null): StatementLine[] {
  const revenue = cents(totals.revenue);
  return STATEMENT_LINES.flatMap(({ value: pick, remark, optional, ...line }) => {
    const value = pick(totals);
    const previous = before ? pick(before) : null;
    if (optional && !value && !previous) return [];
    return {
      ...line,
      value: textOf(value),
      change: textOf(knownSum(value, negated(previous))),
      share: value === null || !revenue ? null : Math.abs(value / revenue) * 100,
      ...remark?.(totals),
    };
  });
}
