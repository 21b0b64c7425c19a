/*
 * Renders the form in which a question is typed and sent. The text, the error and the pending
 * state belong to the parent, and the form only reports changes back. Enter and the send button
 * both end in onSubmit, where the parent decides whether the question is really sent.
 */
import { ArrowUp, RotateCcw } from "lucide-react";
import { type KeyboardEvent, type Ref, useId } from "react";
import { Button } from "#ui/controls/button.tsx";
import { Textarea } from "#ui/controls/textarea.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { ASSISTANT_MAX_CHARS } from "./conversation.ts";

export const ASSISTANT_READ_ONLY_TEXT =
  "The assistant is read-only. It can look things up and explain them, but it can't buy, list, reprice or submit approvals for you.";

export const AssistantReadOnlyNote = ({ className }: { className?: string }) => (
  <p className={mergeClasses("text-ink-3 text-meta", className)}>{ASSISTANT_READ_ONLY_TEXT}</p>
);

/**
 * The error message takes this text's place in the same paragraph. The field's aria-describedby
 * points there, so it describes the field in both cases.
 */
const HINT =
  "Enter to send, Shift+Enter for a new line. Your last 10 exchanges are included so follow-ups make sense.";

interface ComposerProps {
  text: string;
  onTextChange: (text: string) => void;
  /**
   * Also called for text that is too short, and by Enter while an answer is pending, so the parent
   * has to check both.
   */
  onSubmit: () => void;
  /** The reason why the text can't be sent. */
  errorMessage?: string;
  /**
   * Disables the send button but not the field, so the next question can be typed while waiting.
   */
  pending: boolean;
  /**
   * Disables the field and the send button. The button for a new conversation still works, which
   * is the way out of this state.
   */
  locked: boolean;
  /** Starts a new conversation. Undefined if there is nothing to clear. */
  onReset?: () => void;
  /**
   * Gives the parent the text field, so that it can move the focus there. `ref` is the form around
   * it.
   */
  fieldRef: Ref<HTMLTextAreaElement>;
  ref: Ref<HTMLFormElement>;
  className?: string;
}

export function Composer({
  text,
  onTextChange,
  onSubmit,
  errorMessage,
  pending,
  locked,
  onReset,
  fieldRef,
  ref,
  className,
}: ComposerProps) {
  // Keeps the ids of the label and hint unique if more than one composer is on the page.
  const id = useId();
  const onKeyDown = (event: KeyboardEvent) => {
    // Shift+Enter keeps its normal effect and adds a line. While an input method is composing, as
    // for Japanese, Enter confirms the characters and must not send an unfinished question.
    if (event.key !== "Enter" || event.shiftKey || event.nativeEvent.isComposing) return;
    // Without this, Enter would also add a line break to the text.
    event.preventDefault();
    onSubmit();
  };
  // maxLength stops the user's typing and pasting at the limit, but it doesn't apply to text that
  // the parent sets. The button for a new conversation needs type="button", because it would
  // otherwise submit the form.
  return (
    <form
      ref={ref}
      aria-label="Message the assistant"
      onSubmit={(event) => {
        // Keeps the browser from submitting the form itself, which would load the page again and
        // lose the conversation.
        event.preventDefault();
        onSubmit();
      }}
      className={mergeClasses("grid gap-2", className)}
    >
      <div className="relative">
        <label htmlFor={`${id}-input`} className="sr-only">
          Message the assistant
        </label>
        <Textarea
          ref={fieldRef}
          id={`${id}-input`}
          rows={2}
          maxLength={ASSISTANT_MAX_CHARS}
          placeholder="Ask about your leads, products or profit…"
          aria-describedby={`${id}-hint`}
          aria-invalid={errorMessage ? true : undefined}
          disabled={locked}
          value={text}
          onChange={({ target }) => onTextChange(target.value)}
          onKeyDown={onKeyDown}
          className="block min-h-12 max-h-60 pr-12 text-copy aura:min-h-14 aura:max-h-[40dvh]"
        />
        <Button
          type="submit"
          variant="amazon"
          size="icon-sm"
          aria-label="Send message"
          loading={pending}
          disabled={pending || locked}
          className="absolute right-2 bottom-2"
        >
          <ArrowUp aria-hidden="true" />
        </Button>
      </div>
      <div className="flex items-start justify-between gap-3">
        <p
          id={`${id}-hint`}
          className={mergeClasses("text-meta", errorMessage ? "font-medium text-negative" : "text-ink-3")}
        >
          {errorMessage ?? HINT}
        </p>
        {onReset && (
          <Button type="button" variant="plain" size="xs" onClick={onReset} className="-mt-0.5">
            <RotateCcw aria-hidden="true" />
            New conversation
          </Button>
        )}
      </div>
      <AssistantReadOnlyNote />
    </form>
  );
}
