/*
 * Lays out editor fields in a shared six-column grid, either as a titled group or as a list of
 * repeatable rows. The rows are controlled: each add, remove or edit passes a new array to
 * `onChange`, and nothing is stored here.
 */
import { type ReactNode, use } from "react";
import { GROUP_TITLE } from "#ui/display/text-styles.ts";
import { RowList, type RowListProps } from "#ui/page/row-list.tsx";
import { ReadOnlyContext } from "./controls.tsx";

/** Six columns. A field spans three of them by default. */
const SIX_COLUMNS = "grid-cols-6 [:where(&>*)]:col-span-3";

/** A titled group of fields, with two or three in a row. */
export const FieldGroup = ({
  title,
  help,
  name,
  children,
}: {
  title: string;
  help?: string;
  /**
   * Replaces the visible title as the group's name for screen readers.
   */
  name?: string;
  children: ReactNode;
}) => (
  <fieldset aria-label={name} className="min-w-0">
    <legend className={GROUP_TITLE}>{title}</legend>
    {help && <p className="text-ink-3 text-label">{help}</p>}
    <div className={`mt-3 grid gap-x-3 gap-y-3.5 ${SIX_COLUMNS}`}>{children}</div>
  </fieldset>
);

interface RowsControlProps<Row>
  extends Pick<RowListProps, "addLabel" | "getRemoveLabel" | "minRows" | "maxRows" | "boxed"> {
  value: readonly Row[];
  onChange: (rows: Row[]) => void;
  /**
   * The same object is appended on each add, so rows must be replaced and not mutated.
   */
  newRow: Row;
  /**
   * `number` counts from 1 for use in labels, so the row at index 0 gets 1.
   */
  children: (row: Row, updateRow: (row: Row) => void, number: number) => ReactNode;
}

export const RowsControl = <Row,>({
  value: rows,
  onChange,
  newRow,
  children,
  ...listProps
}: RowsControlProps<Row>) => (
  <div className="col-span-full">
    <RowList
      {...listProps}
      rowKeys={[...rows.keys()]}
      onAdd={() => onChange([...rows, newRow])}
      onRemove={(index) => onChange(rows.toSpliced(index, 1))}
      disabled={use(ReadOnlyContext)}
      fieldsClassName={SIX_COLUMNS}
    >
      {(index) => children(rows[index]!, (updatedRow) => onChange(rows.with(index, updatedRow)), index + 1)}
    </RowList>
  </div>
);
