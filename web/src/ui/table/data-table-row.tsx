import { ChevronRight } from "lucide-react";
import { type ComponentProps, memo, type ReactElement, type ReactNode } from "react";
import { Button } from "../controls/button.tsx";
import { Checkbox } from "../controls/checkbox.tsx";
import { mergeClasses } from "../merge-classes.ts";
import {
  type CellState,
  columnAlign,
  columnStyle,
  type DataTableColumn,
  estimateMaxLength,
  truncateMiddle,
} from "./model.ts";
import { type RowActionSet, RowActions } from "./row-actions.tsx";
import { TableCell, TableRow } from "./table.tsx";
import { getRowProps } from "./use-row-focus.ts";

/** The attributes of a table row, including `data-` attributes. */
export type RowAttributes = ComponentProps<"tr"> & { [mark: `data-${string}`]: unknown };

/**
 * How a page renders its rows. Pass the same functions each time, or all rows render again. Only functions that return
 * a string, such as `rowLabel`, can change.
 */
export interface RowOptions<Row> {
  rowLabel?: (row: Row) => string;
  /** Returns the details that open below the row, if it has any. */
  expandable?: (row: Row) => ReactNode;
  rowProps?: (row: Row) => RowAttributes;
  rowClassName?: (row: Row) => string | undefined;
  /** The row's actions, for its context menu and for a cell with `RowButtons`. */
  rowActions?: (row: Row) => RowActionSet;
  /** Wraps each row in another element. */
  rowWrapper?: (row: Row, element: ReactElement) => ReactNode;
}

interface DataTableRowProps<Row> extends Omit<RowOptions<Row>, "rowLabel" | "rowClassName">, CellState {
  row: Row;
  id: string;
  label: string;
  className: string | undefined;
  columns: readonly DataTableColumn<Row>[];
  selectable: boolean;
  focusedId: string | undefined;
  /** Whether to give screen readers the row's number. They need it if not all rows are rendered. */
  isNumbered: boolean;
  canOpen: boolean;
  onToggle: (index: number, withShift: boolean) => void;
  onExpand: (id: string) => void;
}

function DataTableRowView<Row>(props: DataTableRowProps<Row>) {
  const { row, id, label, index, selected, expanded, columns, selectable } = props;
  const { expandable, onToggle, onExpand } = props;
  const customProps = props.rowProps?.(row);
  const details = expanded && expandable?.(row);
  /** The cells before the columns: the details button, and the checkbox of a selectable row. */
  const leadingCount = selectable ? 2 : 1;

  const element = (
    <TableRow
      {...customProps}
      {...getRowProps(props)}
      // The header is row 1.
      aria-rowindex={props.isNumbered ? index + 2 : undefined}
      className={mergeClasses(props.canOpen && "cursor-pointer", customProps?.className, props.className)}
    >
      <LeadingCells
        {...{ id, index, label, selected, expanded, selectable, onToggle, onExpand }}
        expandable={expandable !== undefined}
      />
      {columns.map((column) => (
        <DataCell
          key={column.id}
          column={column}
          row={row}
          index={index}
          selected={selected}
          expanded={expanded}
        />
      ))}
    </TableRow>
  );

  const rowWithMenu = props.rowActions ? (
    <RowActions actions={props.rowActions(row)}>{element}</RowActions>
  ) : (
    element
  );

  return (
    <>
      {props.rowWrapper ? props.rowWrapper(row, rowWithMenu) : rowWithMenu}
      {details && (
        <tr data-slot="data-table-detail">
          <TableCell colSpan={columns.length + leadingCount} className="whitespace-normal bg-recess p-panel">
            {details}
          </TableCell>
        </tr>
      )}
    </>
  );
}

/** Memoized, so that moving the focus renders only two rows. */
export const DataTableRow = memo(DataTableRowView) as typeof DataTableRowView;

type LeadingCellsProps = CellState &
  Pick<DataTableRowProps<unknown>, "id" | "selectable" | "onToggle" | "onExpand"> & {
    label: string;
    expandable: boolean;
  };

const LeadingCells = memo(
  ({
    id,
    index,
    label,
    selected,
    expanded,
    selectable,
    expandable,
    onToggle,
    onExpand,
  }: LeadingCellsProps) => (
    <>
      {expandable && (
        <TableCell className="w-0 py-0 pr-0">
          <Button
            type="button"
            variant="ghost"
            size="icon-xs"
            tabIndex={-1}
            aria-expanded={expanded}
            aria-label={`${expanded ? "Hide" : "Show"} details for ${label}`}
            onClick={() => onExpand(id)}
          >
            <ChevronRight
              aria-hidden="true"
              className={mergeClasses("transition-transform", expanded && "rotate-90")}
            />
          </Button>
        </TableCell>
      )}
      {selectable && (
        <TableCell className="w-0">
          <Checkbox
            checked={selected}
            tabIndex={-1}
            aria-label={`Select ${label}`}
            // Prevent the default, because a click with Shift would select the text since the last click.
            onMouseDown={(event) => event.shiftKey && event.preventDefault()}
            onClick={(event) => onToggle(index, event.shiftKey)}
          />
        </TableCell>
      )}
    </>
  ),
);

interface DataCellProps<Row> extends CellState {
  column: DataTableColumn<Row>;
  row: Row;
}

/** Memoized by column, so that cells don't render again when only the columns array or the callbacks change. */
const DataCell = memo(DataCellView) as typeof DataCellView;

function DataCellView<Row>({ column, row, ...state }: DataCellProps<Row>) {
  const content = column.cell(row, state);
  const text = typeof content === "string" ? content : undefined;
  return (
    <TableCell
      {...getCellProps(column)}
      // Limit the width, because a long text would make the column wider than declared.
      {...(column.truncate && { style: { maxWidth: column.width, ...columnStyle(column) } })}
      title={column.title?.(row) ?? (column.truncate ? text : undefined)}
      data-actions={column.actions || undefined}
      className={mergeClasses(
        getAlignClass(column),
        column.truncate && "overflow-hidden text-ellipsis",
        column.className,
      )}
    >
      {text !== undefined && column.truncate === "middle"
        ? truncateMiddle(text, estimateMaxLength(column))
        : content}
    </TableCell>
  );
}

export const getCellProps = (column: DataTableColumn<never>) => ({
  priority: column.priority,
  sticky: column.sticky,
  numeric: column.numeric,
  style: columnStyle(column),
});

const ALIGN_CLASS = { end: "text-right", center: "text-center" };

export function getAlignClass(column: DataTableColumn<never>): string | undefined {
  const align = columnAlign(column);
  if (align) return ALIGN_CLASS[align];
  // Numeric cells are aligned right by default.
  return column.numeric ? "text-left" : undefined;
}
