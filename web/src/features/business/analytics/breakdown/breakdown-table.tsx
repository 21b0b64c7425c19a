/*
 * Draws the breakdown as a sortable table with a checkbox column for the comparison and a totals
 * row. It keeps no state: sorting and ticking call back into the breakdown object, which then
 * supplies new rows and keys. Headers, row cells and totals all run through BREAKDOWN_FIGURES,
 * which keeps the columns aligned. The layout options decide which rows can be picked, which
 * losses are colored and how an unknown figure is explained.
 */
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
  getFigure,
  MAX_COMPARE_ROWS,
} from "./breakdown-rows.ts";
import { BreakdownRowLabel } from "./row-label.tsx";
import type { Breakdown } from "./use-breakdown.ts";

type RowKind = ProfitBreakdownRow["kind"];

interface TableLayoutOptions {
  density?: "compact";
  announcesOrder?: true;
  /** The kinds of rows that the user can select. All other rows are tinted. */
  selectableKinds: RowKind[];
  getTotalLabel(noun: string): string;
  highlightsLoss(figure: BreakdownFigure): boolean;
  /** The totals don't have a kind. */
  renderUnknown(figures: ProfitFigures & { kind?: RowKind }): ReactNode;
}

const LAYOUT_OPTIONS = byLayout<TableLayoutOptions>(
  {
    density: "compact",
    selectableKinds: ["item", "unknown"],
    getTotalLabel: (noun) => `All ${noun}`,
    // Goes by key, so a negative margin or ROI is colored too, which the other layout leaves
    // plain.
    highlightsLoss: ({ key }) => ["net_profit", "profit_per_unit", "margin_pct", "roi_pct"].includes(key),
    // Number turns a null count into 0, so the cost is named as the reason only if a unit is known
    // to lack one. Totals have no kind and therefore read "Unknown", not "n/a".
    renderUnknown: ({ kind, missing_cost_units }) => (
      <span
        title={Number(missing_cost_units) > 0 ? "Unknown: a sold unit has no cost" : "Unknown"}
        className="text-ink-3"
      >
        {kind === "unattributed" ? "n/a" : "Unknown"}
      </span>
    ),
  },
  {
    announcesOrder: true,
    selectableKinds: ["item"],
    getTotalLabel: () => "Total",
    // Only the money columns qualify: a loss per unit is colored, a negative margin isn't. Revenue
    // is left out even if it is below zero.
    highlightsLoss: ({ key, kind }) => kind === "money" && key !== "revenue",
    // For totals, which have no kind, the missing cost is given as the reason regardless of the
    // count.
    renderUnknown: ({ kind, missing_cost_units }) => (
      <UnknownValue
        why={!kind || Number(missing_cost_units) > 0 ? "Some sold units have no cost" : "Not enough data"}
      />
    ),
  },
);

/**
 * Defined outside the component, so the table rows get the same function on each render.
 */
const getKey = (row: ProfitBreakdownRow) => row.key;

