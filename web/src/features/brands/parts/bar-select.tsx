/*
 * Wraps the native select as a controlled choice: the parent holds the value and gets the new one
 * as a plain string.
 */
import { NativeSelect } from "#ui/native-select.tsx";

interface BarSelectProps {
  label: string;
  /**
   * Values must be unique, because they also serve as React keys.
   */
  options: readonly (readonly [value: string, label: string])[];
  value: string;
  onChange: (value: string) => void;
}

/** A choice in a row of filters. */
export const BarSelect = ({ label, options, value, onChange }: BarSelectProps) => (
  <NativeSelect
    aria-label={label}
    className="h-7 w-auto max-w-52"
    value={value}
    onChange={({ target }) => onChange(target.value)}
  >
    {options.map(([option, text]) => (
      <option key={option} value={option}>
        {text}
      </option>
    ))}
  </NativeSelect>
);
