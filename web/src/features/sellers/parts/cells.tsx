/*
 * Small building blocks for the cells of seller tables, which show missing figures in one
 * consistent way.
 */
import type { ReactNode } from "react";
import type { Decimal } from "#core/api/records/common.ts";
import type { DataTableColumn } from "#ui/table/model.ts";
import { formatDollarsOr, UNKNOWN_TEXT } from "../entity-format.ts";
import { UnknownOr } from "../entity-parts.tsx";

export const SecondLine = ({ children }: { children: ReactNode }) => (
  <span className="block font-normal text-ink-3 text-meta *:data-[slot=badge]:not-first:ml-1">
    {children}
  </span>
);

/**
 * A missing value turns into `UNKNOWN_TEXT`, which `UnknownOr` receives together with the reason.
 */
export const Dollars = ({ value, reason }: { value: Decimal | null | undefined; reason?: string }) => (
  <UnknownOr reason={reason}>{formatDollarsOr(value, UNKNOWN_TEXT)}</UnknownOr>
);

/** A right-aligned column. "Unknown" is muted. */
export const createFigureColumn = <Row,>(
  header: string,
  getFigure: (row: Row) => ReactNode,
  reason?: string,
): DataTableColumn<Row> => ({
  id: header,
  header,
  numeric: true,
  // `reason` is set once for the column, so it has to suit every row with a missing figure. The
  // column's ID is its header, so headers within a table must differ.
  cell: (row) => <UnknownOr reason={reason}>{getFigure(row)}</UnknownOr>,
});

/** A row of a list that extends to the panel's edges. */
export const LIST_ROW_STYLE =
  "flex min-h-10 items-center gap-x-4 border-rule border-t px-panel py-1.5 text-copy";
