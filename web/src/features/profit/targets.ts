/*
 * Names, formats and reads buying targets by their string key. The label table also decides which
 * targets count when checking whether one is set: a key missing from it still gets a readable
 * name, but is ignored by that check.
 */
import type { BuyingTargets } from "#core/api/records/profit.ts";
import { formatCurrency, humanizeLabel, toNumberOrNull } from "#shared/format.ts";

export const TARGET_LABELS: Record<string, string> = {
  min_profit: "minimum profit",
  min_roi_pct: "minimum ROI",
  min_margin_pct: "minimum margin",
};

export const targetLabel = (target: string): string =>
  TARGET_LABELS[target] ?? humanizeLabel(target).toLowerCase();

/** Formats 12.5 as "12.5%", without rounding. */
export const formatExactPercent = (percent: number) => `${percent}%`;

/**
 * Null means the value isn't a number. With 12.5, min_profit gives a currency amount and other
 * keys give "12.5%".
 */
export function formatTargetValue(target: string, value: unknown): string | null {
  const number = toNumberOrNull(value);
  if (number === null) return null;
  return target === "min_profit" ? formatCurrency(number) : formatExactPercent(number);
}

/** Returns the value of a target, or null if the target isn't set or doesn't exist. */
export const getTargetValue = (targets: BuyingTargets | null | undefined, target: string): number | null =>
  toNumberOrNull(targets?.[target as keyof BuyingTargets]);

/**
 * A target of 0 counts as set, because the comparison is with null.
 */
export const hasTargets = (targets: BuyingTargets): boolean =>
  Object.keys(TARGET_LABELS).some((target) => getTargetValue(targets, target) !== null);
