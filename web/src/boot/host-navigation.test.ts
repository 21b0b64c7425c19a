import { afterEach, expect, test, vi } from "vitest";
import { leaveQuestion } from "#core/session/leaving.ts";
import type { NavigateMessage } from "#shared/ipc.ts";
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

afterEach(() => {
  toast.mockClear();
  opened.length = 0;
  document.body.replaceChildren();
});

test("opens the page immediately, with its query", () => {
  ask({ path: "/research", query: { q: "tea & cups" } });
  expect(opened).toEqual(["/research?q=tea+%26+cups"]);
});

test("opens a page even while the dialog about unsaved work is open", () => {
  document.body.innerHTML = '<div role="dialog" data-state="open"></div>';
  leaveQuestion.set({ text: "", answer() {} });
  ask({ path: "/leads" });
  leaveQuestion.set(null);
  expect(opened).toEqual(["/leads"]);
});

test("waits until the open dialog is closed, and then opens the last requested page", async () => {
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
