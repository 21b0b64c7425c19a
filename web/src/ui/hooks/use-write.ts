import {
  type MutationKey,
  type MutationStatus,
  type QueryClient,
  type QueryFilters,
  type QueryKey,
  useMutation,
  useMutationState,
  useQueryClient,
} from "@tanstack/react-query";
import { useEffect, useId, useMemo, useRef } from "react";
import { toast } from "sonner";
import { isAbort, isRecord, stopUnless } from "#core/api/api-error.ts";
import { rememberSession } from "#core/session/session-store.ts";
import { isSame } from "../form/values.ts";
import { failureText, tellFailure, withdrawFailures } from "../status/failure-toasts.ts";
import { useLatestCallback } from "./use-latest-callback.ts";

/** A query key also matches all keys that start with it. For a single query, use `{ queryKey, exact: true }`. */
type Refreshed = readonly (QueryKey | QueryFilters)[];

export interface Reactions<Input, Answer> {
  onSuccess?: (answer: Answer, input: Input) => unknown;
  onError?: (error: unknown, input: Input) => unknown;
}

/**
 * If the user has switched to another workspace or session by the time the response arrives, none of the reactions
 * below happen.
 */
export interface WriteOptions<Input, Answer> extends Reactions<Input, Answer> {
  send: (input: Input) => Promise<Answer>;
  /**
   * The key of the query whose data the response replaces. Requests that started earlier can't overwrite the new data.
   * If you pass a key instead of a function, the query is refetched after a failure.
   */
  stores?: QueryKey | ((answer: Answer, input: Input) => QueryKey);
  /**
   * The queries to refetch after the write. They are also refetched after a failure, because the write may have
   * succeeded anyway.
   */
  refreshes?: Refreshed | ((input: Input) => Refreshed);
  /** Whether the write counts as pending until these queries have loaded. */
  waitsForRefresh?: boolean;
  /**
   * Closes the view that started the write. If the user has already closed that view, this isn't called, because it
   * could close another view.
   */
  closes?: (answer: Answer, input: Input) => void;
  /** The toast after a success. */
  says?: string | ((answer: Answer, input: Input) => string | undefined);
  /**
   * The toast after a failure, if the service doesn't send a message. A function always replaces the service's message.
   * With `false`, there is no toast, and the page must show the error itself.
   */
  fails?: string | false | ((error: unknown, input: Input) => string | false);
  /** Writes with the same key share their state, even if another page started them. */
  key?: MutationKey;
  /**
   * Whether a running write already does what the user asks for, so that nothing new is sent. By default, this is only
   * true for the same input.
   */
  joins?: (underWay: Input, input: Input) => boolean;
}

interface WriteState<Answer> {
  status: MutationStatus;
  error: unknown;
  answer?: Answer;
}

export interface Write<Input = void, Answer = unknown> {
  /** Sends the input, unless the same input is already being sent. The reactions only run while the view is open. */
  run(input: Input, reactions?: Reactions<Input, Answer>): void;
  /** Like `run`, but returns the response. If the promise rejects, the user has already seen the error. */
  runAsync(input: Input): Promise<Answer>;
  pending: boolean;
  /** The inputs that are being sent. */
  running: readonly Input[];
  /** The state of the latest write with this input. Undefined if there was none in the last few minutes. */
  stateOf(input: Input): WriteState<Answer> | undefined;
  /** The state of the latest write with this `key`, whatever its input, even if another page started it. */
  last: WriteState<Answer> | undefined;
  /** The response to the latest press. `error` and `input` belong to the same press. */
  answer: Answer | undefined;
  error: unknown;
  input: Input | undefined;
  /** Clears `answer`, `error` and `input`. */
  reset(): void;
}

/** One press of a control, as stored in the cache. */
interface Press<Input, Answer> {
  input: Input;
  /** Settles after the callbacks have run. */
  outcome: Promise<Answer>;
  /** Set slightly before the cache marks the write as settled. */
  ended?: true;
}

/**
 * Use this for every request that changes something. It ignores repeated presses, refetches what the write `refreshes`,
 * and shows one toast.
 */
export function useWrite<Input = void, Answer = unknown>(
  options: WriteOptions<Input, Answer>,
): Write<Input, Answer> {
  type Own = Press<Input, Answer>;
  const cache = useQueryClient();
  const ownKey = useId();
  const filters = { mutationKey: options.key ?? [ownKey], exact: true };

  const latest = useMutation({
    mutationKey: filters.mutationKey,
    mutationFn: (press: Own) => press.outcome,
    // Without this handler, the cache would report the failure a second time.
    onError: () => {},
  });
  const all = useMutationState({
    filters,
    select: ({ state: { variables, status, error, data } }) => ({
      press: variables as Own | undefined,
      status,
      error,
      answer: data as Answer | undefined,
    }),
  });

  const isShown = useRef(true);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);

  const start = useLatestCallback((input: Input, reactions: Reactions<Input, Answer> = {}) => {
    const presses = cache
      .getMutationCache()
      .findAll(filters)
      .map(({ state }) => state);
    const underWay = presses
      .filter(({ status }) => status === "pending")
      .map(({ variables }) => variables as Own)
      .filter((press) => !press.ended);
    const { joins } = options;
    // If the user chooses A, B and then A again, the last choice must be sent too. So only compare it with the previous
    // choice.
    const twin = joins
      ? underWay.findLast((press) => joins(press.input, input))
      : underWay.slice(-1).find((press) => isSame(press.input, input));
    if (twin) return twin.outcome;
    const failed = presses.flatMap(({ error }) => error ?? []);
    const outcome = carryOut(cache, options, input).finally(() => {
      press.ended = true;
      withdrawFailures(failed);
    });
    const press: Own = { input, outcome };
    outcome.then(
      (answer) => {
        if (!isShown.current) return;
        options.closes?.(answer, input);
        reactions.onSuccess?.(answer, input);
      },
      (error) => isShown.current && !isAbort(error) && reactions.onError?.(error, input),
    );
    latest.mutate(press);
    return outcome;
  });

  // Returns nothing, so that callers can't leave a rejected promise unhandled.
  const run = useLatestCallback((...press: Parameters<typeof start>) => void start(...press));

  const { data: answer, error, variables: press, reset } = latest;
  return useMemo(() => {
    const running = all.flatMap(({ press, status }) => (press && status === "pending" ? [press.input] : []));
    return {
      run,
      runAsync: start,
      pending: running.length > 0,
      running,
      stateOf: (input) => all.findLast(({ press }) => press && isSame(press.input, input)),
      last: all.at(-1),
      answer,
      error,
      input: press?.input,
      reset,
    };
  }, [all, run, start, answer, error, press, reset]);
}

