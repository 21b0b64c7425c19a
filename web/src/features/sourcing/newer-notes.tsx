import type { ReactNode } from "react";

/** Stands under a field of notes when somebody else has written newer ones meanwhile. */
export const NewerNotes = ({ notes, children }: { notes: string | null; children?: ReactNode }) => (
  <span className="grid justify-items-start gap-1.5 justify-self-start text-label">
    <span role="alert" className="text-negative">
      Somebody changed the notes meanwhile. They say now:
    </span>
    <span className="max-h-40 overflow-y-auto whitespace-pre-wrap break-words text-ink">
      {notes || "(nothing)"}
    </span>
    {children}
  </span>
);
