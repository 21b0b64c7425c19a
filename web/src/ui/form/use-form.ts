import { zodResolver } from "@hookform/resolvers/zod";
import { useEffect, useEffectEvent, useState } from "react";
import {
  type DefaultValues,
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
import { failureText } from "../status/failure-toasts.ts";
import { fieldAt, fieldErrorsOf, messagesOf } from "./messages.ts";
import { createPlaces, type Places } from "./places.ts";
import { useEdits } from "./use-edits.ts";
import { copyOf, type EditedParts, isSame } from "./values.ts";

/** If there is a `send`, the form saves through `useWrite`, and accepts all options of `useWrite`. */
interface FormOptions<Values, Valid, Answer> extends Partial<Omit<WriteOptions<Valid, Answer>, "send">> {
  /** `unedited` contains the values without the user's edits. `sendEdit` needs them to keep a colleague's changes. */
  send?: (valid: Valid, unedited: NoInfer<Values>) => Promise<Answer>;
  /** Called before each submit. Return false to stop it, and tell the user why. */
  maySend?: () => boolean;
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
  unsaved: string | false;
  /**
   * The id of the edited record. After a new sign-in, unsaved edits are only restored in the form of the same record,
   * even if a colleague has changed the record in the meantime. Pass null if the form restores its edits itself.
   */
  record?: string | null;
  /** How edits are merged with newer defaults. See `keepEdits`. */
  parts?: EditedParts;
  /**
   * When errors first appear: on submit, when a field changes, or immediately and for all fields. Visible errors are
   * updated with every change.
   */
  checks?: "submit" | "change" | "always";
  /** Called with the valid values, in forms that don't send anything themselves. */
  onSubmit?: (values: Valid) => void;
  /**
   * Returns the form's values after a save. By default, these are the submitted values. Text typed during the save
   * stays as an unsaved edit.
   */
  saved?: (answer: Answer) => NoInfer<Values>;
  /**
   * For a form that stays open after creating a record. Returns the values for the next record. The form is locked
   * during the save.
   */
  empties?: (sent: NoInfer<Values>) => NoInfer<Values>;
  /** Finds the field for an error from the service, if the request has a different shape than the form. */
  fieldOf?: (loc: FieldError["loc"]) => Path<NoInfer<Values>> | undefined;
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
  places: Places;
}

/** The state, validation and saving of a form. Use it with `Form` and the fields from this folder. */
export function useForm<Values extends FieldValues, Valid, Answer = unknown>({
  schema,
  defaults,
  checks = "submit",
  onSubmit,
  maySend,
  saved,
  empties,
  fieldOf,
  unsaved,
  record,
  parts,
  ...write
}: FormOptions<Values, Valid, Answer>): FormHandle<Values> {
  const form = useLibraryForm<Values>({
    defaultValues: defaults as DefaultValues<Values>,
    resolver: zodResolver(schema, undefined, { raw: true }),
    mode: checks === "change" ? "onChange" : "onSubmit",
    shouldFocusError: false,
  });
  const [places] = useState(createPlaces);
  const edits = useEdits(form, { defaults, record, parts, unsaved: unsaved || undefined });
  const { submitted, isDirty } = edits;
  const isSent = useLatestCallback(() => isSame(submitted.current, form.getValues()));
  const release = useLeaveGuard(isDirty && unsaved !== false, unsaved || "", isSent);

  const isValid = useEffectEvent((values: Values) => schema.safeParse(values).success);
  // Also validate other fields with errors, because a rule can involve several fields. The library only validates the
  // changed field.
  useEffect(() => {
    if (checks === "always") void form.trigger();
    return form.subscribe({
      formState: { values: true },
      callback({ errors, values }) {
        const showing = Object.keys(messagesOf(errors)) as Path<Values>[];
        const ours = showing.filter((name) => form.getFieldState(name).error?.type !== "service");
        // Skip the validation while everything is valid, because it rerenders every field.
        if (checks === "always" && !isValid(values)) void form.trigger();
        else if (ours.length > 0) void form.trigger(ours);
      },
    });
  }, [form, checks]);

  /** Shows errors at their fields. Returns the text for a toast if there are errors without a visible field. */
  function placeFailure(error: unknown, valid: Valid): string | false {
    const refusals = fieldErrorsOf(error).map(({ loc, msg }) => ({
      name: (fieldOf ? fieldOf(loc) : fieldAt(loc, form.getValues())) as Path<Values> | undefined,
      message: msg,
    }));
    for (const { name, message } of refusals.toReversed())
      if (name) form.setError(name, { type: "service", message });
    if (isSent()) places.focusFirst(refusals.map(({ name }) => name));
    if (refusals.length > 0 && refusals.every(({ name }) => places.isInSight(name))) return false;

    const { fails } = write;
    return typeof fails === "function" ? fails(error, valid) : fails !== false && failureText(error, fails);
  }

  const save = useWrite<Valid, Answer>({
    ...write,
    send: (valid) =>
      write.send?.(valid, edits.unedited()) ?? Promise.reject(new Error("The form has nothing to send.")),
    fails: placeFailure,
    onError(error, valid) {
      if (isOutage(error)) edits.lose();
      return write.onError?.(error, valid);
    },
    onSuccess(answer, valid) {
      const isAllSaved = edits.save(saved?.(answer) ?? empties?.(form.getValues()));
      // Everything is saved, so the user can leave without a prompt.
      if (isAllSaved) release();
      return write.onSuccess?.(answer, valid);
    },
  });

  const submit = useLatestCallback(() =>
    form.handleSubmit(
      (values) => {
        if (submitted.current) return;
        const halfTyped = places.halfTyped();
        for (const { name, message } of halfTyped) form.setError(name as Path<Values>, { message });
        if (halfTyped.length > 0) return places.focusFirst(halfTyped.map(({ name }) => name));
        const valid = schema.parse(values);
        onSubmit?.(valid);
        if (!write.send || maySend?.() === false) return;
        submitted.current = copyOf(values);
        const end = () => {
          submitted.current = undefined;
        };
        save.runAsync(valid).then(end, end);
      },
      (errors) => {
        const messages = messagesOf(errors);
        const names = Object.keys(messages);
        if (names.some(places.isInSight)) return places.focusFirst(names);
        const [message] = Object.values(messages);
        toast.error(message, { id: `invalid:${message}` });
      },
    )(),
  );
  const discard = useLatestCallback(edits.discard);

  return {
    ...form,
    submit,
    discard,
    isDirty,
    saving: save.pending,
    isClosing: save.pending && Boolean(write.closes ?? empties),
    places,
  };
}
