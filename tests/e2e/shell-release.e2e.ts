import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { Requests } from "#shell/chromium/requests.ts";
import { Road } from "#shell/chromium/road.ts";
import { BrowserWindow } from "#shell/chromium/window.ts";
import { ensureBrowser } from "../../scripts/lib/browser.ts";
import { zanquillBridge } from "../../src/bridge/bridge.ts";
import { connect } from "./launch.ts";

const userData = mkdtempSync(join(tmpdir(), "zq-release-"));
const requests = new Requests();
requests.scheme = "app";
requests.schemeHandler = async () =>
  new Response('<input value="B0EXAMPLE1"><textarea></textarea>', {
    headers: { "content-type": "text/html" },
  });

const window = new BrowserWindow(
  {
    browser: {
      executable: ensureBrowser(),
      profile: join(userData, "browser"),
      headless: true,
      debuggable: true,
    },
    requests,
    road: new Road(requests),
    menu: { drawn: [{ label: "Help", items: [{ entry: 0, label: "About", keys: "" }] }], acts: [] },
    permissions: [],
    created() {},
  },
  {
    ...{ width: 1024, height: 700, minWidth: 0, minHeight: 0 },
    title: "",
    backgroundColor: "#121113",
    bridge: zanquillBridge,
    devTools: false,
    autoHideMenuBar: true,
  },
);

beforeAll(async () => {
  window.contents.loadURL("app://zanquill/");
  await new Promise<void>((shown) => window.on("ready-to-show", shown));
});
afterAll(async () => {
  window.close();
  await new Promise<void>((closed) => window.on("closed", closed));
  rmSync(userData, { recursive: true, force: true, maxRetries: 5 });
});

test("a release's menu of a field cuts and pastes, for a person alone, and offers nothing else", async () => {
  const { page } = await connect(userData);
  const [from, to] = [page.locator("input"), page.locator("textarea")];
  const items = page.getByRole("menuitem");

  await to.dispatchEvent("contextmenu");
  expect(await items.count()).toBe(0);

  await from.selectText();
  await from.click({ button: "right", position: { x: 10, y: 10 } });
  expect(await items.allTextContents()).toEqual(["Cut", "Copy", "Paste", "Select all"]);
  await items.getByText("Cut").click();
  await expect.poll(() => from.inputValue()).toBe("");

  await to.click({ button: "right" });
  await items.getByText("Paste").dispatchEvent("click");
  expect(await items.allTextContents()).toEqual(["Paste", "Select all"]);
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await expect.poll(() => to.inputValue()).toBe("B0EXAMPLE1");
});

test("a release's window closes the developer tools that the browser opens", async () => {
  const { devtools, target } = window.contents.place!;
  const closed = vi.fn();
  devtools.on("Target.targetDestroyed", ({ targetId }) => closed(targetId));
  const tools = await devtools.send("Target.openDevTools", { targetId: target });
  await expect.poll(() => closed).toHaveBeenCalledWith(tools.targetId);
});
