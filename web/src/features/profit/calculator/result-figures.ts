/** The text and figures in the calculator's results. */

import type { Decimal } from "#core/api/records/common.ts";
import type { BuyingTargets, ProfitResult } from "#core/api/records/profit.ts";
import { formatCurrency, formatPercent, toNumberOrNull } from "#shared/format.ts";
import { BREAKDOWN_SECTIONS, lacksFees } from "../breakdown-sections.ts";
import { limitingTargetText, maxCostState, maxCostTargetHint } from "../max-cost.ts";
import { formatTargetValue } from "../targets.ts";

/**
 * The keys double as the status names, so a new entry here also adds a member to CalcStatus.
 */
const CALC_STATUS_TEXTS = {
  current: "Updates as you type",
  updating: "Updating…",
  previous_valid: "Showing your last valid inputs: fix the highlighted fields",
  previous_price: "Showing your last sale price: enter one to continue",
  refresh_failed: "Couldn't update: showing the previous result",
};
export type CalcStatus = keyof typeof CALC_STATUS_TEXTS;

interface CalcState {
  /** Whether a field in the form is invalid. */
  isInvalid: boolean;
  /** Whether the user has cleared the sale price. */
  isPriceMissing?: boolean;
  isFetching: boolean;
  error: unknown;
  hasData: boolean;
}

/**
 * The order of the checks is the order of importance: a field the user must fix outranks a failed
 * request, which outranks a running one. The first three checks also need hasData, because their
 * texts speak of an earlier result that is still on display.
 */
export function calcStatus({ isInvalid, isPriceMissing, isFetching, error, hasData }: CalcState) {
  const createStatus = (status: CalcStatus) => ({ status, text: CALC_STATUS_TEXTS[status] });
  if (isInvalid && hasData) return createStatus("previous_valid");
  if (isPriceMissing && hasData) return createStatus("previous_price");
  // The error is checked before isFetching, so while a new attempt runs with the error still set,
  // the text stays on the failure.
  if (error && hasData) return createStatus("refresh_failed");
  return createStatus(isFetching ? "updating" : "current");
}

type Verdict = "up" | "caution" | "down" | "unknown";

/**
 * Profit decides first and targets only refine a positive profit. A loss is "down" whatever the
 * targets say.
 */
export function calcVerdict({ net_profit, target_checks }: ProfitResult): { verdict: Verdict; text: string } {
  const profit = toNumberOrNull(net_profit);
  // This has to come before the comparisons: null is neither below nor equal to 0, so an unknown
  // profit would otherwise pass as a profitable one.
  if (profit === null) return { verdict: "unknown", text: "Unknown until the missing inputs are filled in" };
  if (profit < 0) return { verdict: "down", text: "Loses money at this price and cost" };
  if (profit === 0) return { verdict: "caution", text: "Breaks even: no profit at this price and cost" };
  // Only an explicit false counts as a miss. Checks with met true, false and null give a count of
  // 1.
  const missedCount = target_checks.filter(({ met }) => met === false).length;
  if (missedCount > 0)
    return { verdict: "caution", text: `Profitable, but misses ${missedCount} of your targets` };
  return {
    verdict: "up",
    text: target_checks.length > 0 ? "Profitable and meets your targets" : "Profitable",
  };
}

/**
 * Undefined covers both zero and unknown, which get no colour.
 */
type Sign = "up" | "down" | undefined;

export interface CalcTargetRow {
  key: string;
  label: string;
  value: string | null;
  status: "pass" | "fail" | "unknown" | "none";
  text: string;
  /**
   * Usually the sign of the figure, but left undefined for a positive margin or ROI that fails its
   * target.
   */
  tone: Sign;
}

function getTargetStatus(check: ProfitResult["target_checks"][number] | undefined): CalcTargetRow["status"] {
  if (!check) return "none";
  // The loose comparison catches undefined as well as null.
  if (check.met == null) return "unknown";
  return check.met ? "pass" : "fail";
}

function getSign(figure: Decimal | null): Sign {
  const number = toNumberOrNull(figure);
  // Null and 0 are both falsy, so one test handles the unknown figure and the zero.
  if (!number) return undefined;
  return number > 0 ? "up" : "down";
}

/** Compares the profit, margin and ROI with their targets. */
export function calcTargetRows(result: ProfitResult): [CalcTargetRow, CalcTargetRow, CalcTargetRow] {
  const createRow = (
    key: string,
    label: string,
    figure: Decimal | null,
    value: string | null,
  ): CalcTargetRow => {
    // The row key must equal the target name in target_checks. With any other key the row reads
    // "No target set".
    const check = result.target_checks.find(({ target }) => target === key);
    // Without a check this is undefined. The texts below are still all built, but then only the
    // "none" text is picked, which doesn't use it.
    const required = check && `≥ ${formatTargetValue(key, check.required) ?? check.required}`;
    const status = getTargetStatus(check);
    const sign = getSign(figure);
    // An 8% margin against a 15% target is positive but fails, so it loses its "up" tone and
    // doesn't look like good news. A negative margin keeps "down", and a positive profit keeps
    // "up" even below its minimum.
    const isShortOfTarget = key !== "min_profit" && status === "fail" && sign === "up";
    const text = {
      pass: `Meets ${required}`,
      fail: `Below ${required}`,
      unknown: `Target ${required}: unknown`,
      none: "No target set",
    }[status];
    return { key, label, value, status, text, tone: isShortOfTarget ? undefined : sign };
  };
  const { net_profit, margin_pct, roi_pct } = result;
  return [
    createRow("min_profit", "Profit per unit", net_profit, formatCurrency(net_profit)),
    createRow("min_margin_pct", "Margin", margin_pct, formatPercent(margin_pct)),
    createRow("min_roi_pct", "ROI", roi_pct, formatPercent(roi_pct)),
  ];
}

