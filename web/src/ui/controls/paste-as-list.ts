import type { ClipboardEvent } from "react";

/**
 * `onPaste` of a field that holds a list. Of pasted columns it takes the first, of a single row every cell. A one-line
 * field, whose entries commas separate, would run a column into one entry.
 */
export function pasteAsList(event: ClipboardEvent<HTMLInputElement | HTMLTextAreaElement>): void {
  const text = event.clipboardData.getData("text/plain");
  if (!/[\n\t]/.test(text.trim())) return;
  const rows = text.split(/\r?\n/).filter((row) => row.trim());
  const cells = rows.flatMap((row) => row.split("\t").slice(0, rows.length > 1 ? 1 : undefined));
  const entries = cells.map((cell) => cell.trim()).filter(Boolean);
  const separator = event.currentTarget instanceof HTMLTextAreaElement ? "\n" : ", ";
  // The only way to insert text that Undo takes back.
  if (document.execCommand("insertText", false, entries.join(separator))) event.preventDefault();
}
