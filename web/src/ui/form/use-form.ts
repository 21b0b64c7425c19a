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

/** With `send`, the form is saved by a write, of which it takes all options. */
interface FormOptions<Values, Valid, Answer> extends Partial<Omit<WriteOptions<Valid, Answer>, "send">> {
  /** `unedited` tells what the person changed, for a record that a colleague may have changed too. */
  send?: (valid: Valid, unedited: NoInfer<Values>) => Promise<Answer>;
  /** Asked at each submit, by a form that says itself what keeps it from being sent. */
  maySend?: () => boolean;
  schema: z.ZodType<Valid, Values>;
  /** They may come late or change: fields that weren't edited follow. */
  defaults: NoInfer<Values>;
  /** What the question at leaving calls the edits, such as "your alert". False where nothing is lost or nobody asks. */
  unsaved: string | false;
  /**
   * The id of what the form is about. By it, what a session's end cut off comes back also if a colleague has changed
   * the record meanwhile, and never in the form of another one. Null for a form that sees to that itself.
   */
  record?: string | null;
  /** How newer defaults are joined with edits; see `keepEdits`. */
  parts?: EditedParts;
  /**
   * When messages first show: at a submit, as a field changes, or always and at all fields. Once they show, they
   * follow every change.
   */
  checks?: "submit" | "change" | "always";
  /** Takes the valid values of a form that sends nothing itself. */
  onSubmit?: (values: Valid) => void;
  /** What the form holds after a save; without it, what was submitted. What was typed meanwhile stays, unsaved. */
  saved?: (answer: Answer) => NoInfer<Values>;
  /** For a form that makes something and stays for the next: what it holds then. It takes no typing meanwhile. */
  empties?: (sent: NoInfer<Values>) => NoInfer<Values>;
  /** For a body that isn't shaped like the form: the field that a message of the service belongs to. */
  fieldOf?: (loc: FieldError["loc"]) => Path<NoInfer<Values>> | undefined;
}

export interface FormHandle<Values extends FieldValues> extends UseFormReturn<Values> {
  /** Checks the values and sends them, unless a save runs. */
  submit(): Promise<void>;
  /** Back to the defaults, or to what was saved last. */
  discard(): void;
  /** Also after a save without an answer, until one is answered. */
  isDirty: boolean;
  saving: boolean;
  /** It is being saved, and closes or is emptied then: it takes no typing meanwhile. */
  isClosing: boolean;
  places: Places;
}

/** The state of a form: its values, their rules, and its save. */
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
  // The library checks only the field that changed, but a rule may span several.
  useEffect(() => {
    if (checks === "always") void form.trigger();
    return form.subscribe({
      formState: { values: true },
      callback({ errors, values }) {
        const showing = Object.keys(messagesOf(errors)) as Path<Values>[];
        const ours = showing.filter((name) => form.getFieldState(name).error?.type !== "service");
        // A check redraws every field, so there is none while all is well.
        if (checks === "always" && !isValid(values)) void form.trigger();
        else if (ours.length > 0) void form.trigger(ours);
      },
    });
  }, [form, checks]);

  /** Gives the fields their messages. What finds no place in sight is left for the toast. */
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
      // The view may leave now.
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
