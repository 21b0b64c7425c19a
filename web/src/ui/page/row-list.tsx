import { Plus, X } from "lucide-react";
import { type ReactNode, type Ref, use, useRef } from "react";
import { flushSync } from "react-dom";
import { Button } from "../controls/button.tsx";
import { Locked } from "../controls/use-disabled.ts";
import { mergeClasses } from "../merge-classes.ts";

export interface RowListProps {
  /** One for each row. */
  rowKeys: readonly (string | number)[];
  onAdd: () => void;
  onRemove: (index: number) => void;
  addLabel: string;
  /** By the row's number, counted from 1. */
  removeLabel: (number: number) => string;
  least?: number;
  most?: number;
  /** For rows whose fields show no labels. */
  hideLabels?: boolean;
  /** Sets rows of many fields off from each other. */
  boxed?: boolean;
  disabled?: boolean;
  /** Stands under the rows. */
  note?: ReactNode;
  addRef?: Ref<HTMLButtonElement>;
  /** Of a row's grid, which has two columns. */
  fieldsClassName?: string;
  /** The fields of a row, by its place in the list. */
  children: (index: number) => ReactNode;
}

/**
 * Rows of fields that can be added and removed. The focus follows: to a new row, and from a removed one to the
 * button. In a form, take `FieldRows`.
 */
export function RowList({
  rowKeys,
  onAdd,
  onRemove,
  addLabel,
  removeLabel,
  least = 0,
  most = Infinity,
  hideLabels = false,
  boxed = false,
  disabled = false,
  note,
  addRef,
  fieldsClassName,
  children,
}: RowListProps) {
  const list = useRef<HTMLDivElement>(null);
  const isOff = use(Locked) || disabled;

  function add() {
    flushSync(onAdd);
    const row = list.current?.querySelector(":scope > div:last-of-type");
    row?.querySelector<HTMLElement>("input, select, textarea")?.focus();
    // The focus brings only the field into view.
    row?.scrollIntoView({ block: "nearest" });
  }

  function remove(index: number) {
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
            aria-label={removeLabel(index + 1)}
            disabled={isOff || rowKeys.length <= least}
            onClick={() => remove(index)}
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
        disabled={isOff || rowKeys.length >= most}
        className="justify-self-start"
        onClick={add}
      >
        <Plus aria-hidden="true" />
        {addLabel}
      </Button>
    </div>
  );
}
