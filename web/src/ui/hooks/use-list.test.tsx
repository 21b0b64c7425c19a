import { QueryClientProvider } from "@tanstack/react-query";
import { act, render } from "@testing-library/react";
import { createMemoryRouter, RouterProvider } from "react-router";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createQueryClient } from "#core/session/query-client.ts";
import { useListAnswer, useListFilters } from "./use-list.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

type Questions = Map<string, PromiseWithResolvers<string>>;

function useList(asked: Questions) {
  const filters = useListFilters(
    { q: "", state: "" },
    {
      typed: ["q"],
      address: {
        read: (query) => ({ q: query.get("q") ?? "", state: query.get("state") ?? "" }),
        write: ({ q, state }) => ({ q, state }),
      },
    },
  );
  const question = Object.values(filters.asked).join("|");
  const queryFn = () => asked.set(question, Promise.withResolvers()).get(question)!.promise;
  return { ...filters, ...useListAnswer(filters.asked, { queryKey: [question], queryFn }) };
}

function Page({ list, asked }: { list: object; asked: Questions }) {
  Object.assign(list, useList(asked));
  return null;
}

async function open(address: string) {
  const asked: Questions = new Map();
  const list = {} as ReturnType<typeof useList>;
  const router = createMemoryRouter([{ path: "/", element: <Page list={list} asked={asked} /> }], {
    initialEntries: [address],
  });
  render(
    <QueryClientProvider client={createQueryClient()}>
      <RouterProvider router={router} />
    </QueryClientProvider>,
  );
  const step = async (action: () => unknown, ms = 1) => {
    await act(async () => action());
    await act(() => vi.advanceTimersByTimeAsync(ms));
  };
  return {
    list,
    router,
    step,
    asked,
    answer: (question: string) => step(() => asked.get(question)!.resolve(question)),
  };
}

test("searches after a pause in typing, or immediately if another filter changes", async () => {
  const { list, step, asked } = await open("/");
  await step(() => list.setPage(2));
  await step(() => list.set({ q: "l" }), 200);
  await step(() => list.set({ q: "la" }), 200);
  expect([list.values.q, list.waiting]).toEqual(["la", true]);
  await step(() => {}, 100);
  await step(() => list.set({ q: "lamp" }));
  await step(() => list.set({ state: "new" }));
  expect([...asked.keys()]).toEqual(["||0", "||2", "la||0", "lamp|new|0"]);
});

test("keeps the old response while the next one loads, and ignores late responses", async () => {
  const { list, step, answer } = await open("/");
  await answer("||0");
  await step(() => list.set({ state: "slow" }));
  await step(() => list.set({ state: "quick" }));
  expect(list).toMatchObject({ answer: "||0", updating: true, shown: { state: "" } });
  await answer("|quick|0");
  await answer("|slow|0");
  expect(list).toMatchObject({ answer: "|quick|0", updating: false, shown: { state: "quick" } });
});

test("writes the filters to the URL without losing other parameters, and reads them after links and Back", async () => {
  const { list, router, step } = await open("/?open=7&state=new");
  await step(() => list.set({ q: "a&b", state: "" }));
  expect([router.state.location.search, router.state.historyAction]).toEqual(["?open=7&q=a%26b", "REPLACE"]);

  await step(() => router.navigate("/?state=sold"));
  expect(list.asked).toMatchObject({ q: "", state: "sold" });
  await step(() => router.navigate(-1));
  expect(list.asked).toMatchObject({ q: "a&b", state: "" });
});
