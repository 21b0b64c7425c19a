import { ReferenceArea } from "recharts";
import { CHART_COLORS, CHART_TICK_STYLE } from "#ui/chart/chart-style.tsx";

interface NotPostedBandProps {
  /** The x-axis labels of the days that aren't posted yet. */
  places: readonly string[];
  /** The total number of days on the axis. */
  of: number;
}

/** Shades the days that Amazon hasn't posted yet. Only a wide band has room for a label. */
export const NotPostedBand = ({ places, of }: NotPostedBandProps) =>
  places.length > 0 && (
    <ReferenceArea
      x1={places[0]}
      x2={places.at(-1)}
      fill={CHART_COLORS.axis}
      fillOpacity={0.08}
      stroke="none"
      ifOverflow="visible"
      label={
        places.length >= Math.max(3, of / 8) && {
          value: "Not posted yet",
          position: "insideTop",
          ...CHART_TICK_STYLE,
        }
      }
    />
  );
