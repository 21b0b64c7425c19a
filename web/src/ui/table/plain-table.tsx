import type { ComponentProps, ReactNode } from "react";
import type { DataTableColumn } from "./model.ts";
import { Table, TableBody, TableCaption, TableCell, TableHead, TableHeader, TableRow } from "./table.tsx";

type Look = "title" | "numeric" | "sticky" | "priority" | "resizable" | "className" | "headerClassName";

export interface PlainColumn<Row> extends Pick<DataTableColumn<Row>, Look> {
  header: string;
  hideHeader?: boolean;
  cell: (row: Row, place: number) => ReactNode;
}

interface PlainTableProps<Row> extends ComponentProps<typeof Table> {
  /** Names the table; it isn't shown. */
  caption: string;
  columns: readonly PlainColumn<Row>[];
  rows: readonly Row[];
  /** Draws a row as the selected one. */
  isMarked?: (row: Row) => boolean;
}

/** A short table to read, in the order of its rows. */
export const PlainTable = <Row,>({ caption, columns, rows, isMarked, ...table }: PlainTableProps<Row>) => (
  <Table aria-label={caption} resizableColumns={false} {...table}>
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
      {[...rows.entries()].map(([place, row]) => (
        <TableRow key={place} data-state={isMarked?.(row) ? "selected" : undefined}>
          {columns.map(({ header, cell, title, numeric, sticky, priority, className }) => (
            <TableCell key={header} {...{ numeric, sticky, priority, className }} title={title?.(row)}>
              {cell(row, place)}
            </TableCell>
          ))}
        </TableRow>
      ))}
    </TableBody>
  </Table>
);
