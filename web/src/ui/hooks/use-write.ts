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

/** A key stands for all that begin with it; `{ queryKey, exact: true }` for itself alone. */
type Refreshed = readonly (QueryKey | QueryFilters)[];

export interface Reactions<Input, Answer> {
  onSuccess?: (answer: Answer, input: Input) => unknown;
  onError?: (error: unknown, input: Input) => unknown;
}

/** Nothing of it happens once the person is in another workspace or session. */
export interface WriteOptions<Input, Answer> extends Reactions<Input, Answer> {
  send: (input: Input) => Promise<Answer>;
  /** Where the answer is kept. A read that began before it doesn't replace it. A plain key is read anew after a failure. */
  stores?: QueryKey | ((answer: Answer, input: Input) => QueryKey);
  /** Read anew afterwards, also after a failure: the write may have happened all the same. */
  refreshes?: Refreshed | ((input: Input) => Refreshed);
  /** The write counts as running until that has been read. */
  waitsForRefresh?: boolean;
  /** Closes the view in which it was pressed, if that is still there: what was opened since stays. */
  closes?: (answer: Answer, input: Input) => void;
  /** The toast of a success. */
  says?: string | ((answer: Answer, input: Input) => string | undefined);
  /**
   * The one toast of a failure is the service's message, and this text where there is none. A function words it
   * all. With `false` the page shows the failure itself.
   */
  fails?: string | false | ((error: unknown, input: Input) => string | false);
  /** Writes with one key are one write, wherever they were started and whether or not that page is still open. */
  key?: MutationKey;
  /** Whether a write under way already brings what a press asks for. Otherwise only one of the same input does. */
  joins?: (underWay: Input, input: Input) => boolean;
}

interface WriteState<Answer> {
  status: MutationStatus;
  error: unknown;
  answer?: Answer;
}

export interface Write<Input = void, Answer = unknown> {
  /** Sends, unless the same input is on its way already. The reactions are this press's, and end with the view. */
  run(input: Input, reactions?: Reactions<Input, Answer>): void;
  /** Sends as `run` does, for whoever waits for the answer. Rejects after the failure has been told. */
  runAsync(input: Input): Promise<Answer>;
  pending: boolean;
  /** The inputs that are on their way. */
  running: readonly Input[];
  /** What became of the latest write of this input, if it was within the last minutes. */
  stateOf(input: Input): WriteState<Answer> | undefined;
  /** What became of the latest write with this `key`, whatever its input and wherever it was started. */
  last: WriteState<Answer> | undefined;
  /** Of the latest press. */
  answer: Answer | undefined;
  error: unknown;
  input: Input | undefined;
  /** Forgets these three. */
  reset(): void;
}

/** One press of a control, as the cache keeps it. */
interface Press<Input, Answer> {
  input: Input;
  /** Comes when the reactions are through, too. */
  outcome: Promise<Answer>;
  /** The cache learns of the end a moment later. */
  ended?: true;
}

/** A request that changes something: what is sent, what it refreshes, what it says. */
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
    // Without a handler the cache would tell of the failure a second time.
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
    // Of A, B and A again, the third press is no twin of the first.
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

  // Gives nothing back: a caller that passed the promise on would leave its rejection unhandled.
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
  const readAnew = () => refresh(cache, refreshed());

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
    void readAnew();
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
  const reading = readAnew();
  if (waitsForRefresh) await reading;
  return answer;
}

export function storeAnswer(cache: QueryClient, queryKey: QueryKey, answer: unknown): void {
  void cache.cancelQueries({ queryKey, exact: true });
  cache.setQueryData(queryKey, answer);
}

/** Changes a part of what was read. The rest gets no newer by that, so it is still read anew when it is due. */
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
      // What several entries name is read once.
      const named = queries.findAll(filters).filter((query) => left.delete(query));
      // A first read that is under way, or one of a page that was left, would go on and bring the state from before.
      for (const query of named)
        if (!query.meta?.costs && (query.state.data === undefined || !query.isActive()))
          void query.cancel({ revert: true });
      return cache.invalidateQueries({ ...filters, predicate: (query) => named.includes(query) });
    }),
  );
}

/**
 * A record that a write answers with is shown wherever it stands, before that is read anew: the next press may come
 * sooner, and is about what was saved.
 */
function showAtOnce(cache: QueryClient, refreshed: Refreshed, answer: unknown, startedAt: number): void {
  if (!isRecord(answer) || answer.id === undefined) return;
  // A shorter answer, such as that of a run, may bear the id too.
  const isIt = (part: unknown) =>
    isRecord(part) && part.id === answer.id && Object.keys(part).every((name) => name in answer);
  const placed = (part: unknown) =>
    Array.isArray(part) ? part.map((entry) => (isIt(entry) ? answer : entry)) : isIt(part) ? answer : part;
  const has = (part: unknown) => isIt(part) || (Array.isArray(part) && part.some(isIt));
  // What has come since may be newer than a late answer.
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
