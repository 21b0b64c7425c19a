/*
 * Drives a MainWindow through a fake shell that records listeners and sent payloads, so that the
 * tests can play the part of the page. Firing a recorded event by name changes whether navigation
 * is sent at once or queued, and the payloads show what got through and in which order.
 */
import { beforeEach, expect, test } from "vitest";
import { zanquillBridge } from "../bridge/bridge.ts";
import { WindowAppearance } from "./appearance.ts";
import { MainWindow } from "./window.ts";

let window: MainWindow;
let listeners: Record<string, () => void>;
let sentPayloads: unknown[];

beforeEach(() => {
  listeners = {};
  sentPayloads = [];
  // The window and its contents share this function, so the event names must differ between them:
  // a second listener for a name would replace the first.
  const on = (event: string, listener: () => void) => {
    listeners[event] = listener;
  };
  const contents = {
    on,
    loadURL() {},
    reload() {},
    send: (_channel: string, payload: unknown) => sentPayloads.push(payload),
  };
  window = new MainWindow({
    shell: { createWindow: () => ({ contents, on, show() {} }) } as never,
    title: "Zanquill",
    url: "app://zanquill/",
    bridge: zanquillBridge,
    isDev: false,
    appearance: new WindowAppearance("/dev/null/appearance.json"),
    inflight: new Map(),
  });
});

const navigateTo = (...paths: string[]) => {
  for (const path of paths) window.navigate({ path });
};

test("navigates when the page has loaded, in the requested order", () => {
  navigateTo("/leads");
  window.open();
  navigateTo("/alerts");
  expect(sentPayloads).toEqual([]);
  listeners["did-finish-load"]!();
  navigateTo("/saved");
  expect(sentPayloads).toEqual([{ path: "/leads" }, { path: "/alerts" }, { path: "/saved" }]);

  // The next document hasn't finished loading, so this message stays in the queue and the count
  // remains three.
  listeners["did-navigate"]!();
  navigateTo("/reviews");
  expect(sentPayloads).toHaveLength(3);
});

test("still navigates after unsaved work has prevented a reload", () => {
  window.open();
  listeners["did-finish-load"]!();
  window.reload();
  navigateTo("/leads");
  expect(sentPayloads).toEqual([]);
  listeners["unload-prevented"]!();
  expect(sentPayloads).toEqual([{ path: "/leads" }]);
});
