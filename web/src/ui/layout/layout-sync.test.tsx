/*
 * Runs `LayoutSync` against a mocked `putInterface` and the real layout store. Tests feed it
 * server states through the user's record, make local choices with `chooseLayout`, then check what
 * was sent and what the store holds. Times are milliseconds since the epoch, turned into ISO
 * strings by `at`, and the clock stands at 1000 unless a test moves it.
 */
import { QueryClient, QueryClientProvider } from "@tanstack/react-query";
import { act, render, waitFor } from "@testing-library/react";
import { MemoryRouter, useNavigate } from "react-router";
import { beforeEach, expect, test, vi } from "vitest";
import { endpoints } from "#core/api/endpoints.ts";
import type { InterfacePreference, MeRecord } from "#core/api/records/account.ts";
import { AuthContext, type AuthContextValue } from "#core/session/desktop-auth-context.tsx";
import { LayoutSync } from "./layout-sync.tsx";
import { applyLayoutRecord, chooseLayout, readLayoutRecord } from "./store.ts";

const putInterface = vi.spyOn(endpoints, "putInterface");
const at = (ms: number) => new Date(ms).toISOString();

let navigate: ReturnType<typeof useNavigate>;
/**
 * Hands the router's `navigate` to the tests, since the hook only works inside the router.
 */
function Pages() {
  navigate = useNavigate();
  return null;
}

/**
 * `reload` renders the same tree with a new record object, so `LayoutSync` stays mounted and keeps
 * its refs, as it would after a refetch.
 */
function renderSync(me: Partial<MeRecord>) {
  const cache = new QueryClient();
  const tree = (record: Partial<MeRecord>) => (
    <MemoryRouter>
      <QueryClientProvider client={cache}>
        <Pages />
        <AuthContext value={{ me: { user_id: "u1", organization_id: "o1", ...record } } as AuthContextValue}>
          <LayoutSync />
        </AuthContext>
      </QueryClientProvider>
    </MemoryRouter>
  );
  const { rerender } = render(tree(me));
  return { cache, reload: (record: Partial<MeRecord>) => rerender(tree(record)) };
}

// The store outlives each test, so every test starts from a synced "sleek" choice. Its time of 1
// is above 0, so it counts as a choice, but is older than the other times used here.
beforeEach(() => {
  putInterface.mockReset().mockImplementation(async (sent) => sent as InterfacePreference);
  vi.spyOn(Date, "now").mockReturnValue(1000);
  act(() => applyLayoutRecord({ layout: "sleek", changedAt: 1, synced: true }));
});

// The first sync after mounting adopts at once, without waiting for a page change.
test("adopts a newer choice from the server without sending anything", () => {
  renderSync({ ui_layout: "aura", ui_layout_changed_at: at(5000) });
  expect(readLayoutRecord()).toEqual({ layout: "aura", changedAt: 5000, synced: true });
  expect(putInterface).not.toHaveBeenCalled();
});

// A new query string leaves the pathname as it was, so it doesn't count as leaving the page. The
// postponed change must survive until "/leads" opens.
test("waits for the user to open another page before it adopts a change from another device", async () => {
  const { reload } = renderSync({ ui_layout: "sleek", ui_layout_changed_at: at(1) });
  reload({ ui_layout: "aura", ui_layout_changed_at: at(5000) });
  await act(async () => navigate("?tab=costs"));
  expect(readLayoutRecord()?.layout).toBe("sleek");
  await act(async () => navigate("/leads"));
  expect(readLayoutRecord()).toEqual({ layout: "aura", changedAt: 5000, synced: true });
});

// The clock says 1000 but the server's choice is from 2000, so 2001 is sent. The cached user
// record takes over the answer, while the notifications entry under the same "me" prefix has no
// `user_id` and stays as it is.
test("sends a new choice with a later time than the server's, even if the clocks differ", async () => {
  const { cache } = renderSync({ ui_layout: "sleek", ui_layout_changed_at: at(2000) });
  cache.setQueryData(["me", "a@b.c"], { user_id: "u1", organization_id: "o1", ui_layout: "sleek" });
  cache.setQueryData(["me", "notifications"], { email: true });
  act(() => chooseLayout("aura"));
  expect(putInterface.mock.calls).toEqual([[{ layout: "aura", changed_at: at(2001) }]]);
  await waitFor(() => expect(readLayoutRecord()).toEqual({ layout: "aura", changedAt: 2001, synced: true }));
  expect(cache.getQueryData(["me", "a@b.c"])).toMatchObject({
    ui_layout: "aura",
    ui_layout_changed_at: at(2001),
  });
  expect(cache.getQueryData(["me", "notifications"])).toEqual({ email: true });
});

// Both requests are in flight together. The answer for "aura" arrives after "sleek" was chosen and
// is dropped, so the record stays unsynced until the second answer.
test("a late response doesn't undo a newer choice", async () => {
  const responses: ((answer: InterfacePreference) => void)[] = [];
  putInterface.mockImplementation(() => new Promise((resolve) => responses.push(resolve)));
  renderSync({ ui_layout: "sleek", ui_layout_changed_at: at(1) });
  act(() => chooseLayout("aura"));
  vi.mocked(Date.now).mockReturnValue(2000);
  act(() => chooseLayout("sleek"));
  await act(async () => responses[0]!({ layout: "aura", changed_at: at(1000) }));
  expect(readLayoutRecord()).toEqual({ layout: "sleek", changedAt: 2000, synced: false });
  await act(async () => responses[1]!({ layout: "sleek", changed_at: at(2000) }));
  expect(readLayoutRecord()).toEqual({ layout: "sleek", changedAt: 2000, synced: true });
});

// Only the first request fails. The reloaded record has the same values but is a new object, which
// is enough to run the effect again.
test("retries a failed request when the user's record is loaded again", async () => {
  putInterface.mockRejectedValueOnce(new Error("offline"));
  const { reload } = renderSync({ ui_layout: null, ui_layout_changed_at: null });
  await act(async () => chooseLayout("aura"));
  expect(readLayoutRecord()?.synced).toBe(false);
  await act(async () => reload({ ui_layout: null, ui_layout_changed_at: null }));
  expect(readLayoutRecord()?.synced).toBe(true);
});

// Without `ui_layout` in the record, the decision is null and the effect stops early.
test("sends nothing to a service that doesn't store layouts", () => {
  renderSync({});
  act(() => chooseLayout("aura"));
  expect(putInterface).not.toHaveBeenCalled();
});
