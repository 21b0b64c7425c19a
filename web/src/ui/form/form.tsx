import type { ComponentProps } from "react";
import type { FieldValues } from "react-hook-form";
import { Button, type ButtonProps } from "../controls/button.tsx";
import { Locked } from "../controls/use-disabled.ts";
import { mergeClasses } from "../merge-classes.ts";
import type { FormHandle } from "./use-form.ts";

interface OfForm<Values extends FieldValues> {
  form: FormHandle<Values>;
}

export const Form = <Values extends FieldValues>({
  form,
  children,
  ...attributes
}: OfForm<Values> & Omit<ComponentProps<"form">, "onSubmit">) => (
  <form
    noValidate
    onSubmit={(event) => {
      event.preventDefault();
      // A dialog's form lies inside the form that opened it, as far as events go.
      event.stopPropagation();
      void form.submit();
    }}
    {...attributes}
  >
    <Locked value={form.isClosing}>{children}</Locked>
  </form>
);

/** Outside its `Form`, as in a sheet's foot, it takes the form's id as `formId`. */
export const SubmitButton = <Values extends FieldValues>({
  form,
  formId,
  disabled,
  ...attributes
}: OfForm<Values> & Omit<ButtonProps, "form"> & { formId?: string }) => (
  <Button
    type="submit"
    variant="primary"
    form={formId}
    loading={form.saving}
    disabled={disabled || form.saving}
    {...attributes}
  />
);

/** Fields side by side, as many as fit, with labels, controls and notes each on a line of their own. */
export const FieldGrid = ({ className, ...attributes }: ComponentProps<"div">) => (
  <div
    className={mergeClasses(
      "-mb-3.5 grid grid-cols-[repeat(auto-fill,minmax(min(100%,9rem),1fr))] gap-x-3 *:row-span-3 *:grid *:grid-rows-subgrid *:gap-y-0 *:pb-3.5 *:*:not-first:mt-1.5 *:*:first:self-end",
      className,
    )}
    {...attributes}
  />
);
