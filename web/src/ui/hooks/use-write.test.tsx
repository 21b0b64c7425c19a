/*
 * Checks how writes deal with repeated presses, late responses, failures and cached queries.
 * `renderWrite` mounts a write next to a `["list"]` query with a new cache, and requests stay open
 * until a test settles their entry in `writes` or `reads`, unless it passes its own `send`. The
 * mounted query sends a request at once, so `reads` starts with one entry, and a length of 2 means
 * exactly one refetch.
 */
import { QueryClientProvider, useQuery } from "@tanstack/react-query";
import { act, renderHook, waitFor } from "@testing-library/react";
import { toast } from "sonner";
import { afterEach, expect, test, vi } from "vitest";
import { ApiError } from "#core/api/api-error.ts";
import { apiClient, setApiFetch } from "#core/api/client.ts";
import { path } from "#core/api/operations/path.ts";
import { createQueryClient } from "#core/session/query-client.ts";
import { chooseWorkspace } from "#core/session/session-store.ts";
import { useWrite, type WriteOptions } from "./use-write.ts";

afterEach(() => vi.restoreAllMocks());

/** Creates a `send` function. The test resolves or rejects each request itself, through `calls`. */
function createManualSend<Input>() {
  const calls: (PromiseWithResolvers<string> & { input: Input })[] = [];
  // `push` returns the new length, so the first call gives 1 - 1 = 0, the index of its own entry.
  const send = (input: Input) =>
    calls[calls.push({ input, ...Promise.withResolvers<string>() }) - 1]!.promise;
  return { calls, send };
}

function renderWrite(options: Partial<WriteOptions<{ id: number }, string>> = {}) {
  const cache = createQueryClient();
  const writes = createManualSend<{ id: number }>();
  const reads = createManualSend<unknown>();
  const { result } = renderHook(
    () => ({
      write: useWrite({ send: writes.send, ...options }),
      data: useQuery({ queryKey: ["list"], queryFn: reads.send }).data,
    }),
    { wrapper: ({ children }) => <QueryClientProvider client={cache}>{children}</QueryClientProvider> },
  );
  // All presses happen in one `act` without a render in between, so a repeated press must be
  // recognized from the cache and not from rendered state.
  const press = (...ids: number[]) =>
    act(async () => {
      for (const id of ids) result.current.write.run({ id });
    });
  return { cache, result, press, writes: writes.calls, reads: reads.calls };
}

test("ignores a second press with the same input, and keeps a separate state for each input", async () => {
  const { result, press, writes } = renderWrite({ errorMessage: false });
  await press(1, 1, 2);
  expect(writes.map(({ input }) => input.id)).toEqual([1, 2]);

  // Only the write with 2 fails. The one with 1 stays pending, and 3 was never sent, so it has no
  // state.
  writes[1]!.reject(new Error("no"));
  await waitFor(() => expect(result.current.write.pendingInputs).toEqual([{ id: 1 }]));
  expect([1, 2, 3].map((id) => result.current.write.getState({ id })?.status)).toEqual([
    "pending",
    "error",
    undefined,
  ]);
});

test("can send the same input again as soon as the response has arrived", async () => {
  const send = vi.fn(async () => "done");
  const { write } = renderWrite({ send }).result.current;
  // The second call runs as soon as the first promise resolves, when the cache may still list that
  // write as pending. `hasEnded` keeps it from counting as a duplicate.
  await act(() => write.runAsync({ id: 1 }).then(() => write.runAsync({ id: 1 })));
  expect(send).toHaveBeenCalledTimes(2);
});

test("sends all three requests if the user changes a choice and changes it back", async () => {
  const sent: unknown[] = [];
  setApiFetch(async (_url, { body }) => {
    sent.push(body);
    return new Response("{}");
  });
  const send = ({ id }: { id: number }) =>
    apiClient.patch(path`/things/${"A"}`, { body: { id } }).then(String);
  const { press } = renderWrite({ send });
  // Each input is compared with the latest pending one only, so 1, 2, 2, 1 loses the repeated 2
  // and keeps the last 1.
  await press(1, 2, 2, 1);
  await waitFor(() => expect(sent).toEqual([1, 2, 1].map((id) => JSON.stringify({ id }))));
});

