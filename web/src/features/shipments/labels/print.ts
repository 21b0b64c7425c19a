/*
 * Turns label HTML into a browser print job. The builder runs first, so a string that can't be
 * encoded becomes a toast before any iframe exists. Otherwise, the HTML is written into a hidden
 * iframe, printed after a short delay, and the iframe is removed by a timer. The boolean result
 * travels back up to the caller.
 */
import { toast } from "sonner";
import type { LabelSettings } from "#core/api/records/shipments.ts";
import { Code128Error } from "../code128-barcode.ts";
import { findLabelStock } from "../label-stocks.ts";
import { type FnskuLabel, fnskuLabelsDocument, toLabelOptions } from "./label-documents.ts";
import { Pdf417Error } from "./pdf417-text.ts";

const LAYOUT_DELAY_MS = 50;
const REMOVAL_DELAY_MS = 1000;
const MAX_PRINT_MS = 60_000;

export function writeDocument({ document }: Window, html: string): void {
  document.open();
  document.write(html);
  document.close();
}

/**
 * Prints from a hidden iframe. The iframe never takes the focus. Otherwise, the user's next keystrokes would be lost.
 */
function printHtml(html: string): boolean {
  const frame = document.createElement("iframe");
  frame.title = "Print labels";
  frame.tabIndex = -1;
  frame.setAttribute("aria-hidden", "true");
  frame.style.cssText = "position:fixed;right:0;bottom:0;width:0;height:0;border:0";
  document.body.append(frame);
  const frameWindow = frame.contentWindow;
  if (!frameWindow?.document) {
    frame.remove();
    return false;
  }
  const removeAfter = (ms: number) => setTimeout(() => frame.remove(), ms);
  writeDocument(frameWindow, html);
  // This has to come after the write, since opening a document for writing drops the listeners
  // already on its window.
  frameWindow.addEventListener("afterprint", () => removeAfter(REMOVAL_DELAY_MS), { once: true });
  setTimeout(() => {
    try {
      frameWindow.print();
    } finally {
      // This timer starts once print() returns or throws, so the iframe goes away after 60 seconds
      // even if afterprint never fires. Removing it a second time does nothing.
      removeAfter(MAX_PRINT_MS);
    }
  }, LAYOUT_DELAY_MS);
  return true;
}

/** Returns the document, or the encoder's error message if a string can't be encoded. */
export function tryBuildLabels(buildHtml: () => string): { html: string } | { problem: string } {
  try {
    return { html: buildHtml() };
  } catch (error) {
    if (error instanceof Code128Error || error instanceof Pdf417Error) return { problem: error.message };
    throw error;
  }
}

/** Returns whether the labels were sent to the print dialog. */
export function printLabels(buildHtml: () => string): boolean {
  const result = tryBuildLabels(buildHtml);
  if ("html" in result) return printHtml(result.html);
  // The id is derived from the message, so repeating the same problem updates one toast instead of
  // stacking copies.
  toast.error(result.problem, { id: `label:${result.problem}` });
  return false;
}

export const printFnskuLabels = (labels: readonly FnskuLabel[], settings?: Partial<LabelSettings>): boolean =>
  labels.length > 0 &&
  printLabels(() => fnskuLabelsDocument(labels, findLabelStock(settings?.format), toLabelOptions(settings)));
