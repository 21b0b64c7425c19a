import { type ComponentProps, useEffect, useState } from "react";
import { ASK_AGAIN_MS, mayPass } from "#core/session/recovery.ts";
import { Input } from "#ui/controls/input.tsx";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";

interface CommitInputProps extends Omit<ComponentProps<typeof Input>, "value"> {
  value: string | number | null;
  /** Whether the text reads as what the field holds. */
  isReadable?(text: string): boolean;
  /** Sends the text, or answers nothing where there is nothing to send. */
  onCommit(text: string): Promise<unknown> | false;
}

interface Typed {
  text: string;
  state: "editing" | "sent" | "failed" | "refused";
}

/**
 * A field that commits when it is left. What was typed stands until the answer is there; then it follows the plan.
 * Through an outage it stays, marked, and is sent again. What is refused or unreadable stays, marked, until it is
 * edited or the plan's value changes.
 */
export function CommitInput({ value, isReadable, onCommit, ...attributes }: CommitInputProps) {
  const [typed, setTyped] = useState<Typed | null>(null);
  const [lastValue, setLastValue] = useState(value);
  if (value !== lastValue) {
    setLastValue(value);
    if (typed?.state === "refused") setTyped(null);
  }
  const hasFailed = typed?.state === "failed" || typed?.state === "refused";

  const commit = useLatestCallback(async (isHalfTyped = false) => {
    if (!typed || typed.state === "sent" || typed.state === "refused") return;
    if (typed.text.trim() && isReadable?.(typed.text) === false)
      return setTyped({ ...typed, state: "refused" });
    const sent: Typed = { text: typed.text, state: "sent" };
    setTyped(sent);
    let next: Typed | null = null;
    try {
      if (!isHalfTyped) await onCommit(sent.text);
    } catch (error) {
      next = { ...sent, state: mayPass(error) ? "failed" : "refused" };
    }
    // A turn later, when the plan of the answer has been drawn.
    setTimeout(() => setTyped((now) => (now === sent ? next : now)));
  });

  useEffect(() => {
    if (typed?.state !== "failed") return;
    const timer = setTimeout(commit, ASK_AGAIN_MS);
    return () => clearTimeout(timer);
  }, [typed, commit]);

  return (
    <Input
      autoComplete="off"
      aria-invalid={hasFailed || undefined}
      {...attributes}
      value={typed?.text ?? value ?? ""}
      onChange={({ target }) => setTyped({ text: target.value, state: "editing" })}
      // A date that is half typed reads as empty, but wasn't emptied.
      onBlur={({ target }) => commit(target.validity.badInput)}
      onKeyDown={({ key, currentTarget }) => key === "Enter" && currentTarget.blur()}
    />
  );
}
