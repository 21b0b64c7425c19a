import { type ComponentProps, useId } from "react";
import { FormField, fieldA11yProps } from "#ui/form-field.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { LABEL_STYLE, SEGMENT, SEGMENT_GROUP } from "#ui/text-styles.ts";
import { UnitInput } from "#ui/unit-input.tsx";
import { countMessages } from "./groups.ts";
import type { CalcForm, FieldPath } from "./use-calculator-form.ts";

interface CalcFieldProps extends Omit<ComponentProps<typeof UnitInput>, "form"> {
  form: CalcForm;
  name: FieldPath;
  label: string;
  hint?: string;
}

/** A number, held as it is typed. */
export function CalcField({
  form,
  name,
  label,
  prefix,
  suffix,
  hint,
  className,
  ...attributes
}: CalcFieldProps) {
  const id = useId();
  const value = form.textOf(name);
  const message = form.messages[name];
  const noted = form.notes[name];
  const note = noted && noted.value === value.trim() ? noted.note : hint;
  return (
    <FormField label={label} htmlFor={id} error={message} hint={note} className={className}>
      <UnitInput
        {...fieldA11yProps(id, message, note)}
        value={value}
        onChange={(event) => form.setText(name, event.target.value)}
        prefix={prefix}
        suffix={suffix}
        placeholder={prefix ? "0.00" : "0"}
        {...attributes}
      />
    </FormField>
  );
}

interface CalcChoiceProps {
  form: CalcForm;
  name: FieldPath;
  legend: string;
  /** A heading above already tells what is chosen. */
  hideLegend?: boolean;
  options: Record<string, string>;
  /** The field that each option brings, for options that aren't chosen but hold an invalid one. */
  fields?: Record<string, string>;
}

export function CalcChoice({ form, name, legend, hideLegend, options, fields }: CalcChoiceProps) {
  const id = useId();
  const chosen = form.textOf(name);
  const noted = form.notes[name];
  const isHidingErrors = (value: string) =>
    value !== chosen && fields !== undefined && countMessages([fields[value]!], form.messages) > 0;
  return (
    <fieldset className="min-w-0">
      <legend className={hideLegend ? "sr-only" : "mb-1.5 font-medium text-ink-2 text-label"}>
        {legend}
      </legend>
      <div className={`${SEGMENT_GROUP} w-full flex-wrap`}>
        {Object.entries(options).map(([value, label]) => (
          <label
            key={value}
            data-state={value === chosen ? "active" : undefined}
            className={mergeClasses(
              SEGMENT,
              "relative flex-auto cursor-pointer px-2 text-label outline-focus has-focus-visible:outline-2 aura:px-2",
            )}
          >
            <input
              type="radio"
              name={id}
              checked={value === chosen}
              onChange={() => form.setText(name, value)}
              className="sr-only"
            />
            {label}
            {isHidingErrors(value) && (
              <span
                title="Needs attention"
                className="absolute top-1 right-1 size-1.5 rounded-pill bg-negative"
              >
                <span className="sr-only">, needs attention</span>
              </span>
            )}
          </label>
        ))}
      </div>
      {noted?.value === chosen && <p className="mt-1.5 text-ink-3 text-label">{noted.note}</p>}
    </fieldset>
  );
}

/** Fields side by side, as many as fit, with labels, inputs and notes each on a line of their own. */
export const FieldGrid = (attributes: ComponentProps<"div">) => (
  <div
    className="-mb-3.5 grid grid-cols-[repeat(auto-fill,minmax(min(100%,9rem),1fr))] gap-x-3 *:row-span-3 *:grid *:grid-rows-subgrid *:gap-y-0 *:pb-3.5 *:*:not-first:mt-1.5 *:*:first:self-end"
    {...attributes}
  />
);

export const FieldsHeading = (attributes: ComponentProps<"h3">) => (
  <h3 className={`${LABEL_STYLE} border-rule not-first:border-t not-first:pt-4`} {...attributes} />
);