async function carryOut<Input, Answer>(
  cache: QueryClient,
  {
    send,
    stores,
    refreshes = [],
    waitsForRefresh,
    says,
    fails,
    onSuccess,
    onError,
  }: WriteOptions<Input, Answer>,
  input: Input,
): Promise<Answer> {
  const isCurrent = rememberSession();
  const startedAt = Date.now();
  const refreshed = () => (typeof refreshes === "function" ? refreshes(input) : refreshes);
  const refetch = () => refresh(cache, refreshed());

  let answer: Answer;
  try {
    answer = await send(input);
  } catch (error) {
    stopUnless(isCurrent);
    if (isAbort(error)) throw error;
    const words =
      typeof fails === "function" ? fails(error, input) : fails !== false && failureText(error, fails);
    if (words) tellFailure(error, words);
    onError?.(error, input);
    void refetch();
    if (stores && typeof stores !== "function") void refresh(cache, [{ queryKey: stores, exact: true }]);
    throw error;
  }

  stopUnless(isCurrent);
  if (stores) storeAnswer(cache, typeof stores === "function" ? stores(answer, input) : stores, answer);
  showAtOnce(cache, refreshed(), answer, startedAt);
  const words = typeof says === "function" ? says(answer, input) : says;
  if (words) toast.success(words);
  await onSuccess?.(answer, input);
  if (!isCurrent()) return answer;
  const reading = refetch();
  if (waitsForRefresh) await reading;
  return answer;
}

export function storeAnswer(cache: QueryClient, queryKey: QueryKey, answer: unknown): void {
  void cache.cancelQueries({ queryKey, exact: true });
  cache.setQueryData(queryKey, answer);
}

/** Changes part of a query's data without marking the query as fresh, so the rest of its data is refetched as usual. */
export function amendAnswer<Answer>(
  cache: QueryClient,
  queryKey: QueryKey,
  amended: (answer: Answer) => Answer,
): void {
  const query = cache.getQueryCache().find<Answer>({ queryKey });
  if (query?.state.data !== undefined) query.setState({ data: amended(query.state.data) });
}

export async function refresh(cache: QueryClient, refreshed: Refreshed): Promise<void> {
  const queries = cache.getQueryCache();
  const left = new Set(queries.getAll());
  await Promise.all(
    refreshed.map((entry) => {
      const filters: QueryFilters = isKey(entry) ? { queryKey: entry } : entry;
      // Refetch each query only once, even if several entries match it.
      const named = queries.findAll(filters).filter((query) => left.delete(query));
      // Cancel queries without data, and queries of pages that the user has left. Otherwise, they would continue and
      // store data from before the write.
      for (const query of named)
        if (!query.meta?.costs && (query.state.data === undefined || !query.isActive()))
          void query.cancel({ revert: true });
      return cache.invalidateQueries({ ...filters, predicate: (query) => named.includes(query) });
    }),
  );
}

/**
 * If a write returns a record, shows the record in all refreshed queries immediately. The user may press the next
 * button before the refetch is done, and that button must use the saved record.
 */
function showAtOnce(cache: QueryClient, refreshed: Refreshed, answer: unknown, startedAt: number): void {
  if (!isRecord(answer) || answer.id === undefined) return;
  // Only use the response if it has all fields of the record. The result of a run, for example, can have the same id
  // but fewer fields.
  const isIt = (part: unknown) =>
    isRecord(part) && part.id === answer.id && Object.keys(part).every((name) => name in answer);
  const placed = (part: unknown) =>
    Array.isArray(part) ? part.map((entry) => (isIt(entry) ? answer : entry)) : isIt(part) ? answer : part;
  const has = (part: unknown) => isIt(part) || (Array.isArray(part) && part.some(isIt));
  // Skip data that was fetched after the write started, because it may be newer than the response.
  const predicate: QueryFilters["predicate"] = ({ state }) => state.dataUpdatedAt <= startedAt;
  for (const entry of refreshed) {
    const filters = isKey(entry) ? { queryKey: entry } : entry;
    cache.setQueriesData({ ...filters, predicate }, (stored: unknown) => {
      if (has(stored)) return placed(stored);
      if (!isRecord(stored) || !Object.values(stored).some(has)) return undefined;
      return Object.fromEntries(Object.entries(stored).map(([name, part]) => [name, placed(part)]));
    });
  }
}

const isKey = (entry: Refreshed[number]): entry is QueryKey => Array.isArray(entry);
