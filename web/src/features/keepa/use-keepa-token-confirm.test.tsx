/*
 * Tests the token confirmation hook through a small page that renders its dialog, with requests
 * that stay open until the test settles them. `setUp` records the requests and results, and its
 * `run` and `respond` let a test choose the order in which overlapping runs finish.
 */
import { QueryClientProvider } from "@tanstack/react-query";
import { act, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test } from "vitest";
import { ApiError } from "#core/api/api-error.ts";
import { createQueryClient } from "#core/session/query-client.ts";
import { useKeepaTokenConfirm } from "./use-keepa-token-confirm.tsx";

/**
 * The error that makes the hook open its dialog instead of reporting a failure. The estimate in
 * `detail` ends up in the dialog's title.
 */
const createTokenError = (estimate: number) =>
  new ApiError("conflict", 409, "", { detail: { code: "confirm_tokens", estimate } });

type Hook = ReturnType<typeof useKeepaTokenConfirm<string, string>>;

interface PageProps {
  sendRequest: (args: string, confirmed: boolean) => Promise<string>;
  results: string[];
  onDraw: (hook: Hook) => void;
}

function Page({ sendRequest, results, onDraw }: PageProps) {
  const hook = useKeepaTokenConfirm({ key: ["test"], send: sendRequest }, (result) => results.push(result));
  onDraw(hook);
  return hook.dialog;
}

/**
 * Requests are numbered from 0 in the order they were sent, and `respond` takes that number. A
 * confirmed repeat is a new request with its own number.
 */
function setUp() {
  const sentRequests: ({ callArgs: [string, boolean] } & PromiseWithResolvers<string>)[] = [];
  const results: string[] = [];
  const sendRequest = (args: string, confirmed: boolean) => {
    const deferred = Promise.withResolvers<string>();
    sentRequests.push({ callArgs: [args, confirmed], ...deferred });
    return deferred.promise;
  };
  let hook: Hook;
  render(
    <QueryClientProvider client={createQueryClient()}>
      <Page
        sendRequest={sendRequest}
        results={results}
        onDraw={(currentHook) => {
          hook = currentHook;
        }}
      />
    </QueryClientProvider>,
  );
  return {
    results,
    // A getter, because each render replaces the hook's return value. A copy taken once would keep
    // showing the old `pending` and `error`.
    getHook: () => hook,
    getRequests: () => sentRequests.map(({ callArgs }) => callArgs),
    // `void` keeps the promise from `act`, which would otherwise wait for a request that the test
    // has yet to answer.
    run: (args: string) => act(() => void hook.run(args)),
    // The async `act` lets the hook's code after its `await` run and update the state before the
    // test goes on.
    respond: (index: number, outcome: string | Error) =>
      act(async () =>
        outcome instanceof Error
          ? sentRequests[index]!.reject(outcome)
          : sentRequests[index]!.resolve(outcome),
      ),
  };
}

test("confirming repeats the request once, and a changed estimate asks again", async () => {
  const { run, respond, getRequests, results, getHook } = setUp();
  run("toys");
  await respond(0, createTokenError(1250));
  expect(screen.getByRole("dialog", { name: "Use about 1,250 Keepa tokens?" })).toBeDefined();
  expect(getHook()).toMatchObject({ error: null, pending: false });

  // The first click closes the dialog as it sends the request, so the second one must not send
  // another.
  await userEvent.dblClick(screen.getByRole("button", { name: "Run" }));
  expect(getRequests()).toEqual([
    ["toys", false],
    ["toys", true],
  ]);

  // A confirmed request can be refused too. The dialog then opens again with the new estimate, and
  // only another click on Run sends the third request.
  await respond(1, createTokenError(1300));
  await userEvent.click(screen.getByRole("button", { name: "Run" }));
  await respond(2, "found");
  expect(results).toEqual(["found"]);
});

test("canceling sends nothing and keeps the earlier error, which only a result clears", async () => {
  const { run, respond, getRequests, getHook } = setUp();
  const failure = new Error("down");
  run("a");
  await respond(0, failure);
  run("b");
  await respond(1, createTokenError(500));
  await userEvent.click(screen.getByRole("button", { name: "Cancel" }));
  // The two requests are the unconfirmed ones for "a" and "b". Asking for confirmation doesn't
  // touch `error`, so the failure of "a" is still there after canceling.
  expect([getRequests().length, getHook().error, screen.queryByRole("dialog")]).toEqual([2, failure, null]);

  run("c");
  await respond(2, "found");
  expect(getHook().error).toBeNull();
});

// Covers the three ways a run can end: with a result, with a demand for confirmation and with an
// ordinary error.
test.each(["old", createTokenError(500), new Error("down")])(
  "ignores the outcome of a run once a newer one has started: %s",
  async (outcome) => {
    const { run, respond, results, getHook } = setUp();
    run("old");
    run("new");
    await respond(0, outcome);
    // `pending` belongs to the newer run here, so the end of the older one must not clear it.
    expect(getHook()).toMatchObject({ pending: true, error: null, dialog: null });
    await respond(1, "new");
    expect([results, getHook().pending]).toEqual([["new"], false]);
  },
);
