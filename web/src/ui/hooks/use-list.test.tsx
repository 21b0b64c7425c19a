/*
 * Runs the list hooks in a memory router with fake timers and requests that the test answers by
 * hand. Each request is named after the filters that caused it, so the tests can tell what was
 * requested, in which order, and which response is shown.
 */
import { QueryClientProvider } from "@tanstack/react-query";
import { act, render } from "@testing-library/react";
import { createMemoryRouter, RouterProvider } from "react-router";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createQueryClient } from "#core/session/query-client.ts";
import { useListFilters, useListQuery } from "./use-list.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

type PendingRequests = Map<string, PromiseWithResolvers<string>>;

function useList(requests: PendingRequests) {
  const filters = useListFilters(
    { q: "", state: "" },
    {
      typedFilters: ["q"],
      urlFormat: {
        read: (query) => ({ q: query.get("q") ?? "", state: query.get("state") ?? "" }),
        write: ({ q, state }) => ({ q, state }),
      },
    },
  );
  // Joins the search text, state and page in this order, so `lamp|new|0` is the first page for
  // "lamp" with the state "new".
  const requestKey = Object.values(filters.debouncedValues).join("|");
  const queryFn = () => requests.set(requestKey, Promise.withResolvers()).get(requestKey)!.promise;
  return { ...filters, ...useListQuery(filters.debouncedValues, { queryKey: [requestKey], queryFn }) };
}

function Page({ list, requests }: { list: object; requests: PendingRequests }) {
  // Copies the result of each render into the same object, so tests must read the properties of
  // `list` again after a step instead of keeping them.
  Object.assign(list, useList(requests));
  return null;
}

async function renderList(address: string) {
  const requests: PendingRequests = new Map();
  const list = {} as ReturnType<typeof useList>;
  const router = createMemoryRouter([{ path: "/", element: <Page list={list} requests={requests} /> }], {
    initialEntries: [address],
  });
  render(
    <QueryClientProvider client={createQueryClient()}>
      <RouterProvider router={router} />
    </QueryClientProvider>,
  );
  const step = async (action: () => unknown, ms = 1) => {
    await act(async () => action());
    // Query results and debounced values arrive through timers, so they don't show until the fake
    // clock moves, even if only by 1 ms.
    await act(() => vi.advanceTimersByTimeAsync(ms));
  };
  return {
    list,
    router,
    step,
    asked: requests,
    respond: (requestKey: string) => step(() => requests.get(requestKey)!.resolve(requestKey)),
  };
}

test("searches after a pause in typing, or immediately if another filter changes", async () => {
  const { list, step, asked } = await renderList("/");
  await step(() => list.setPage(2));
  await step(() => list.set({ q: "l" }), 200);
  await step(() => list.set({ q: "la" }), 200);
  expect([list.values.q, list.isDebouncing]).toEqual(["la", true]);
  // Now 300 ms have passed since "la", which is enough to search for it. "l" was replaced after
  // 200 ms and is never requested.
  await step(() => {}, 100);
  await step(() => list.set({ q: "lamp" }));
  // Changing the state skips the rest of the delay and takes "lamp" along, so `lamp||0` is never
  // requested.
  await step(() => list.set({ state: "new" }));
  expect([...asked.keys()]).toEqual(["||0", "||2", "la||0", "lamp|new|0"]);
});

test("keeps the old response while the next one loads, and ignores late responses", async () => {
  const { list, step, respond } = await renderList("/");
  await respond("||0");
  await step(() => list.set({ state: "slow" }));
  await step(() => list.set({ state: "quick" }));
  expect(list).toMatchObject({ data: "||0", updating: true, shownFilters: { state: "" } });
  await respond("|quick|0");
  await respond("|slow|0");
  expect(list).toMatchObject({ data: "|quick|0", updating: false, shownFilters: { state: "quick" } });
});

test("writes the filters to the URL without losing other parameters, and reads them after links and Back", async () => {
  const { list, router, step } = await renderList("/?open=7&state=new");
  await step(() => list.set({ q: "a&b", state: "" }));
  // `open` isn't a filter and stays, the empty `state` is removed, and the ampersand is encoded.
  expect([router.state.location.search, router.state.historyAction]).toEqual(["?open=7&q=a%26b", "REPLACE"]);

  await step(() => router.navigate("/?state=sold"));
  expect(list.debouncedValues).toMatchObject({ q: "", state: "sold" });
  // Back returns to the entry whose URL the filters replaced, so it restores "a&b" rather than the
  // initial address.
  await step(() => router.navigate(-1));
  expect(list.debouncedValues).toMatchObject({ q: "a&b", state: "" });
});
