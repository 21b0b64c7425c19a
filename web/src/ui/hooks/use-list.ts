import { keepPreviousData, type QueryKey, type UseQueryOptions, useQuery } from "@tanstack/react-query";
import { useEffect, useMemo, useState } from "react";
import { type AddressForm, useAddressState } from "./use-address-state.ts";
import { useLatestCallback } from "./use-latest-callback.ts";

/** `page` starts at 0. */
export type Paged<Filters> = Filters & { page: number };

interface ListFilterOptions<Filters> {
  /**
   * The filters that the user types into. They apply after a pause in typing, and all other filters apply immediately.
   */
  typed?: readonly (keyof Filters)[];
  waitMs?: number;
  address?: AddressForm<Paged<Filters>>;
}

export interface ListFilters<Filters> {
  /** The values to show in the controls. */
  values: Paged<Filters>;
  /** The values to send to the service. Typed text arrives here after a pause. */
  asked: Paged<Filters>;
  /** Whether there is typed text that hasn't been sent yet. */
  waiting: boolean;
  /** Changes some of the filters. Also returns to the first page, unless `changes` contains a page. */
  set(changes: Partial<Paged<Filters>>): void;
  setPage(page: number): void;
  /** Resets everything to the defaults. */
  clear(): void;
}

/** The filters, sort order and page of a list. Show `values` in the controls, and pass `asked` to `useListAnswer`. */
export function useListFilters<Filters extends object>(
  defaults: Filters,
  { typed = [], waitMs = 300, address }: ListFilterOptions<Filters> = {},
): ListFilters<Filters> {
  const [values, change] = useAddressState<Paged<Filters>>({ ...defaults, page: 0 }, address);
  // While the user is typing, the request still uses the old text from `before`. This ends after a pause, or when a
  // link or the Back button changes the filters.
  const [typing, setTyping] = useState<{ before: Partial<Filters>; now: Partial<Paged<Filters>> } | null>(
    null,
  );
  const isTyping =
    typing !== null && typed.every((name) => !(name in typing.now) || typing.now[name] === values[name]);
  const held = isTyping ? typing.before : null;
  useEffect(() => {
    if (!typing) return;
    const pause = setTimeout(() => setTyping(null), waitMs);
    return () => clearTimeout(pause);
  }, [typing, waitMs]);

  const set = useLatestCallback((changes: Partial<Paged<Filters>>) => {
    const names = Object.keys(changes) as (keyof Filters)[];
    if (names.every((name) => typed.includes(name))) {
      const before = Object.fromEntries(names.map((name) => [name, values[name]])) as Partial<Filters>;
      setTyping({ before: { ...before, ...held }, now: changes });
    } else setTyping(null);
    change({ page: 0, ...changes });
  });
  const setPage = useLatestCallback((page: number) => set({ page } as Partial<Paged<Filters>>));
  const clear = useLatestCallback(() => set({ ...defaults, page: 0 }));

  return useMemo(
    () => ({ values, asked: { ...values, ...held }, waiting: held !== null, set, setPage, clear }),
    [values, held, set, setPage, clear],
  );
}

export interface ListAnswer<Asked, Answer> {
  /** The latest response. It stays until the next one has loaded. */
  answer: Answer | undefined;
  /** The filters that `answer` belongs to. Use these for headings, exports and file names. */
  shown: Asked;
  /** Whether there is nothing to show yet. */
  loading: boolean;
  /** Whether `answer` still belongs to earlier filters. */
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
 * Loads a list for the filters in `asked`. Each combination of filters has its own cache entry, so a late response
 * can't replace a newer one.
 */
export function useListAnswer<Asked, Answer, Key extends QueryKey>(
  asked: Asked,
  options: UseQueryOptions<Answer, Error, Answer, Key>,
): ListAnswer<Asked, Answer> {
  const read = useQuery({ placeholderData: keepPreviousData, ...options });
  const question = JSON.stringify(options.queryKey);
  const [answered, setAnswered] = useState({ question, asked });
  if (read.data !== undefined && !read.isPlaceholderData && answered.question !== question)
    setAnswered({ question, asked });

  return {
    answer: read.data,
    shown: read.isPlaceholderData ? answered.asked : asked,
    loading: read.isLoading,
    updating: read.isPlaceholderData,
    fetching: read.isFetching,
    error: read.data === undefined ? read.error : null,
    lastError: read.error,
    retry: useLatestCallback(() => void read.refetch()),
  };
}
