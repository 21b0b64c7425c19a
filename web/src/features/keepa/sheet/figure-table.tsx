import type { ReactNode } from "react";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Table, TableCaption } from "#ui/table/table.tsx";

const tableWith =
  (resizableColumns: boolean) =>
  ({ caption, children }: { caption: string; children: ReactNode }) => (
    <Table aria-label={caption} resizableColumns={resizableColumns}>
      <TableCaption className="sr-only">{caption}</TableCaption>
      {children}
    </Table>
  );

/** A small table of the sheet; only in the sleek layout can its columns be resized. */
export const FigureTable = byLayout(tableWith(true), tableWith(false));
