/*
 * Checks what the query client does with failures: which queries get a second attempt, when a
 * failed write shows a toast, and that a refused write refetches the user's record. The tests
 * share one mocked toast function, cleared before each of them. The client imports the toast
 * library only when a write fails, so the tests poll for the toast instead of expecting it right
 * after the write.
 */
import { onlineManager, QueryObserver } from "@tanstack/react-query";
import { beforeEach, expect, test, vi } from "vitest";
import { ApiError, type ApiErrorKind } from "#core/api/api-error.ts";
import { createQueryClient, shouldRetryQuery } from "./query-client.ts";
import { chooseWorkspace } from "./session-store.ts";

/**
 * Vitest moves vi.mock above the imports, so the function that its factory uses has to be hoisted
 * too.
 */
const error = vi.hoisted(() => vi.fn());
vi.mock("sonner", () => ({ toast: { error } }));
beforeEach(() => error.mockClear());

test.each<[ApiErrorKind | null, unknown, boolean]>([
  ["network", undefined, true],
  ["server", undefined, true],
  ["server", { retryable: false }, false],
  ["forbidden", undefined, false],
  ["rate_limited", undefined, false],
  [null, undefined, true],
])("a failed query (%s, %j) is retried: %s", (kind, detail, again) => {
  const failure = kind ? new ApiError(kind, 0, "", { detail }) : new TypeError();
  expect(shouldRetryQuery(0, failure)).toBe(again);
  expect(shouldRetryQuery(1, failure)).toBe(false);
});

async function failToWrite(options: { onError?: () => void; meanwhile?: () => void } = {}) {
  const { onError, meanwhile } = options;
  const write = createQueryClient()
    .getMutationCache()
    .build(createQueryClient(), {
      onError,
      mutationFn: async () => {
        // Runs after the client has noted the session for this write, so a switch of workspace
        // here makes the error count as one from a workspace already left.
        meanwhile?.();
        throw new ApiError("conflict", 409, "Already there");
      },
    });
  await write.execute(undefined).catch(() => {});
}

test("a failed write shows an error, unless its own code does or the user has switched to another workspace", async () => {
  await failToWrite();
  await expect
    .poll(() => error.mock.calls)
    .toEqual([["Already there", { id: "mutation-error:Already there" }]]);
  await failToWrite({ onError: () => {} });
  await failToWrite({ meanwhile: () => chooseWorkspace("another") });
  // There is nothing to poll for when no toast is expected, so this leaves time for a wrong one to
  // appear. The one call counted is from the first write.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(error).toHaveBeenCalledTimes(1);
});

test("a refused write refetches the user's record", async () => {
  const cache = createQueryClient();
  const me = vi.fn(async () => ({}));
  // The subscription keeps the query active. The client refetches only active ones.
  const stop = new QueryObserver(cache, { queryKey: ["me"], queryFn: me }).subscribe(() => {});
  // The first fetch must be over, because the refetch would join one that is still running and the
  // count would stay at 1.
  await expect.poll(() => cache.isFetching()).toBe(0);
  const mutationFn = () => Promise.reject(new ApiError("forbidden", 403, "No access"));
  const write = cache.getMutationCache().build(cache, { mutationFn });
  await write.execute(undefined).catch(() => {});
  await expect.poll(() => me).toHaveBeenCalledTimes(2);
  stop();
});

test("requests fail immediately without a network", async () => {
  onlineManager.setOnline(false);
  // A "forbidden" error isn't retried, so the query fails on its first attempt.
  const queryFn = () => Promise.reject(new ApiError("forbidden", 0, "No network"));
  await expect(createQueryClient().fetchQuery({ queryKey: ["leads"], queryFn })).rejects.toThrow(
    "No network",
  );
  await failToWrite();
  await expect.poll(() => error).toHaveBeenCalledTimes(1);
  onlineManager.setOnline(true);
});
