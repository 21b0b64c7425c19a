import type { KeyboardEvent } from "react";

/** Makes any element work like a button: a click, Enter or Space calls the handler. */
export const activateProps = (handler: () => void) => ({
  tabIndex: 0,
  onClick: () => handler(),
  onKeyDown: (event: KeyboardEvent) => {
    if (event.key !== "Enter" && event.key !== " ") return;
    event.preventDefault();
    handler();
  },
});
