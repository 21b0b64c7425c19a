/*
 * Tests the eligibility hook, the cells and the recheck bar together, with a fake API that answers
 * only when a test tells it to. Each test opens a table, makes rows visible through a fake
 * IntersectionObserver or starts a sweep or recheck, and then answers the pending requests one at
 * a time, so it controls the order of the responses. Time is faked too, so delayed work runs only
 * when a test advances it.
 */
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

/**
 * Links each observed element to the callback of the observer that watches it, so `scrollTo` can
 * report a row as visible. All fake observers share this map.
 */
const callbackByElement = new Map<Element, (entries: object[]) => void>();

class FakeObserver {
  constructor(callback: (entries: object[]) => void) {
    this.observe = (element) => callbackByElement.set(element, callback);
  }
  observe: (element: Element) => void;
  unobserve = (element: Element) => callbackByElement.delete(element);
  disconnect = () => callbackByElement.clear();
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("IntersectionObserver", FakeObserver);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const createAsins = (count: number) =>
  Array.from({ length: count }, (_, n) => `B0${String(n).padStart(8, "0")}`);
/**
 * The async variant also lets promise callbacks run between timers, and `act` applies the React
 * updates that they cause before the test goes on.
 */
const advanceTime = (ms = 200) => act(() => vi.advanceTimersByTimeAsync(ms));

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
  const pendingRequests: {
    name: string;
    asins: string[];
    deferred: PromiseWithResolvers<EligibilityCheckResult>;
  }[] = [];
  const sent: string[] = [];
  const sendRequest = (name: string, asins: string[]) => {
    const deferred = Promise.withResolvers<EligibilityCheckResult>();
    pendingRequests.push({ name, asins, deferred });
    sent.push(`${name} ${asins.length}`);
    return deferred.promise;
  };
  const onError = vi.fn();
  // The first render assigns this before `render` returns. Later renders replace it, so tests read
  // it through `getHandle` instead of keeping a copy.
  let elig!: EligibilityCellsHandle;
  const api: EligibilityCellsApi = {
    stored: (it) => sendRequest("stored", it),
    check: (it, fresh) => sendRequest(fresh ? "fresh" : "live", it),
  };
  const onDrawn = (handle: EligibilityCellsHandle) => {
    elig = handle;
  };
  // Strict Mode mounts effects twice in development, so the exact request lists in the tests also
  // prove that the second mount repeats no request.
  const { unmount } = render(<Table asins={asins} options={{ api, onError, sweep }} onDrawn={onDrawn} />, {
    wrapper: StrictMode,
  });

  return {
    sent,
    onError,
    unmount,
    getHandle: () => elig,
    getStatus: (n: number) => elig.cell(asins[n]!).status,
    async scrollTo(from: number, to: number) {
      // Rows come in document order, so the arguments are row indexes and `to` is exclusive: (1,
      // 2) shows only the second row.
      const visibleElements = [...document.querySelectorAll("[data-eligibility-asin]")].slice(from, to);
      act(() => {
        for (const target of visibleElements)
          callbackByElement.get(target)?.([{ target, isIntersecting: true }]);
      });
      await advanceTime();
    },
    async respond(name: string, state: EligibilityState | "failure", amazon_connected = true) {
      // Takes the oldest pending request with this name, so repeated calls answer the chunks in
      // the order they were sent. One must be pending.
      const [{ asins, deferred }] = pendingRequests.splice(
        pendingRequests.findIndex((it) => it.name === name),
        1,
      ) as [(typeof pendingRequests)[0]];
      if (state === "failure") deferred.reject(new Error("Down"));
      else {
        const items = asins.map((asin) => ({
          asin,
          state,
          reason: null,
          approval_url: null,
          checked_at: null,
        }));
        deferred.resolve({ items, amazon_connected, reason: null });
      }
      await advanceTime();
    },
  };
}

