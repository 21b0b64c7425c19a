import { type ReactNode, useLayoutEffect } from "react";
import { Label } from "../controls/label.tsx";
import { mergeClasses } from "../merge-classes.ts";

interface FieldNotes {
  error?: ReactNode;
  hint?: ReactNode;
}

function getDescriptionId(id: string | undefined, { error, hint }: FieldNotes): string | undefined {
  if (!id || !(error || hint)) return undefined;
  return error ? `${id}-error` : `${id}-hint`;
}

/** The attributes that link a control to its error or hint, for controls outside a `FormField`. */
export const fieldA11yProps = (id: string, error?: ReactNode, hint?: ReactNode) => ({
  id,
  "aria-invalid": error ? (true as const) : undefined,
  "aria-describedby": getDescriptionId(id, { error, hint }),
});

interface FormFieldProps extends FieldNotes {
  label: ReactNode;
  htmlFor?: string;
  optional?: boolean;
  /** Shows the label only to screen readers, because a heading or row already says the same. */
  hideLabel?: boolean;
  children?: ReactNode;
  className?: string;
}

export function FormField({
  label,
  htmlFor,
  hint,
  error,
  optional,
  hideLabel,
  children,
  className,
}: FormFieldProps) {
  const noteId = getDescriptionId(htmlFor, { error, hint });
  useDescription(htmlFor, noteId);
  return (
    <div data-slot="form-field" className={mergeClasses("relative flex min-w-0 flex-col gap-1.5", className)}>
      <Label htmlFor={htmlFor} className={hideLabel ? "sr-only" : undefined}>
        {label}
        {optional && <span className="font-normal text-ink-3">Optional</span>}
      </Label>
      {children}
      <FieldNote id={noteId} error={error} hint={hint} />
    </div>
  );
}

/** A field with a switch or checkbox, and the label next to it. */
export function ToggleFormField({
  label,
  htmlFor,
  hint,
  error,
  hideLabel,
  children,
  className,
}: FormFieldProps) {
  const noteId = getDescriptionId(htmlFor, { error, hint });
  useDescription(htmlFor, noteId);
  return (
    <div
      className={mergeClasses(
        "relative grid grid-cols-[auto_minmax(0,1fr)] content-start items-center gap-x-2.5 *:[p]:col-start-2",
        className,
      )}
    >
      {children}
      <Label htmlFor={htmlFor} className={hideLabel ? "sr-only" : "w-fit font-normal text-copy text-ink"}>
        {label}
      </Label>
      <FieldNote id={noteId} error={error} hint={hint} />
    </div>
  );
}

/** The text under a control: its error, or else its hint. */
export const FieldNote = ({ id, error, hint }: FieldNotes & { id?: string }) =>
  error ? (
    <p id={id} role="alert" className="text-label text-negative">
      {error}
    </p>
  ) : (
    hint && (
      <p id={id} className="text-ink-3 text-label">
        {hint}
      </p>
    )
  );

/** Links the control to its error or hint, unless it already has its own description. */
function useDescription(htmlFor: string | undefined, noteId: string | undefined) {
  useLayoutEffect(() => {
    const control = htmlFor ? document.getElementById(htmlFor) : null;
    if (!control) return;
    const isSetByField = control.hasAttribute("data-field-describedby");
    if (control.hasAttribute("aria-describedby") && !isSetByField) return;
    for (const name of ["aria-describedby", "data-field-describedby"])
      if (noteId) control.setAttribute(name, noteId);
      else if (isSetByField) control.removeAttribute(name);
  }, [htmlFor, noteId]);
}
