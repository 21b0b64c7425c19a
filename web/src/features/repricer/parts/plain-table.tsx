/*
 * Renders a small read-only table from column definitions. Each column supplies its header and a
 * `cell` function, and the same definition sets the sticky, numeric and priority options on both
 * the head and the body cells, so they stay aligned.
 */
import type { ReactNode } from "react";
import {
  Table,
  TableBody,
  TableCaption,
  TableCell,
  TableHead,
  TableHeader,
  TableRow,
} from "#ui/table/table.tsx";

export interface PlainColumn<Row> {
  /**
   * Also the React key of the column, so it must be unique within a table.
   */
  header: string;
  /** Stays in sight at the end of a table that scrolls. */
  pinned?: boolean;
  /**
   * Hides the header visually but keeps it for screen readers, for example above a column of
   * buttons.
   */
  hideHeader?: boolean;
  numeric?: boolean;
  priority?: "medium";
  className?: string;
  /**
   * `place` is the row's index and starts at 0.
   */
  cell: (row: Row, place: number) => ReactNode;
}

interface PlainTableProps<Row> {
  caption: string;
  columns: readonly PlainColumn<Row>[];
  /**
   * Rows are keyed by position, so a cell that keeps its own state would keep it by place and not
   * by row.
   */
  rows: readonly Row[];
  /** Draws a row as the selected one. */
  isMarked?: (row: Row) => boolean;
}

/** A short table to read, in the order of its rows. */
export const PlainTable = <Row,>({ caption, columns, rows, isMarked }: PlainTableProps<Row>) => (
  <Table aria-label={caption} resizableColumns={false} className="@max-5xl/table:[--cell-x:6px]">
    <TableCaption className="sr-only">{caption}</TableCaption>
    <TableHeader>
      <TableRow>
        {columns.map(({ header, pinned, hideHeader, numeric, priority }) => (
          <TableHead
            key={header}
            numeric={numeric}
            priority={priority}
            sticky={pinned && "end"}
            className="@max-3xl/table:whitespace-normal"
          >
            {hideHeader ? <span className="sr-only">{header}</span> : header}
          </TableHead>
        ))}
      </TableRow>
    </TableHeader>
    <TableBody>
      {[...rows.entries()].map(([place, row]) => (
        <TableRow key={place} data-state={isMarked?.(row) ? "selected" : undefined}>
          {columns.map(({ header, pinned, numeric, priority, className, cell }) => (
            <TableCell
              key={header}
              sticky={pinned && "end"}
              numeric={numeric}
              priority={priority}
              className={className}
            >
              {cell(row, place)}
            </TableCell>
          ))}
        </TableRow>
      ))}
    </TableBody>
  </Table>
);
