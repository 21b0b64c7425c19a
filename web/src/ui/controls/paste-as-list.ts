import type { ClipboardEvent } from "react";

/** `onPaste` of a one-line field whose entries commas separate. It would run a pasted column into one entry. */
export function pasteAsList(event: ClipboardEvent<HTMLInputElement>): void {
  const cells = event.clipboardData
    .getData("text/plain")
    .trim()
    .split(/\s*[\n\t]\s*/);
  // The only way to insert text that Undo takes back.
  if (cells.length > 1 && document.execCommand("insertText", false, cells.join(", "))) event.preventDefault();
}