export function maxCostDisplay(result: ProfitResult, targets: BuyingTargets) {
  const state = maxCostState(result, targets);
  // Without a max cost there is nothing to limit, so the lookup is skipped and limitNote becomes
  // null. Otherwise only the first letter is lowered to fit mid-sentence, which leaves later
  // capitals such as ROI intact.
  const limitText = state.value && limitingTargetText(result.max_cost_binding_constraint, targets);
  return {
    state,
    ...maxCostTargetHint(result),
    limitNote: limitText ? `Max cost ${limitText.charAt(0).toLowerCase()}${limitText.slice(1)}.` : null,
  };
}

/**
 * Names the input that blocks a break-even figure. Missing fees block both sides, so they are
 * tested first; after that each side asks for the other one's input.
 */
export function breakEvenUnknownText(
  { missing_inputs: missing }: ProfitResult,
  side: "sale" | "cost",
): string {
  if (lacksFees(missing)) return "Needs Amazon's fees";
  if (side === "sale") {
    return missing.includes("acquisition_cost")
      ? "Enter a cost price to see it"
      : "Needs a cost price and Amazon's fees";
  }
  return missing.includes("sale_price") ? "Needs a sale price" : "Needs a sale price and Amazon's fees";
}

export interface WaterfallRow {
  /**
   * Serves as the React key of the list item, so it must be unique within one waterfall.
   */
  key: string;
  label: string;
  /** Costs are negative. */
  amount: number | null;
  /** The share of the sale price. 1 is the whole price. */
  share: number | null;
  kind: "revenue" | "group" | "line" | "total" | "profit";
  /**
   * A row without a tone, such as the total, gets no bar.
   */
  tone?: "revenue" | "fee" | "cost" | "other" | "profit" | "loss";
  note?: string;
}

/**
 * Must have an entry for the key of each breakdown section, because createGroupRows looks its tone
 * up here.
 */
const GROUP_TONES = { amazon_fee: "fee", landed_cost: "cost", other: "other" } as const;

/** Splits the sale price into costs and profit. */
export function priceWaterfall(result: ProfitResult): WaterfallRow[] {
  const price = toNumberOrNull(result.revenue);
  const profit = toNumberOrNull(result.net_profit);
  // A price of zero or less has no meaningful shares, and the test also prevents a division by
  // zero. A deduction of −5 from a price of 20 gives 0.25.
  const getShare = (amount: number | null) =>
    amount === null || price === null || price <= 0 ? null : Math.abs(amount) / price;
  const createRow = (
    key: string,
    label: string,
    amount: number | null,
    rest: Pick<WaterfallRow, "kind" | "tone" | "note">,
  ): WaterfallRow => ({ key, label, amount, share: getShare(amount), ...rest });
  // Subtracting from 0 turns 3.5 into −3.5 but keeps a zero as 0, where a plain negation would
  // give −0.
  const toDeduction = (value: Decimal | null) => {
    const amount = toNumberOrNull(value);
    return amount === null ? null : 0 - amount;
  };

  const lacksCost = result.missing_inputs.includes("acquisition_cost");
  function createGroupRows({ key, label, total }: (typeof BREAKDOWN_SECTIONS)[number]): WaterfallRow[] {
    const tone = GROUP_TONES[key];
    const lines = result.lines.filter(({ group }) => group === key);
    const amount = toDeduction(result[total]);
    // A group without a total isn't always empty. An input may be missing instead.
    const hasMissingInput = lacksCost || (key === "amazon_fee" && lacksFees(result.missing_inputs));
    // "None" is claimed only when the absence is certain. With an input missing, the note stays
    // undefined and the row is displayed as unknown.
    const isEmpty = amount === null && lines.length === 0 && !hasMissingInput;

    const rows = [createRow(key, label, amount, { kind: "group", tone, note: isEmpty ? "None" : undefined })];
    for (const line of lines)
      rows.push(createRow(line.key, line.label, toDeduction(line.amount), { kind: "line", tone }));
    // The missing cost gets a placeholder row, so the user sees what the breakdown leaves out.
    if (key === "landed_cost" && lacksCost) {
      const note = "Enter it to include it";
      rows.push(createRow("missing_cost", "Cost price", null, { kind: "line", tone, note }));
    }
    return rows;
  }

  let profitTone: WaterfallRow["tone"];
  // A break-even profit of 0 takes the "profit" tone; an unknown one keeps no tone.
  if (profit !== null) profitTone = profit < 0 ? "loss" : "profit";
  // With a price of 20, fees of 5, landed cost of 9 and other costs of 1, the total is −15 and the
  // profit 5. The group shares 0.25, 0.45 and 0.05 and the profit's 0.25 add up to 1. The revenue
  // row sets its own share, because getShare would return null for a price of 0.
  return [
    {
      ...createRow("revenue", "Sale price", price, { kind: "revenue", tone: "revenue" }),
      share: price === null ? null : 1,
    },
    ...BREAKDOWN_SECTIONS.flatMap(createGroupRows),
    createRow("total_costs", "Total costs", toDeduction(result.total_costs), { kind: "total" }),
    createRow("net_profit", "Net profit", profit, { kind: "profit", tone: profitTone }),
  ];
}
