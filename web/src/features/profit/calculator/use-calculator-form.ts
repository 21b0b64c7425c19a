/*
 * Holds the calculator's values as typed and derives the validity and messages from them on each
 * change. Fields are addressed by path, either a plain name or a list, row and key, so one getter
 * and one setter serve both kinds.
 */
import { useMemo, useState } from "react";
import { type CalculatorFormValues, checkForm, type FormMessages } from "./form-values.ts";

/**
 * Maps each name to itself if its value fits `Type` and to never otherwise; indexing then leaves a
 * union of the matching names.
 */
type NamesOf<Type> = {
  [Name in keyof CalculatorFormValues]: CalculatorFormValues[Name] extends Type ? Name : never;
}[keyof CalculatorFormValues];

export type ListName = NamesOf<object[]>;
/** A field, or one of a row: "referral_tiers.1.rate_pct". */
export type FieldPath = NamesOf<string> | `${ListName}.${number}.${string}`;

/** Values that came from elsewhere, with where from. */
export type FieldNotes = Partial<Record<string, { value: string; note: string }>>;

export interface CalcForm {
  values: CalculatorFormValues;
  /** The trimmed values; null while a field is invalid. */
  valid: CalculatorFormValues | null;
  messages: FormMessages;
  notes: FieldNotes;
  textOf(path: FieldPath): string;
  setText(path: FieldPath, text: string): void;
  setRows<Name extends ListName>(list: Name, rows: CalculatorFormValues[Name]): void;
}

type Rows = Record<string, string>[];

export function useCalculatorForm(defaults: CalculatorFormValues, notes: FieldNotes): CalcForm {
  const [values, setValues] = useState(defaults);
  // Memoized so that `valid` stays the same object until a value changes.
  const { valid, messages } = useMemo(() => checkForm(values), [values]);
  const rowsOf = (list: string) => values[list as ListName] as Rows;
  return {
    values,
    valid,
    messages,
    notes,
    textOf(path) {
      // "referral_tiers.1.rate_pct" gives row "1". Row "0" is also truthy, because it is still a
      // string here.
      const [field = "", row, key = ""] = path.split(".");
      return row
        ? rowsOf(field)[Number(row)]![key]!
        : (values[field as keyof CalculatorFormValues] as string);
    },
    setText(path, text) {
      const [field = "", row, key = ""] = path.split(".");
      // `with` copies the list, so the previous state isn't mutated.
      const value = row
        ? rowsOf(field).with(Number(row), { ...rowsOf(field)[Number(row)], [key]: text })
        : text;
      setValues({ ...values, [field]: value });
    },
    setRows(list, rows) {
      setValues({ ...values, [list]: rows });
    },
  };
}
