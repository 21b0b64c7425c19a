/*
 * Exercises the session code as a whole: host states go into the session store, `AuthProvider` and
 * the guard react to them, and requests for the user's record reach a fake service that logs them.
 * Tests push states with `acceptHostState`, render a small page through `open`, and then check the
 * address, the rendered workspace name, the log or the query cache. The store, the log and the set
 * of refused workspaces are shared, so they are reset before each test.
 */
import { QueryClientProvider } from "@tanstack/react-query";
import { act, render, screen } from "@testing-library/react";
import { StrictMode } from "react";
import { createBrowserRouter, Outlet, RouterProvider } from "react-router";
import { beforeEach, expect, test, vi } from "vitest";
import { ApiError, type ApiFetchInit, setApiFetch } from "#core/api/client.ts";
import type { MeRecord } from "#core/api/records/account.ts";
import { useAutoRefetch } from "#core/page/recovery.ts";
import type { AuthState, SessionEndReason } from "#shared/ipc.ts";
import { createTestService } from "#testing/test-service.ts";
import { AuthProvider, useAuth, useSignedInGuard } from "./desktop-auth-context.tsx";
import { createQueryClient } from "./query-client.ts";
import { acceptHostState, chooseWorkspace, getActiveWorkspaceId, sessionStore } from "./session-store.ts";

/**
 * Isn't reset between tests, so a state that is created later always counts as newer. Tests must
 * therefore create states in the order in which the host would report them.
 */
let generation = 0;
const createHostState = (signedIn: boolean, endReason: SessionEndReason | null = null): AuthState => ({
  signedIn,
  mode: signedIn ? "oidc" : null,
  email: signedIn ? "ada@example.com" : null,
  name: null,
  expiresAt: null,
  endReason,
  generation: ++generation,
});

/**
 * Loaded once and used as templates, so that `respond` only has to override the fields that the
 * tests look at.
 */
const { callService } = createTestService({});
const records = {
  config: await callService<object>("GET /auth/config"),
  me: await callService<MeRecord>("GET /me"),
};

/** The workspaces that the service refuses. */
const closedWorkspaces = new Set<string>();
/**
 * The workspace is undefined if the request had no workspace header.
 */
const requests: [path: string, workspace: string | undefined][] = [];
/**
 * Returns the requested workspace as the organization's name, or "own" without one, so the text on
 * the page reveals which workspace the record was loaded for. `organization_id` keeps the
 * template's value.
 */
const respond = async (url: string, { headers }: ApiFetchInit) => {
  const path = new URL(url).pathname.replace("/api/v1", "");
  const workspace = headers["X-Organization-Id"];
  requests.push([path, workspace]);
  if (path !== "/me") return Response.json({ ...records.config, auth_mode: "oidc" });
  return workspace && closedWorkspaces.has(workspace)
    ? Response.json({ detail: "Not a member" }, { status: 403 })
    : Response.json({ ...records.me, user_id: "u1", organization_name: workspace ?? "own" });
};

/**
 * Reassigned whenever `Page` renders, so tests call the actions of the latest render.
 */
let auth: ReturnType<typeof useAuth>;

function Page() {
  auth = useAuth();
  // Covers outages, which the provider's own refetch interval leaves out.
  useAutoRefetch();
  return useSignedInGuard() ? <p>{auth.me?.organization_name ?? "loading"}</p> : <p>closed</p>;
}

function open(address: string) {
  const cache = createQueryClient();
  const root = (
    <QueryClientProvider client={cache}>
      <AuthProvider>
        <Outlet />
      </AuthProvider>
    </QueryClientProvider>
  );
  const children = [
    { path: "/login", element: <p>sign-in page</p> },
    { path: "*", element: <Page /> },
  ];
  // Must come before the router is created, because the router reads its first location from the
  // browser's URL.
  history.replaceState(null, "", address);
  const router = createBrowserRouter([{ element: root, children }]);
  render(
    <StrictMode>
      <RouterProvider router={router} />
    </StrictMode>,
  );
  // `address` is a function because the URL changes after `open` has returned.
  return { cache, router, address: () => location.pathname + location.search };
}

