import { useEffect, useEffectEvent, useState } from "react";
import { useLocation, useNavigate, useNavigationType } from "react-router";
import { useLatestCallback } from "./use-latest-callback.ts";

type QueryValue = string | number | false | null | undefined;

/** How values are written to the query string of the page's URL, and read from it. */
export interface AddressForm<Values> {
  read(query: URLSearchParams): Partial<Values>;
  /** Empty strings, null and false remove a parameter. Parameters that aren't returned stay as they are. */
  write(values: Values): Record<string, QueryValue | readonly string[]>;
}

/**
 * State that is also stored in the page's URL, such as a list's filters. Changes apply immediately and replace the
 * current history entry. Links and the Back button update the state. Without `address`, the state isn't stored in the
 * URL.
 */
export function useAddressState<Values extends object>(defaults: Values, address?: AddressForm<Values>) {
  const location = useLocation();
  const navigate = useNavigate();
  const isFollowing = useNavigationType() === "REPLACE" && location.state?.follows === true;
  const fromAddress = () => ({
    at: location.key,
    values: { ...defaults, ...address?.read(new URLSearchParams(location.search)) },
    changed: false,
  });

  let [state, setState] = useState(fromAddress);
  if (address && state.at !== location.key) {
    state = isFollowing ? { ...state, at: location.key } : fromAddress();
    setState(state);
  }

  const wanted = address && state.changed ? withValues(location.search, address.write(state.values)) : null;
  const follow = useEffectEvent((search: string) =>
    navigate(
      { search, hash: location.hash },
      { replace: true, preventScrollReset: true, state: { follows: true } },
    ),
  );
  useEffect(() => {
    if (wanted !== null && wanted !== location.search) void follow(wanted);
  }, [wanted, location.search]);

  const change = useLatestCallback((changes: Partial<Values>) =>
    setState((now) => ({ ...now, values: { ...now.values, ...changes }, changed: true })),
  );
  return [state.values, change] as const;
}

function withValues(search: string, values: ReturnType<AddressForm<never>["write"]>): string {
  const query = new URLSearchParams(search);
  for (const [name, value] of Object.entries(values)) {
    const texts = [value].flat().flatMap((item) => (item || item === 0 ? [String(item)] : []));
    if (
      texts.length === query.getAll(name).length &&
      query.getAll(name).every((text, i) => text === texts[i])
    )
      continue;
    query.delete(name);
    for (const text of texts) query.append(name, text);
  }
  return query.size > 0 ? `?${query}` : "";
}
