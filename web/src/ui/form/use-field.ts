import { type ReactNode, useCallback, useId } from "react";
import { type FieldPath, type FieldPathByValue, type FieldValues, useController } from "react-hook-form";
import { useFieldElementRef } from "./field-elements.ts";
import { fieldA11yProps } from "./form-field.tsx";
import type { FormHandle } from "./use-form.ts";

/** The props that all form fields share. `Value` is the type of the field's value. */
export interface FieldProps<Values extends FieldValues, Value> {
  form: FormHandle<Values>;
  name: FieldPathByValue<Values, Value>;
  label: ReactNode;
  hint?: ReactNode;
  /** Only adds "Optional" to the label. The schema decides whether the field can be empty. */
  optional?: boolean;
  /** Shows the label only to screen readers, because a heading or row already says the same. */
  hideLabel?: boolean;
  /** The form still sends the value of a disabled field. */
  disabled?: boolean;
  id?: string;
  /** Applies to the whole field, including the label. */
  className?: string;
}

type FieldOptions<Values extends FieldValues, Name> = Omit<FieldProps<Values, unknown>, "name"> & {
  name: Name;
};

/**
 * Connects your own control to a form: `<FormField {...fieldProps}><Control {...controlProps} value={value}
 * onChange={onChange} /></FormField>`. Unknown props are passed on to the control. Only changes to this field rerender
 * it.
 */
export function useField<Values extends FieldValues, Name extends FieldPath<Values>, Rest>({
  form,
  name,
  label,
  hint,
  optional,
  hideLabel,
  id: customId,
  className,
  ...attributes
}: FieldOptions<Values, Name> & Rest) {
  const generatedId = useId();
  const id = customId ?? generatedId;
  const { field, fieldState } = useController({ control: form.control, name });
  const error = fieldState.error?.message;
  const setElement = useFieldElementRef(form.fieldElements, name);
  const register = field.ref;
  const ref = useCallback(
    (element: HTMLElement | null) => {
      setElement(element);
      register(element);
    },
    [setElement, register],
  );
  return {
    value: field.value,
    onChange: field.onChange,
    fieldProps: { label, htmlFor: id, hint, error, optional, hideLabel, className },
    controlProps: { ...attributes, ...fieldA11yProps(id, error, hint), ref },
  };
}
