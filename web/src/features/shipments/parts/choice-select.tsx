import type { ComponentProps } from "react";
import { InstantSelect, SelectOptions } from "#ui/controls/native-select.tsx";

interface ChoiceSelectProps<Value extends string>
  extends Omit<ComponentProps<"select">, "value" | "onChange"> {
  value: string;
  options: readonly { value: Value; label: string }[];
  /** The label to show if the value isn't one of the options. */
  fallbackLabel?: string;
  onChange(value: Value): void;
}

/** A select whose choices take effect immediately, without a form. */
export const ChoiceSelect = <Value extends string>({
  value,
  options,
  fallbackLabel = value,
  onChange,
  ...attributes
}: ChoiceSelectProps<Value>) => (
  <InstantSelect
    {...attributes}
    value={value}
    onChange={({ target }) => {
      const selectedOption = options.find((option) => option.value === target.value);
      if (selectedOption) onChange(selectedOption.value);
    }}
  >
    {!options.some((option) => option.value === value) && <option value={value}>{fallbackLabel}</option>}
    <SelectOptions options={options} />
  </InstantSelect>
);
