import { useXAxisScale, useYAxisScale } from "recharts";
import type { Extreme } from "./time-series-model.ts";

interface ExtremesProps {
  extremes: readonly Extreme[];
  side: "left" | "right";
  isReversed: boolean;
  /** The start of the time axis. The first bucket can begin earlier. */
  start: number;
  color: string;
}

/**
 * Draws thin vertical lines for values that the step line doesn't show. Values outside the axis range also get a
 * marker.
 */
export function ExtremeLines({ extremes, side, isReversed, start, color }: ExtremesProps) {
  const toX = useXAxisScale();
  const toY = useYAxisScale(side);
  if (!toX || !toY) return null;
  return extremes.map(({ t, low, high, isAbove, isBelow }) => {
    const x = toX(Math.max(start, t));
    const top = toY(high);
    const bottom = toY(low);
    return (
      <g key={t}>
        <path d={`M${x},${bottom}V${top}`} stroke={color} strokeOpacity={0.5} shapeRendering="crispEdges" />
        {isAbove && <ClipMarker cx={x} cy={top} color={color} direction={isReversed ? "down" : "up"} />}
        {isBelow && <ClipMarker cx={x} cy={bottom} color={color} direction={isReversed ? "up" : "down"} />}
      </g>
    );
  });
}

interface ClipMarkerProps {
  cx?: number;
  cy?: number;
  color: string;
  direction: "up" | "down";
}

/** A small triangle at the edge of the plot, pointing to a value beyond it. */
export function ClipMarker({ cx, cy, color, direction }: ClipMarkerProps) {
  if (cx === undefined || cy === undefined) return null;
  const sign = direction === "up" ? 1 : -1;
  const baseY = cy + 5 * sign;
  return <path d={`M${cx},${cy + 0.5 * sign} L${cx + 3.5},${baseY} L${cx - 3.5},${baseY} Z`} fill={color} />;
}
