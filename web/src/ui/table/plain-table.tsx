/*
 * Draws a read-only table: one pass over the columns makes the header, and another for each row
 * calls `cell` to fill the body. Both passes read the same column objects, but `resizable` and
 * `headerClassName` reach only the header, and `title` and `className` only the body cells.
 */
import type { ComponentProps, ReactNode } from "react";
import type { DataTableColumn } from "./model.ts";
import { Table, TableBody, TableCaption, TableCell, TableHead, TableHeader, TableRow } from "./table.tsx";

type SharedOption =
  "title" | "numeric" | "sticky" | "priority" | "resizable" | "className" | "headerClassName";

export interface PlainColumn<Row> extends Pick<DataTableColumn<Row>, SharedOption> {
  /**
   * Also the React key of the column's cells, so it must be unique among the columns.
   */
  header: string;
  /**
   * Hides the text only visually, so screen readers can still name the column.
   */
  hideHeader?: boolean;
  cell: (row: Row, index: number) => ReactNode;
}

/**
 * Other props reach `Table` after the defaults, so a given `aria-label` or `resizableColumns`
 * replaces them.
 */
interface PlainTableProps<Row> extends ComponentProps<typeof Table> {
  /** The table's name for screen readers. */
  caption: string;
  columns: readonly PlainColumn<Row>[];
  /**
   * Keyed by position, so state inside a cell stays with the position if the rows change order.
   */
  rows: readonly Row[];
  /** Returns whether to highlight the row as selected. */
  isMarked?: (row: Row) => boolean;
}

/** A simple table without sorting, selection or paging, for a few rows that are only read. */
export const PlainTable = <Row,>({
  caption,
  columns,
  rows,
  isMarked,
  ...tableProps
}: PlainTableProps<Row>) => (
  <Table aria-label={caption} resizableColumns={false} {...tableProps}>
    <TableCaption className="sr-only">{caption}</TableCaption>
    <TableHeader>
      <TableRow>
        {columns.map(({ header, hideHeader, numeric, sticky, priority, resizable, headerClassName }) => (
          <TableHead key={header} {...{ numeric, sticky, priority, resizable }} className={headerClassName}>
            {hideHeader ? <span className="sr-only">{header}</span> : header}
          </TableHead>
        ))}
      </TableRow>
    </TableHeader>
    <TableBody>
      {[...rows.entries()].map(([index, row]) => (
        <TableRow key={index} data-state={isMarked?.(row) ? "selected" : undefined}>
          {columns.map(({ header, cell, title, numeric, sticky, priority, className }) => (
            <TableCell key={header} {...{ numeric, sticky, priority, className }} title={title?.(row)}>
              {cell(row, index)}
            </TableCell>
          ))}
        </TableRow>
      ))}
    </TableBody>
  </Table>
);
