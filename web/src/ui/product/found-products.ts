/** The most that a search for products answers. */
export const MOST_FOUND = 20;

/** What a list says that may lack some of what was searched for. */
export const cutText = (found: number) =>
  found >= MOST_FOUND && `At most ${MOST_FOUND} are listed: type more to narrow it down.`;