export function BreakdownTable({ breakdown, data }: { breakdown: Breakdown; data: ProfitBreakdown }) {
  // searchText is what the field holds now, and serverSearch is the search sent with the request.
  // The empty message below uses the former, while the totals row depends on the latter.
  const { rows, shownDimension, sort, selectedKeys, searchText, serverSearch } = breakdown;
  const { currency } = data.provenance;
  const sortProps = { sort, onSort: breakdown.sortBy };
  // While the rows for another dimension load, these rows can't be added to the selection.
  const isDimensionLoaded = shownDimension === breakdown.dimension;
  // With four rows picked, the unticked checkboxes are disabled. The ticked ones stay enabled, so
  // the user can always swap a row by unticking one first.
  const canSelectMore = isDimensionLoaded && selectedKeys.length < MAX_COMPARE_ROWS;
  // The empty message spans the figure columns plus two, for the checkbox and the label. The
  // totals row is left out under a server search, but stays when the rows are only narrowed by the
  // text in the field.
  return (
    <Table
      stickyHeader
      resizableColumns={false}
      density={LAYOUT_OPTIONS.density}
      aria-label={`Profit by ${shownDimension.label}`}
    >
      <TableHeader>
        <TableRow>
          <TableHead>
            <span className="sr-only">Pick to compare</span>
          </TableHead>
          <SortHeader label={shownDimension.label} column="label" {...sortProps} />
          {BREAKDOWN_FIGURES.map(({ key, label, priority }) => (
            <SortHeader key={key} label={label} column={key} priority={priority} {...sortProps} />
          ))}
        </TableRow>
      </TableHeader>
      {rows.length === 0 ? (
        <TableBody>
          <TableRow>
            <TableCell colSpan={BREAKDOWN_FIGURES.length + 2} className="py-10 text-center text-ink-2">
              No {shownDimension.noun} match “{searchText}”.
            </TableCell>
          </TableRow>
        </TableBody>
      ) : (
        <TableRows rows={rows} rowKey={getKey}>
          {(row, rowProps) => {
            // Matched by key rather than position, so ticks stay with their rows when the order
            // changes.
            const isSelected = selectedKeys.includes(row.key);
            // A row that can't be picked keeps an empty first cell, so its other cells don't
            // shift.
            const isSelectable = LAYOUT_OPTIONS.selectableKinds.includes(row.kind);
            return (
              <TableRow
                {...rowProps}
                data-testid="breakdown-row"
                data-kind={row.kind}
                data-state={isSelected ? "selected" : undefined}
                className={isSelectable ? undefined : "bg-band"}
              >
                <TableCell>
                  {isSelectable && (
                    <Checkbox
                      aria-label={`Compare ${row.label}`}
                      checked={isSelected}
                      disabled={!isSelected && !canSelectMore}
                      onCheckedChange={() => breakdown.toggleRow(row.key)}
                    />
                  )}
                </TableCell>
                <TableCell className="max-w-0 py-1.5">
                  <BreakdownRowLabel row={row} dimension={shownDimension} />
                </TableCell>
                <FigureCells figures={row} currency={currency} />
              </TableRow>
            );
          }}
        </TableRows>
      )}
      {!serverSearch && (
        <TableFooter>
          <TableRow>
            <TableCell />
            <TableCell>{LAYOUT_OPTIONS.getTotalLabel(shownDimension.noun)}</TableCell>
            <FigureCells figures={data.totals} currency={currency} />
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

/**
 * Each text starts with a comma because it follows the visible label: a screen reader gets
 * "Profit, sorted ascending".
 */
const SORT_LABELS = { asc: ", sorted ascending", desc: ", sorted descending" };

function SortHeader({ label, column, priority, sort, onSort }: SortHeaderProps) {
  // Null for the columns that aren't sorted, so just one header shows a direction.
  const order = column === sort.key ? sort.order : null;
  // The label column is the only one with text. It takes the remaining width and isn't aligned as
  // a number.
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
      {LAYOUT_OPTIONS.announcesOrder && (
        <span className="sr-only">{order ? SORT_LABELS[order] : ", sort"}</span>
      )}
    </TableHead>
  );
}

/**
 * Both conditions must hold: a refund rate is never colored, and a profit only when it is below
 * zero.
 */
const breakdownCellTone = (figure: BreakdownFigure, value: number | null) =>
  isBelowZero(value) && LAYOUT_OPTIONS.highlightsLoss(figure) ? "text-negative" : undefined;

/**
 * Serves item rows and totals alike, which is why the currency is passed in separately.
 */
const FigureCells = ({ figures, currency }: { figures: ProfitFigures; currency?: string }) =>
  BREAKDOWN_FIGURES.map((figure) => {
    // Read once, so the color and the text of a cell come from the same number.
    const value = getFigure(figures, figure.key);
    // The explanation replaces the text only when formatFigure returns no value.
    return (
      <TableCell
        key={figure.key}
        numeric
        priority={figure.priority}
        className={breakdownCellTone(figure, value)}
      >
        {formatFigure(figure.kind, value, currency) ?? LAYOUT_OPTIONS.renderUnknown(figures)}
      </TableCell>
    );
  });
