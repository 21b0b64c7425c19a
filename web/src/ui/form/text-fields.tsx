/** Form fields whose value is the text as typed, even for numbers and dates. */
import type { ComponentProps, ElementType } from "react";
import type { FieldValues } from "react-hook-form";
import { getCurrencySymbol } from "#shared/format.ts";
import { Input } from "../controls/input.tsx";
import { Textarea } from "../controls/textarea.tsx";
import { UnitInput } from "../controls/unit-input.tsx";
import { useCurrency } from "../money/money-currency.tsx";
import { FormField } from "./form-field.tsx";
import { type FieldProps, useField } from "./use-field.ts";

export type TextFieldProps<
  Values extends FieldValues,
  Control extends ElementType = typeof Input,
> = FieldProps<Values, string | null> &
  Omit<ComponentProps<Control>, "form" | "name" | "ref" | "value" | "defaultValue" | "onChange">;

export function TextField<Values extends FieldValues>(props: TextFieldProps<Values>) {
  const { value, onChange, fieldProps, controlProps } = useField(props);
  return (
    <FormField {...fieldProps}>
      <Input autoComplete="off" {...controlProps} value={value ?? ""} onChange={onChange} />
    </FormField>
  );
}

/** The value is a date such as "2026-03-31", or an empty string. */
export const DateField = <Values extends FieldValues>(props: TextFieldProps<Values>) => (
  <TextField type="date" {...props} />
);

export function TextareaField<Values extends FieldValues>(props: TextFieldProps<Values, typeof Textarea>) {
  const { value, onChange, fieldProps, controlProps } = useField(props);
  return (
    <FormField {...fieldProps}>
      <Textarea {...controlProps} value={value ?? ""} onChange={onChange} />
    </FormField>
  );
}

export type NumberFieldProps<Values extends FieldValues> = TextFieldProps<Values, typeof UnitInput>;

/** A field for a number. Pass its unit as `prefix` or `suffix`, and take its schema from `number-text.ts`. */
export function NumberField<Values extends FieldValues>(props: NumberFieldProps<Values>) {
  const { value, onChange, fieldProps, controlProps } = useField(props);
  return (
    <FormField {...fieldProps}>
      <UnitInput {...controlProps} value={value ?? ""} onChange={onChange} />
    </FormField>
  );
}

export const MoneyField = <Values extends FieldValues>(props: NumberFieldProps<Values>) => (
  <NumberField prefix={getCurrencySymbol(useCurrency())} {...props} />
);
