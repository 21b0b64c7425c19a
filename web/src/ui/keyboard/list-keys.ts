/**
 * Reserves the keyboard for the open list of a select, until the returned function is called. Until then, "/" doesn't
 * start a search, and Escape doesn't close the surrounding dialog. Space doesn't choose an option, because users type
 * it to find names that contain a space.
 */
export function reserveListKeys(): () => void {
  function handleKeyDown(event: KeyboardEvent): void {
    if (!(event.target instanceof HTMLOptionElement) || event.key === "Tab") return;
    event.stopImmediatePropagation();
    if (event.key === " ") event.preventDefault();
  }
  window.addEventListener("keydown", handleKeyDown, true);
  return () => window.removeEventListener("keydown", handleKeyDown, true);
}
