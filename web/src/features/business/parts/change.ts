import { toNumberOrNull } from "#shared/format.ts";

/** Rounds to two decimals, like the service does. Otherwise, the text could differ from the service's figures. */
export const getPercentage = (part: number, whole: number) => Math.round((part / whole) * 10_000) / 100;

/**
 * Returns the percentage change, relative to the absolute value of the previous amount. This makes a smaller loss an
 * increase. Returns null if the previous amount is zero or unknown.
 */
export function pctChange(current: unknown, previous: unknown): number | null {
  const currentAmount = toNumberOrNull(current);
  const previousAmount = toNumberOrNull(previous);
  if (currentAmount === null || !previousAmount) return null;
  return getPercentage(currentAmount - previousAmount, Math.abs(previousAmount));
}
