import type { ReactNode } from "react";
import type {
  ProfitBreakdown,
  ProfitBreakdownRow,
  ProfitFigures,
} from "#core/api/records/business-analytics.ts";
import { Checkbox } from "#ui/controls/checkbox.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import {
  Table,
  TableBody,
  TableCell,
  TableFooter,
  TableHead,
  TableHeader,
  TableRow,
} from "#ui/table/table.tsx";
import { TableRows } from "#ui/table/table-rows.tsx";
import { formatFigure, isBelowZero } from "../profit-format.ts";
import {
  BREAKDOWN_FIGURES,
  type BreakdownFigure,
  type BreakdownSort,
  figureOf,
  MAX_COMPARE_ROWS,
} from "./breakdown-rows.ts";
import { BreakdownRowLabel } from "./row-label.tsx";
import type { Breakdown } from "./use-breakdown.ts";

type RowKind = ProfitBreakdownRow["kind"];

interface TableManner {
  density?: "compact";
  speaksOrder?: true;
  /** The kinds of rows that the user can select. All other rows are tinted. */
  plainKinds: RowKind[];
  total(noun: string): string;
  showsLoss(figure: BreakdownFigure): boolean;
  /** The totals don't have a kind. */
  unknown(figures: ProfitFigures & { kind?: RowKind }): ReactNode;
}

const MANNER = byLayout<TableManner>(
  {
    density: "compact",
    plainKinds: ["item", "unknown"],
    total: (noun) => `All ${noun}`,
    showsLoss: ({ key }) => ["net_profit", "profit_per_unit", "margin_pct", "roi_pct"].includes(key),
    unknown: ({ kind, missing_cost_units }) => (
      <span
        title={Number(missing_cost_units) > 0 ? "Unknown: a sold unit has no cost" : "Unknown"}
        className="text-ink-3"
      >
        {kind === "unattributed" ? "n/a" : "Unknown"}
      </span>
    ),
  },
  {
    speaksOrder: true,
    plainKinds: ["item"],
    total: () => "Total",
    showsLoss: ({ key, kind }) => kind === "money" && key !== "revenue",
    unknown: ({ kind, missing_cost_units }) => (
      <UnknownValue
        why={!kind || Number(missing_cost_units) > 0 ? "Some sold units have no cost" : "Not enough data"}
      />
    ),
  },
);

const keyOf = (row: ProfitBreakdownRow) => row.key;

export function BreakdownTable({ breakdown, answer }: { breakdown: Breakdown; answer: ProfitBreakdown }) {
  const { rows, shownDimension: dimension, sort, picked, typed, settled } = breakdown;
  const { currency } = answer.provenance;
  const sorting = { sort, onSort: breakdown.sortBy };
  const canPick = picked.length < MAX_COMPARE_ROWS && dimension === breakdown.dimension;
  return (
    <Table
      stickyHeader
      resizableColumns={false}
      density={MANNER.density}
      aria-label={`Profit by ${dimension.label}`}
    >
      <TableHeader>
        <TableRow>
          <TableHead>
            <span className="sr-only">Pick to compare</span>
          </TableHead>
          <SortHeader label={dimension.label} column="label" {...sorting} />
          {BREAKDOWN_FIGURES.map(({ key, label, priority }) => (
            <SortHeader key={key} label={label} column={key} priority={priority} {...sorting} />
          ))}
        </TableRow>
      </TableHeader>
      {rows.length === 0 ? (
        <TableBody>
          <TableRow>
            <TableCell colSpan={BREAKDOWN_FIGURES.length + 2} className="py-10 text-center text-ink-2">
              No {dimension.noun} match “{typed}”.
            </TableCell>
          </TableRow>
        </TableBody>
      ) : (
        <TableRows rows={rows} rowKey={keyOf}>
          {(row, marks) => {
            const isPicked = picked.includes(row.key);
            const isPlain = MANNER.plainKinds.includes(row.kind);
            return (
              <TableRow
                {...marks}
                data-testid="breakdown-row"
                data-kind={row.kind}
                data-state={isPicked ? "selected" : undefined}
                className={isPlain ? undefined : "bg-band"}
              >
                <TableCell>
                  {isPlain && (
                    <Checkbox
                      aria-label={`Compare ${row.label}`}
                      checked={isPicked}
                      disabled={!isPicked && !canPick}
                      onCheckedChange={() => breakdown.togglePick(row.key)}
                    />
                  )}
                </TableCell>
                <TableCell className="max-w-0 py-1.5">
                  <BreakdownRowLabel row={row} dimension={dimension} />
                </TableCell>
                <FigureCells figures={row} currency={currency} />
              </TableRow>
            );
          }}
        </TableRows>
      )}
      {!settled && (
        <TableFooter>
          <TableRow>
            <TableCell />
            <TableCell>{MANNER.total(dimension.noun)}</TableCell>
            <FigureCells figures={answer.totals} currency={currency} />
          </TableRow>
        </TableFooter>
      )}
    </Table>
  );
}

interface SortHeaderProps {
  label: string;
  column: BreakdownSort["key"];
  priority?: BreakdownFigure["priority"];
  sort: BreakdownSort;
  onSort: (column: BreakdownSort["key"]) => void;
}

const SORTED = { asc: ", sorted ascending", desc: ", sorted descending" };

function SortHeader({ label, column, priority, sort, onSort }: SortHeaderProps) {
  const order = column === sort.key ? sort.order : null;
  const isLabel = column === "label";
  return (
    <TableHead
      numeric={!isLabel}
      priority={priority}
      sort={order}
      onSort={() => onSort(column)}
      className={isLabel ? "w-full in-data-snug:min-w-40 min-w-80" : undefined}
    >
      {label}
      {MANNER.speaksOrder && <span className="sr-only">{order ? SORTED[order] : ", sort"}</span>}
    </TableHead>
  );
}

const breakdownCellTone = (figure: BreakdownFigure, value: number | null) =>
  isBelowZero(value) && MANNER.showsLoss(figure) ? "text-negative" : undefined;

const FigureCells = ({ figures, currency }: { figures: ProfitFigures; currency?: string }) =>
  BREAKDOWN_FIGURES.map((figure) => {
    const value = figureOf(figures, figure.key);
    return (
      <TableCell
        key={figure.key}
        numeric
        priority={figure.priority}
        className={breakdownCellTone(figure, value)}
      >
        {formatFigure(figure.kind, value, currency) ?? MANNER.unknown(figures)}
      </TableCell>
    );
  });
