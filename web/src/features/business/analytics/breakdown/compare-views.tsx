/*
 * Draws a loaded comparison twice: as a table with one column per item and one line per figure,
 * and as a chart with one line per item. The position of an item in `items` ties everything
 * together: it selects the column, the line style, the value tested against the best index and the
 * `s0`, `s1` data keys that compareChartRows produces. Reordering or filtering the items in one
 * place only would put colours and values on the wrong item.
 */
import { Line } from "recharts";
import type { ProfitComparison } from "#core/api/records/business-analytics.ts";
import { ChartLegend, ChartSwatch } from "#ui/chart/chart-legend.tsx";
import { ChartTooltip, ChartYAxis } from "#ui/chart/chart-parts.tsx";
import { chartLineProps } from "#ui/chart/chart-style.tsx";
import { ChartTip } from "#ui/chart/chart-tip.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { formatFigure } from "../profit-format.ts";
import { BucketChart } from "../trend/trend-parts.tsx";
import { getFigure } from "./breakdown-rows.ts";
import { COMPARE_LAYOUT } from "./compare-layout.tsx";
import { type CompareSeries, compareChartRows } from "./comparison.ts";

interface CompareViewProps {
  comparison: ProfitComparison;
  noun: string;
}

export const CompareTable = ({ comparison: { items, provenance }, noun }: CompareViewProps) => (
  <Table
    resizableColumns={false}
    density="compact"
    aria-label={`Comparison of ${items.length} ${noun}`}
    className="table-fixed text-ink text-label"
  >
    <TableHeader>
      <TableRow>
        <TableHead className="w-36">Figure</TableHead>
        {items.map(({ key, label, row }, i) => (
          <TableHead key={key} numeric title={row?.title ?? label}>
            <span className="flex items-center justify-end gap-1.5">
              <ChartSwatch color={COMPARE_LAYOUT.lineStyles[i]?.color} shape="bar" />
              <span className="truncate">{label}</span>
            </span>
          </TableHead>
        ))}
      </TableRow>
    </TableHeader>
    <TableBody>
      {COMPARE_LAYOUT.figures.map(({ key, label, kind, lowerIsBetter }) => {
        // One value per column, nulls included: dropping them would shift the index that findBest
        // returns. With [120, null, 95] the best is column 0, or column 2 when lowerIsBetter is
        // set.
        const values = items.map(({ row }) => getFigure(row, key));
        const bestIndex = COMPARE_LAYOUT.findBest(values, lowerIsBetter);
        // bestIndex is null when nothing can be ranked, so no cell matches. In cells that are not
        // the best, data-best is undefined rather than false, because React would write false out
        // as an attribute value and the styles that test for the attribute would still apply.
        return (
          <TableRow key={key}>
            <TableCell className="text-ink-2">{label}</TableCell>
            {items.map((item, i) => (
              <TableCell
                key={item.key}
                numeric
                data-best={i === bestIndex || undefined}
                className="data-best:font-medium data-best:text-positive aura:data-best:font-semibold"
              >
                {formatFigure(kind, values[i], provenance.currency) ??
                  COMPARE_LAYOUT.renderMissing(Boolean(item.row))}
                {i === bestIndex && COMPARE_LAYOUT.isFull && (
                  <Badge variant="up" className="ml-1.5">
                    Best
                  </Badge>
                )}
              </TableCell>
            ))}
          </TableRow>
        );
      })}
    </TableBody>
  </Table>
);

export function CompareChart({
  comparison: { items, provenance },
  noun,
  series,
}: CompareViewProps & { series: CompareSeries }) {
  const { currency } = provenance;
  // Units are counted without a currency, so the axis gets no decimals and no money formatter, and
  // the tooltip formats counts.
  const isUnits = series === "units";
  // Adds the colour and dash to each item for both the legend and the chart lines. In Sleek the
  // item at position 3 is dashed; Aura's styles set no dash.
  const lines = items.map(({ key, label }, i) => ({ key, label, ...COMPARE_LAYOUT.lineStyles[i] }));
  return (
    <>
      {COMPARE_LAYOUT.isFull && <ChartLegend items={lines} />}
      <div role="img" aria-label={COMPARE_LAYOUT.getChartLabel(series, noun)}>
        <BucketChart points={compareChartRows(items, series, COMPARE_LAYOUT.includesPartial)} height={260}>
          <ChartYAxis
            width="auto"
            allowDecimals={!isUnits}
            tickFormatter={isUnits ? undefined : (value) => COMPARE_LAYOUT.formatMoneyTick(value, currency)}
          />
          <ChartTooltip
            content={
              <ChartTip format={(value) => formatFigure(isUnits ? "count" : "money", value, currency)} />
            }
          />
          {lines.map(({ key, label, color, dash }, i) => (
            <Line
              key={key}
              name={label}
              dataKey={`s${i}`}
              type="monotone"
              {...chartLineProps(color)}
              strokeDasharray={dash}
            />
          ))}
        </BucketChart>
      </div>
    </>
  );
}
