export const sumOf = <Item>(items: readonly Item[], of: (item: Item) => number): number =>
  items.reduce((total, item) => total + of(item), 0);

export const sum = (values: readonly number[]): number => sumOf(values, (value) => value);

export const meanOf = (values: readonly number[]): number => sum(values) / values.length;

export const rounded = (value: number, decimals = 0): number =>
  Math.round(value * 10 ** decimals) / 10 ** decimals;

export const toCents = (amount: number): number => rounded(amount, 2);

/**
 * Rounds a mean to cents. Removes floating-point noise first. The noise depends on the order of the sum, and
 * could decide how half a cent is rounded.
 */
export const meanToCents = (mean: number): number => Math.round(Number((mean * 100).toPrecision(12))) / 100;

export const clamp = (value: number, least: number, most: number): number =>
  Math.min(most, Math.max(least, value));

export const clampPercent = (percent: number): number => clamp(percent, 0, 100);
