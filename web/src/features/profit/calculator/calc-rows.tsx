import { Plus, X } from "lucide-react";
import { type ReactNode, useEffect, useRef } from "react";
import { Button } from "#ui/button.tsx";
import type { CalculatorFormValues } from "./form-values.ts";
import type { CalcForm, ListName } from "./use-calculator-form.ts";

interface CalcRowsProps<Name extends ListName> {
  form: CalcForm;
  list: Name;
  /** What one row is called: "tier". */
  item: string;
  newRow: CalculatorFormValues[Name][number];
  least?: number;
  /** The fields of a row, by its place in the list. */
  children: (index: number) => ReactNode;
}

/** Rows that can be added and removed. The focus follows: to a new row, and from the last one to the button. */
export function CalcRows<Name extends ListName>({
  form,
  list,
  item,
  newRow,
  least = 0,
  children,
}: CalcRowsProps<Name>) {
  const rows = form.values[list] as CalculatorFormValues[Name][number][];
  const setRows = (changed: typeof rows) => form.setRows(list, changed as CalculatorFormValues[Name]);
  const container = useRef<HTMLDivElement>(null);
  const count = useRef(rows.length);
  useEffect(() => {
    const parts = container.current!.children;
    if (rows.length > count.current) parts[rows.length - 1]?.querySelector("input")?.focus();
    else if (rows.length < count.current && document.activeElement === document.body) {
      container.current!.querySelector<HTMLElement>(":scope > button")?.focus();
    }
    count.current = rows.length;
  }, [rows.length]);

  return (
    <div ref={container} className="grid gap-3">
      {rows.map((_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a row is its place in the list
        <div key={index} className="flex items-start gap-2">
          <div className="grid min-w-0 flex-1 grid-cols-2 gap-3">{children(index)}</div>
          <Button
            type="button"
            variant="ghost"
            size="icon"
            aria-label={`Remove ${item} ${index + 1}`}
            disabled={rows.length <= least}
            onClick={() => setRows(rows.toSpliced(index, 1))}
            className="mt-5.5 aura:mt-6.5"
          >
            <X aria-hidden="true" />
          </Button>
        </div>
      ))}
      {form.messages[list] && (
        <p role="alert" className="text-label text-negative">
          {form.messages[list]}
        </p>
      )}
      <Button
        type="button"
        size="sm"
        className="justify-self-start"
        onClick={() => setRows([...rows, newRow])}
      >
        <Plus aria-hidden="true" />
        Add {item}
      </Button>
    </div>
  );
}
