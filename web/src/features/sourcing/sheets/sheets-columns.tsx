/*
 * Edits which lead columns go to Google Sheets, in which order, and the formula columns that
 * follow them. Both are fields of the same criteria form, so changes stay in that form until the
 * page is saved. The two depend on each other: formulas name columns by letter, so each change to
 * the column list goes through `changeColumns`, which rewrites the formulas before it stores the
 * new list.
 */
import { ArrowDown, ArrowUp, type LucideIcon, Plus, X } from "lucide-react";
import { useRef } from "react";
import { flushSync } from "react-dom";
import { useController } from "react-hook-form";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { FieldRows } from "#ui/form/field-rows.tsx";
import { FieldNote } from "#ui/form/form-field.tsx";
import { useField } from "#ui/form/use-field.ts";
import {
  Sheet,
  SheetClose,
  SheetContent,
  SheetDescription,
  SheetFooter,
  SheetHeader,
  SheetTitle,
  SheetTrigger,
} from "#ui/overlay/sheet.tsx";
import { swapColumn } from "#ui/table/model.ts";
import { TermWithHelp } from "../criteria/settings-fields.tsx";
import type { CriteriaForm } from "../criteria/use-sourcing-settings-form.ts";
import {
  ALL_COLUMNS,
  describeColumns,
  formatColumnCount,
  getColumnName,
  updateColumnLetters,
} from "./export-columns.ts";

export function SheetsColumnsField({ form }: { form: CriteriaForm }) {
  const { value, onChange } = useController({ control: form.control, name: "sheets_columns" }).field;
  // Use this instead of calling `onChange` directly, or formulas would point at the wrong columns.
  // In the default order, removing the image column turns `=M{row}-L{row}` into `=L{row}-K{row}`,
  // still sale price minus cost. A reference to the removed column itself becomes `#REF!`. With
  // all 33 columns the first formula column is AH, and after that removal it's AG.
  function changeColumns(keys: string[] | null) {
    for (const [index, { template }] of form.getValues("sheets_formulas").entries()) {
      // Null stands for all columns in their default order, so both sides are expanded to real
      // lists before letters are compared.
      const newTemplate = updateColumnLetters(template, value ?? ALL_COLUMNS, keys ?? ALL_COLUMNS);
      // Unchanged templates are skipped, so reordering columns that no formula uses doesn't mark
      // the formulas as edited.
      if (newTemplate !== template)
        form.setValue(`sheets_formulas.${index}.template`, newTemplate, { shouldDirty: true });
    }
    onChange(keys);
  }
  const panel = useRef<HTMLDivElement>(null);
  return (
    <div className="flex items-center gap-4">
      <div className="grid min-w-0 flex-1 gap-1">
        <TermWithHelp
          label="Columns"
          tip="Synced left to right in this order. Amazon link and Supplier link are clickable."
        />
        <p className="text-copy text-ink">{describeColumns(value)}</p>
      </div>
      <Sheet>
        <SheetTrigger asChild>
          <Button type="button" size="sm">
            Edit columns
          </Button>
        </SheetTrigger>
        <SheetContent
          ref={panel}
          size="sm"
          onOpenAutoFocus={(event) => {
            // By default the focus would go to the first control in the panel. It's put on the
            // panel itself instead.
            event.preventDefault();
            panel.current?.focus();
          }}
        >
          <SheetHeader>
            <SheetTitle>Sheets columns</SheetTitle>
            <SheetDescription>
              Synced left to right in this order. Save changes on the page keeps them.
            </SheetDescription>
          </SheetHeader>
          <SheetsColumnsEditor value={value} onChange={changeColumns} />
          <SheetFooter>
            <SheetClose asChild>
              <Button type="button" variant="primary">
                Done
              </Button>
            </SheetClose>
          </SheetFooter>
        </SheetContent>
      </Sheet>
    </div>
  );
}

interface SheetsColumnsEditorProps {
  /**
   * Null means every column in the default order. A list with all the columns is a different
   * value: it's shown as "33 of 33 columns" and keeps its own order.
   */
  value: string[] | null;
  onChange: (keys: string[] | null) => void;
}

