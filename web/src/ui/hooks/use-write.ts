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
import { isAbortError, isRecord, requireSameSession } from "#core/api/api-error.ts";
import { createSessionCheck } from "#core/session/session-store.ts";
import { isSame } from "../form/values.ts";
import { dismissErrorToasts, getServiceMessage, showErrorToast } from "../status/failure-toasts.ts";
import { useLatestCallback } from "./use-latest-callback.ts";

/** A query key also matches all keys that start with it. For a single query, use `{ queryKey, exact: true }`. */
type RefetchTargets = readonly (QueryKey | QueryFilters)[];

export interface WriteCallbacks<Input, Data> {
  onSuccess?: (data: Data, input: Input) => unknown;
  onError?: (error: unknown, input: Input) => unknown;
}

/**
 * If the user has switched to another workspace or session by the time the response arrives, none of the reactions
 * below happen.
 */
export interface WriteOptions<Input, Data> extends WriteCallbacks<Input, Data> {
  send: (input: Input) => Promise<Data>;
  /**
   * The key of the query whose data the response replaces. Requests that started earlier can't overwrite the new data.
   * If you pass a key instead of a function, the query is refetched after a failure.
   */
  updatesQuery?: QueryKey | ((data: Data, input: Input) => QueryKey);
  /**
   * The queries to refetch after the write. They are also refetched after a failure, because the write may have
   * succeeded anyway.
   */
  invalidates?: RefetchTargets | ((input: Input) => RefetchTargets);
  /** Whether the write counts as pending until these queries have loaded. */
  awaitsRefetch?: boolean;
  /**
   * Closes the view that started the write. If the user has already closed that view, this isn't called, because it
   * could close another view.
   */
  closeView?: (data: Data, input: Input) => void;
  /** The toast after a success. */
  successMessage?: string | ((data: Data, input: Input) => string | undefined);
  /**
   * The toast after a failure, if the service doesn't send a message. A function always replaces the service's message.
   * With `false`, there is no toast, and the page must show the error itself.
   */
  errorMessage?: string | false | ((error: unknown, input: Input) => string | false);
  /** Writes with the same key share their state, even if another page started them. */
  key?: MutationKey;
  /**
   * Whether a running write already does what the user asks for, so that nothing new is sent. By default, this is only
   * true for the same input.
   */
  isDuplicate?: (pendingInput: Input, input: Input) => boolean;
}

interface WriteState<Data> {
  status: MutationStatus;
  error: unknown;
  data?: Data;
}

export interface Write<Input = void, Data = unknown> {
  /** Sends the input, unless the same input is already being sent. The reactions only run while the view is open. */
  run(input: Input, callbacks?: WriteCallbacks<Input, Data>): void;
  /** Like `run`, but returns the response. If the promise rejects, the user has already seen the error. */
  runAsync(input: Input): Promise<Data>;
  pending: boolean;
  /** The inputs that are being sent. */
  pendingInputs: readonly Input[];
  /** The state of the latest write with this input. Undefined if there was none in the last few minutes. */
  getState(input: Input): WriteState<Data> | undefined;
  /** The state of the latest write with this `key`, whatever its input, even if another page started it. */
  lastState: WriteState<Data> | undefined;
  /** The response to the latest press. `error` and `input` belong to the same press. */
  data: Data | undefined;
  error: unknown;
  input: Input | undefined;
  /** Clears `data`, `error` and `input`. */
  reset(): void;
}

/** One press of a control, as stored in the cache. */
interface Attempt<Input, Data> {
  input: Input;
  /** Settles after the callbacks have run. */
  outcome: Promise<Data>;
  /** Set slightly before the cache marks the write as settled. */
  hasEnded?: true;
}

/**
 * Use this for every request that changes something. It ignores repeated presses, refetches what the write
 * `invalidates`, and shows one toast. If the service returns a record, the queries in `invalidates` show it
 * immediately, before they are refetched.
 */
