import type { KeyboardEvent } from "react";

/** Makes any element act as a button: a click, Enter and the space bar run the handler. */
export const activateProps = (handler: () => void) => ({
  tabIndex: 0,
  onClick: () => handler(),
  onKeyDown: (event: KeyboardEvent) => {
    if (event.key !== "Enter" && event.key !== " ") return;
    event.preventDefault();
    handler();
  },
});
