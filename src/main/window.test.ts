import { beforeEach, expect, test } from "vitest";
import { zanquillBridge } from "../bridge/bridge.ts";
import { WindowAppearance } from "./appearance.ts";
import { MainWindow } from "./window.ts";

let window: MainWindow;
let happen: Record<string, () => void>;
let heard: unknown[];

beforeEach(() => {
  happen = {};
  heard = [];
  const on = (event: string, listener: () => void) => {
    happen[event] = listener;
  };
  const contents = {
    on,
    loadURL() {},
    reload() {},
    send: (_channel: string, payload: unknown) => heard.push(payload),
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

const go = (...paths: string[]) => {
  for (const path of paths) window.navigate({ path });
};

test("navigates when the page has loaded, in the requested order", () => {
  go("/leads");
  window.open();
  go("/alerts");
  expect(heard).toEqual([]);
  happen["did-finish-load"]!();
  go("/saved");
  expect(heard).toEqual([{ path: "/leads" }, { path: "/alerts" }, { path: "/saved" }]);

  happen["did-navigate"]!();
  go("/reviews");
  expect(heard).toHaveLength(3);
});

test("still navigates after unsaved work has prevented a reload", () => {
  window.open();
  happen["did-finish-load"]!();
  window.reload();
  go("/leads");
  expect(heard).toEqual([]);
  happen["unload-prevented"]!();
  expect(heard).toEqual([{ path: "/leads" }]);
});
