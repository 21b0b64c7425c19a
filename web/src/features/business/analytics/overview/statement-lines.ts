/*
 * Turns the profit totals into the lines of the profit and loss statement. A table defines the
 * order of the lines and how each one reads its amount, and the builder applies it to the current
 * and the previous totals. Amounts are whole cents during the calculation and become decimal
 * strings at the end. Null stands for an unknown amount all the way through and is never treated
 * as zero.
 */
import type { ProfitFigures } from "#core/api/records/business-analytics.ts";
import { formatInteger, toNumberOrNull } from "#shared/format.ts";

type Cents = number | null;

function toCents(amount: unknown): Cents {
  const number = toNumberOrNull(amount);
  // Rounding removes floating-point errors: 19.99 * 100 is slightly below 1999 and becomes exactly
  // 1999.
  return number === null ? null : Math.round(number * 100);
}

/** Returns null if any part is unknown. */
function sumOrNull(...parts: Cents[]): Cents {
  // The first null sticks: for 500, null and 20, the result is null rather than 520.
  return parts.reduce((sum, part) => (sum === null || part === null ? null : sum + part), 0);
}

/**
 * Returns null and 0 unchanged, so an unknown amount stays unknown and zero doesn't become -0.
 */
const negate = (amount: Cents) => amount && -amount;
const formatCents = (amount: Cents) => (amount === null ? null : (amount / 100).toFixed(2));

interface LineDefinition {
  id: string;
  label: string;
  kind: "income" | "cost" | "detail" | "subtotal";
  getValue: (figures: ProfitFigures) => Cents;
  getRemark?: (figures: ProfitFigures) => { note: string; partial?: true } | false;
  /** Hides the line if its amount is zero or unknown in both periods. */
  optional?: true;
}

/**
 * Only an explicit false triggers the remark. A missing flag counts as complete.
 */
const getSubtypeRemark: LineDefinition["getRemark"] = ({ fees }) =>
  fees.subtypes_complete === false && {
    partial: true,
    note: "Some fees came without a subtype; the subtype lines may be understated.",
  };

const STATEMENT_LINES: LineDefinition[] = [
  { id: "revenue", label: "Revenue", kind: "income", getValue: (it) => toCents(it.revenue) },
  { id: "refunds", label: "Refunds", kind: "cost", getValue: (it) => toCents(it.refunds) },
  { id: "fees_total", label: "Amazon fees", kind: "cost", getValue: (it) => toCents(it.fees.total) },
  {
    id: "fees_referral",
    label: "Referral",
    kind: "detail",
    getValue: (it) => toCents(it.fees.referral),
    getRemark: getSubtypeRemark,
  },
  {
    id: "fees_fba",
    label: "FBA fulfillment",
    kind: "detail",
    getValue: (it) => toCents(it.fees.fba_fulfillment),
    getRemark: getSubtypeRemark,
  },
  {
    id: "fees_storage",
    label: "Storage",
    kind: "detail",
    getValue: (it) => toCents(it.fees.storage),
    getRemark: getSubtypeRemark,
  },
  {
    id: "fees_other",
    label: "Other Amazon fees",
    kind: "detail",
    // If one of the three parts is unknown, the whole line is unknown, because a partial sum would
    // look like a real amount.
    getValue: ({ fees }) => sumOrNull(toCents(fees.closing), toCents(fees.other), toCents(fees.unclassified)),
    getRemark: () => ({ note: "Closing fees, subscription, other Amazon fees and fees without a subtype." }),
  },
  {
    id: "ad_spend",
    label: "Ad spend",
    kind: "cost",
    // `ad_spend` only tells whether the amount is known. The amount itself is the advertising part
    // of the fees.
    getValue: (it) => (it.ad_spend == null ? null : toCents(it.fees.advertising)),
    getRemark: (it) =>
      it.ad_spend == null && {
        note: "Unknown: no advertising charges reported (Amazon Ads isn't connected).",
      },
  },
  {
    id: "promotions",
    label: "Promotions",
    kind: "cost",
    getValue: (it) => toCents(it.promotions),
    optional: true,
  },
  {
    id: "reimbursements",
    label: "Reimbursements",
    kind: "income",
    getValue: (it) => toCents(it.reimbursements),
    optional: true,
  },
  {
    id: "other",
    label: "Other posted amounts",
    kind: "income",
    getValue: (it) => toCents(it.other),
    optional: true,
  },
  {
    id: "profit_before_cogs",
    label: "Profit before cost of goods",
    kind: "subtotal",
    getValue: (it) => toCents(it.profit_before_cogs),
  },
  {
    id: "cogs",
    label: "Cost of goods",
    kind: "cost",
    // This is the only line whose sign is turned around: a `cogs` of 120 becomes "-120.00". The
    // other lines keep the sign they come with.
    getValue: (it) => negate(toCents(it.cogs)),
    getRemark: ({ cogs_complete, missing_cost_units: units }) =>
      cogs_complete === false && {
        partial: true,
        note: `${formatInteger(units) ?? "Some"} sold ${Number(units) === 1 ? "unit has" : "units have"} no buy cost, so cost of goods is understated.`,
      },
  },
];

/**
 * The amounts are strings with two decimals, such as "-120.00", or null if unknown. `note` can
 * occur without `partial`, as a mere explanation.
 */
export interface StatementLine extends Pick<LineDefinition, "id" | "label" | "kind"> {
  value: string | null;
  change: string | null;
  /** The share of the revenue, in percent. */
  share: number | null;
  partial?: boolean;
  note?: string;
}

export function buildStatementLines(
  totals: ProfitFigures,
  previousTotals: ProfitFigures | null,
): StatementLine[] {
  // The base of all shares. If it's zero or unknown, no line has a share, which also avoids a
  // division by zero.
  const revenue = toCents(totals.revenue);
  return STATEMENT_LINES.flatMap(({ getValue, getRemark, optional, ...line }) => {
    const value = getValue(totals);
    // Without previous totals, each previous amount is unknown, and so is each change.
    const previous = previousTotals ? getValue(previousTotals) : null;
    // An amount in either period is enough to keep the line, so that a change from or to zero
    // stays visible.
    if (optional && !value && !previous) return [];
    // With a revenue of 200.00, a line of -30.00 has a share of 15. If it was -25.00 before, its
    // change is -3000 + 2500 cents, or "-5.00". The remark depends on the current totals only, and
    // spreading false or undefined adds nothing.
    return {
      ...line,
      value: formatCents(value),
      change: formatCents(sumOrNull(value, negate(previous))),
      share: value === null || !revenue ? null : Math.abs(value / revenue) * 100,
      ...getRemark?.(totals),
    };
  });
}
