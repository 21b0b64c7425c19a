import { type ChangeEvent, createContext, type SyntheticEvent, use, useLayoutEffect, useState } from "react";

/** Why a field's text isn't part of the search yet: the user is still typing, or the text is invalid. */
export type TextState = "typing" | "refused";

/** Reports a field whose text isn't part of the search yet. Returns a function that withdraws the report. */
export const FinderTextContext = createContext<(state: TextState) => () => void>(() => () => {});

interface Draft extends Record<TextState, boolean> {
  text: string;
  /** The saved text when the user started typing. */
  over: string;
}

/**
 * Returns the props of an input that saves its filter on blur. Invalid text stays in the input, and blocks the search
 * while the input is on the page.
 */
export function useFilterText(
  stored: string,
  write: (text: string) => void,
  isBad?: (text: string) => boolean,
) {
  const [draft, setDraft] = useState<Draft | null>(null);
  if (draft && draft.over !== stored) setDraft(null);
  const { typing = false, refused = false } = draft ?? {};
  const mark = use(FinderTextContext);
  useLayoutEffect(() => (typing ? mark("typing") : undefined), [typing, mark]);
  useLayoutEffect(() => (refused ? mark("refused") : undefined), [refused, mark]);

  return {
    value: draft?.text ?? stored,
    isRefused: refused,
    onChange: ({ target }: ChangeEvent<HTMLInputElement>) =>
      setDraft({ text: target.value, over: stored, typing: true, refused }),
    onBlur({ currentTarget: { value: text, validity } }: SyntheticEvent<HTMLInputElement>) {
      // Check `badInput` too, because a half-typed date has an empty value.
      if (validity.badInput || (draft && isBad?.(text)))
        return setDraft({ text, over: stored, typing: false, refused: true });
      setDraft(null);
      if (text !== stored) write(text);
    },
  };
}
