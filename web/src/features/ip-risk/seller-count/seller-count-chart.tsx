/*
 * Draws the number of third-party sellers over time, with Amazon's offer as a low area beneath and
 * the flagged events marked on top. `createSellerCountModel` supplies coarse rows for the curves
 * plus the exact points, and the domain it returns then drives the ticks, the marks and the pixel
 * positions. The zoom comes from the parent: its period sets the domain, and its ID tells which
 * event to highlight. Marks use the exact points, so they can differ from the curve.
 */
import { useMemo } from "react";
import { Area, ComposedChart, Line, ReferenceArea, ReferenceDot, ReferenceLine, YAxis } from "recharts";
import type { IpRiskAssessment } from "#core/api/records/ip-risk.ts";
import { formatDateTime } from "#shared/format.ts";
import { ChartLegend } from "#ui/chart/chart-legend.tsx";
import { ChartGrid, ChartTooltip, ChartXAxis, ChartYAxis } from "#ui/chart/chart-parts.tsx";
import { getExtent, isFiniteNumber } from "#ui/chart/chart-series.ts";
import { CHART_COLORS, chartLineProps } from "#ui/chart/chart-style.tsx";
import { ChartTip } from "#ui/chart/chart-tip.tsx";
import type { Interval } from "#ui/chart/event-marks.ts";
import { Button } from "#ui/controls/button.tsx";
import { useElementWidth } from "#ui/hooks/use-element-width.ts";
import { lastKnownValueAt } from "../snippet/step-points.ts";
import { ipRiskShortDate } from "../wording/times.ts";
import { createSellerCountModel, getCountTicks, getLocalTimeTicks, type Zoom } from "./chart-model.ts";
import { flaggedMomentMarks } from "./moment-marks.ts";

/**
 * Used for the axis itself and for `plotWidth`, which have to agree or the number labels are
 * spaced for the wrong width.
 */
const AXIS_WIDTH = 36;
/**
 * The left margin is 0 and therefore missing from the `plotWidth` calculation; a different value
 * would have to be subtracted there.
 */
const MARGIN = { top: 16, right: 8, bottom: 0, left: 0 };
const SELLERS = { label: "Third-party sellers", color: CHART_COLORS.ink };
/**
 * The label is also the series name by which `formatValue` recognises Amazon's values in the
 * tooltip.
 */
const AMAZON = { label: "Amazon offer", color: CHART_COLORS.ink2 };
const SHADE_COLOR = "var(--ink)";
const { axis, caution, ring } = CHART_COLORS;

const AMAZON_VALUE_LABELS = new Map([
  [0, "Not selling"],
  [1, "Selling"],
]);

/**
 * Turns Amazon's 0 and 1 into words, and any other Amazon value into "Unknown". Seller counts pass
 * through unchanged.
 */
const formatValue = (value: number, name: string) =>
  name === AMAZON.label ? (AMAZON_VALUE_LABELS.get(value) ?? "Unknown") : value;

interface SellerCountChartProps {
  assessment: IpRiskAssessment;
  zoom: Zoom | null;
  onReset: () => void;
}

