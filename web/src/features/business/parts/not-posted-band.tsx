import { ReferenceArea } from "recharts";
import { CHART_COLORS, CHART_TICK_STYLE } from "#ui/chart/chart-style.tsx";

interface NotPostedBandProps {
  /** The x-axis labels of the days that aren't posted yet. */
  labels: readonly string[];
  /** The total number of days on the axis. */
  dayCount: number;
}

/** Shades the days that Amazon hasn't posted yet. Only a wide band has room for a label. */
export const NotPostedBand = ({ labels, dayCount }: NotPostedBandProps) =>
  labels.length > 0 && (
    <ReferenceArea
      x1={labels[0]}
      x2={labels.at(-1)}
      fill={CHART_COLORS.axis}
      fillOpacity={0.08}
      stroke="none"
      ifOverflow="visible"
      label={
        labels.length >= Math.max(3, dayCount / 8) && {
          value: "Not posted yet",
          position: "insideTop",
          ...CHART_TICK_STYLE,
        }
      }
    />
  );