beforeEach(() => {
  closedWorkspaces.clear();
  requests.length = 0;
  sessionStore.set({ authState: null, workspaceId: null, generation: 0 });
  setApiFetch(respond);
});

test("an older state of the host never replaces a newer one", () => {
  // The array is evaluated from left to right, so `older` gets the lower generation.
  const [older, newer] = [createHostState(true), createHostState(false, "expired")];
  acceptHostState(newer);
  expect(acceptHostState(older)).toBe(false);
  // A state with the same generation is still accepted. The store's own generation stays at 1,
  // because only the reason has changed.
  expect(acceptHostState({ ...newer, endReason: "mfa" })).toBe(true);
  expect(sessionStore.get()).toMatchObject({ authState: { endReason: "mfa" }, generation: 1 });
});

test.each<[SessionEndReason | null, boolean, string]>([
  ["expired", true, "/login?expired=1&next=%2Fleads%3Fstage%3Dnew"],
  ["mfa", true, "/login?reason=mfa&next=%2Fleads%3Fstage%3Dnew"],
  ["unauthorized", true, "/login?next=%2Fleads%3Fstage%3Dnew"],
  ["signout", true, "/leads?stage=new"],
  ["signout", false, "/login?next=%2Fleads%3Fstage%3Dnew"],
  [null, false, "/login?next=%2Fleads%3Fstage%3Dnew"],
])(
  "if the session ends with %s (while the page is open: %s), the user is sent to %s",
  async (reason, seen, to) => {
    // Without this, the store holds no host state when the page opens, so the guard waits and has
    // never seen a user. That is why "signout" redirects only in the unseen case: after a sign-out
    // on the page, `signOut` itself navigates.
    if (seen) acceptHostState(createHostState(true));
    const { address } = open("/leads?stage=new");
    await act(async () => void acceptHostState(createHostState(false, reason)));
    expect(address()).toBe(to);
  },
);

test("if a page is opened just as the session ends, signing in leads back to it", async () => {
  const { router, address } = open("/");
  // Both happen in one `act`, so the guard has to take the address from the browser's URL. The
  // page was opened at "/", which would add no `next` at all.
  await act(async () => {
    router.navigate("/leads");
    acceptHostState(createHostState(false));
  });
  expect(address()).toBe("/login?next=%2Fleads");
});

test("a page that is opened during the redirect to the sign-in page also opens after signing in", async () => {
  const { router, address } = open("/");
  // Reacts only to the first change, the redirect. Without `stop`, the navigation to "/leads"
  // would trigger another one. That navigation changes the location key, which makes the guard
  // redirect a second time.
  const stop = router.subscribe(() => {
    stop();
    queueMicrotask(() => router.navigate("/leads"));
  });
  await act(async () => void acceptHostState(createHostState(false)));
  expect(address()).toBe("/login?next=%2Fleads");
});

test("signing out opens the sign-in page, even if the service is slow or doesn't respond", async () => {
  for (const signOut of [
    () => {
      // The host reports the end of the session, but its promise never settles. `signOut` finishes
      // only because it also waits for the store to change.
      acceptHostState(createHostState(false, "signout"));
      return new Promise<void>(() => {});
    },
    () => Promise.reject(new Error("no answer")),
  ]) {
    vi.stubGlobal("zanquill", { auth: { signOut, state: async () => createHostState(true) } });
    acceptHostState(createHostState(true));
    const { address } = open("/leads");
    // In the second case `signOut` still rejects after it has navigated, so the error is swallowed
    // here.
    await act(() => auth.signOut().catch(() => {}));
    expect(address()).toBe("/login");
  }
});

test("forgets a stored workspace that refuses the user, and requests the user's record again", async () => {
  closedWorkspaces.add("old");
  acceptHostState(createHostState(true));
  chooseWorkspace("old");
  open("/leads");
  await screen.findByText("own");
  // The refused request clears the workspace, which changes the query key, so the second request
  // is sent without the header.
  expect(requests.filter(([path]) => path === "/me")).toEqual([
    ["/me", "old"],
    ["/me", undefined],
  ]);
});

