/*
 * Renders a labelled native select that passes the chosen option's own value to `onChange`.
 */
import { NativeSelect } from "../controls/native-select.tsx";

interface FilterChoiceProps<Value> {
  label: string;
  value: Value;
  onChange: (value: Value) => void;
  /**
   * The choice is looked up by its position in this list, so a number stays a number, although the
   * DOM would give it as text. Values must be unique, because they are also the React keys.
   */
  options: readonly (readonly [value: Value, label: string])[];
}

/** A select for a row of filters. */
export const FilterChoice = <Value extends string | number>({
  label,
  value,
  options,
  onChange,
}: FilterChoiceProps<Value>) => (
  <NativeSelect
    aria-label={label}
    data-toolbar-field=""
    className="field-sizing-content h-8 w-auto max-w-56 pr-8 in-data-[slot=toolbar]:font-medium in-data-[slot=toolbar]:text-ink-2"
    value={value}
    onChange={(event) => onChange(options[event.target.selectedIndex]![0])}
  >
    {options.map(([option, text]) => (
      <option key={option} value={option}>
        {text}
      </option>
    ))}
  </NativeSelect>
);
