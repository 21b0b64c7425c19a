import type { ReactNode } from "react";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Table, TableCaption } from "#ui/table/table.tsx";

const createFigureTable =
  (tableProps: { resizableColumns: boolean }) =>
  ({ caption, children }: { caption: string; children: ReactNode }) => (
    <Table aria-label={caption} {...tableProps}>
      <TableCaption className="sr-only">{caption}</TableCaption>
      {children}
    </Table>
  );

/** A small table for the sheet. Its columns can only be resized in the sleek layout. */
export const FigureTable = byLayout(
  createFigureTable({ resizableColumns: true }),
  createFigureTable({ resizableColumns: false }),
);
