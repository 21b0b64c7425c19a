import { type ComponentProps, useEffect, useState } from "react";
import { beforeLeaving } from "#core/session/leaving.ts";
import { Input } from "#ui/controls/input.tsx";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";

type Value = string | number | null;

interface CommitInputProps extends Omit<ComponentProps<typeof Input>, "value"> {
  value: Value;
  /** An edit of it that the service may not have yet. */
  waiting: { value: Value } | undefined;
  /** Whether the text reads as what the field holds. */
  isReadable?(text: string): boolean;
  /** Sends the text, or answers nothing where there is nothing to send. Rejects when it is refused. */
  onCommit(text: string): Promise<unknown> | false;
}

interface Typed {
  text: string;
  state: "editing" | "sent" | "refused";
}

/**
 * A field that commits when it is left. What was typed stands until the answer is there; then it follows the plan.
 * An edit that waits out an outage is marked. What is refused or unreadable stays, marked, until it is edited or the
 * plan's value changes.
 */
export function CommitInput({ value, waiting, isReadable, onCommit, ...attributes }: CommitInputProps) {
  const [typed, setTyped] = useState<Typed | null>(null);
  const [lastValue, setLastValue] = useState(value);
  if (value !== lastValue) {
    setLastValue(value);
    if (typed?.state === "refused") setTyped(null);
  }
  const hasFailed = typed ? typed.state === "refused" : waiting !== undefined;

  const commit = useLatestCallback(async (isHalfTyped = false) => {
    if (typed?.state !== "editing") return;
    if (typed.text.trim() && isReadable?.(typed.text) === false)
      return setTyped({ ...typed, state: "refused" });
    const sent: Typed = { text: typed.text, state: "sent" };
    setTyped(sent);
    let next: Typed | null = null;
    try {
      if (!isHalfTyped) await onCommit(sent.text);
    } catch {
      next = { ...sent, state: "refused" };
    }
    // A turn later, when the plan of the answer has been drawn.
    setTimeout(() => setTyped((now) => (now === sent ? next : now)));
  });

  // A field that goes with the focus in it gets no blur, and can't tell an emptied date from a half typed one.
  const commitLast = useLatestCallback(() => void commit(typed?.text === ""));
  useEffect(() => {
    const stopGuarding = beforeLeaving(commitLast);
    return () => {
      stopGuarding();
      commitLast();
    };
  }, [commitLast]);

  return (
    <Input
      autoComplete="off"
      aria-invalid={hasFailed || undefined}
      {...attributes}
      value={typed?.text ?? (waiting ? waiting.value : value) ?? ""}
      onChange={({ target }) => setTyped({ text: target.value, state: "editing" })}
      // A date that is half typed reads as empty, but wasn't emptied.
      onBlur={({ target }) => commit(target.validity.badInput)}
      onKeyDown={({ key, currentTarget }) => key === "Enter" && currentTarget.blur()}
    />
  );
}
