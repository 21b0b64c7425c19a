import { act, fireEvent, render, screen } from "@testing-library/react";
import { StrictMode } from "react";
import { MemoryRouter } from "react-router";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { EligibilityCheckResult, EligibilityState } from "#core/api/records/eligibility.ts";
import { chooseWorkspace } from "#core/session/session-store.ts";
import { eligibilityCsvPair } from "./cell-status.ts";
import { EligibilityCell, EligibilityRecheckBar } from "./eligibility-cell.tsx";
import {
  type EligibilityCellsApi,
  type EligibilityCellsHandle,
  useEligibilityCells,
} from "./use-eligibility-cells.ts";

const watched = new Map<Element, (entries: object[]) => void>();

class Observer {
  constructor(notice: (entries: object[]) => void) {
    this.observe = (element) => watched.set(element, notice);
  }
  observe: (element: Element) => void;
  unobserve = (element: Element) => watched.delete(element);
  disconnect = () => watched.clear();
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("IntersectionObserver", Observer);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const asinsOf = (count: number) => Array.from({ length: count }, (_, n) => `B0${String(n).padStart(8, "0")}`);
const pass = (ms = 200) => act(() => vi.advanceTimersByTimeAsync(ms));

interface TableProps {
  asins: string[];
  options: Parameters<typeof useEligibilityCells>[1];
  onDrawn(elig: EligibilityCellsHandle): void;
}

function Table({ asins, options, onDrawn }: TableProps) {
  const elig = useEligibilityCells(asins, options);
  onDrawn(elig);
  return (
    <MemoryRouter>
      <EligibilityRecheckBar elig={elig} />
      {asins.map((asin) => (
        <EligibilityCell key={asin} ref={elig.observe(asin)} cell={elig.cell(asin)} />
      ))}
    </MemoryRouter>
  );
}

/** Opens a table whose requests stay pending until the test completes them. */
function openTable(asins: string[], sweep?: string[]) {
  const open: { name: string; asins: string[]; end: PromiseWithResolvers<EligibilityCheckResult> }[] = [];
  const sent: string[] = [];
  const ask = (name: string, asins: string[]) => {
    const end = Promise.withResolvers<EligibilityCheckResult>();
    open.push({ name, asins, end });
    sent.push(`${name} ${asins.length}`);
    return end.promise;
  };
  const onError = vi.fn();
  let elig!: EligibilityCellsHandle;
  const api: EligibilityCellsApi = {
    stored: (it) => ask("stored", it),
    check: (it, fresh) => ask(fresh ? "fresh" : "live", it),
  };
  const onDrawn = (handle: EligibilityCellsHandle) => {
    elig = handle;
  };
  const { unmount } = render(<Table asins={asins} options={{ api, onError, sweep }} onDrawn={onDrawn} />, {
    wrapper: StrictMode,
  });

  return {
    sent,
    onError,
    unmount,
    elig: () => elig,
    status: (n: number) => elig.cell(asins[n]!).status,
    async scrollTo(from: number, to: number) {
      const inView = [...document.querySelectorAll("[data-eligibility-asin]")].slice(from, to);
      act(() => {
        for (const target of inView) watched.get(target)?.([{ target, isIntersecting: true }]);
      });
      await pass();
    },
    async answer(name: string, state: EligibilityState | "failure", amazon_connected = true) {
      const [{ asins, end }] = open.splice(
        open.findIndex((it) => it.name === name),
        1,
      ) as [(typeof open)[0]];
      if (state === "failure") end.reject(new Error("Down"));
      else {
        const items = asins.map((asin) => ({
          asin,
          state,
          reason: null,
          approval_url: null,
          checked_at: null,
        }));
        end.resolve({ items, amazon_connected, reason: null });
      }
      await pass();
    },
  };
}

test("loads the stored answers for visible rows, and then checks the others in chunks", async () => {
  const asins = asinsOf(200);
  const table = openTable([asins[0]!.toLowerCase(), ...asins]);
  await pass();
  expect(table.sent).toEqual([]);

  await table.scrollTo(0, 131);
  expect(table.sent).toEqual(["stored 100", "stored 30"]);
  await table.answer("stored", "eligible");
  await table.answer("stored", "not_checked");
  expect(table.sent.slice(2)).toEqual(["live 25"]);
  expect([0, 130, 131].map(table.status)).toEqual(["eligible", "checking", "loading"]);
  expect(screen.getByText("Checking eligibility (30)…").closest("button")?.disabled).toBe(true);

  await table.answer("live", "failure");
  await table.answer("live", "not_eligible");
  await table.scrollTo(0, 131);
  expect(table.sent.slice(2)).toEqual(["live 25", "live 5"]);
  expect([101, 130, 131].map((n) => eligibilityCsvPair(table.elig().cell(asins[n - 1]!)))).toEqual([
    ["Unknown", "Couldn't check eligibility; recheck to try again"],
    ["Not eligible", ""],
    ["Not checked", ""],
  ]);
  expect(table.onError).toHaveBeenCalledOnce();
});

test.each(["not_checked", "not_eligible", "failure"] as const)(
  "keeps Amazon's latest answer if a stored one arrives later: %s",
  async (late) => {
    const table = openTable(asinsOf(1));
    await table.scrollTo(0, 1);
    fireEvent.click(screen.getByText("Recheck all shown"));
    await table.answer("fresh", "eligible");
    await table.answer("stored", late);
    expect(table.status(0)).toBe("eligible");

    fireEvent.click(screen.getByText("Recheck all shown"));
    await table.answer("fresh", "failure");
    expect(table.status(0)).toBe("eligible");
  },
);

test("sends no more requests if Amazon isn't connected", async () => {
  const table = openTable(asinsOf(2));
  await table.scrollTo(0, 1);
  await table.answer("stored", "not_checked", false);
  await table.scrollTo(1, 2);
  await act(() => table.elig().recheck());
  expect(table.sent).toEqual(["stored 1"]);
  expect(screen.getAllByText("Amazon not connected")).toHaveLength(2);
  expect(screen.getByRole("link", { name: "Connect Amazon" }).getAttribute("href")).toBe("/integrations");
});

test("a sweep loads all stored answers, and checks products until it reaches its cap", async () => {
  const table = openTable([], asinsOf(270));
  await pass();
  expect(table.sent).toEqual(["stored 100", "stored 100", "stored 70"]);
  for (let n = 0; n < 3; n++) await table.answer("stored", "not_checked");
  expect(table.elig()).toMatchObject({ checkingCount: 250, sweep: { remaining: 0 } });
  for (let n = 0; n < 10; n++) await table.answer("live", "eligible");
  expect(table.elig().sweep).toMatchObject({ total: 270, answered: 250, remaining: 20, done: false });

  act(() => table.elig().sweep?.checkRest());
  await pass();
  await table.answer("live", "eligible");
  expect(table.elig().sweep).toMatchObject({ answered: 270, remaining: 0, done: true });
});

test("continues to check after the table closes, until an error occurs or the user switches workspaces", async () => {
  const left = openTable(asinsOf(80));
  act(() => void left.elig().recheck());
  left.unmount();
  await left.answer("fresh", "eligible");
  await left.answer("fresh", "failure");
  expect(left.sent).toEqual(["fresh 25", "fresh 25"]);

  const switched = openTable(asinsOf(80));
  act(() => void switched.elig().recheck());
  await switched.answer("fresh", "eligible");
  act(() => chooseWorkspace("another"));
  await switched.answer("fresh", "failure");
  expect(switched.sent).toEqual(["fresh 25", "fresh 25"]);
  expect(switched.status(0)).toBe("loading");
  expect(switched.onError).not.toHaveBeenCalled();
});
