import type { ReactNode } from "react";
import { type RowElementProps, RowsInView } from "./rows-in-view.tsx";
import { TableBody } from "./table.tsx";
import { getRowProps, type RowHandlers, useRowFocus } from "./use-row-focus.ts";
import { type SelectionInputs, useRowState } from "./use-row-state.ts";

interface TableRowsProps<Row> extends SelectionInputs<Row>, Omit<RowHandlers<Row>, "expandable"> {
  /** Longer lists only render the rows that are in view. Set a lower limit if each row is expensive to render. */
  maxRows?: number;
  /** Renders a `TableRow`. Spread `rowProps` onto it, and call `toggle` when the row's checkbox is clicked. */
  children: (
    row: Row,
    rowProps: RowElementProps,
    toggle: (click: { shiftKey: boolean }) => void,
  ) => ReactNode;
}

/**
 * A body for `Table` with the keyboard navigation and selection of `DataTable`. Use it for lists with custom
 * rows.
 */
export function TableRows<Row>(props: TableRowsProps<Row>) {
  const { rows, rowKey, children } = props;
  const table = useRowState(props, rows);
  const { bodyProps } = useRowFocus(table, props);
  return (
    <TableBody {...bodyProps}>
      <RowsInView
        as="tr"
        rows={rows}
        rowKey={rowKey}
        alwaysRender={table.focusedIndex}
        maxRows={props.maxRows}
      >
        {(row, { "data-row-index": index }) =>
          children(
            row,
            getRowProps({
              id: rowKey(row),
              index,
              focusedId: table.getFocusedId(index),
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
