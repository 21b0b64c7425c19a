/** The chart library's components, with this application's default styles. */

import type { ComponentProps } from "react";
import {
  CartesianGrid,
  LineChart as RechartsLineChart,
  Tooltip,
  XAxis,
  type XAxisProps,
  YAxis,
  type YAxisProps,
} from "recharts";
import {
  CHART_AXIS_PROPS,
  CHART_BAR_CURSOR_PROPS,
  CHART_CURSOR_PROPS,
  CHART_GRID_PROPS,
} from "./chart-style.tsx";

const MARGIN = { top: 8, right: 8, bottom: 0, left: 0 };

/** Users can't focus this chart with the keyboard. Screen readers get its name from the surrounding `Plot`. */
export const LineChart = (props: ComponentProps<typeof RechartsLineChart>) => (
  <RechartsLineChart accessibilityLayer={false} margin={MARGIN} {...props} />
);

export const ChartGrid = (props: ComponentProps<typeof CartesianGrid>) => (
  <CartesianGrid {...CHART_GRID_PROPS} {...props} />
);

export const ChartXAxis = (props: XAxisProps) => <XAxis {...CHART_AXIS_PROPS} {...props} />;

export const ChartYAxis = (props: YAxisProps) => <YAxis {...CHART_AXIS_PROPS} {...props} />;

/**
 * The tooltip of a chart. Its `content` also receives series without a value. In a bar chart, set `isBarChart` to
 * highlight the whole bar instead of showing a line.
 */
export const ChartTooltip = ({
  isBarChart,
  ...props
}: ComponentProps<typeof Tooltip> & { isBarChart?: boolean }) => (
  <Tooltip
    cursor={isBarChart ? CHART_BAR_CURSOR_PROPS : CHART_CURSOR_PROPS}
    filterNull={false}
    isAnimationActive={false}
    {...props}
  />
);
