import { zodResolver } from "@hookform/resolvers/zod";
import { useEffect, useEffectEvent, useState } from "react";
import {
  type DefaultValues,
  type FieldErrors,
  type FieldValues,
  type Path,
  type UseFormReturn,
  useForm as useLibraryForm,
} from "react-hook-form";
import { toast } from "sonner";
import type { z } from "zod";
import type { FieldError } from "#core/api/api-error.ts";
import { isOutage } from "#core/page/recovery.ts";
import { useLatestCallback } from "../hooks/use-latest-callback.ts";
import { useLeaveGuard } from "../hooks/use-leave-guard.ts";
import { useWrite, type WriteOptions } from "../hooks/use-write.ts";
import { getServiceMessage } from "../status/failure-toasts.ts";
import { createFieldElements, type FieldElements } from "./field-elements.ts";
import { findFieldName, flattenErrors, getFieldErrors } from "./messages.ts";
import { useEdits } from "./use-edits.ts";
import { copyOf, isSame, type MergeOptions } from "./values.ts";

/** If there is a `send`, the form saves through `useWrite`, and accepts all options of `useWrite`. */
interface FormOptions<Values, Valid, Data> extends Partial<Omit<WriteOptions<Valid, Data>, "send">> {
  /**
   * `uneditedValues` contains the values without the user's edits. `sendEdit` needs them to keep a colleague's changes.
   */
  send?: (validValues: Valid, uneditedValues: NoInfer<Values>) => Promise<Data>;
  /** Called before each submit. Return false to stop it, and tell the user why. */
  canSend?: () => boolean;
  schema: z.ZodType<Valid, Values>;
  /**
   * The values to start from. They may load late or change later. If so, fields that the user hasn't edited are
   * updated.
   */
  defaults: NoInfer<Values>;
  /**
   * The form's name in the prompt about unsaved changes, such as "your alert". Pass false to let the user leave without
   * a prompt.
   */
  unsavedName: string | false;
  /**
   * The id of the edited record. After a new sign-in, unsaved edits are only restored in the form of the same record,
   * even if a colleague has changed the record in the meantime. Pass null if the form restores its edits itself.
   */
  recordId?: string | null;
  /** How edits are merged with newer defaults. See `keepEdits`. */
  mergeOptions?: MergeOptions;
  /**
   * When errors first appear: on submit, when a field changes, or immediately and for all fields. Visible errors are
   * updated with every change.
   */
  validateOn?: "submit" | "change" | "always";
  /** Called with the valid values, in forms that don't send anything themselves. */
  onSubmit?: (values: Valid) => void;
  /**
   * Returns the form's values after a save. By default, these are the submitted values. Text typed during the save
   * stays as an unsaved edit.
   */
  toSavedValues?: (data: Data) => NoInfer<Values>;
  /**
   * For a form that stays open after creating a record. Returns the values for the next record. The form is locked
   * during the save.
   */
  getNextValues?: (sent: NoInfer<Values>) => NoInfer<Values>;
  /** Finds the field for an error from the service, if the request has a different shape than the form. */
  getFieldName?: (loc: FieldError["loc"]) => Path<NoInfer<Values>> | undefined;
}

export interface FormHandle<Values extends FieldValues> extends UseFormReturn<Values> {
  /** Validates the form and sends it, unless a save is already running. */
  submit(): Promise<void>;
  /** Discards the user's edits. The form then shows the last saved values, or the defaults if nothing was saved. */
  discard(): void;
  /** Whether there are unsaved edits. After a save without a response, this stays true until a save succeeds. */
  isDirty: boolean;
  saving: boolean;
  /** Whether a save is running that will close or empty the form. The form is locked until the save ends. */
  isClosing: boolean;
  fieldElements: FieldElements;
}

