import { type ReactNode, useId } from "react";
import type { SkuTemplate } from "#core/api/records/listings.ts";
import { NativeSelect, Options } from "#ui/controls/native-select.tsx";
import { FormField } from "#ui/form/form-field.tsx";

export interface Choice {
  value: string;
  label: string;
}

interface ChoiceFieldProps {
  label: string;
  hint?: ReactNode;
  optional?: boolean;
  /** If set, adds a first option with this label that selects nothing. */
  none?: string;
  choices: readonly Choice[];
  value: string | null;
  onChange: (value: string) => void;
  className?: string;
}

/** A select that isn't part of a form. */
export function ChoiceField({ none, choices, value, onChange, ...frame }: ChoiceFieldProps) {
  const id = useId();
  return (
    <FormField htmlFor={id} {...frame}>
      <NativeSelect id={id} value={value ?? ""} onChange={({ target }) => onChange(target.value)}>
        {none && <option value="">{none}</option>}
        <Options of={choices} />
      </NativeSelect>
    </FormField>
  );
}

export const formatChoices = (formats: readonly SkuTemplate[], marksDefault = true): Choice[] =>
  formats.map(({ id, name, is_default }) => ({
    value: id,
    label: is_default && marksDefault ? `${name} (default)` : name,
  }));
