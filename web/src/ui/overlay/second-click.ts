import type { MouseEvent as Click } from "react";

/** For `onClickCapture` of a modal surface: when a double click's first half closes it, the second hits nothing. */
export function keepSecondClick({ currentTarget: surface, detail }: Click): void {
  if (detail !== 1) return;
  const listening = new AbortController();
  function judge(event: MouseEvent) {
    if (event.detail < 2) return listening.abort();
    if (surface.isConnected) return;
    event.preventDefault();
    event.stopPropagation();
  }
  for (const type of ["mousedown", "click", "dblclick"] as const)
    window.addEventListener(type, judge, { capture: true, signal: listening.signal });
}