test("ignores a response that arrives after the user has switched to another workspace", async () => {
  const onSuccess = vi.fn();
  const { result, press, writes } = renderWrite({ onSuccess });
  await press(1);
  // The write remembers the session it started in, so the switch has to come after the press and
  // before the response.
  chooseWorkspace("next");
  writes[0]!.resolve("late");
  await waitFor(() => expect(result.current.write.pending).toBe(false));
  expect(onSuccess).not.toHaveBeenCalled();
});

// Each row holds the `errorMessage` option, the error and the expected toasts. The service's text
// wins over a plain string, a function replaces it, and false shows nothing.
test.each([
  [undefined, new ApiError("conflict", 409, "Taken"), ["Taken"]],
  ["Couldn't save", new ApiError("conflict", 409, "Taken"), ["Taken"]],
  ["Couldn't save", new TypeError("x is undefined"), ["Couldn't save"]],
  [() => "Choose another name", new ApiError("conflict", 409, "Taken"), ["Choose another name"]],
  [false as const, new ApiError("conflict", 409, "Taken"), []],
])(
  "after a failure, shows at most one toast and refetches the list (%#)",
  async (errorMessage, error, expectedToasts) => {
    const toasts = vi.spyOn(toast, "error");
    const { result, press, writes, reads } = renderWrite({ errorMessage, invalidates: [["list"]] });
    await press(1);
    writes[0]!.reject(error);
    await waitFor(() => expect(result.current.write.error).toBe(error));
    expect(toasts.mock.calls.map(([message]) => message)).toEqual(expectedToasts);
    // The first read never got a response. It is cancelled and sent again, because it could
    // otherwise deliver data from before the write.
    expect(reads).toHaveLength(2);
  },
);

test("after a failure, refetches the stored record, because the write may have succeeded", async () => {
  // There is no `invalidates` here: a plain key in `updatesQuery` is enough for the refetch.
  const { press, writes, reads } = renderWrite({ errorMessage: false, updatesQuery: ["list"] });
  await press(1);
  await act(async () => writes[0]!.reject(new Error("lost")));
  expect(reads).toHaveLength(2);
});

test("refetches a list only once if two keys match it", async () => {
  const { press, writes, reads } = renderWrite({ invalidates: [["list"], []] });
  // Once the list has data, invalidating it twice would cancel the first refetch and start
  // another, which would make 3 reads.
  await act(async () => reads[0]!.resolve("before"));
  await press(1);
  await act(async () => writes[0]!.resolve("done"));
  expect(reads).toHaveLength(2);
});

test("an earlier request doesn't replace the response to a write", async () => {
  const { result, press, writes, reads } = renderWrite({ updatesQuery: ["list"] });
  await press(1);
  // The read from mounting is still open at this point. Storing the response cancels it, so its
  // late "before" is dropped.
  await act(async () => writes[0]!.resolve("after"));
  await act(async () => reads[0]!.resolve("before"));
  await waitFor(() => expect(result.current.write.pending).toBe(false));
  expect(result.current.data).toBe("after");
});

// Without `meta`, the open request is cancelled and leaves no data. With `hasCost`, it runs on and
// stores "before".
test.each([
  [undefined, undefined],
  [{ hasCost: true }, "before"],
])(
  "a write cancels older requests of pages that the user has left, unless they cost something (%#)",
  async (meta, expectedData) => {
    const { cache, press, writes } = renderWrite({ invalidates: [["left"]] });
    const { promise, resolve } = Promise.withResolvers<string>();
    // A prefetch has no component watching it, so the query counts as inactive, like one whose
    // page was left. Invalidating it doesn't fetch it again, so the cache shows what became of
    // this request alone.
    void cache.prefetchQuery({ queryKey: ["left"], queryFn: () => promise, meta });
    await press(1);
    await act(async () => writes[0]!.resolve("saved"));
    await act(async () => resolve("before"));
    expect(cache.getQueryData(["left"])).toBe(expectedData);
  },
);
