import { ChartYAxis } from "#ui/chart/chart-parts.tsx";
import { extentOf } from "#ui/chart/chart-series.ts";
import { niceTicks } from "#ui/chart/value-axis.ts";
import { formatCompactMoney } from "#ui/money/money-currency.tsx";

/**
 * The scales of several axes beside one plot, with their zeros at one height: each goes as far below zero, as a share
 * of its top, as the one that needs most.
 */
export function scalesOnOneZero(series: readonly (readonly (number | null)[])[]) {
  const extents = series.map((values) => {
    const [low, high] = extentOf([0, ...values.filter((value) => value !== null)]);
    // An axis of losses alone has a top too.
    return { low, top: niceTicks(0, Math.max(high, -low / 4, 5), 6).at(-1)! };
  });
  const below = Math.max(...extents.map(({ low, top }) => -low / top));
  return extents.map(({ top }) => {
    const domain = [-below * top, top] as const;
    const ticks = niceTicks(...domain, 6).filter((tick) => tick >= domain[0] && tick <= top);
    return { domain: [...domain], ticks };
  });
}

interface MoneyAxisProps {
  values: readonly (number | null)[];
  currency?: string;
  width: number;
}

/** From zero or the lowest value to a round top: one bad day doesn't cost a whole step of the scale. */
export function MoneyAxis({ values, currency, width }: MoneyAxisProps) {
  const [low, high] = extentOf([0, ...values.filter((value) => value !== null)]);
  const ticks = niceTicks(low, Math.max(high, low + 5), 6).filter((tick) => tick >= low);
  return (
    <ChartYAxis
      width={width}
      domain={[low, ticks.at(-1)!]}
      ticks={ticks}
      tickFormatter={(value) => formatCompactMoney(value, currency)}
    />
  );
}