export function useWrite<Input = void, Data = unknown>(
  options: WriteOptions<Input, Data>,
): Write<Input, Data> {
  type OwnAttempt = Attempt<Input, Data>;
  const cache = useQueryClient();
  const ownKey = useId();
  const filters = { mutationKey: options.key ?? [ownKey], exact: true };

  const mutation = useMutation({
    mutationKey: filters.mutationKey,
    mutationFn: (attempt: OwnAttempt) => attempt.outcome,
    // Without this handler, the cache would report the failure a second time.
    onError: () => {},
  });
  const attempts = useMutationState({
    filters,
    select: ({ state: { variables, status, error, data } }) => ({
      attempt: variables as OwnAttempt | undefined,
      status,
      error,
      data: data as Data | undefined,
    }),
  });

  const isMounted = useRef(true);
  useEffect(() => {
    isMounted.current = true;
    return () => {
      isMounted.current = false;
    };
  }, []);

  const start = useLatestCallback((input: Input, callbacks: WriteCallbacks<Input, Data> = {}) => {
    const mutationStates = cache
      .getMutationCache()
      .findAll(filters)
      .map(({ state }) => state);
    const pendingAttempts = mutationStates
      .filter(({ status }) => status === "pending")
      .map(({ variables }) => variables as OwnAttempt)
      .filter((it) => !it.hasEnded);
    const duplicate = findDuplicate(pendingAttempts, input, options.isDuplicate);
    if (duplicate) return duplicate.outcome;
    const previousErrors = mutationStates.map(({ error }) => error).filter(Boolean);
    const outcome = executeWrite(cache, options, input).finally(() => {
      attempt.hasEnded = true;
      dismissErrorToasts(previousErrors);
    });
    const attempt: OwnAttempt = { input, outcome };
    outcome.then(
      (data) => {
        if (!isMounted.current) return;
        options.closeView?.(data, input);
        callbacks.onSuccess?.(data, input);
      },
      (error) => isMounted.current && !isAbortError(error) && callbacks.onError?.(error, input),
    );
    mutation.mutate(attempt);
    return outcome;
  });

  // Returns nothing, so that callers can't leave a rejected promise unhandled.
  const run = useLatestCallback((...args: Parameters<typeof start>) => void start(...args));

  const { data, error, variables: latestAttempt, reset } = mutation;
  return useMemo(() => {
    const pendingInputs: Input[] = [];
    for (const { attempt, status } of attempts) {
      if (attempt && status === "pending") pendingInputs.push(attempt.input);
    }
    return {
      run,
      runAsync: start,
      pending: pendingInputs.length > 0,
      pendingInputs,
      getState: (input) => attempts.findLast(({ attempt }) => attempt && isSame(attempt.input, input)),
      lastState: attempts.at(-1),
      data,
      error,
      input: latestAttempt?.input,
      reset,
    };
  }, [attempts, run, start, data, error, latestAttempt, reset]);
}

/** Finds a pending attempt that already does what the user asks for. */
function findDuplicate<Input, Data>(
  pendingAttempts: Attempt<Input, Data>[],
  input: Input,
  isDuplicate: WriteOptions<Input, Data>["isDuplicate"],
): Attempt<Input, Data> | undefined {
  if (isDuplicate) return pendingAttempts.findLast((attempt) => isDuplicate(attempt.input, input));
  // If the user chooses A, B and then A again, the last choice must be sent too. So only compare it with the previous
  // choice.
  const lastAttempt = pendingAttempts.at(-1);
  return lastAttempt && isSame(lastAttempt.input, input) ? lastAttempt : undefined;
}

