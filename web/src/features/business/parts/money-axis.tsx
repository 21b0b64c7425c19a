import { ChartYAxis } from "#ui/chart/chart-parts.tsx";
import { extentOf } from "#ui/chart/chart-series.ts";
import { niceTicks } from "#ui/chart/value-axis.ts";
import { formatCompactMoney } from "#ui/money/money-currency.tsx";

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
