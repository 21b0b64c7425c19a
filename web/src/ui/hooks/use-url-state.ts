import { useEffect, useEffectEvent, useState } from "react";
import { useLocation, useNavigate, useNavigationType } from "react-router";
import { useLatestCallback } from "./use-latest-callback.ts";

type QueryValue = string | number | false | null | undefined;

/** How values are written to the query string of the page's URL, and read from it. */
export interface UrlFormat<Values> {
  read(query: URLSearchParams): Partial<Values>;
  /** Empty strings, null and false remove a parameter. Parameters that aren't returned stay as they are. */
  write(values: Values): Record<string, QueryValue | readonly string[]>;
}

/**
 * State that is also stored in the page's URL, such as a list's filters. Changes apply immediately and replace the
 * current history entry. Links and the Back button update the state. Without `urlFormat`, the state isn't stored in the
 * URL.
 */
export function useUrlState<Values extends object>(defaults: Values, urlFormat?: UrlFormat<Values>) {
  const location = useLocation();
  const navigate = useNavigate();
  const isOwnChange = useNavigationType() === "REPLACE" && location.state?.isOwnChange === true;
  const readState = () => ({
    locationKey: location.key,
    values: { ...defaults, ...urlFormat?.read(new URLSearchParams(location.search)) },
    hasChanged: false,
  });

  let [state, setState] = useState(readState);
  if (urlFormat && state.locationKey !== location.key) {
    state = isOwnChange ? { ...state, locationKey: location.key } : readState();
    setState(state);
  }

  const nextSearch =
    urlFormat && state.hasChanged ? buildSearch(location.search, urlFormat.write(state.values)) : null;
  const replaceSearch = useEffectEvent((search: string) =>
    navigate(
      { search, hash: location.hash },
      { replace: true, preventScrollReset: true, state: { isOwnChange: true } },
    ),
  );
  useEffect(() => {
    if (nextSearch !== null && nextSearch !== location.search) void replaceSearch(nextSearch);
  }, [nextSearch, location.search]);

  const change = useLatestCallback((changes: Partial<Values>) =>
    setState((current) => ({ ...current, values: { ...current.values, ...changes }, hasChanged: true })),
  );
  return [state.values, change] as const;
}

function buildSearch(search: string, values: ReturnType<UrlFormat<never>["write"]>): string {
  const query = new URLSearchParams(search);
  for (const [name, value] of Object.entries(values)) {
    const texts = [value]
      .flat()
      .filter((item) => item || item === 0)
      .map(String);
    const currentTexts = query.getAll(name);
    const hasSameValues =
      texts.length === currentTexts.length && texts.every((text, i) => text === currentTexts[i]);
    if (hasSameValues) continue;
    query.delete(name);
    for (const text of texts) query.append(name, text);
  }
  return query.size > 0 ? `?${query}` : "";
}
