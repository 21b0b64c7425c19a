import { type ComponentProps, useEffect, useState } from "react";
import { ASK_AGAIN_MS, mayPass } from "#core/session/recovery.ts";
import { Input } from "#ui/controls/input.tsx";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";

interface CommitInputProps extends Omit<ComponentProps<typeof Input>, "value"> {
  value: string | number | null;
  /** Sends the text, or answers nothing where there is nothing to send. */
  onCommit(text: string): Promise<unknown> | false;
}

interface Typed {
  text: string;
  state: "editing" | "sent" | "failed";
}

/**
 * A field that commits when it is left. What was typed stands until the answer is there; then it follows the plan.
 * Through an outage it stays, marked, and is sent again.
 */
export function CommitInput({ value, onCommit, ...attributes }: CommitInputProps) {
  const [typed, setTyped] = useState<Typed | null>(null);
  const hasFailed = typed?.state === "failed";

  const commit = useLatestCallback(async (isHalfTyped = false) => {
    if (!typed || typed.state === "sent") return;
    const sent: Typed = { text: typed.text, state: "sent" };
    setTyped(sent);
    let next: Typed | null = null;
    try {
      if (!isHalfTyped) await onCommit(sent.text);
    } catch (error) {
      if (mayPass(error)) next = { ...sent, state: "failed" };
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