export function SellerCountChart({
  assessment: { seller_count, events },
  zoom,
  onReset,
}: SellerCountChartProps) {
  const [chartRef, width] = useElementWidth(640);
  // Kept between renders so that a change of width doesn't rebuild the rows.
  const model = useMemo(() => createSellerCountModel(seller_count, zoom), [seller_count, zoom]);
  // Has to come after the hooks above, since React needs the same hooks to run on each render.
  if (!model) return <p className="text-ink-2">Keepa recorded no seller counts in this window.</p>;

  // `rows` are for drawing the curves, `counts` for exact values. When zoomed, the rows reach
  // beyond `domain`, so the x-axis needs `allowDataOverflow` to keep to the chosen period.
  const { rows, domain, counts } = model;
  const [from, to] = domain;
  // An element 640 pixels wide leaves 640 - 36 - 8 = 596 for the plot. The minimum of 1 guards
  // against a zero or negative width in a very narrow container.
  const plotWidth = Math.max(1, width - AXIS_WIDTH - MARGIN.right);
  // Gets all events, not just visible ones, so the numbers match the list below. The callback
  // converts a time to pixels: a quarter of the way through a 596-pixel plot gives 149. If the
  // domain is a single moment, `|| 1` avoids dividing zero by zero.
  const { bands, active, lines, numberLabels, hidden } = flaggedMomentMarks(
    events,
    zoom?.id,
    (time) => ((time - from) / (to - from || 1)) * plotWidth,
    domain,
  );
  const { ticks, format } = getLocalTimeTicks(domain);
  // The first and last tick also become the limits of the y-axis, so a spike outside the zoomed
  // period is cut off and doesn't stretch the scale.
  const yTicks = getCountTicks(counts, domain);

  return (
    <div className="grid gap-2">
      {zoom && (
        <div className="flex items-center justify-between gap-3 text-label">
          <p role="status" className="text-ink-3">
            Showing <span className="mr-1 font-medium text-ink">{zoom.title}</span> {ipRiskShortDate(from)} to{" "}
            {ipRiskShortDate(to)}
          </p>
          <Button variant="plain" size="sm" onClick={onReset}>
            Whole window
          </Button>
        </div>
      )}
      <div
        ref={chartRef}
        role="img"
        aria-label="Third-party sellers over time"
        data-zoom={zoom?.id}
        className="h-64 2xl:h-72"
      >
        <ComposedChart
          responsive
          width="100%"
          height="100%"
          data={rows}
          margin={MARGIN}
          accessibilityLayer={false}
        >
          <ChartGrid />
          <ChartXAxis
            dataKey="t"
            type="number"
            scale="time"
            domain={[from, to]}
            allowDataOverflow
            ticks={ticks}
            tickFormatter={format}
            minTickGap={32}
            tickMargin={8}
          />
          <ChartYAxis width={AXIS_WIDTH} ticks={yTicks} domain={getExtent(yTicks)} allowDataOverflow />
          {/* Amazon's values are 0 and 1, so its area only fills the lowest eighth of the chart. */}
          <YAxis yAxisId="amazon" hide width={0} domain={[0, 8]} />
          <ChartTooltip
            content={<ChartTip format={formatValue} renderHeading={(time) => formatDateTime(Number(time))} />}
          />
          {bands.map((band) => renderShadedPeriod(band, SHADE_COLOR, 0.05))}
          {active && renderShadedPeriod(active, caution, 0.22)}
          <Area
            yAxisId="amazon"
            dataKey="amazon"
            name={AMAZON.label}
            type="stepAfter"
            {...chartLineProps(AMAZON.color)}
            strokeWidth={1}
            fill={AMAZON.color}
            fillOpacity={0.25}
            activeDot={false}
          />
          <Line
            dataKey="third"
            name={SELLERS.label}
            type="stepAfter"
            {...chartLineProps(SELLERS.color)}
            strokeWidth={2}
          />
          {lines.map(({ id, time, active }) => (
            <ReferenceLine
              key={id}
              x={time}
              shapeRendering="crispEdges"
              {...(active
                ? { stroke: caution }
                : { stroke: axis, strokeDasharray: "3 3", strokeOpacity: 0.7 })}
            />
          ))}
          {lines.map(({ id, time }) => {
            // The chart's data is too coarse to show a seller who stayed for only a few minutes. This line leads from
            // the curve to the actual count at that moment.
            const curveCount = rows.findLast(({ t }) => t <= time)?.third;
            const actualCount = lastKnownValueAt(counts, time);
            // Without two known, different numbers there is nothing to connect. If the curve shows
            // 4 and the exact count is 5, a short vertical line runs from 4 to 5.
            if (!isFiniteNumber(curveCount) || !isFiniteNumber(actualCount) || actualCount === curveCount)
              return null;
            return (
              <ReferenceLine
                key={id}
                segment={[
                  { x: time, y: curveCount },
                  { x: time, y: actualCount },
                ]}
                stroke={SELLERS.color}
                strokeWidth={2}
              />
            );
          })}
          {numberLabels.map(({ time, text }) => (
            <ReferenceLine
              key={text}
              x={time}
              stroke="none"
              label={{ value: text, position: "top", fontSize: 10, fill: axis }}
            />
          ))}
          {lines.map(({ id, time, active }) => {
            // Uses the exact count, so the dot sits at the far end of the connecting line and not
            // on the coarse curve.
            const count = lastKnownValueAt(counts, time);
            // Compared with null because 0 is a real count, and a moment without sellers still
            // needs its dot.
            return (
              count !== null && (
                <ReferenceDot key={id} x={time} y={count} r={active ? 5 : 3.5} fill={caution} stroke={ring} />
              )
            );
          })}
        </ComposedChart>
      </div>
      <ChartLegend
        label="Chart key"
        items={[
          SELLERS,
          { ...AMAZON, shape: "bar" },
          {
            label: "Flagged moment, numbered as in the events below",
            swatch: <span className="size-2 rounded-pill bg-warning" />,
          },
          ...(bands.length > 0
            ? [{ label: "Flagged period", swatch: <span className="size-2.5 rounded-[2px] bg-ink/12.5" /> }]
            : []),
        ]}
      >
        {hidden > 0 && (
          <li className="text-ink-3">
            {hidden} Amazon, stock or data {hidden === 1 ? "event is" : "events are"} listed below, not marked
          </li>
        )}
      </ChartLegend>
    </div>
  );
}

/**
 * `ifOverflow` clips what lies outside the axis. This matters for the active period, which arrives
 * with its full span, while the other bands are already cut to the domain.
 */
const renderShadedPeriod = ([start, end]: Interval, fill: string, opacity: number) => (
  <ReferenceArea
    key={start}
    x1={start}
    x2={end}
    fill={fill}
    fillOpacity={opacity}
    stroke="none"
    ifOverflow="hidden"
  />
);
