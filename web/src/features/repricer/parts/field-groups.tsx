import { Plus, X } from "lucide-react";
import { type ReactNode, use, useId } from "react";
import { Button } from "#ui/button.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { ReadOnly } from "./controls.tsx";

/** A titled group of fields, two or three abreast. */
export const FieldGroup = ({
  title,
  help,
  name,
  children,
}: {
  title: string;
  help?: string;
  name?: string;
  children: ReactNode;
}) => (
  <fieldset aria-label={name} className="min-w-0">
    <legend className="font-semibold text-ink text-subhead">{title}</legend>
    {help && <p className="text-ink-3 text-label">{help}</p>}
    <div className="mt-3 grid grid-cols-6 gap-x-3 gap-y-3.5 [:where(&>*)]:col-span-3">{children}</div>
  </fieldset>
);

interface RowsControlProps<Row> {
  value: readonly Row[];
  onChange: (rows: Row[]) => void;
  newRow: Row;
  addLabel: string;
  /** By the row's number, counted from 1. */
  removeLabel: (number: number) => string;
  least?: number;
  most?: number;
  rowClassName?: string;
  children: (row: Row, change: (row: Row) => void, number: number) => ReactNode;
}

/** Rows of fields that can be added and removed. */
export function RowsControl<Row>({
  value: rows,
  onChange,
  newRow,
  addLabel,
  removeLabel,
  least = 0,
  most = Infinity,
  rowClassName,
  children,
}: RowsControlProps<Row>) {
  const readOnly = use(ReadOnly);
  const addId = useId();
  return (
    <div className="col-span-full grid gap-3">
      {[...rows.entries()].map(([place, row]) => (
        <div key={place} className={mergeClasses("flex items-start gap-2", rowClassName)}>
          <div className="grid min-w-0 flex-1 grid-cols-6 gap-3 [:where(&>*)]:col-span-3">
            {children(row, (next) => onChange(rows.with(place, next)), place + 1)}
          </div>
          <Button
            type="button"
            variant="ghost"
            size="icon"
            aria-label={removeLabel(place + 1)}
            disabled={readOnly || rows.length <= least}
            onClick={() => {
              onChange(rows.toSpliced(place, 1));
              document.getElementById(addId)?.focus();
            }}
            className="mt-5.5 aura:mt-6.5"
          >
            <X aria-hidden="true" />
          </Button>
        </div>
      ))}
      <Button
        id={addId}
        type="button"
        size="sm"
        disabled={readOnly || rows.length >= most}
        onClick={() => onChange([...rows, newRow])}
        className="justify-self-start"
      >
        <Plus aria-hidden="true" />
        {addLabel}
      </Button>
    </div>
  );
}

/** Sets a row of many fields off from its neighbours. */
export const BOXED_ROW = "rounded-card p-3 inset-ring inset-ring-line";
