/**
 * Leaves the keys pressed in a select's open list to the list, until the returned function is called: "/" opens
 * nothing there, and Escape closes no dialog around it.
 */
export function keepListKeys(): () => void {
  const keep = (event: KeyboardEvent) =>
    event.target instanceof HTMLOptionElement && event.key !== "Tab" && event.stopImmediatePropagation();
  window.addEventListener("keydown", keep, true);
  return () => window.removeEventListener("keydown", keep, true);
}
