import { Plus, X } from "lucide-react";
import { type ReactNode, type Ref, use, useRef } from "react";
import { flushSync } from "react-dom";
import { Button } from "../controls/button.tsx";
import { LockedContext } from "../controls/use-disabled.ts";
import { mergeClasses } from "../merge-classes.ts";

export interface RowListProps {
  /** A React key for each row. */
  rowKeys: readonly (string | number)[];
  onAdd: () => void;
  onRemove: (index: number) => void;
  addLabel: string;
  /** Returns the name of a row's remove button. Numbers start at 1. */
  getRemoveLabel: (number: number) => string;
  minRows?: number;
  maxRows?: number;
  /** Set this if the fields have no visible labels, to align the remove button with them. */
  hideLabels?: boolean;
  /** Puts each row in a box. Use it for rows with many fields. */
  boxed?: boolean;
  disabled?: boolean;
  /** Shown below the rows. */
  note?: ReactNode;
  addRef?: Ref<HTMLButtonElement>;
  /** The class name for a row's grid, which has two columns by default. */
  fieldsClassName?: string;
  /** Returns the fields of the row at this position. */
  children: (index: number) => ReactNode;
}

/**
 * Rows of fields that the user can add and remove. Adding a row moves the focus to the new row, and removing a row
 * moves the focus to the add button. In a form, use `FieldRows` instead.
 */
export function RowList({
  rowKeys,
  onAdd,
  onRemove,
  addLabel,
  getRemoveLabel,
  minRows = 0,
  maxRows = Infinity,
  hideLabels = false,
  boxed = false,
  disabled = false,
  note,
  addRef,
  fieldsClassName,
  children,
}: RowListProps) {
  const list = useRef<HTMLDivElement>(null);
  const isDisabled = use(LockedContext) || disabled;

  function addRow() {
    flushSync(onAdd);
    const row = list.current?.querySelector(":scope > div:last-of-type");
    row?.querySelector<HTMLElement>("input, select, textarea")?.focus();
    // Focusing only scrolls to the field, but the whole row should be visible.
    row?.scrollIntoView({ block: "nearest" });
  }

  function removeRow(index: number) {
    flushSync(() => onRemove(index));
    list.current?.querySelector<HTMLElement>(":scope > button")?.focus();
  }

  return (
    <div ref={list} className="grid gap-3">
      {rowKeys.map((key, index) => (
        <div
          key={key}
          className={mergeClasses(
            "flex scroll-my-20 items-start gap-2",
            boxed && "rounded-card p-3 inset-ring inset-ring-line",
          )}
        >
          <div className={mergeClasses("grid min-w-0 flex-1 grid-cols-2 gap-3", fieldsClassName)}>
            {children(index)}
          </div>
          <Button
            type="button"
            variant="ghost"
            size="icon"
            aria-label={getRemoveLabel(index + 1)}
            disabled={isDisabled || rowKeys.length <= minRows}
            onClick={() => removeRow(index)}
            className={hideLabels ? undefined : "mt-5.5 aura:mt-6.5"}
          >
            <X aria-hidden="true" />
          </Button>
        </div>
      ))}
      {note}
      <Button
        ref={addRef}
        type="button"
        size="sm"
        disabled={isDisabled || rowKeys.length >= maxRows}
        className="justify-self-start"
        onClick={addRow}
      >
        <Plus aria-hidden="true" />
        {addLabel}
      </Button>
    </div>
  );
}
