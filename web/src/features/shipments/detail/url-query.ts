/** Reads and writes the URL's query without the router, so that changing it doesn't rerender the page. */

export const readUrlQuery = (name: string) => new URLSearchParams(location.search).get(name);

/** Null removes a parameter. */
export function writeUrlQuery(values: Record<string, string | null>, { push = false } = {}): void {
  if (Object.entries(values).every(([name, value]) => readUrlQuery(name) === value)) return;
  const url = new URL(location.href);
  for (const [name, value] of Object.entries(values)) {
    if (value === null) url.searchParams.delete(name);
    else url.searchParams.set(name, value);
  }
  history[push ? "pushState" : "replaceState"](history.state, "", url.href);
}
