/*
 * Tests how page requests from the host turn into addresses, and how an open dialog holds them
 * back. A stubbed bridge hands over the registered listener, which the tests call as the host
 * would, while one subscription records addresses for all tests.
 */
import { afterEach, expect, test, vi } from "vitest";
import { leavePrompt } from "#core/session/leaving.ts";
import type { NavigateMessage } from "#shared/ipc.ts";
import { followHostNavigation } from "./host-navigation.ts";

const toast = vi.hoisted(() => vi.fn());
vi.mock("sonner", () => ({ toast }));

let requestPage: (message: NavigateMessage) => void;
vi.stubGlobal("zanquill", {
  app: {
    onNavigate: (listener: typeof requestPage) => {
      requestPage = listener;
      return () => {};
    },
  },
});

const openedAddresses: string[] = [];
const stop = followHostNavigation((address) => openedAddresses.push(address));

afterEach(() => {
  toast.mockClear();
  // Emptied in place, because the subscription keeps pushing to this same array.
  openedAddresses.length = 0;
  document.body.replaceChildren();
});

test("opens the page immediately, with its query", () => {
  requestPage({ path: "/research", query: { q: "tea & cups" } });
  expect(openedAddresses).toEqual(["/research?q=tea+%26+cups"]);
});

test("opens a page even while the dialog about unsaved work is open", () => {
  document.body.innerHTML = '<div role="dialog" data-state="open"></div>';
  leavePrompt.set({ text: "", answer() {} });
  requestPage({ path: "/leads" });
  leavePrompt.set(null);
  expect(openedAddresses).toEqual(["/leads"]);
});

test("waits until the open dialog is closed, and then opens the last requested page", async () => {
  document.body.innerHTML = '<div role="dialog" data-state="open"></div>';
  requestPage({ path: "/leads" });
  requestPage({ path: "/settings" });
  // An unrelated change wakes the observer while the dialog is still open, and must not open the
  // page.
  document.body.append(document.createElement("p"));
  await expect.poll(() => toast.mock.calls.length).toBe(2);
  // Both toasts share one id, so the second replaces the first instead of stacking up.
  expect(new Set(toast.mock.calls.map(([, options]) => options.id)).size).toBe(1);
  expect(openedAddresses).toEqual([]);

  document.querySelector("[role=dialog]")!.setAttribute("data-state", "closed");
  await expect.poll(() => openedAddresses).toEqual(["/settings"]);
  stop();
});
