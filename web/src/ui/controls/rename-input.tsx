import { type ComponentProps, useState } from "react";
import { useEscape } from "../hooks/use-escape.ts";
import { useLastWrite } from "../hooks/use-last-write.ts";
import { Input } from "./input.tsx";

interface RenameInputProps extends Omit<ComponentProps<typeof Input>, "value" | "onChange"> {
  name: string;
  onRename: (name: string) => void;
}

/**
 * A name that is changed in its place: Enter or leaving the field sends it, Escape drops it, and an empty one is none.
 * Any other field that saves itself is a `CommitInput`. A form around it isn't submitted.
 */
export function RenameInput({ name, onRename, ...attributes }: RenameInputProps) {
  // Untouched or saved, it follows the name: else leaving it would undo a colleague's renaming.
  const [typed, setText] = useState<string>();
  /** The last renaming, until `name` tells of it. */
  const [sent, setSent] = useState<string>();
  const [known, setKnown] = useState(name);
  if (known !== name) {
    setKnown(name);
    if (typed?.trim() === name) setText(undefined);
    if (sent === name) setSent(undefined);
  }
  const text = typed ?? name;
  function rename() {
    const next = typed?.trim();
    if (!next || (next === name && (sent ?? name) === name)) return;
    setSent(next);
    if (next === name) setText(undefined);
    onRename(next);
  }

  const isUnsent = typed?.trim() !== sent;
  useLastWrite(() => isUnsent && rename());
  const field = useEscape(isUnsent ? () => setText(sent) : undefined);

  return (
    <Input
      autoComplete="off"
      {...attributes}
      ref={field}
      value={text}
      onChange={(event) => setText(event.target.value)}
      onBlur={rename}
      onKeyDown={(event) => {
        if (event.key !== "Enter" || event.nativeEvent.isComposing) return;
        event.preventDefault();
        rename();
      }}
    />
  );
}
