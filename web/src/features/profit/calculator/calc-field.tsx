/*
 * Adapts the general number and choice fields to the calculator form. FieldNotesContext carries
 * the prefilled values with a note on their source, and both kinds of field show that note as
 * their hint while the value is unchanged. The error messages come from the form's state, not from
 * the fields on screen, so a choice can also tell when a field that isn't shown is invalid.
 */
import { type ComponentProps, createContext, type ReactNode, useContext } from "react";
import { type FieldPath, useFormState, useWatch } from "react-hook-form";
import { LABEL_STYLE } from "#ui/display/text-styles.ts";
import { type ChoiceName, type ChoiceProps, SegmentedField } from "#ui/form/choice-fields.tsx";
import { flattenErrors } from "#ui/form/messages.ts";
import { NumberField, type NumberFieldProps } from "#ui/form/text-fields.tsx";
import type { FormHandle } from "#ui/form/use-form.ts";
import type { CalculatorFormValues as Values } from "./form-values.ts";
import { countMessages } from "./groups.ts";

export type CalcForm = FormHandle<Values>;

/** The values of prefilled fields, and where they come from. */
export type FieldNotes = Partial<Record<FieldPath<Values>, { value: string; note: string }>>;

export const FieldNotesContext = createContext<FieldNotes | undefined>(undefined);

/** Returns where a field's value comes from, until the user changes it. */
function useFieldNote({ control }: CalcForm, name: FieldPath<Values>) {
  const prefill = useContext(FieldNotesContext)?.[name];
  const value = useWatch({ control, name });
  // Compares trimmed text, so " 12 " still matches a prefilled "12", but "12.0" doesn't. Typing
  // the original value again brings the note back. Without a prefill the left side is undefined,
  // which never equals a string.
  const isUnchanged = prefill?.value === String(value).trim();
  return isUnchanged ? prefill?.note : undefined;
}

export const useErrorMessages = ({ control }: CalcForm) => flattenErrors(useFormState({ control }).errors);

export function CalcField({ hint, ...props }: NumberFieldProps<Values>) {
  // `hint` is taken out of the props because they are spread last and would otherwise override the
  // note. A placeholder from the caller does override the default.
  const note = useFieldNote(props.form, props.name);
  return <NumberField placeholder={props.prefix ? "0.00" : "0"} hint={note ?? hint} {...props} />;
}

/** `field` is the field that appears when the option is chosen. */
export function CalcChoice<Name extends ChoiceName<Values>>({
  options,
  ...props
}: ChoiceProps<Values, Name, { field?: keyof Values }>) {
  // The chosen option never gets the mark, since its field is already visible.
  const selectedValue = useWatch({ control: props.form.control, name: props.name });
  const messages = useErrorMessages(props.form);
  return (
    <SegmentedField<Values, Name>
      {...props}
      hint={useFieldNote(props.form, props.name)}
      options={options.map((option) =>
        option.field && option.value !== selectedValue && countMessages([option.field], messages) > 0
          ? { ...option, label: <InvalidOptionLabel>{option.label}</InvalidOptionLabel> }
          : option,
      )}
    />
  );
}

/** Marks an option whose field is invalid but hidden, because another option is chosen. */
const InvalidOptionLabel = ({ children }: { children: ReactNode }) => (
  <>
    {children}
    <span
      title="Needs attention"
      className="absolute top-1 right-1 size-1.5 rounded-pill bg-negative forced-colors:bg-[Highlight]"
    >
      <span className="sr-only">, needs attention</span>
    </span>
  </>
);

/**
 * The attributes are spread last, so a `className` passed in replaces these styles instead of
 * adding to them.
 */
export const FieldsHeading = (attributes: ComponentProps<"h3">) => (
  <h3 className={`${LABEL_STYLE} border-rule not-first:border-t not-first:pt-4`} {...attributes} />
);
