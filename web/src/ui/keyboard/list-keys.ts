/**
 * Leaves the keys pressed in a select's open list to the list, until the returned function is called: "/" opens
 * nothing there, and Escape closes no dialog around it. A space chooses nothing either, since names are typed with some.
 */
export function keepListKeys(): () => void {
  function keep(event: KeyboardEvent): void {
    if (!(event.target instanceof HTMLOptionElement) || event.key === "Tab") return;
    event.stopImmediatePropagation();
    if (event.key === " ") event.preventDefault();
  }
  window.addEventListener("keydown", keep, true);
  return () => window.removeEventListener("keydown", keep, true);
}
