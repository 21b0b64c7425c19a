import { type ComponentProps, useId, useState } from "react";
import { isRefused } from "#core/api/api-error.ts";
import { Input } from "../controls/input.tsx";
import { useEscape } from "../hooks/use-escape.ts";
import { useLastWrite } from "../hooks/use-last-write.ts";
import { useLatestCallback } from "../hooks/use-latest-callback.ts";
import { useTypedWork } from "./cut-off-work.ts";
import { FieldNote, fieldA11yProps } from "./form-field.tsx";

type Value = string | number | null;

interface CommitInputProps extends Omit<ComponentProps<typeof Input>, "value"> {
  value: Value;
  /** Whether the text is valid for this field. */
  isReadable?(text: string): boolean;
  /** The error for invalid text, or for a half-typed date. */
  request?: string | ((text: string) => string);
  /** Sends the text, or returns false if there is nothing to send. The promise rejects if the save fails. */
  onCommit(text: string): Promise<unknown> | false;
}

interface Typed {
  text: string;
  state: "editing" | "sent" | "failed" | "unreadable";
  /** Why the service rejected the text. */
  reason?: string;
}

/**
 * A field that saves itself on Enter and when the user leaves it. Escape restores the saved value. Text that is invalid
 * or couldn't be saved stays in the field with an error, and the user is asked before leaving the page.
 */
export function CommitInput({ value, isReadable, request, onCommit, ...attributes }: CommitInputProps) {
  const ownId = useId();
  const [typed, setTyped] = useState<Typed | null>(null);
  const [lastValue, setLastValue] = useState(value);
  if (value !== lastValue) {
    setLastValue(value);
    if (typed?.state === "failed" || typed?.state === "unreadable") setTyped(null);
  }
  const id = attributes.id ?? ownId;
  const error =
    typed?.state === "failed"
      ? (typed.reason ?? "Not saved. Press Enter to try again.")
      : typed?.state === "unreadable" && (typeof request === "function" ? request(typed.text) : request);
  const isUnreadable = Boolean(typed?.text.trim()) && isReadable?.(typed!.text) === false;
  // If the session ended during a save, mark the restored text as not saved.
  const release = useTypedWork(
    attributes["aria-label"] ?? "a field",
    isUnreadable || (typed && typed.state !== "editing") ? typed : undefined,
    (kept) => setTyped(kept?.state === "sent" ? { ...kept, state: "failed" } : kept),
  );

  const isLatest = useLatestCallback((sent: Typed) => typed === sent);
  const commit = useLatestCallback(async (isHalfTyped = false) => {
    if (isHalfTyped || isUnreadable) return setTyped({ text: typed?.text ?? "", state: "unreadable" });
    if (!typed || typed.state === "sent") return;
    const sent: Typed = { text: typed.text, state: "sent" };
    setTyped(sent);
    let next: Typed | null = null;
    try {
      await onCommit(sent.text);
      if (isLatest(sent)) release();
    } catch (error) {
      next = { ...sent, state: "failed", reason: isRefused(error) ? error.message : undefined };
    }
    // Wait until the response has been rendered, or the old value would appear for a moment.
    setTimeout(() => setTyped((now) => (now === sent ? next : now)));
  });

  // Don't send empty text from here, because it could be a half-typed date.
  useLastWrite(() => void (typed?.text && typed.state === "editing" && commit()));
  const field = useEscape(typed && typed.state !== "sent" ? drop : undefined);
  function drop() {
    if (field.current?.validity.badInput) field.current.value = "";
    setTyped(null);
  }

  return (
    <>
      <Input
        autoComplete="off"
        {...attributes}
        ref={field}
        {...fieldA11yProps(id, error)}
        value={typed?.text ?? value ?? ""}
        onChange={({ target }) => setTyped({ text: target.value, state: "editing" })}
        // Commit on blur too, because a half-typed date has an empty value and may not have fired a change event.
        onBlur={({ target }) => commit(target.validity.badInput)}
        onKeyDown={(event) => {
          const { key, currentTarget, nativeEvent } = event;
          if (key !== "Enter" || nativeEvent.isComposing) return;
          // Don't submit the surrounding form.
          event.preventDefault();
          // Leave the field, or the next barcode scan would land in it. Dates and invalid text keep the focus, so that
          // the user can correct them.
          if (currentTarget.type === "date" || isUnreadable) void commit(currentTarget.validity.badInput);
          else currentTarget.blur();
        }}
      />
      <FieldNote id={`${id}-error`} error={error} />
    </>
  );
}
