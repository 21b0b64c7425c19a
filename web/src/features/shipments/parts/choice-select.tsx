import type { ComponentProps } from "react";
import { InstantSelect, Options } from "#ui/controls/native-select.tsx";

interface ChoiceSelectProps<Value extends string>
  extends Omit<ComponentProps<"select">, "value" | "onChange"> {
  value: string;
  options: readonly { value: Value; label: string }[];
  /** The label to show if the value isn't one of the options. */
  otherwise?: string;
  onChange(value: Value): void;
}

/** A select whose choices take effect immediately, without a form. */
export const ChoiceSelect = <Value extends string>({
  value,
  options,
  otherwise = value,
  onChange,
  ...attributes
}: ChoiceSelectProps<Value>) => (
  <InstantSelect
    {...attributes}
    value={value}
    onChange={({ target }) => {
      const chosen = options.find((option) => option.value === target.value);
      if (chosen) onChange(chosen.value);
    }}
  >
    {!options.some((option) => option.value === value) && <option value={value}>{otherwise}</option>}
    <Options of={options} />
  </InstantSelect>
);
