import { useState } from "react";
import { ApiError, requireSameSession } from "#core/api/api-error.ts";
import { createSessionCheck } from "#core/session/session-store.ts";

type Notes = string | null | undefined;

const normalizeNotes = (notes: Notes) => notes?.trim() ?? "";

/**
 * Prevents a form from silently replacing notes that a colleague has changed in the meantime. The first save only shows
 * the newer notes, and the next save replaces them. `text` is the text in the notes field.
 */
export function useNotesConflict(text: string) {
  const [newerText, setNewerText] = useState<string>();

  return {
    /** Sends the form, or shows the newer notes if the user hasn't seen them yet. */
    async send<Data>(
      edited: { notes: Notes },
      unedited: { notes: Notes },
      read: () => Promise<Notes>,
      write: () => Promise<Data>,
    ): Promise<Data> {
      const isSameSession = createSessionCheck();
      const editedText = normalizeNotes(edited.notes);
      const originalText = normalizeNotes(unedited.notes);
      if (editedText !== originalText) {
        const storedNotes = await read();
        requireSameSession(isSameSession);
        const storedText = normalizeNotes(storedNotes);
        const hasSeenStoredText = [originalText, newerText, editedText].includes(storedText);
        if (storedNotes !== undefined && !hasSeenStoredText) {
          setNewerText(storedText);
          // An error without a message only focuses the field. The hint below explains the problem.
          throw new ApiError("conflict", 409, "", { fieldErrors: [{ loc: ["notes"], msg: "" }] });
        }
      }
      const data = await write();
      setNewerText(undefined);
      return data;
    },
    hint: newerText !== undefined && newerText !== normalizeNotes(text) && (
      <span className="grid justify-items-start gap-1.5 justify-self-start text-label">
        <span role="alert" className="text-negative">
          Someone else has changed these notes. They now say:
        </span>
        <span className="max-h-40 overflow-y-auto whitespace-pre-wrap break-words text-ink">
          {newerText || "(nothing)"}
        </span>
        Your version isn't saved yet. Save again to replace theirs.
      </span>
    ),
  };
}
