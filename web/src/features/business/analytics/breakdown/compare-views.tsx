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
import { figureOf } from "./breakdown-rows.ts";
import { COMPARE } from "./compare-manner.tsx";
import { type CompareSeries, compareChartRows } from "./comparison.ts";

interface ViewProps {
  answer: ProfitComparison;
  noun: string;
}

export const CompareTable = ({ answer: { items, provenance }, noun }: ViewProps) => (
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
              <ChartSwatch color={COMPARE.lines[i]?.color} shape="bar" />
              <span className="truncate">{label}</span>
            </span>
          </TableHead>
        ))}
      </TableRow>
    </TableHeader>
    <TableBody>
      {COMPARE.figures.map(({ key, label, kind, lowerIsBetter }) => {
        const values = items.map(({ row }) => figureOf(row, key));
        const best = COMPARE.best(values, lowerIsBetter);
        return (
          <TableRow key={key}>
            <TableCell className="text-ink-2">{label}</TableCell>
            {items.map((item, i) => (
              <TableCell
                key={item.key}
                numeric
                data-best={i === best || undefined}
                className="data-best:font-medium data-best:text-positive aura:data-best:font-semibold"
              >
                {formatFigure(kind, values[i], provenance.currency) ?? COMPARE.missing(Boolean(item.row))}
                {i === best && COMPARE.isFull && (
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
  answer: { items, provenance },
  noun,
  series,
}: ViewProps & { series: CompareSeries }) {
  const { currency } = provenance;
  const isUnits = series === "units";
  const lines = items.map(({ key, label }, i) => ({ key, label, ...COMPARE.lines[i] }));
  return (
    <>
      {COMPARE.isFull && <ChartLegend items={lines} />}
      <div role="img" aria-label={COMPARE.chartLabel(series, noun)}>
        <BucketChart points={compareChartRows(items, series, COMPARE.countsPartial)} height={260}>
          <ChartYAxis
            width="auto"
            allowDecimals={!isUnits}
            tickFormatter={isUnits ? undefined : (value) => COMPARE.moneyTick(value, currency)}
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
