/**
 * Builds the HTML for printing: it escapes text, wraps a body in a full document and turns barcode
 * modules into bars.
 */
const HTML_ENTITIES: Record<string, string> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "'": "&#39;",
};

/**
 * Replaces all characters in one pass, so the "&" of a new entity isn't escaped again. Null gives
 * an empty string.
 */
export const escapeHtml = (text: string | null | undefined): string =>
  (text ?? "").replace(/[&<>"']/g, (character) => HTML_ENTITIES[character]!);

/**
 * Only the title is escaped here. `style` and `body` go in as markup, so callers must escape the
 * text they put into them.
 */
export const printDocument = (title: string, style: string, body: string): string =>
  `<!doctype html><html><head><meta charset="utf-8"><title>${escapeHtml(title)}</title><style>${style}</style></head><body>${body}</body></html>`;

/** Finds the runs of dark modules in one row of a barcode. */
export function findDarkRuns(modules: readonly boolean[]): { start: number; length: number }[] {
  // Joining neighbours gives one bar per run: dark, dark, light, dark becomes { start: 0, length:
  // 2 } and { start: 3, length: 1 }.
  const runs: { start: number; length: number }[] = [];
  modules.forEach((isDark, start) => {
    // If the module before is dark, its run is the last in the list. At index 0 there is none
    // before, so a new run starts.
    if (isDark && modules[start - 1]) runs.at(-1)!.length++;
    else if (isDark) runs.push({ start, length: 1 });
  });
  return runs;
}
