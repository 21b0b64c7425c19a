/*
 * Builds a table with one row per price series and one column per time range, next to the current
 * price. Rows follow the entries of `analysis.price`, while the columns come from one fixed list
 * that drives both the header and the cells. Each range cell is delegated to a helper that shows
 * either the figures or an unknown mark.
 */
import type { KeepaPriceWindow, KeepaProductAnalysis } from "#core/api/records/keepa.ts";
import { formatCurrency, formatDateTime, parseServerTime } from "#shared/format.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { KeepaUnknownMark } from "../rows/keepa-facts.tsx";
import { FigureTable } from "./figure-table.tsx";

/**
 * Each value is both a column and a key into a series' `history`, so a new range must exist there
 * too. Header and body map over this same array, which keeps the columns aligned.
 */
const TIME_RANGES = ["30d", "90d", "180d", "1y", "all"] as const;

/**
 * A series without a `current` observation reads "no offer" and gets no "Observed" tooltip.
 */
export const KeepaPriceStats = ({ analysis }: { analysis: KeepaProductAnalysis }) => (
  <FigureTable caption="Historical price statistics by range">
    <TableHeader>
      <TableRow>
        <TableHead>Series</TableHead>
        <TableHead numeric>Current ($)</TableHead>
        {TIME_RANGES.map((timeRange) => (
          <TableHead key={timeRange} numeric title="Historical: time-weighted average · min–max · volatility">
            {timeRange === "all" ? "All history" : timeRange}
          </TableHead>
        ))}
      </TableRow>
    </TableHeader>
    <TableBody>
      {Object.entries(analysis.price).map(([key, { label, flags, current, history }]) => (
        <TableRow key={key} className="*:py-2 *:align-top">
          <TableCell className="min-w-32 whitespace-normal">
            <div className="font-medium">{label}</div>
            {flags.map((flag) => (
              <StatusText key={flag} as="div" tone="warn" className="whitespace-normal text-label">
                {flag}
              </StatusText>
            ))}
          </TableCell>
          <TableCell
            numeric
            title={current ? `Observed ${formatDateTime(parseServerTime(current.observed_at))}` : undefined}
          >
            {formatCurrency(current?.value) ?? <MutedText>no offer</MutedText>}
          </TableCell>
          {TIME_RANGES.map((timeRange) => (
            <TableCell key={timeRange} numeric>
              <TimeRangeFigures figures={history[timeRange]} />
            </TableCell>
          ))}
        </TableRow>
      ))}
    </TableBody>
  </FigureTable>
);

function TimeRangeFigures({ figures }: { figures?: KeepaPriceWindow }) {
  const average = formatCurrency(figures?.average);
  // The average decides whether the cell has data: without it the unknown mark replaces the whole
  // cell, even if other figures are present.
  if (!figures || !average) return <KeepaUnknownMark why="No observations in this range" />;
  // A `trend` that isn't a number is left out. With `volatility_pct` 12 and `trend` -4 the line
  // reads "12% · down 4%": the word carries the sign, so `Math.abs` removes the minus.
  const { min, max, volatility_pct, trend_pct: trend } = figures;
  return (
    <>
      <div className="font-semibold">{average}</div>
      <div className="grid text-ink-3 text-meta">
        <span>
          {formatCurrency(min ?? 0)}–{formatCurrency(max ?? 0)}
        </span>{" "}
        <span>
          {volatility_pct ?? "?"}%
          {typeof trend === "number" && ` · ${trend > 0 ? "up" : "down"} ${Math.abs(trend)}%`}
        </span>
      </div>
    </>
  );
}
