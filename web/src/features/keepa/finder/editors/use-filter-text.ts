import { type ChangeEvent, createContext, type SyntheticEvent, use, useLayoutEffect, useState } from "react";

/** Why a field's text isn't part of the search yet: the user is still typing, or the text is invalid. */
export type PendingTextState = "typing" | "refused";

/** Reports a field whose text isn't part of the search yet. Returns a function that withdraws the report. */
export const PendingTextContext = createContext<(state: PendingTextState) => () => void>(() => () => {});

interface Draft extends Record<PendingTextState, boolean> {
  text: string;
  /** The saved text when the user started typing. */
  originalText: string;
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
  const { typing = false, refused = false } = draft ?? {};
  const reportPendingText = use(PendingTextContext);
  useLayoutEffect(() => (typing ? reportPendingText("typing") : undefined), [typing, reportPendingText]);
  useLayoutEffect(() => (refused ? reportPendingText("refused") : undefined), [refused, reportPendingText]);

  return {
    value: draft?.text ?? savedText,
    isInvalid: refused,
    onChange: ({ target }: ChangeEvent<HTMLInputElement>) =>
      setDraft({ text: target.value, originalText: savedText, typing: true, refused }),
    onBlur({ currentTarget: { value: text, validity } }: SyntheticEvent<HTMLInputElement>) {
      // Check `badInput` too, because a half-typed date has an empty value.
      if (validity.badInput || (draft && isInvalidText?.(text)))
        return setDraft({ text, originalText: savedText, typing: false, refused: true });
      setDraft(null);
      if (text !== savedText) save(text);
    },
  };
}