function SheetsColumnsEditor({ value, onChange }: SheetsColumnsEditorProps) {
  // The first move or removal turns null into an explicit list. `toSpliced` and the spread below
  // make new arrays, which matters because `keys` can be the shared `ALL_COLUMNS`.
  const keys = value ?? ALL_COLUMNS;
  // Only missing columns are offered for adding, so adding can't create a duplicate. They're
  // offered in the default order but added at the end.
  const missingKeys = ALL_COLUMNS.filter((key) => !keys.includes(key));
  const list = useRef<HTMLOListElement>(null);

  /** Removes a column, and moves the focus to the row that takes its place. */
  function removeColumn(index: number) {
    const remainingKeys = keys.toSpliced(index, 1);
    // The list has to be rendered without the row before its children are read, or the index would
    // still find the removed one.
    flushSync(() => onChange(remainingKeys));
    // After the last of 5 rows is removed, index 4 is limited to 3, the new last row. If no rows
    // are left, the index is -1, there's no such child, and the focus isn't moved.
    const rowToFocus = list.current?.children[Math.min(index, remainingKeys.length - 1)];
    // Remove is the last button in a row, so pressing it repeatedly removes one column after
    // another. Putting another button after it would move the focus there.
    rowToFocus?.querySelector<HTMLElement>("button:last-child")?.focus();
  }

  return (
    <div className="grid min-h-0 flex-1 grid-cols-1 content-start gap-3 overflow-y-auto px-5 py-3 aura:px-6">
      <div className="flex min-h-8 items-center justify-between gap-3 text-copy text-ink-2">
        <p aria-live="polite">{formatColumnCount(value)}</p>
        {value && (
          <Button type="button" size="sm" onClick={() => onChange(null)}>
            Use every column
          </Button>
        )}
      </div>
      <ol ref={list} aria-label="Sheets columns in order" className="divide-y divide-rule">
        {keys.map((key, index) => {
          const name = getColumnName(key);
          // Rows are keyed by column, not by position, so a row's element stays with its column
          // when the order changes.
          return (
            <li key={key} className="flex items-center gap-0.5 py-0.5 text-copy text-ink">
              <span className="w-7 text-ink-3 text-label tabular-nums">{index + 1}</span>
              <span className="min-w-0 flex-1 truncate">{name}</span>
              <IconButton
                icon={ArrowUp}
                label={`Move ${name} up`}
                disabled={index === 0}
                onClick={() => onChange(swapColumn(keys, key, -1))}
              />
              <IconButton
                icon={ArrowDown}
                label={`Move ${name} down`}
                disabled={index === keys.length - 1}
                onClick={() => onChange(swapColumn(keys, key, 1))}
              />
              <IconButton icon={X} label={`Remove ${name}`} onClick={() => removeColumn(index)} />
            </li>
          );
        })}
      </ol>
      {missingKeys.length > 0 && (
        <fieldset className="flex flex-wrap gap-1.5">
          <legend className="mb-1.5 font-medium text-ink-2 text-label">Add</legend>
          {missingKeys.map((key) => (
            <Button key={key} type="button" size="xs" onClick={() => onChange([...keys, key])}>
              <Plus aria-hidden="true" />
              {getColumnName(key)}
            </Button>
          ))}
        </fieldset>
      )}
    </div>
  );
}

const IconButton = ({
  icon: Icon,
  label,
  ...buttonProps
}: {
  icon: LucideIcon;
  label: string;
  disabled?: boolean;
  onClick: () => void;
}) => (
  <Button type="button" variant="ghost" size="icon-sm" aria-label={label} {...buttonProps}>
    <Icon aria-hidden="true" />
  </Button>
);

/**
 * Formula columns come after the chosen columns in the sheet, so their own letters shift whenever
 * the number of chosen columns changes. A new row starts with "=", and at most 20 rows can be
 * added.
 */
export const SheetsFormulaColumnsField = ({ form }: { form: CriteriaForm }) => (
  <div className="grid grid-cols-1 gap-3">
    <TermWithHelp
      label="Formula columns"
      tip="Added after the columns above. Use {row} for the row number, e.g. =L{row}-K{row}. Same-row cells only; no functions that fetch data."
    />
    <FieldRows
      form={form}
      name="sheets_formulas"
      rowName="formula"
      addLabel="Add a formula column"
      newRow={{ header: "", template: "=" }}
      maxRows={20}
      hideLabels
    >
      {(index) => <FormulaLine form={form} index={index} />}
    </FieldRows>
  </div>
);

/**
 * The inputs have no visible labels, so both get a numbered `aria-label`, counted from 1.
 */
function FormulaLine({ form, index }: { form: CriteriaForm; index: number }) {
  const header = useField({ form, name: `sheets_formulas.${index}.header`, label: null });
  const formula = useField({ form, name: `sheets_formulas.${index}.template`, label: null });
  // There's only room for one error, so show the header's first.
  const fieldWithNote = header.fieldProps.error ? header : formula;
  // The two inputs share one note across the full width. It takes its `id` from the
  // `aria-describedby` of the field whose error is shown, so the message is announced for that
  // field and not for the other.
  return (
    <div className="col-span-2 grid grid-cols-[1fr_2fr] gap-x-3 gap-y-1.5 *:[p]:col-span-2">
      <Input
        {...header.controlProps}
        aria-label={`Formula ${index + 1} header`}
        placeholder="Header"
        autoComplete="off"
        value={header.value}
        onChange={header.onChange}
      />
      <Input
        {...formula.controlProps}
        aria-label={`Formula ${index + 1}`}
        placeholder="=L{row}-K{row}"
        autoComplete="off"
        spellCheck={false}
        value={formula.value}
        onChange={formula.onChange}
        className="font-mono"
      />
      <FieldNote id={fieldWithNote.controlProps["aria-describedby"]} error={fieldWithNote.fieldProps.error} />
    </div>
  );
}
