import type { ComponentProps } from "react";
import type { FieldValues } from "react-hook-form";
import { Button, type ButtonProps } from "../controls/button.tsx";
import { LockedContext } from "../controls/use-disabled.ts";
import { mergeClasses } from "../merge-classes.ts";
import type { FormHandle } from "./use-form.ts";

interface FormHandleProps<Values extends FieldValues> {
  form: FormHandle<Values>;
}

/** The form element for a `useForm`. Enter or a `SubmitButton` saves it. */
export const Form = <Values extends FieldValues>({
  form,
  children,
  ...attributes
}: FormHandleProps<Values> & Omit<ComponentProps<"form">, "onSubmit">) => (
  <form
    noValidate
    onSubmit={(event) => {
      event.preventDefault();
      // React also lets events bubble from a dialog's form to the form that opened the dialog.
      event.stopPropagation();
      void form.submit();
    }}
    {...attributes}
  >
    <LockedContext value={form.isClosing}>{children}</LockedContext>
  </form>
);

/** Saves the form. If the button is outside the `Form`, such as in a sheet's footer, pass the form's id as `formId`. */
export const SubmitButton = <Values extends FieldValues>({
  form,
  formId,
  disabled,
  ...attributes
}: FormHandleProps<Values> & Omit<ButtonProps, "form"> & { formId?: string }) => (
  <Button
    type="submit"
    variant="primary"
    form={formId}
    loading={form.saving}
    disabled={disabled || form.saving}
    {...attributes}
  />
);

/** Shows as many fields side by side as fit. Labels, controls and hints are aligned across each row. */
export const FieldGrid = ({ className, ...attributes }: ComponentProps<"div">) => (
  <div
    className={mergeClasses(
      "-mb-3.5 grid grid-cols-[repeat(auto-fill,minmax(min(100%,9rem),1fr))] gap-x-3 *:row-span-3 *:grid *:grid-rows-subgrid *:gap-y-0 *:pb-3.5 *:*:not-first:mt-1.5 *:*:first:self-end",
      className,
    )}
    {...attributes}
  />
);