/** The state, validation and saving of a form. Use it with `Form` and the fields from this folder. */
export function useForm<Values extends FieldValues, Valid, Data = unknown>({
  schema,
  defaults,
  validateOn = "submit",
  onSubmit,
  canSend,
  toSavedValues,
  getNextValues,
  getFieldName,
  unsavedName,
  recordId,
  mergeOptions,
  ...writeOptions
}: FormOptions<Values, Valid, Data>): FormHandle<Values> {
  const form = useLibraryForm<Values>({
    defaultValues: defaults as DefaultValues<Values>,
    resolver: zodResolver(schema, undefined, { raw: true }),
    mode: validateOn === "change" ? "onChange" : "onSubmit",
    shouldFocusError: false,
  });
  const [fieldElements] = useState(createFieldElements);
  const edits = useEdits(form, { defaults, recordId, mergeOptions, unsavedName: unsavedName || undefined });
  const { submitted, isDirty } = edits;
  const isSent = useLatestCallback(() => isSame(submitted.current, form.getValues()));
  const stopGuarding = useLeaveGuard(isDirty && unsavedName !== false, unsavedName || "", isSent);

  const isValid = useEffectEvent((values: Values) => schema.safeParse(values).success);
  // Also validate other fields with errors, because a rule can involve several fields. The library only validates the
  // changed field.
  useEffect(() => {
    if (validateOn === "always") void form.trigger();
    return form.subscribe({
      formState: { values: true },
      callback({ errors, values }) {
        const errorNames = Object.keys(flattenErrors(errors)) as Path<Values>[];
        const clientErrorNames = errorNames.filter(
          (name) => form.getFieldState(name).error?.type !== "service",
        );
        // Skip the validation while everything is valid, because it rerenders every field.
        if (validateOn === "always" && !isValid(values)) void form.trigger();
        else if (clientErrorNames.length > 0) void form.trigger(clientErrorNames);
      },
    });
  }, [form, validateOn]);

  /** Shows errors at their fields. Returns the text for a toast if there are errors without a visible field. */
  function showError(error: unknown, validValues: Valid): string | false {
    const fieldErrors = getFieldErrors(error).map(({ loc, msg }) => ({
      name: (getFieldName ? getFieldName(loc) : findFieldName(loc, form.getValues())) as
        | Path<Values>
        | undefined,
      message: msg,
    }));
    for (const { name, message } of fieldErrors.toReversed())
      if (name) form.setError(name, { type: "service", message });
    if (isSent()) fieldElements.focusFirst(fieldErrors.map(({ name }) => name));
    if (fieldErrors.length > 0 && fieldErrors.every(({ name }) => fieldElements.isInSight(name)))
      return false;

    const { errorMessage } = writeOptions;
    return typeof errorMessage === "function"
      ? errorMessage(error, validValues)
      : errorMessage !== false && getServiceMessage(error, errorMessage);
  }

  const save = useWrite<Valid, Data>({
    ...writeOptions,
    send: (validValues) =>
      writeOptions.send?.(validValues, edits.getUnedited()) ??
      Promise.reject(new Error("The form has nothing to send.")),
    errorMessage: showError,
    onError(error, validValues) {
      if (isOutage(error)) edits.markUncertain();
      return writeOptions.onError?.(error, validValues);
    },
    onSuccess(data, validValues) {
      const isAllSaved = edits.markSaved(toSavedValues?.(data) ?? getNextValues?.(form.getValues()));
      // Everything is saved, so the user can leave without a prompt.
      if (isAllSaved) stopGuarding();
      return writeOptions.onSuccess?.(data, validValues);
    },
  });

  function sendValues(values: Values): void {
    if (submitted.current) return;
    const halfTypedFields = fieldElements.findHalfTypedFields();
    for (const { name, message } of halfTypedFields) form.setError(name as Path<Values>, { message });
    if (halfTypedFields.length > 0) {
      fieldElements.focusFirst(halfTypedFields.map(({ name }) => name));
      return;
    }
    const validValues = schema.parse(values);
    onSubmit?.(validValues);
    if (!writeOptions.send || canSend?.() === false) return;
    submitted.current = copyOf(values);
    const clearSubmitted = () => {
      submitted.current = undefined;
    };
    save.runAsync(validValues).then(clearSubmitted, clearSubmitted);
  }

  function showInvalidFields(errors: FieldErrors<Values>): void {
    const messages = flattenErrors(errors);
    const names = Object.keys(messages);
    if (names.some(fieldElements.isInSight)) {
      fieldElements.focusFirst(names);
      return;
    }
    const [message] = Object.values(messages);
    toast.error(message, { id: `invalid:${message}` });
  }

  const submit = useLatestCallback(() => form.handleSubmit(sendValues, showInvalidFields)());
  const discard = useLatestCallback(edits.discard);

  return {
    ...form,
    submit,
    discard,
    isDirty,
    saving: save.pending,
    isClosing: save.pending && Boolean(writeOptions.closeView ?? getNextValues),
    fieldElements,
  };
}
