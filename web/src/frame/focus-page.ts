import { mainElement } from "#ui/focus.ts";

/** For a dialog that led to another page: the focus goes there in place of back. */
export function focusPage(closing: Event): void {
  closing.preventDefault();
  requestAnimationFrame(() => mainElement()?.focus({ preventScroll: true }));
}
