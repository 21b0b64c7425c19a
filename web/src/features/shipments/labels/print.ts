import { toast } from "sonner";
import type { LabelSettings } from "#core/api/records/shipments.ts";
import { Code128Error } from "../code128-barcode.ts";
import { findLabelStock } from "../label-stocks.ts";
import { type FnskuLabel, fnskuLabelsDocument, labelOptionsOf } from "./label-documents.ts";
import { Pdf417Error } from "./pdf417-text.ts";

const LAYOUT_MS = 50;
const AFTER_PRINT_MS = 1000;
const LONGEST_MS = 60_000;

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
  const inner = frame.contentWindow;
  if (!inner?.document) {
    frame.remove();
    return false;
  }
  const removeAfter = (ms: number) => setTimeout(() => frame.remove(), ms);
  writeDocument(inner, html);
  inner.addEventListener("afterprint", () => removeAfter(AFTER_PRINT_MS), { once: true });
  setTimeout(() => {
    try {
      inner.print();
    } finally {
      removeAfter(LONGEST_MS);
    }
  }, LAYOUT_MS);
  return true;
}

/** Returns the document, or the encoder's error message if a string can't be encoded. */
export function buildLabels(build: () => string): { html: string } | { problem: string } {
  try {
    return { html: build() };
  } catch (error) {
    if (error instanceof Code128Error || error instanceof Pdf417Error) return { problem: error.message };
    throw error;
  }
}

/** Returns whether the labels were sent to the print dialog. */
export function printLabels(build: () => string): boolean {
  const built = buildLabels(build);
  if ("html" in built) return printHtml(built.html);
  toast.error(built.problem, { id: `label:${built.problem}` });
  return false;
}

export const printFnskuLabels = (labels: readonly FnskuLabel[], settings?: Partial<LabelSettings>): boolean =>
  labels.length > 0 &&
  printLabels(() => fnskuLabelsDocument(labels, findLabelStock(settings?.format), labelOptionsOf(settings)));
