import { ChartYAxis } from "#ui/chart/chart-parts.tsx";
import { getExtent } from "#ui/chart/chart-series.ts";
import { niceTicks } from "#ui/chart/value-axis.ts";
import { formatCompactMoney } from "#ui/money/money-currency.tsx";

/** About how many labels an axis has. */
const TICK_COUNT = 6;
/** In the unit of the axis, such as dollars. */
const MIN_RANGE = 5;

/** How far an axis can extend below zero, as a fraction of its maximum. At 0.5, a third of the chart is below zero. */
const MAX_NEGATIVE_RATIO = 0.5;

/** Returns the lowest maximum that leaves enough space for an axis's losses. It's negative if there are no losses. */
function getMinTop(sortedValues: readonly number[], isFirstAxis: boolean): number {
  if (isFirstAxis) return -(sortedValues[0] ?? 0) / 4;
  const median = sortedValues[Math.floor(sortedValues.length / 2)] ?? 0;
  return -median / MAX_NEGATIVE_RATIO;
}

/**
 * Returns the scales for several axes of one chart, with zero at the same height. The first axis gets all the space it
 * needs below zero. The others get at most a third of the chart for their negative values, so a few very bad days can
 * be cut off.
 */
export function createAlignedScales(series: readonly (readonly (number | null)[])[]) {
  const extents = series.map((values, i) => {
    const sortedValues = values.filter((value) => value !== null).toSorted((a, b) => a - b);
    const [low, high] = getExtent([0, ...sortedValues]);
    // Even an axis that only has losses needs a positive maximum.
    const minTop = Math.max(getMinTop(sortedValues, i === 0), MIN_RANGE);
    return { low, top: niceTicks(0, Math.max(high, minTop), TICK_COUNT).at(-1)! };
  });
  const [firstRatio = 0, ...otherRatios] = extents.map(({ low, top }) => -low / top);
  const negativeRatio = Math.max(firstRatio, Math.min(MAX_NEGATIVE_RATIO, Math.max(0, ...otherRatios)));
  return extents.map(({ top }) => {
    const domain = [-negativeRatio * top, top] as const;
    const ticks = niceTicks(...domain, TICK_COUNT).filter((tick) => tick >= domain[0] && tick <= top);
    return { domain: [...domain], ticks };
  });
}

interface MoneyAxisProps {
  values: readonly (number | null)[];
  currency?: string;
  width: number;
}

/**
 * Starts the axis at the lowest value, or at zero. If it started at a round number instead, a single bad day could take
 * up a lot of space.
 */
export function MoneyAxis({ values, currency, width }: MoneyAxisProps) {
  const [low, high] = getExtent([0, ...values.filter((value) => value !== null)]);
  const ticks = niceTicks(low, Math.max(high, low + MIN_RANGE), TICK_COUNT).filter((tick) => tick >= low);
  return (
    <ChartYAxis
      width={width}
      domain={[low, ticks.at(-1)!]}
      ticks={ticks}
      tickFormatter={(value) => formatCompactMoney(value, currency)}
    />
  );
}
