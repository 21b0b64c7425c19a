import { type ComponentProps, useId, useState } from "react";
import { Input } from "../controls/input.tsx";
import { useEscape } from "../hooks/use-escape.ts";
import { useLastWrite } from "../hooks/use-last-write.ts";
import { useLatestCallback } from "../hooks/use-latest-callback.ts";
import { useTypedWork } from "./cut-off-work.ts";
import { FieldNote, fieldA11yProps } from "./form-field.tsx";

type Value = string | number | null;

interface CommitInputProps extends Omit<ComponentProps<typeof Input>, "value"> {
  value: Value;
  /** Whether the text reads as what the field holds. */
  isReadable?(text: string): boolean;
  /** What to type instead of a text that isn't readable, or of half a date. */
  request?: string | ((text: string) => string);
  /** Sends the text, or answers nothing where there is nothing to send. Rejects when it is refused. */
  onCommit(text: string): Promise<unknown> | false;
}

interface Typed {
  text: string;
  state: "editing" | "sent" | "failed" | "unreadable";
}

/**
 * A field of a record that saves itself, at Enter and when it is left, and not after Escape. What was typed stands until the answer is there; then it follows the record. What couldn't be saved or
 * read stays, marked, until it is sent again, edited, or the record's value changes. Leaving the page asks about it.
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
      ? "Not saved. Press Enter to try again."
      : typed?.state === "unreadable" && (typeof request === "function" ? request(typed.text) : request);
  const isUnreadable = Boolean(typed?.text.trim()) && isReadable?.(typed!.text) === false;
  // One that is still being saved may fail once its page has gone.
  useTypedWork(
    attributes["aria-label"] ?? "a field",
    isUnreadable || (typed && typed.state !== "editing") ? typed : undefined,
    (kept) => setTyped(kept?.state === "sent" ? { ...kept, state: "failed" } : kept),
  );

  const commit = useLatestCallback(async (isHalfTyped = false) => {
    if (isHalfTyped || isUnreadable) return setTyped({ text: typed?.text ?? "", state: "unreadable" });
    if (!typed || typed.state === "sent") return;
    const sent: Typed = { text: typed.text, state: "sent" };
    setTyped(sent);
    let next: Typed | null = null;
    try {
      await onCommit(sent.text);
    } catch {
      next = { ...sent, state: "failed" };
    }
    // A turn later, when the answer has been drawn.
    setTimeout(() => setTyped((now) => (now === sent ? next : now)));
  });

  // By then nothing tells an emptied date from a half typed one.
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
        // A date that is half typed reads as empty, and may never have told of a change.
        onBlur={({ target }) => commit(target.validity.badInput)}
        onKeyDown={(event) => {
          const { key, currentTarget, nativeEvent } = event;
          if (key !== "Enter" || nativeEvent.isComposing) return;
          // A form around it isn't submitted.
          event.preventDefault();
          // What is scanned next isn't meant for this field. A date is corrected part by part, and what can't be read now.
          if (currentTarget.type === "date" || isUnreadable) void commit(currentTarget.validity.badInput);
          else currentTarget.blur();
        }}
      />
      <FieldNote id={`${id}-error`} error={error} />
    </>
  );
}
