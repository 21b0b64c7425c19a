/**
 * The kit's controls, bound to a value in place of a form. A form's fields hold texts; strategies and workflows are
 * edited as they are stored, with their nulls, numbers and lists.
 */
import { type ComponentProps, createContext, type ReactNode, use, useId, useState } from "react";
import { Checkbox } from "#ui/controls/checkbox.tsx";
import { Input } from "#ui/controls/input.tsx";
import { InstantSelect, NativeSelect, Options } from "#ui/controls/native-select.tsx";
import { Switch } from "#ui/controls/switch.tsx";
import { Textarea } from "#ui/controls/textarea.tsx";
import { FormField, ToggleFormField } from "#ui/form/form-field.tsx";
import { isSame } from "#ui/form/values.ts";

/** Disables all of them below it. */
export const ReadOnly = createContext(false);

interface ControlProps<Value> {
  label: string;
  hint?: ReactNode;
  value: Value;
  onChange: (value: Value) => void;
  disabled?: boolean;
  hideLabel?: boolean;
  /** Of the whole field. */
  className?: string;
}

interface TypedControlProps<Value>
  extends ControlProps<Value>,
    Pick<ComponentProps<"input">, "type" | "inputMode" | "placeholder" | "maxLength"> {
  parse: (text: string) => Value;
  show?: (value: Value) => string;
  optional?: boolean;
  /** Makes it a text area. */
  rows?: number;
}

/**
 * Keeps the text as typed for as long as it means the value: written back from the value at each key, "12." and a
 * blank before a second entry would vanish. A number and a moment show what was made of them when the field is left.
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
  show = (it) => String(it ?? ""),
  rows,
  ...attributes
}: TypedControlProps<Value>) {
  const id = useId();
  const [typed, setTyped] = useState<string | null>(null);
  const isExact = attributes.inputMode !== undefined || attributes.type === "datetime-local";
  const control = {
    id,
    disabled: use(ReadOnly) || disabled,
    value: typed !== null && isSame(parse(typed), value) ? typed : show(value),
    onChange({ target }: { target: { value: string } }) {
      setTyped(target.value);
      onChange(parse(target.value));
    },
    onBlur: isExact ? () => setTyped(null) : undefined,
  };
  return (
    <FormField htmlFor={id} {...{ label, hint, optional, hideLabel, className }}>
      {rows ? (
        <Textarea
          rows={rows}
          style={{ minHeight: `calc(${rows}lh + 1rem)`, maxHeight: "12lh" }}
          placeholder={attributes.placeholder}
          {...control}
        />
      ) : (
        <Input autoComplete="off" {...attributes} {...control} />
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
  /** Shows while the value is none of the options. */
  placeholder?: string;
  /** Whether a choice is sent at once. */
  instant?: boolean;
}

export function SelectControl<Value>({
  value,
  onChange,
  options,
  placeholder,
  instant,
  disabled,
  ...frame
}: SelectControlProps<Value>) {
  const id = useId();
  const isListed = options.some((option) => option.value === value);
  const Control = instant ? InstantSelect : NativeSelect;
  return (
    <FormField htmlFor={id} {...frame}>
      <Control
        id={id}
        disabled={use(ReadOnly) || disabled}
        value={isListed ? String(value) : ""}
        onChange={({ target }) => {
          const chosen = options.find((option) => String(option.value) === target.value);
          if (chosen) onChange(chosen.value);
        }}
      >
        {!isListed && (
          <option value="" disabled>
            {placeholder ?? String(value ?? "")}
          </option>
        )}
        <Options of={options} />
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
  /** For screen readers, where the label changes with the value. */
  name?: string;
}

function Toggle({
  as: Control,
  name,
  value,
  onChange,
  disabled,
  ...frame
}: ToggleProps & { as: typeof Switch | typeof Checkbox }) {
  const id = useId();
  return (
    <ToggleFormField htmlFor={id} {...frame}>
      <Control
        id={id}
        aria-label={name}
        checked={value}
        disabled={use(ReadOnly) || disabled}
        onCheckedChange={(on) => onChange(on === true)}
      />
    </ToggleFormField>
  );
}

export const SwitchControl = (props: ToggleProps) => <Toggle as={Switch} {...props} />;

/** One box for each option; a tick appends its value. */
export const CheckboxesControl = <Value,>({
  label,
  options,
  value: ticked,
  onChange,
}: ControlProps<Value[]> & { options: readonly Choice<Value>[] }) => (
  <fieldset className="col-span-full">
    <legend className="mb-2 font-medium text-ink-2 text-label">{label}</legend>
    <div className="flex flex-wrap gap-x-5 gap-y-2">
      {options.map(({ value, label }) => (
        <Toggle
          key={label}
          as={Checkbox}
          label={label}
          value={ticked.includes(value)}
          onChange={(on) => onChange(on ? [...ticked, value] : ticked.filter((it) => it !== value))}
        />
      ))}
    </div>
  </fieldset>
);
