import { type ComponentProps, useState } from "react";
import { Input } from "#ui/input.tsx";

interface CommitInputProps extends Omit<ComponentProps<typeof Input>, "value"> {
  value: string | number | null;
  /** Sends the text, or answers nothing where there is nothing to send. */
  onCommit(text: string): Promise<unknown> | false;
}

/** A field that commits when it is left. What was typed stands until the answer is there; then it follows the plan. */
export function CommitInput({ value, onCommit, ...attributes }: CommitInputProps) {
  const [typed, setTyped] = useState<{ text: string; isSent?: true } | null>(null);

  async function commit({ validity }: HTMLInputElement) {
    if (!typed || typed.isSent) return;
    const sent = { text: typed.text, isSent: true } as const;
    setTyped(sent);
    // A date that is half typed reads as empty, but wasn't emptied.
    const answer = !validity.badInput && onCommit(typed.text);
    if (answer) await answer.catch(() => {});
    // A turn later, when the plan of the answer has been drawn.
    setTimeout(() => setTyped((now) => (now === sent ? null : now)));
  }

  return (
    <Input
      autoComplete="off"
      {...attributes}
      value={typed?.text ?? value ?? ""}
      onChange={({ target }) => setTyped({ text: target.value })}
      onBlur={({ target }) => commit(target)}
      onKeyDown={({ key, currentTarget }) => key === "Enter" && currentTarget.blur()}
    />
  );
}
