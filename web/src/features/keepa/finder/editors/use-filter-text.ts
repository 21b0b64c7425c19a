import { type ChangeEvent, createContext, type SyntheticEvent, use, useLayoutEffect, useState } from "react";

/** Why a field's text isn't in the selection: it is still being typed, or it can't be read. */
export type TextState = "typing" | "refused";

/** Counts a text in until the function that comes back is called. */
export const FinderTextContext = createContext<(state: TextState) => () => void>(() => () => {});

interface Draft extends Record<TextState, boolean> {
  text: string;
  /** The stored text that it was typed over. */
  over: string;
}

/**
 * The attributes of a field that writes its filter when it is left. A bad text stays, and blocks the run for as long
 * as its field stands.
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
      // Half a date has no value at all.
      if (validity.badInput || (draft && isBad?.(text)))
        return setDraft({ text, over: stored, typing: false, refused: true });
      setDraft(null);
      if (text !== stored) write(text);
    },
  };
}