test("loads the stored answers for visible rows, and then checks the others in chunks", async () => {
  const asins = createAsins(200);
  // The first two rows are the same product in different case, so 131 visible rows are 130
  // products: one stored request for 100 and one for 30.
  const table = openTable([asins[0]!.toLowerCase(), ...asins]);
  await advanceTime();
  expect(table.sent).toEqual([]);

  await table.scrollTo(0, 131);
  expect(table.sent).toEqual(["stored 100", "stored 30"]);
  await table.respond("stored", "eligible");
  await table.respond("stored", "not_checked");
  // Only the 30 products without a stored answer go to Amazon, in chunks of 25 and 5. The second
  // chunk waits for the first.
  expect(table.sent.slice(2)).toEqual(["live 25"]);
  expect([0, 130, 131].map(table.getStatus)).toEqual(["eligible", "checking", "loading"]);
  expect(screen.getByText("Checking eligibility (30)…").closest("button")?.disabled).toBe(true);

  // The failure affects only its own 25 products. The next chunk is still sent, and scrolling over
  // the rows again doesn't retry the failed ones.
  await table.respond("live", "failure");
  await table.respond("live", "not_eligible");
  await table.scrollTo(0, 131);
  expect(table.sent.slice(2)).toEqual(["live 25", "live 5"]);
  // These are a product from the failed chunk, one from the answered chunk, and the first one that
  // was never visible.
  expect([101, 130, 131].map((n) => eligibilityCsvPair(table.getHandle().cell(asins[n - 1]!)))).toEqual([
    ["Unknown", "Couldn't check eligibility; recheck to try again"],
    ["Not eligible", ""],
    ["Not checked", ""],
  ]);
  expect(table.onError).toHaveBeenCalledOnce();
});

test.each(["not_checked", "not_eligible", "failure"] as const)(
  "keeps Amazon's latest answer if a stored one arrives later: %s",
  async (storedResponse) => {
    const table = openTable(createAsins(1));
    await table.scrollTo(0, 1);
    fireEvent.click(screen.getByText("Recheck all shown"));
    // Amazon answers while the stored request is still pending, so the later stored response, even
    // a failure, must not replace that answer.
    await table.respond("fresh", "eligible");
    await table.respond("stored", storedResponse);
    expect(table.getStatus(0)).toBe("eligible");

    fireEvent.click(screen.getByText("Recheck all shown"));
    // A failed recheck also keeps the last known answer.
    await table.respond("fresh", "failure");
    expect(table.getStatus(0)).toBe("eligible");
  },
);

test("sends no more requests if Amazon isn't connected", async () => {
  const table = openTable(createAsins(2));
  await table.scrollTo(0, 1);
  await table.respond("stored", "not_checked", false);
  // One response with `amazon_connected` false blocks the whole table: neither a newly visible row
  // nor a manual recheck sends a request.
  await table.scrollTo(1, 2);
  await act(() => table.getHandle().recheck());
  expect(table.sent).toEqual(["stored 1"]);
  expect(screen.getAllByText("Amazon not connected")).toHaveLength(2);
  expect(screen.getByRole("link", { name: "Connect Amazon" }).getAttribute("href")).toBe("/integrations");
});

test("a sweep loads all stored answers, and checks products until it reaches its cap", async () => {
  const table = openTable([], createAsins(270));
  await advanceTime();
  expect(table.sent).toEqual(["stored 100", "stored 100", "stored 70"]);
  for (let n = 0; n < 3; n++) await table.respond("stored", "not_checked");
  // With the default cap of 250, 250 of the 270 products are being checked. `remaining` is 0 at
  // this point, and shows the other 20 once those are answered.
  expect(table.getHandle()).toMatchObject({ checkingCount: 250, sweep: { remaining: 0 } });
  for (let n = 0; n < 10; n++) await table.respond("live", "eligible");
  expect(table.getHandle().sweep).toMatchObject({ total: 270, answered: 250, remaining: 20, done: false });

  act(() => table.getHandle().sweep?.checkRest());
  await advanceTime();
  await table.respond("live", "eligible");
  expect(table.getHandle().sweep).toMatchObject({ answered: 270, remaining: 0, done: true });
});

test("continues to check after the table closes, until an error occurs or the user switches workspaces", async () => {
  const closedTable = openTable(createAsins(80));
  // `void` keeps `act` from waiting for the recheck, which can't finish before the test answers
  // its requests.
  act(() => void closedTable.getHandle().recheck());
  closedTable.unmount();
  await closedTable.respond("fresh", "eligible");
  // 80 products would need four chunks, so two entries in `sent` show that the failure stopped the
  // rest.
  await closedTable.respond("fresh", "failure");
  expect(closedTable.sent).toEqual(["fresh 25", "fresh 25"]);

  const otherTable = openTable(createAsins(80));
  act(() => void otherTable.getHandle().recheck());
  await otherTable.respond("fresh", "eligible");
  act(() => chooseWorkspace("another"));
  await otherTable.respond("fresh", "failure");
  expect(otherTable.sent).toEqual(["fresh 25", "fresh 25"]);
  // The new session generation gets an empty store, so the old answer is gone, and the failure of
  // the old request isn't reported.
  expect(otherTable.getStatus(0)).toBe("loading");
  expect(otherTable.onError).not.toHaveBeenCalled();
});