async function executeWrite<Input, Data>(
  cache: QueryClient,
  {
    send,
    updatesQuery,
    invalidates = [],
    awaitsRefetch,
    successMessage,
    errorMessage,
    onSuccess,
    onError,
  }: WriteOptions<Input, Data>,
  input: Input,
): Promise<Data> {
  const isSameSession = createSessionCheck();
  const startedAt = Date.now();
  const getTargets = () => (typeof invalidates === "function" ? invalidates(input) : invalidates);
  const refetch = () => refetchQueries(cache, getTargets());

  let data: Data;
  try {
    data = await send(input);
  } catch (error) {
    requireSameSession(isSameSession);
    if (isAbortError(error)) throw error;
    const failureMessage =
      typeof errorMessage === "function"
        ? errorMessage(error, input)
        : errorMessage !== false && getServiceMessage(error, errorMessage);
    if (failureMessage) showErrorToast(error, failureMessage);
    onError?.(error, input);
    void refetch();
    if (updatesQuery && typeof updatesQuery !== "function")
      void refetchQueries(cache, [{ queryKey: updatesQuery, exact: true }]);
    throw error;
  }

  requireSameSession(isSameSession);
  if (updatesQuery) {
    const queryKey = typeof updatesQuery === "function" ? updatesQuery(data, input) : updatesQuery;
    replaceQueryData(cache, queryKey, data);
  }
  updateCachedRecord(cache, getTargets(), data, startedAt);
  const message = typeof successMessage === "function" ? successMessage(data, input) : successMessage;
  if (message) toast.success(message);
  await onSuccess?.(data, input);
  if (!isSameSession()) return data;
  const refetching = refetch();
  if (awaitsRefetch) await refetching;
  return data;
}

export function replaceQueryData(cache: QueryClient, queryKey: QueryKey, data: unknown): void {
  void cache.cancelQueries({ queryKey, exact: true });
  cache.setQueryData(queryKey, data);
}

/** Changes part of a query's data without marking the query as fresh, so the rest of its data is refetched as usual. */
export function patchQueryData<Data>(
  cache: QueryClient,
  queryKey: QueryKey,
  patch: (data: Data) => Data,
): void {
  const query = cache.getQueryCache().find<Data>({ queryKey });
  if (query?.state.data !== undefined) query.setState({ data: patch(query.state.data) });
}

export async function refetchQueries(cache: QueryClient, targets: RefetchTargets): Promise<void> {
  const queries = cache.getQueryCache();
  const remainingQueries = new Set(queries.getAll());
  await Promise.all(
    targets.map((entry) => {
      const filters: QueryFilters = isQueryKey(entry) ? { queryKey: entry } : entry;
      // Refetch each query only once, even if several entries match it.
      const matchingQueries = queries.findAll(filters).filter((query) => remainingQueries.delete(query));
      // Cancel queries without data, and queries of pages that the user has left. Otherwise, they would continue and
      // store data from before the write.
      for (const query of matchingQueries)
        if (!query.meta?.hasCost && (query.state.data === undefined || !query.isActive()))
          void query.cancel({ revert: true });
      return cache.invalidateQueries({ ...filters, predicate: (query) => matchingQueries.includes(query) });
    }),
  );
}

/**
 * If a write returns a record, shows the record in all refreshed queries immediately. The user may press the next
 * button before the refetch is done, and that button must use the saved record.
 */
function updateCachedRecord(
  cache: QueryClient,
  targets: RefetchTargets,
  data: unknown,
  startedAt: number,
): void {
  if (!isRecord(data) || data.id === undefined) return;
  // Only use the response if it has all fields of the record. The result of a run, for example, can have the same id
  // but fewer fields.
  const isSameRecord = (value: unknown) =>
    isRecord(value) && value.id === data.id && Object.keys(value).every((name) => name in data);
  const containsRecord = (value: unknown) =>
    isSameRecord(value) || (Array.isArray(value) && value.some(isSameRecord));
  const replaceRecord = (value: unknown) => {
    if (Array.isArray(value)) return value.map((entry) => (isSameRecord(entry) ? data : entry));
    return isSameRecord(value) ? data : value;
  };
  /** Returns undefined, which leaves the query unchanged, if its data doesn't contain the record. */
  const updateQueryData = (stored: unknown) => {
    if (containsRecord(stored)) return replaceRecord(stored);
    if (!isRecord(stored) || !Object.values(stored).some(containsRecord)) return undefined;
    return Object.fromEntries(Object.entries(stored).map(([name, value]) => [name, replaceRecord(value)]));
  };
  // Skip data that was fetched after the write started, because it may be newer than the response.
  const predicate: QueryFilters["predicate"] = ({ state }) => state.dataUpdatedAt <= startedAt;
  for (const entry of targets) {
    const filters = isQueryKey(entry) ? { queryKey: entry } : entry;
    cache.setQueriesData({ ...filters, predicate }, updateQueryData);
  }
}

const isQueryKey = (entry: RefetchTargets[number]): entry is QueryKey => Array.isArray(entry);
