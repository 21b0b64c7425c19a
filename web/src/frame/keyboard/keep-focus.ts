import { flushSync } from "react-dom";
import { focusOrMain } from "#ui/keyboard/focus.ts";

/** Changes a list. If that takes the entry out of it, the focus goes on to the button of the one beside. */
export function keepFocus(entry: HTMLElement, change: () => void): void {
  const beside = entry.nextElementSibling ?? entry.previousElementSibling;
  const dialog = entry.closest("[role=dialog]");
  flushSync(change);
  if (entry.isConnected) return;
  const button = beside?.isConnected ? beside.querySelector("button") : null;
  focusOrMain(button ?? dialog);
}