test("every user returns to the workspace that they last used on this computer", async () => {
  const createOtherUserState = () => ({ ...createHostState(true), email: "bob@example.com" });
  acceptHostState(createHostState(true));
  const { generation } = sessionStore.get();
  open("/leads");
  await screen.findByText("own");
  // A new name for the same user must not count as a new session, which would clear the cache and
  // load the record again.
  await act(async () => void acceptHostState({ ...sessionStore.get().authState!, name: "Ada" }));
  expect(sessionStore.get().generation).toBe(generation);
  expect(requests.filter(([path]) => path === "/me")).toHaveLength(1);
  await act(async () => {
    acceptHostState(createOtherUserState());
    chooseWorkspace("theirs");
  });

  // A fresh copy of the module has nothing in memory, so the workspaces below must come from what
  // the first copy stored. The first user never chose one; theirs was pinned when the record
  // loaded.
  vi.resetModules();
  const restarted = await import("./session-store.ts");
  for (const [person, workspace] of [
    [createHostState(true), records.me.organization_id],
    [createOtherUserState(), "theirs"],
    [{ ...createHostState(true), email: "new@example.com" }, null],
  ] as const) {
    restarted.acceptHostState(person);
    expect(restarted.getActiveWorkspaceId()).toBe(workspace);
  }
});

test.each([
  ["ada@example.com", "old"],
  [null, "old"],
  ["bob@example.com", null],
])(
  "after an update, the workspace that an earlier version stored for %s is still used: %s",
  (chooser, workspace) => {
    localStorage.setItem("zq.desktop.org.v1", "old");
    if (chooser) localStorage.setItem("zq.desktop.org-chooser.v1", chooser);
    acceptHostState(createHostState(true));
    expect(getActiveWorkspaceId()).toBe(workspace);
    chooseWorkspace("new");
    // Accepting a newer state must not bring the old entry back.
    acceptHostState(createHostState(true));
    expect(getActiveWorkspaceId()).toBe("new");
  },
);

test("a record that couldn't be loaded offline loads once there is a network", async () => {
  // Has to precede rendering, so that the timers for retries and refetches are fake too.
  vi.useFakeTimers();
  setApiFetch(() => Promise.reject(new Error("offline")));
  acceptHostState(createHostState(true));
  open("/leads");
  await act(() => vi.advanceTimersByTimeAsync(5000));
  expect(auth.meError).toMatchObject({ kind: "network" });
  setApiFetch(respond);
  await act(() => vi.advanceTimersByTimeAsync(10_000));
  vi.useRealTimers();
  screen.getByText("own");
});

test("switching the workspace clears the cache, except for the sign-in settings", async () => {
  acceptHostState(createHostState(true));
  const { cache } = open("/leads");
  await screen.findByText("own");
  // Stands for any data of the old workspace. Only keys that start with "auth" survive the switch.
  cache.setQueryData(["leads", "amazon", {}], "of the last one");
  await act(() => auth.setOrganization("next"));
  expect(cache.getQueryData(["leads", "amazon", {}])).toBeUndefined();
  expect(cache.getQueryData(["auth", "config"])).toBeDefined();
  await screen.findByText("next");
});

test("after a forbidden request, the page checks whether the user was removed from the workspace", async () => {
  acceptHostState(createHostState(true));
  chooseWorkspace("team");
  const { cache } = open("/leads");
  await screen.findByText("team");
  // Refused only after the record has loaded, as if the user were removed while the page is open.
  closedWorkspaces.add("team");
  const queryFn = () => Promise.reject(new ApiError("forbidden", 403, "Not a member"));
  // `prefetchQuery` doesn't throw when the query fails, so the error only reaches the cache.
  await act(() => cache.prefetchQuery({ queryKey: ["leads"], queryFn }));
  await screen.findByText("own");
});
