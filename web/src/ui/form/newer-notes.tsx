import { useState } from "react";
import { ApiError, stopUnless } from "#core/api/api-error.ts";
import { rememberSession } from "#core/session/session-store.ts";

type Notes = string | null | undefined;

const textOf = (notes: Notes) => notes?.trim() ?? "";

/**
 * For a form with notes: they replace a colleague's newer ones only once those were shown. `typed` is what the field
 * holds.
 */
export function useNewerNotes(typed: string) {
  const [newer, setNewer] = useState<string>();

  return {
    /** Sends the form. If newer notes aren't on screen yet, it shows them and sends nothing. */
    async send<Answer>(
      edited: { notes: Notes },
      unedited: { notes: Notes },
      read: () => Promise<Notes>,
      write: () => Promise<Answer>,
    ): Promise<Answer> {
      const isCurrent = rememberSession();
      const [mine, before] = [textOf(edited.notes), textOf(unedited.notes)];
      if (mine !== before) {
        const found = await read();
        stopUnless(isCurrent);
        if (found !== undefined && ![before, newer, mine].includes(textOf(found))) {
          setNewer(textOf(found));
          // Without words of its own it takes the person to the field, where the hint says why.
          throw new ApiError("conflict", 409, "", { fieldErrors: [{ loc: ["notes"], msg: "" }] });
        }
      }
      const answer = await write();
      setNewer(undefined);
      return answer;
    },
    hint: newer !== undefined && newer !== textOf(typed) && (
      <span className="grid justify-items-start gap-1.5 justify-self-start text-label">
        <span role="alert" className="text-negative">
          Someone changed the notes. They now say:
        </span>
        <span className="max-h-40 overflow-y-auto whitespace-pre-wrap break-words text-ink">
          {newer || "(nothing)"}
        </span>
        Nothing is saved yet. Save again to replace them with yours.
      </span>
    ),
  };
}
