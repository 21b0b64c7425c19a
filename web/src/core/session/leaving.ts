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
