const unsaved = new Set<{ what: string }>();

/** Notes unsaved work until the returned function is called. */
export function guardLeaving(what: string): () => void {
  const work = { what };
  unsaved.add(work);
  return () => void unsaved.delete(work);
}

/** Whether the page may go. Asks the person when unsaved work would go with it. */
export function mayLeave(): boolean {
  const [work] = unsaved;
  return !work || confirm(`You have unsaved changes to ${work.what}. Leave without saving them?`);
}

const lastWrites = new Set<() => void>();

export function sendLastWrites(): void {
  for (const send of lastWrites) send();
}

/** Until the returned function is called, `send` runs right before the window, the workspace or the session is left. */
export function beforeLeaving(send: () => void): () => void {
  lastWrites.add(send);
  window.addEventListener("beforeunload", sendLastWrites);
  window.addEventListener("pagehide", sendLastWrites);
  return () => void lastWrites.delete(send);
}
