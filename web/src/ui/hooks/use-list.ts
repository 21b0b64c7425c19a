import { keepPreviousData, type QueryKey, type UseQueryOptions, useQuery } from "@tanstack/react-query";
import { useEffect, useMemo, useState } from "react";
import { useLatestCallback } from "./use-latest-callback.ts";
import { type UrlFormat, useUrlState } from "./use-url-state.ts";

/** `page` starts at 0. */
export type Paged<Filters> = Filters & { page: number };

interface ListFilterOptions<Filters> {
  /**
   * The filters that the user types into. They apply after a pause in typing, and all other filters apply immediately.
   */
  typedFilters?: readonly (keyof Filters)[];
  delayMs?: number;
  urlFormat?: UrlFormat<Paged<Filters>>;
}

export interface ListFilters<Filters> {
  /** The values to show in the controls. */
  values: Paged<Filters>;
  /** The values to send to the service. Typed text arrives here after a pause. */
  debouncedValues: Paged<Filters>;
  /** Whether there is typed text that hasn't been sent yet. */
  isDebouncing: boolean;
  /** Changes some of the filters. Also returns to the first page, unless `changes` contains a page. */
  set(changes: Partial<Paged<Filters>>): void;
  setPage(page: number): void;
  /** Resets everything to the defaults. */
  clear(): void;
}

/**
 * The filters, sort order and page of a list. Show `values` in the controls, and pass `debouncedValues` to
 * `useListQuery`.
 */
export function useListFilters<Filters extends object>(
  defaults: Filters,
  { typedFilters = [], delayMs = 300, urlFormat }: ListFilterOptions<Filters> = {},
): ListFilters<Filters> {
  const [values, change] = useUrlState<Paged<Filters>>({ ...defaults, page: 0 }, urlFormat);
  // While the user is typing, the request still uses the old text from `previous`. This ends after a pause, or when a
  // link or the Back button changes the filters.
  const [typing, setTyping] = useState<{
    previous: Partial<Filters>;
    latest: Partial<Paged<Filters>>;
  } | null>(null);
  const isTyping =
    typing !== null &&
    typedFilters
      .filter((name) => name in typing.latest)
      .every((name) => typing.latest[name] === values[name]);
  const previousValues = isTyping ? typing.previous : null;
  useEffect(() => {
    if (!typing) return;
    const timer = setTimeout(() => setTyping(null), delayMs);
    return () => clearTimeout(timer);
  }, [typing, delayMs]);

  const set = useLatestCallback((changes: Partial<Paged<Filters>>) => {
    const names = Object.keys(changes) as (keyof Filters)[];
    const isTypedChange = names.every((name) => typedFilters.includes(name));
    if (isTypedChange) {
      const currentValues = Object.fromEntries(names.map((name) => [name, values[name]])) as Partial<Filters>;
      setTyping({ previous: { ...currentValues, ...previousValues }, latest: changes });
    } else setTyping(null);
    change({ page: 0, ...changes });
  });
  const setPage = useLatestCallback((page: number) => set({ page } as Partial<Paged<Filters>>));
  const clear = useLatestCallback(() => set({ ...defaults, page: 0 }));

  return useMemo(
    () => ({
      values,
      debouncedValues: { ...values, ...previousValues },
      isDebouncing: previousValues !== null,
      set,
      setPage,
      clear,
    }),
    [values, previousValues, set, setPage, clear],
  );
}

export interface ListQuery<Filters, Data> {
  /** The latest response. It stays until the next one has loaded. */
  data: Data | undefined;
  /** The filters that `data` belongs to. Use these for headings, exports and file names. */
  shownFilters: Filters;
  /** Whether there is nothing to show yet. */
  loading: boolean;
  /** Whether `data` still belongs to earlier filters. */
  updating: boolean;
  /** Whether any request is running, including a refetch. */
  fetching: boolean;
  /** The error if there is no response to show. Null while an earlier response is shown. */
  error: unknown;
  /** The error of the latest request, even if there is an earlier response to show. */
  lastError: unknown;
  retry(): void;
}

/**
 * Loads a list for the filters in `debouncedValues`. Each combination of filters has its own cache entry, so a late
 * response can't replace a newer one.
 */
export function useListQuery<Filters, Data, Key extends QueryKey>(
  filters: Filters,
  options: UseQueryOptions<Data, Error, Data, Key>,
): ListQuery<Filters, Data> {
  const query = useQuery({ placeholderData: keepPreviousData, ...options });
  const serializedKey = JSON.stringify(options.queryKey);
  const [lastLoaded, setLastLoaded] = useState({ serializedKey, filters });
  if (query.data !== undefined && !query.isPlaceholderData && lastLoaded.serializedKey !== serializedKey)
    setLastLoaded({ serializedKey, filters });

  return {
    data: query.data,
    shownFilters: query.isPlaceholderData ? lastLoaded.filters : filters,
    loading: query.isLoading,
    updating: query.isPlaceholderData,
    fetching: query.isFetching,
    error: query.data === undefined ? query.error : null,
    lastError: query.error,
    retry: useLatestCallback(() => void query.refetch()),
  };
}
