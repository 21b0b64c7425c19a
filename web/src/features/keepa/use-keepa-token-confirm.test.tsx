import { QueryClientProvider } from "@tanstack/react-query";
import { act, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test } from "vitest";
import { ApiError } from "#core/api/api-error.ts";
import { createQueryClient } from "#core/session/query-client.ts";
import { useKeepaTokenConfirm } from "./use-keepa-token-confirm.tsx";

const question = (estimate: number) =>
  new ApiError("conflict", 409, "", { detail: { code: "confirm_tokens", estimate } });

type Hook = ReturnType<typeof useKeepaTokenConfirm<string, string>>;

interface PageProps {
  request: (args: string, confirmed: boolean) => Promise<string>;
  results: string[];
  onDraw: (hook: Hook) => void;
}

function Page({ request, results, onDraw }: PageProps) {
  const hook = useKeepaTokenConfirm({ key: ["test"], send: request }, (answer) => results.push(answer));
  onDraw(hook);
  return hook.dialog;
}

function setUp() {
  const sent: ({ asked: [string, boolean] } & PromiseWithResolvers<string>)[] = [];
  const results: string[] = [];
  const request = (args: string, confirmed: boolean) => {
    const answer = Promise.withResolvers<string>();
    sent.push({ asked: [args, confirmed], ...answer });
    return answer.promise;
  };
  let hook: Hook;
  render(
    <QueryClientProvider client={createQueryClient()}>
      <Page
        request={request}
        results={results}
        onDraw={(drawn) => {
          hook = drawn;
        }}
      />
    </QueryClientProvider>,
  );
  return {
    results,
    state: () => hook,
    asked: () => sent.map(({ asked }) => asked),
    run: (args: string) => act(() => void hook.run(args)),
    answer: (index: number, outcome: string | Error) =>
      act(async () =>
        outcome instanceof Error ? sent[index]!.reject(outcome) : sent[index]!.resolve(outcome),
      ),
  };
}

test("confirming repeats the request once, and a changed estimate asks again", async () => {
  const { run, answer, asked, results, state } = setUp();
  run("toys");
  await answer(0, question(1250));
  expect(screen.getByRole("dialog", { name: "Use about 1,250 Keepa tokens?" })).toBeDefined();
  expect(state()).toMatchObject({ error: null, pending: false });

  await userEvent.dblClick(screen.getByRole("button", { name: "Run" }));
  expect(asked()).toEqual([
    ["toys", false],
    ["toys", true],
  ]);

  await answer(1, question(1300));
  await userEvent.click(screen.getByRole("button", { name: "Run" }));
  await answer(2, "found");
  expect(results).toEqual(["found"]);
});

test("canceling sends nothing and keeps the earlier error, which only a result clears", async () => {
  const { run, answer, asked, state } = setUp();
  const failure = new Error("down");
  run("a");
  await answer(0, failure);
  run("b");
  await answer(1, question(500));
  await userEvent.click(screen.getByRole("button", { name: "Cancel" }));
  expect([asked().length, state().error, screen.queryByRole("dialog")]).toEqual([2, failure, null]);

  run("c");
  await answer(2, "found");
  expect(state().error).toBeNull();
});

test.each(["old", question(500), new Error("down")])(
  "ignores the outcome of a run once a newer one has started: %s",
  async (outcome) => {
    const { run, answer, results, state } = setUp();
    run("old");
    run("new");
    await answer(0, outcome);
    expect(state()).toMatchObject({ pending: true, error: null, dialog: null });
    await answer(1, "new");
    expect([results, state().pending]).toEqual([["new"], false]);
  },
);
