/** Form fields for choosing: selects, radio buttons, checkboxes and switches. */
import type { ComponentProps, ReactNode } from "react";
import type { FieldPathByValue, FieldPathValue, FieldValues } from "react-hook-form";
import { Checkbox } from "../controls/checkbox.tsx";
import { InstantSelect, NativeSelect, SelectOptions } from "../controls/native-select.tsx";
import { Switch } from "../controls/switch.tsx";
import { useDisabled } from "../controls/use-disabled.ts";
import { SEGMENT, SEGMENT_GROUP } from "../display/text-styles.ts";
import { mergeClasses } from "../merge-classes.ts";
import { FieldNote, FormField, ToggleFormField } from "./form-field.tsx";
import { type FieldProps, useField } from "./use-field.ts";

/**
 * The paths of a form whose values are strings, including unions such as "a" | "b". A path to a
 * number or a boolean doesn't compile.
 */
export type ChoiceName<Values extends FieldValues> = FieldPathByValue<Values, string>;

/**
 * Ties the options to the field: each option's value must have the type of the field at `name`, so
 * for a field typed "a" | "b" an option "c" is a type error. `More` adds properties to each
 * option, such as the hint of a radio button.
 */
export interface ChoiceProps<Values extends FieldValues, Name extends ChoiceName<Values>, More = unknown>
  extends FieldProps<Values, string> {
  name: Name;
  options: readonly ({ value: FieldPathValue<Values, Name>; label: ReactNode; disabled?: boolean } & More)[];
}

/**
 * A select bound to a form field. `useField` splits its result into props for the wrapper and
 * props for the control. The extra option exists only while the value matches none of `options`,
 * so once the user has chosen a real option, they can't go back to the placeholder unless an
 * option offers the empty value.
 */
export function SelectField<Values extends FieldValues, Name extends ChoiceName<Values>>({
  options,
  placeholder = "",
  instant,
  ...props
}: ChoiceProps<Values, Name> & {
  /**
   * Shown only for an empty value. Any other unknown value is shown as it is.
   */
  placeholder?: string;
  /** Set this in a form that saves each choice immediately. */
  instant?: boolean;
}) {
  const { value, onChange, fieldProps, controlProps } = useField(props);
  const Control = instant ? InstantSelect : NativeSelect;
  return (
    <FormField {...fieldProps}>
      <Control {...controlProps} value={value} onChange={onChange}>
        {/* Without this option, the select would show its first option for an unknown value. */}
        {!options.some((option) => option.value === value) && (
          <option value={value}>{value || placeholder}</option>
        )}
        <SelectOptions options={options} />
      </Control>
    </FormField>
  );
}

/**
 * Since `appearance-none` removes the browser's own mark, the fill and the inset ring have to draw
 * it. With Tailwind's default spacing and a 16px root font, a checked button is 18px wide, and its
 * 5px ring on each side leaves a dot of 8px.
 */
export const RADIO_CLASS =
  "size-4.5 appearance-none rounded-pill bg-field inset-ring inset-ring-line-2 outline-focus transition-shadow checked:bg-on-accent checked:inset-ring-5 checked:inset-ring-accent focus-visible:outline-2 focus-visible:outline-offset-2";

/**
 * The classes of each variant for the group, the option's label and the input. In `segments` the
 * input is visually hidden but can still take the focus, so the label has to draw the focus
 * outline for it. In `list` the label is a grid of two columns, with the button in the first and
 * the text in the second; a hint goes below the text.
 */
const RADIO_STYLES = {
  segments: {
    group: `${SEGMENT_GROUP} w-full flex-wrap`,
    option: mergeClasses(
      SEGMENT,
      "flex-auto px-2 text-label outline-focus has-focus-visible:outline-2 aura:px-2",
    ),
    input: "sr-only",
  },
  list: {
    group: "grid gap-2",
    option:
      "grid w-fit grid-cols-[auto_minmax(0,1fr)] content-start items-center gap-x-2.5 text-copy text-ink",
    input: RADIO_CLASS,
  },
};

/**
 * This is a component of its own because it calls a hook, which can't be called inside the loop
 * over the options.
 */
