import { type ReactNode, useCallback, useId } from "react";
import { type FieldPath, type FieldPathByValue, type FieldValues, useController } from "react-hook-form";
import { fieldA11yProps } from "./form-field.tsx";
import { usePlace } from "./places.ts";
import type { FormHandle } from "./use-form.ts";

/** What every field takes. `Value` is what it can hold. */
export interface FieldProps<Values extends FieldValues, Value> {
  form: FormHandle<Values>;
  name: FieldPathByValue<Values, Value>;
  label: ReactNode;
  hint?: ReactNode;
  /** Only marks it; the schema decides. */
  optional?: boolean;
  /** For where a heading or a row already says it. */
  hideLabel?: boolean;
  /** Its value is sent all the same. */
  disabled?: boolean;
  id?: string;
  /** Of the whole field. */
  className?: string;
}

type FieldOptions<Values extends FieldValues, Name> = Omit<FieldProps<Values, unknown>, "name"> & {
  name: Name;
};

/**
 * What a field is made of: `<FormField {...frame}><Control {...control} value onChange /></FormField>`. The
 * properties that it doesn't know go to the control. It redraws alone when its value or message changes.
 */
export function useField<Values extends FieldValues, Name extends FieldPath<Values>, Rest>({
  form,
  name,
  label,
  hint,
  optional,
  hideLabel,
  id: givenId,
  className,
  ...attributes
}: FieldOptions<Values, Name> & Rest) {
  const generated = useId();
  const id = givenId ?? generated;
  const { field, fieldState } = useController({ control: form.control, name });
  const error = fieldState.error?.message;
  const place = usePlace(form.places, name);
  const register = field.ref;
  const ref = useCallback(
    (element: HTMLElement | null) => {
      place(element);
      register(element);
    },
    [place, register],
  );
  return {
    value: field.value,
    onChange: field.onChange,
    frame: { label, htmlFor: id, hint, error, optional, hideLabel, className },
    control: { ...attributes, ...fieldA11yProps(id, error, hint), ref },
  };
}
