import type { ReactNode } from "react";
import { type RowMarks, RowsInView } from "./rows-in-view.tsx";
import { TableBody } from "./table.tsx";
import { type RowHandlers, rowMarks, useRowFocus } from "./use-row-focus.ts";
import { type SelectionInputs, useRowState } from "./use-row-state.ts";

interface TableRowsProps<Row> extends SelectionInputs<Row>, Omit<RowHandlers<Row>, "expandable"> {
  /** Up to this many rows are all drawn: fewer where a row is costly. */
  most?: number;
  /** Draws a `TableRow` with `marks` spread onto it. `toggle` answers a click on the row's check box. */
  children: (row: Row, marks: RowMarks, toggle: (click: { shiftKey: boolean }) => void) => ReactNode;
}

/** The body of a plain `Table` that is a list: the keys and the selection of `DataTable`, for any number of rows. */
export function TableRows<Row>(props: TableRowsProps<Row>) {
  const { rows, rowKey, children } = props;
  const table = useRowState(props, rows);
  const { bodyProps } = useRowFocus(table, props);
  return (
    <TableBody {...bodyProps}>
      <RowsInView as="tr" rows={rows} rowKey={rowKey} keep={table.focusedIndex} most={props.most}>
        {(row, { "data-row-index": index }) =>
          children(
            row,
            rowMarks({
              id: rowKey(row),
              index,
              focusedId: table.focusedId(index),
              selectable: table.multi,
              selected: table.selected.has(rowKey(row)),
            }),
            ({ shiftKey }) => table.clickCheckbox(index, shiftKey),
          )
        }
      </RowsInView>
    </TableBody>
  );
}
