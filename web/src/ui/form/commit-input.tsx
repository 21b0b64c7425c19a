import { type ComponentProps, useId, useRef, useState } from "react";
import { isRejectedWrite } from "#core/api/api-error.ts";
import { Input } from "../controls/input.tsx";
import { useEscape } from "../hooks/use-escape.ts";
import { useLatestCallback } from "../hooks/use-latest-callback.ts";
import { useSaveOnLeave } from "../hooks/use-save-on-leave.ts";
import { useDraftGuard } from "./draft-recovery.ts";
import { FieldNote, fieldA11yProps } from "./form-field.tsx";

type Value = string | number | null;

interface CommitInputProps extends Omit<ComponentProps<typeof Input>, "value"> {
  value: Value;
  /** Whether the text is valid for this field. */
  isValid?(text: string): boolean;
  /** The error for invalid text, or for a half-typed date. */
  errorMessage?: string | ((text: string) => string);
  /** Sends the text, or returns false if there is nothing to send. The promise rejects if the save fails. */
  onCommit(text: string): Promise<unknown> | false;
}

interface Draft {
  text: string;
  state: "editing" | "sent" | "failed" | "unreadable";
  /** Why the service rejected the text. */
  reason?: string;
}

function getDraftError(
  { text, state, reason }: Draft,
  errorMessage: CommitInputProps["errorMessage"],
): string | undefined {
  if (state === "failed") return reason ?? "Not saved. Press Enter to try again.";
  if (state !== "unreadable") return undefined;
  return typeof errorMessage === "function" ? errorMessage(text) : errorMessage;
}

/**
 * A field that saves itself on Enter and when the user leaves it. Escape restores the saved value. Text that is invalid
 * or couldn't be saved stays in the field with an error, and the user is asked before leaving the page.
 */
export function CommitInput({ value, isValid, errorMessage, onCommit, ...attributes }: CommitInputProps) {
  const ownId = useId();
  const [draft, setDraft] = useState<Draft | null>(null);
  const [lastValue, setLastValue] = useState(value);
  if (value !== lastValue) {
    setLastValue(value);
    if (draft?.state === "failed" || draft?.state === "unreadable") setDraft(null);
  }
  const id = attributes.id ?? ownId;
  const error = draft ? getDraftError(draft, errorMessage) : undefined;
  const isInvalid = Boolean(draft?.text.trim()) && isValid?.(draft!.text) === false;
  // Valid text needs no guard while the user edits it, because leaving the field saves it.
  const guardedDraft = draft && (isInvalid || draft.state !== "editing") ? draft : undefined;
  const stopGuarding = useDraftGuard(
    attributes["aria-label"] ?? "a field",
    guardedDraft,
    // If the session ended during a save, mark the restored text as not saved.
    (restored) => setDraft(restored.state === "sent" ? { ...restored, state: "failed" } : restored),
  );

  const isLatest = useLatestCallback((sentDraft: Draft) => draft === sentDraft);
  const commit = useLatestCallback(async (isHalfTyped = false) => {
    if (isHalfTyped || isInvalid) return setDraft({ text: draft?.text ?? "", state: "unreadable" });
    if (!draft || draft.state === "sent") return;
    const sentDraft: Draft = { text: draft.text, state: "sent" };
    setDraft(sentDraft);
    let nextDraft: Draft | null = null;
    try {
      await onCommit(sentDraft.text);
      if (isLatest(sentDraft)) stopGuarding();
    } catch (error) {
      nextDraft = {
        ...sentDraft,
        state: "failed",
        reason: isRejectedWrite(error) ? error.message : undefined,
      };
    }
    // Wait until the response has been rendered, or the old value would appear for a moment.
    setTimeout(() => setDraft((current) => (current === sentDraft ? nextDraft : current)));
  });

  // Don't send empty text from here, because it could be a half-typed date.
  useSaveOnLeave(() => {
    if (draft?.text && draft.state === "editing") void commit();
  });
  const isWindowInactive = useRef(false);
  const field = useEscape(draft && draft.state !== "sent" ? discard : undefined);
  function discard() {
    if (field.current?.validity.badInput) field.current.value = "";
    setDraft(null);
  }

  return (
    <>
      <Input
        autoComplete="off"
        {...attributes}
        ref={field}
        {...fieldA11yProps(id, error)}
        value={draft?.text ?? value ?? ""}
        onChange={({ target }) => setDraft({ text: target.value, state: "editing" })}
        // Select a number, so that typing replaces it. If the user has only looked at another window, they may still be
        // typing it.
        onFocus={({ target }) => attributes.inputMode && !isWindowInactive.current && target.select()}
        // Commit on blur too, because a half-typed date has an empty value and may not have fired a change event.
        onBlur={({ target }) => {
          isWindowInactive.current = document.activeElement === target;
          void commit(target.validity.badInput);
        }}
        onKeyDown={(event) => {
          const { key, currentTarget, nativeEvent } = event;
          if (key !== "Enter" || nativeEvent.isComposing) return;
          // Don't submit the surrounding form.
          event.preventDefault();
          // Leave the field, or the next barcode scan would land in it. Dates and invalid text keep the focus, so that
          // the user can correct them.
          if (currentTarget.type === "date" || isInvalid) void commit(currentTarget.validity.badInput);
          else currentTarget.blur();
        }}
      />
      <FieldNote id={`${id}-error`} error={error} />
    </>
  );
}
