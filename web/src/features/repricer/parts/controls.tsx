/**
 * Controls that are bound to a value instead of to a form. Form fields only hold text, but strategies and workflows are
 * edited as they are stored, with nulls, numbers and lists.
 */
import { type ComponentProps, createContext, type ReactNode, use, useId, useState } from "react";
import { Checkbox } from "#ui/controls/checkbox.tsx";
import { Input } from "#ui/controls/input.tsx";
import { InstantSelect, NativeSelect, SelectOptions } from "#ui/controls/native-select.tsx";
import { Switch } from "#ui/controls/switch.tsx";
import { Textarea } from "#ui/controls/textarea.tsx";
import { FormField, ToggleFormField } from "#ui/form/form-field.tsx";
import { isSame } from "#ui/form/values.ts";

/** Disables all controls inside it. */
export const ReadOnlyContext = createContext(false);

interface ControlProps<Value> {
  label: string;
  hint?: ReactNode;
  value: Value;
  onChange: (value: Value) => void;
  disabled?: boolean;
  hideLabel?: boolean;
  /** Applies to the whole field, including the label. */
  className?: string;
}

interface TypedControlProps<Value>
  extends ControlProps<Value>,
    Pick<ComponentProps<"input">, "type" | "inputMode" | "placeholder" | "maxLength"> {
  parse: (text: string) => Value;
  format?: (value: Value) => string;
  optional?: boolean;
  /** Turns the input into a text area with this many rows. */
  rows?: number;
}

/**
 * Shows the text as typed while it still parses to the current value. Otherwise, the dot in "12." or the space before a
 * list's next entry would disappear while the user types. Numbers and dates are reformatted when the field loses focus.
 */
export function TypedControl<Value>({
  label,
  hint,
  optional,
  hideLabel,
  className,
  value,
  onChange,
  disabled,
  parse,
  format = (it) => String(it ?? ""),
  rows,
  ...attributes
}: TypedControlProps<Value>) {
  const id = useId();
  const [typedText, setTypedText] = useState<string | null>(null);
  const isNumberOrDate = attributes.inputMode !== undefined || attributes.type === "datetime-local";
  const inputProps = {
    id,
    disabled: use(ReadOnlyContext) || disabled,
    value: typedText !== null && isSame(parse(typedText), value) ? typedText : format(value),
    onChange({ target }: { target: { value: string } }) {
      setTypedText(target.value);
      onChange(parse(target.value));
    },
    onBlur: isNumberOrDate ? () => setTypedText(null) : undefined,
  };
  return (
    <FormField htmlFor={id} {...{ label, hint, optional, hideLabel, className }}>
      {rows ? (
        <Textarea
          rows={rows}
          style={{ minHeight: `calc(${rows}lh + 1rem)`, maxHeight: "12lh" }}
          placeholder={attributes.placeholder}
          {...inputProps}
        />
      ) : (
        <Input autoComplete="off" {...attributes} {...inputProps} />
      )}
    </FormField>
  );
}

export const TextControl = (props: Omit<TypedControlProps<string>, "parse">) => (
  <TypedControl parse={String} {...props} />
);

export interface Choice<Value> {
  value: Value;
  label: string;
}

interface SelectControlProps<Value> extends ControlProps<Value> {
  options: readonly Choice<Value>[];
  /** Shown while the value isn't one of the options. */
  placeholder?: string;
  /** Whether each choice is saved immediately. */
  instant?: boolean;
}

export function SelectControl<Value>({
  value,
  onChange,
  options,
  placeholder,
  instant,
  disabled,
  ...fieldProps
}: SelectControlProps<Value>) {
  const id = useId();
  const isListed = options.some((option) => option.value === value);
  const Control = instant ? InstantSelect : NativeSelect;
  return (
    <FormField htmlFor={id} {...fieldProps}>
      <Control
        id={id}
        disabled={use(ReadOnlyContext) || disabled}
        value={isListed ? String(value) : ""}
        onChange={({ target }) => {
          const selectedOption = options.find((option) => String(option.value) === target.value);
          if (selectedOption) onChange(selectedOption.value);
        }}
      >
        {!isListed && (
          <option value="" disabled>
            {placeholder ?? String(value ?? "")}
          </option>
        )}
        <SelectOptions options={options} />
      </Control>
    </FormField>
  );
}

export const StrategySelect = ({
  strategies = [],
  onChange,
  ...props
}: Omit<ControlProps<string | null | undefined>, "label" | "onChange"> & {
  instant?: boolean;
  strategies?: readonly { id: string; name: string }[];
  onChange: (id: string) => void;
}) => (
  <SelectControl
    label="Strategy"
    placeholder="Choose a strategy"
    options={strategies.map(({ id, name }) => ({ value: id, label: name }))}
    onChange={(id) => id && onChange(id)}
    {...props}
  />
);

interface ToggleProps extends Omit<ControlProps<boolean>, "hideLabel"> {
  /** The name for screen readers, if the visible label changes with the value. */
  name?: string;
}

function ToggleControl({
  as: Control,
  name,
  value,
  onChange,
  disabled,
  ...fieldProps
}: ToggleProps & { as: typeof Switch | typeof Checkbox }) {
  const id = useId();
  return (
    <ToggleFormField htmlFor={id} {...fieldProps}>
      <Control
        id={id}
        aria-label={name}
        checked={value}
        disabled={use(ReadOnlyContext) || disabled}
        onCheckedChange={(on) => onChange(on === true)}
      />
    </ToggleFormField>
  );
}

export const SwitchControl = (props: ToggleProps) => <ToggleControl as={Switch} {...props} />;

/** A checkbox for each option. Checking one adds its value to the end of the list. */
export const CheckboxesControl = <Value,>({
  label,
  options,
  value: selectedValues,
  onChange,
}: ControlProps<Value[]> & { options: readonly Choice<Value>[] }) => (
  <fieldset className="col-span-full">
    <legend className="mb-2 font-medium text-ink-2 text-label">{label}</legend>
    <div className="flex flex-wrap gap-x-5 gap-y-2">
      {options.map(({ value, label }) => (
        <ToggleControl
          key={label}
          as={Checkbox}
          label={label}
          value={selectedValues.includes(value)}
          onChange={(on) =>
            onChange(on ? [...selectedValues, value] : selectedValues.filter((it) => it !== value))
          }
        />
      ))}
    </div>
  </fieldset>
);
