import { useState } from "react";
import { ApiError, stopUnless } from "#core/api/api-error.ts";
import { rememberSession } from "#core/session/session-store.ts";

type Notes = string | null | undefined;

const textOf = (notes: Notes) => notes?.trim() ?? "";

/**
 * Prevents a form from silently replacing notes that a colleague has changed in the meantime. The first save only shows
 * the newer notes, and the next save replaces them. `typed` is the text in the notes field.
 */
export function useNewerNotes(typed: string) {
  const [newer, setNewer] = useState<string>();

  return {
    /** Sends the form, or shows the newer notes if the user hasn't seen them yet. */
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
          // An error without a message only focuses the field. The hint below explains the problem.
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
          Someone else has changed these notes. They now say:
        </span>
        <span className="max-h-40 overflow-y-auto whitespace-pre-wrap break-words text-ink">
          {newer || "(nothing)"}
        </span>
        Your version isn't saved yet. Save again to replace theirs.
      </span>
    ),
  };
}
