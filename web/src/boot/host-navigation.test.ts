import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { leaveQuestion } from "#core/session/leaving.ts";
import { sessionStore } from "#core/session/session-store.ts";
import type { AuthState, NavigateMessage } from "#shared/ipc.ts";
import { followHostNavigation } from "./host-navigation.ts";

const toast = vi.hoisted(() => vi.fn());
vi.mock("sonner", () => ({ toast }));

let ask: (message: NavigateMessage) => void;
vi.stubGlobal("zanquill", {
  app: {
    onNavigate: (listener: typeof ask) => {
      ask = listener;
      return () => {};
    },
  },
});

const opened: string[] = [];
const stop = followHostNavigation((address) => opened.push(address));

const seat = { email: "ana@example.com", workspaceId: "w1" };
beforeEach(() => {
  const host = { signedIn: true, email: seat.email } as AuthState;
  sessionStore.set({ ...sessionStore.get(), host, workspaceId: seat.workspaceId });
});
afterEach(() => {
  toast.mockClear();
  opened.length = 0;
  document.body.replaceChildren();
});

test("opens the page at once, with its query", () => {
  ask({ path: "/research", query: { q: "tea & cups" } });
  expect(opened).toEqual(["/research?q=tea+%26+cups"]);
});

test.each([
  ["opens its page", seat, ["/inventory"], []],
  ["only says so to another person", { ...seat, email: "ben@example.com" }, [], [/another workspace/]],
  ["only says so in another workspace", { ...seat, workspaceId: "w2" }, [], [/another workspace/]],
])("a click on a notification %s", async (_, seat, pages, said) => {
  ask({ path: "/inventory", seat });
  await expect
    .poll(() => toast.mock.calls.map(([text]) => text))
    .toEqual(said.map((words) => expect.stringMatching(words)));
  expect(opened).toEqual(pages);
});

test("a notification's page opens in a window that doesn't know yet whose it is", async () => {
  const known = sessionStore.get();
  sessionStore.set({ ...known, host: null, workspaceId: null });
  ask({ path: "/inventory", seat });
  sessionStore.set({ ...known, workspaceId: null });
  await new Promise((resolve) => setTimeout(resolve));
  sessionStore.set(known);
  await expect.poll(() => opened).toEqual(["/inventory"]);
  expect(toast).not.toHaveBeenCalled();
});

test("a notification's page waits for its reader to sign in again, and for nobody else", async () => {
  const known = sessionStore.get();
  const signedOut = { signedIn: false, email: null } as AuthState;
  for (const email of [seat.email, "ben@example.com"]) {
    sessionStore.set({ ...known, host: signedOut });
    ask({ path: "/inventory", seat });
    await new Promise((resolve) => setTimeout(resolve));
    expect(toast).not.toHaveBeenCalled();
    sessionStore.set({ ...known, host: { signedIn: true, email } as AuthState });
    await expect.poll(() => opened).toEqual(["/inventory"]);
  }
  await expect.poll(() => toast.mock.calls.length).toBe(1);
});

test("waits for no answer about unsaved work, which would only be asked for again", () => {
  document.body.innerHTML = '<div role="dialog" data-state="open"></div>';
  leaveQuestion.set({ text: "", answer() {} });
  ask({ path: "/leads" });
  leaveQuestion.set(null);
  expect(opened).toEqual(["/leads"]);
});

test("holds the last request until the open dialog is closed", async () => {
  document.body.innerHTML = '<div role="dialog" data-state="open"></div>';
  ask({ path: "/leads" });
  ask({ path: "/settings" });
  document.body.append(document.createElement("p"));
  await expect.poll(() => toast.mock.calls.length).toBe(2);
  expect(new Set(toast.mock.calls.map(([, options]) => options.id)).size).toBe(1);
  expect(opened).toEqual([]);

  document.querySelector("[role=dialog]")!.setAttribute("data-state", "closed");
  await expect.poll(() => opened).toEqual(["/settings"]);
  stop();
});
