import type { ClipboardEvent } from "react";

/**
 * An `onPaste` handler for fields that contain a list. If the user copied several table rows, it pastes only the first
 * column. If the user copied a single row, it pastes all cells. Without this handler, a one-line field would join all
 * pasted lines into one entry.
 */
export function pasteAsList(event: ClipboardEvent<HTMLInputElement | HTMLTextAreaElement>): void {
  const text = event.clipboardData.getData("text/plain");
  if (!/[\n\t]/.test(text.trim())) return;
  const rows = text.split(/\r?\n/).filter((row) => row.trim());
  const cells = rows.length > 1 ? rows.map((row) => row.split("\t")[0]!) : rows[0]!.split("\t");
  const entries = cells.map((cell) => cell.trim()).filter(Boolean);
  const separator = event.currentTarget instanceof HTMLTextAreaElement ? "\n" : ", ";
  // This is the only way to insert text so that the user can undo it.
  if (document.execCommand("insertText", false, entries.join(separator))) event.preventDefault();
}
