import { useEffect, useId, useRef } from "react";
import { Textarea } from "#ui/controls/textarea.tsx";
import { FormField } from "#ui/form/form-field.tsx";

/**
 * A text area lays all of its text out anew at every key, which takes half a second for 2 MB. So it holds only the
 * beginning of a longer text, and the rest waits beside it.
 */
export interface ListText {
  shown: string;
  rest: string;
}

/** In characters. The largest check, one ASIN a line, shows whole. */
const MOST_SHOWN = 25_000;

export function listTextOf(text: string, rest = ""): ListText {
  if (text.length <= MOST_SHOWN) return { shown: text, rest };
  const lineEnd = text.lastIndexOf("\n", MOST_SHOWN / 2);
  const cut = lineEnd > 0 ? lineEnd : MOST_SHOWN / 2;
  return { shown: text.slice(0, cut), rest: text.slice(cut) + rest };
}

export function ListField({ text, onChange }: { text: ListText; onChange: (text: ListText) => void }) {
  const id = useId();
  const field = useRef<HTMLTextAreaElement>(null);
  /** Who selects everything and types or deletes means the rest too. */
  const replacesAll = useRef(false);
  useEffect(() => {
    const element = field.current;
    const notice = () => {
      replacesAll.current = element?.selectionStart === 0 && element.selectionEnd === element.value.length;
    };
    element?.addEventListener("beforeinput", notice);
    return () => element?.removeEventListener("beforeinput", notice);
  }, []);

  return (
    <FormField
      label="ASINs"
      htmlFor={id}
      hideLabel
      hint={text.rest && "Only the beginning of this long list is shown. All of it is read."}
    >
      <Textarea
        ref={field}
        id={id}
        rows={6}
        autoComplete="off"
        spellCheck={false}
        placeholder={"B0EXAMPLE1\nB0EXAMPLE2"}
        value={text.shown}
        onChange={({ target: { value } }) =>
          onChange(listTextOf(value, replacesAll.current || !value ? "" : text.rest))
        }
        className="field-sizing-fixed font-mono"
      />
    </FormField>
  );
}
