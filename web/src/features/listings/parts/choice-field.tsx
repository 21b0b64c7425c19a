/*
 * Renders a labeled select whose value is held by the caller, and turns SKU formats into options
 * for such a select.
 */
import { type ReactNode, useId } from "react";
import type { SkuTemplate } from "#core/api/records/listings.ts";
import { NativeSelect, SelectOptions } from "#ui/controls/native-select.tsx";
import { FormField } from "#ui/form/form-field.tsx";

export interface SelectOption {
  value: string;
  label: string;
}

interface ChoiceFieldProps {
  label: string;
  hint?: ReactNode;
  optional?: boolean;
  /** If set, adds a first option with this label that selects nothing. */
  emptyLabel?: string;
  options: readonly SelectOption[];
  value: string | null;
  /**
   * Gets "" when the empty option is chosen, although `value` may be null for the same state.
   * Callers that store null have to convert it.
   */
  onChange: (value: string) => void;
  className?: string;
}

/** A select that isn't part of a form. */
export function ChoiceField({ emptyLabel, options, value, onChange, ...fieldProps }: ChoiceFieldProps) {
  // Connects the label to the select, with an ID that stays unique when several fields are on the
  // page.
  const id = useId();
  return (
    <FormField htmlFor={id} {...fieldProps}>
      <NativeSelect id={id} value={value ?? ""} onChange={({ target }) => onChange(target.value)}>
        {emptyLabel && <option value="">{emptyLabel}</option>}
        <SelectOptions options={options} />
      </NativeSelect>
    </FormField>
  );
}

/**
 * Options carry the format's ID as their value, so formats with equal names stay distinct.
 */
export const getFormatOptions = (
  formats: readonly SkuTemplate[],
  { marksDefault = true } = {},
): SelectOption[] =>
  formats.map(({ id, name, is_default }) => ({
    value: id,
    label: is_default && marksDefault ? `${name} (default)` : name,
  }));
