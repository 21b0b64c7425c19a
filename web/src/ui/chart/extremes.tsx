import { useXAxisScale, useYAxisScale } from "recharts";
import type { Extreme } from "./time-series-model.ts";

interface ExtremesProps {
  extremes: readonly Extreme[];
  side: "left" | "right";
  isReversed: boolean;
  /** Where the plot begins, which may be within the first bucket. */
  start: number;
  color: string;
}

/** Thin strokes for what a bucket's line leaves out, with a marker where it goes on beyond the axis. */
export function Extremes({ extremes, side, isReversed, start, color }: ExtremesProps) {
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

/** A small triangle at the plot's edge, pointing to where the value went. */
export function ClipMarker({ cx, cy, color, direction }: ClipMarkerProps) {
  if (cx === undefined || cy === undefined) return null;
  const side = direction === "up" ? 1 : -1;
  const base = cy + 5 * side;
  return <path d={`M${cx},${cy + 0.5 * side} L${cx + 3.5},${base} L${cx - 3.5},${base} Z`} fill={color} />;
}
