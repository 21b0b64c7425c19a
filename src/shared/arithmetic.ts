export const sumBy = <Item>(items: readonly Item[], getValue: (item: Item) => number): number =>
  items.reduce((total, item) => total + getValue(item), 0);

export const sum = (values: readonly number[]): number => sumBy(values, (value) => value);

export const getMean = (values: readonly number[]): number => sum(values) / values.length;

export const roundTo = (value: number, decimals = 0): number =>
  Math.round(value * 10 ** decimals) / 10 ** decimals;

export const roundToCents = (amount: number): number => roundTo(amount, 2);

/**
 * Rounds a mean to cents. Removes floating-point noise first. The noise depends on the order of the sum, and
 * could decide how half a cent is rounded.
 */
export const roundMeanToCents = (mean: number): number =>
  Math.round(Number((mean * 100).toPrecision(12))) / 100;

export const clamp = (value: number, min: number, max: number): number => Math.min(max, Math.max(min, value));

export const clampPercent = (percent: number): number => clamp(percent, 0, 100);