const Radio = (attributes: ComponentProps<"input">) => <input type="radio" {...useDisabled(attributes)} />;

/**
 * Draws both kinds of radio group. The buttons share the control's id as their `name`, which makes
 * them one group for the browser, so the arrow keys move between them. The fieldset has the plain
 * id, and each button adds its index to it.
 */
function RadioGroupField<Values extends FieldValues, Name extends ChoiceName<Values>>({
  variant,
  options,
  ...props
}: ChoiceProps<Values, Name, { hint?: ReactNode }> & { variant: keyof typeof RADIO_STYLES }) {
  const { value, onChange, fieldProps, controlProps } = useField(props);
  // The ref and the disabled state go to the buttons; the rest, such as the id, goes on the
  // fieldset.
  const { ref, disabled, ...groupProps } = controlProps;
  // The button that gets the field's ref, and so the focus when something focuses the field
  // through it. The chosen option wins, even if it is disabled itself; otherwise it is the first
  // enabled one. If nothing is chosen and all options are disabled, no button gets the ref.
  const focusableOption =
    options.find((option) => option.value === value) ?? options.find((option) => !option.disabled);
  return (
    <fieldset
      {...groupProps}
      // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: HTML allows this role here, and a plain group can't be invalid
      role="radiogroup"
      className={mergeClasses("relative grid min-w-0 content-start gap-1.5", fieldProps.className)}
    >
      <legend className={fieldProps.hideLabel ? "sr-only" : "mb-1.5 font-medium text-ink-2 text-label"}>
        {fieldProps.label}
      </legend>
      <div className={RADIO_STYLES[variant].group}>
        {options.map((option, index) => (
          <label
            key={option.value}
            htmlFor={`${controlProps.id}-${index}`}
            data-state={option.value === value ? "active" : undefined}
            className={`${RADIO_STYLES[variant].option} relative cursor-pointer has-disabled:cursor-not-allowed has-disabled:opacity-50`}
          >
            <Radio
              id={`${controlProps.id}-${index}`}
              ref={option === focusableOption ? ref : undefined}
              name={controlProps.id}
              checked={option.value === value}
              disabled={disabled || option.disabled}
              onChange={() => onChange(option.value)}
              className={RADIO_STYLES[variant].input}
            />
            {option.label}
            {option.hint && <span className="col-start-2 text-ink-3 text-label">{option.hint}</span>}
          </label>
        ))}
      </div>
      <FieldNote id={controlProps["aria-describedby"]} error={fieldProps.error} hint={fieldProps.hint} />
    </fieldset>
  );
}

/** A choice of two to four short options, in a single row. */
export const SegmentedField = <Values extends FieldValues, Name extends ChoiceName<Values>>(
  props: ChoiceProps<Values, Name>,
) => <RadioGroupField variant="segments" {...props} />;

/** A list of radio buttons, each with room for a hint. */
export const RadioField = <Values extends FieldValues, Name extends ChoiceName<Values>>(
  props: ChoiceProps<Values, Name, { hint?: ReactNode }>,
) => <RadioGroupField variant="list" {...props} />;

type ToggleProps<Values extends FieldValues> = Omit<FieldProps<Values, boolean>, "optional">;

/**
 * Works for both controls because each is driven by `checked` and `onCheckedChange`. The form
 * value goes in as `checked`, not as `value`.
 */
function ToggleField<Values extends FieldValues>({
  as: Control,
  ...props
}: ToggleProps<Values> & { as: typeof Checkbox | typeof Switch }) {
  const { value, onChange, fieldProps, controlProps } = useField(props);
  return (
    <ToggleFormField {...fieldProps}>
      <Control {...controlProps} checked={value} onCheckedChange={onChange} />
    </ToggleFormField>
  );
}

export const CheckboxField = <Values extends FieldValues>(props: ToggleProps<Values>) => (
  <ToggleField as={Checkbox} {...props} />
);

export const SwitchField = <Values extends FieldValues>(props: ToggleProps<Values>) => (
  <ToggleField as={Switch} {...props} />
);
