/** What the keys of a whole page go by, whoever listens to them. */

const KEYLESS_INPUTS = ["checkbox", "radio", "button", "submit", "reset", "range", "color", "file"];

/** Whether keys pressed there are text, so that single-key shortcuts keep away. */
export function isTypingTarget(target: EventTarget | null): boolean {
  if (!(target instanceof HTMLElement)) return false;
  if (target.isContentEditable || target.matches("textarea, select")) return true;
  if (target instanceof HTMLInputElement) return !KEYLESS_INPUTS.includes(target.type);
  return target.closest("[role=combobox], [role=textbox]") !== null;
}

/** Marks a field that "/" leads to: the search box of a list's filters, or the main one of a page. */
export const FILTER_SEARCH_MARK = { "data-search-shortcut": "filter" };
export const PAGE_SEARCH_MARK = { "data-search-shortcut": "" };

/** Where "/" leads: a list's search box before any other, and never one behind a dialog. */
export function searchFieldOnScreen(): HTMLElement | undefined {
  const dialogs = [...document.querySelectorAll("[role=dialog], [role=alertdialog]")];
  const fields = [...document.querySelectorAll<HTMLElement>("[data-search-shortcut]")].filter(
    (field) =>
      field.checkVisibility() &&
      !field.closest("[inert], [aria-hidden=true]") &&
      dialogs.every((dialog) => dialog.contains(field)),
  );
  return fields.find((field) => field.dataset.searchShortcut === "filter") ?? fields[0];
}
