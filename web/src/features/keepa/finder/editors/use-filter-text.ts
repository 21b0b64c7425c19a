import { type ChangeEvent, createContext, type SyntheticEvent, use, useLayoutEffect, useState } from "react";

/** Why a field's text isn't part of the search yet: the user is still typing, or the text is invalid. */
export type PendingTextState = "typing" | "invalid";

/** Reports a field whose text isn't part of the search yet. Returns a function that withdraws the report. */
export const PendingTextContext = createContext<(state: PendingTextState) => () => void>(() => () => {});

interface Draft {
  text: string;
  /** The saved text when the user started typing. */
  originalText: string;
  isTyping: boolean;
  isInvalid: boolean;
}

/**
 * Returns the props of an input that saves its filter on blur. Invalid text stays in the input, and blocks the search
 * while the input is on the page.
 */
export function useFilterText(
  savedText: string,
  save: (text: string) => void,
  isInvalidText?: (text: string) => boolean,
) {
  const [draft, setDraft] = useState<Draft | null>(null);
  if (draft && draft.originalText !== savedText) setDraft(null);
  const isTyping = draft?.isTyping ?? false;
  const isInvalid = draft?.isInvalid ?? false;
  const reportPendingText = use(PendingTextContext);
  useLayoutEffect(() => (isTyping ? reportPendingText("typing") : undefined), [isTyping, reportPendingText]);
  useLayoutEffect(
    () => (isInvalid ? reportPendingText("invalid") : undefined),
    [isInvalid, reportPendingText],
  );

  return {
    value: draft?.text ?? savedText,
    isInvalid,
    onChange: ({ target }: ChangeEvent<HTMLInputElement>) =>
      setDraft({ text: target.value, originalText: savedText, isTyping: true, isInvalid }),
    onBlur({ currentTarget: { value: text, validity } }: SyntheticEvent<HTMLInputElement>) {
      // Check `badInput` too, because a half-typed date has an empty value.
      if (validity.badInput || (draft && isInvalidText?.(text)))
        return setDraft({ text, originalText: savedText, isTyping: false, isInvalid: true });
      setDraft(null);
      if (text !== savedText) save(text);
    },
  };
}
