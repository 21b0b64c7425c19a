import { keepPreviousData, type QueryKey, type UseQueryOptions, useQuery } from "@tanstack/react-query";
import { useEffect, useMemo, useState } from "react";
import { type AddressForm, useAddressState } from "./use-address-state.ts";
import { useLatestCallback } from "./use-latest-callback.ts";

/** The page is counted from 0. */
export type Paged<Filters> = Filters & { page: number };

interface ListFilterOptions<Filters> {
  /** The filters that are typed. They wait for a pause in the typing; all others count at once. */
  typed?: readonly (keyof Filters)[];
  waitMs?: number;
  address?: AddressForm<Paged<Filters>>;
}

export interface ListFilters<Filters> {
  /** What the controls show. */
  values: Paged<Filters>;
  /** What the service is asked. */
  asked: Paged<Filters>;
  /** Something is typed that hasn't been asked yet. */
  waiting: boolean;
  /** Goes back to the first page, unless the change names a page. */
  set(changes: Partial<Paged<Filters>>): void;
  setPage(page: number): void;
  /** Back to the defaults. */
  clear(): void;
}

/** The filters, the order and the page of a list. */
export function useListFilters<Filters extends object>(
  defaults: Filters,
  { typed = [], waitMs = 300, address }: ListFilterOptions<Filters> = {},
): ListFilters<Filters> {
  const [values, change] = useAddressState<Paged<Filters>>({ ...defaults, page: 0 }, address);
  // What stood there before the typing began, for as long as it goes on. A link or Back ends it.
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
  /** While another is asked for, the one before stays. */
  answer: Answer | undefined;
  /** What that answer belongs to: headings, exports and file names go by this, not by the controls. */
  shown: Asked;
  /** There is nothing to show yet. */
  loading: boolean;
  /** The answer on screen isn't the one asked for. */
  updating: boolean;
  /** Any read is under way, also of the same answer. */
  fetching: boolean;
  /** Why there is no answer. One that is on screen stays when reading it again fails. */
  error: unknown;
  /** Why the latest read failed, also while its earlier answer is at hand. */
  lastError: unknown;
  retry(): void;
}

/** The answer to what a list asks. Each question has an entry of its own in the cache, so no late one gets in. */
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
