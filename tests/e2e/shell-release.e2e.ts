/*
 * Creates the application's window class directly in the test process, around a real browser
 * without a visible screen, and with developer tools disabled. A scheme handler supplies a page
 * with one input and one text area. The tests connect to that same browser from outside and send
 * it real input, which the window's menus must accept, and events made by scripts, which they must
 * ignore. All the tests share the window and what earlier ones left in its fields.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { BOX_THEME } from "#main/appearance.ts";
import { Downloads } from "#shell/chromium/downloads.ts";
import { HostIpc } from "#shell/chromium/host-ipc.ts";
import { parseMenu } from "#shell/chromium/menu.ts";
import { Requests } from "#shell/chromium/requests.ts";
import { BrowserWindow } from "#shell/chromium/window.ts";
import { ensureBrowser } from "../../scripts/lib/browser.ts";
import { zanquillBridge } from "../../src/bridge/bridge.ts";
import { connect } from "./launch.ts";

const userData = mkdtempSync(join(tmpdir(), "zq-release-"));
const requests = new Requests();
requests.scheme = "app";
// Answers every address with the same page, so no server is needed.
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
    downloads: new Downloads(),
    ipc: new HostIpc(requests),
    menu: parseMenu(
      [{ role: "help", submenu: [{ label: "Website", click() {} }] }, { role: "editMenu" }],
      {},
    ),
    permissions: [],
    onPageCreated() {},
  },
  {
    ...{ width: 1024, height: 700, minWidth: 0, minHeight: 0 },
    title: "",
    backgroundColor: "#121113",
    boxTheme: BOX_THEME,
    bridge: zanquillBridge,
    hasDevTools: false,
    autoHideMenuBar: true,
  },
);

beforeAll(async () => {
  window.contents.loadURL("app://zanquill/");
  // The listener is added in the same turn as the call to `loadURL`, so the event can't come
  // before it.
  await new Promise<void>((shown) => window.on("ready-to-show", shown));
});
afterAll(async () => {
  window.close();
  // Wait until the window has closed before deleting the profile, because the browser may still be
  // writing to it.
  await new Promise<void>((closed) => window.on("closed", closed));
  rmSync(userData, { recursive: true, force: true, maxRetries: 5 });
});

test("the context menu of a field only has editing commands, and ignores clicks by scripts", async () => {
  const { page } = await connect(userData);
  const [from, to] = [page.locator("input"), page.locator("textarea")];
  const items = page.getByRole("menuitem");

  // A dispatched event isn't trusted by the browser, unlike one from a real mouse button, so no
  // menu may appear.
  await to.dispatchEvent("contextmenu");
  expect(await items.count()).toBe(0);

  // Cut and Copy are only offered when text is selected.
  await from.selectText();
  await from.click({ button: "right", position: { x: 10, y: 10 } });
  expect(await items.allTextContents()).toEqual(["Cut", "Copy", "Paste", "Select all"]);
  await items.getByText("Cut").click();
  // The command takes effect after the click has returned, so poll for the result.
  await expect.poll(() => from.inputValue()).toBe("");

  await to.click({ button: "right" });
  await items.getByText("Paste").dispatchEvent("click");
  // The scripted click has neither pasted nor closed the menu. Cut and Copy are missing, because
  // this field is empty.
  expect(await items.allTextContents()).toEqual(["Paste", "Select all"]);
  // The first arrow key selects the first item, Paste.
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await expect.poll(() => to.inputValue()).toBe("B0EXAMPLE1");
});

test("the menu bar edits the focused field, ignores clicks by scripts, and keeps its key presses from the page", async () => {
  const { page } = await connect(userData);
  // Use a text area, because Enter would add a line if it reached the field.
  const field = page.locator("textarea");
  // Alt moves to the menu bar, whose first menu is Help. The right arrow goes to the edit menu,
  // the down arrow opens it, and End selects its last item, which selects the whole text: 10
  // characters.
  await field.fill("B0EXAMPLE2");
  await page.keyboard.press("Alt");
  await page.keyboard.press("ArrowRight");
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("End");
  await page.keyboard.press("Enter");
  const countSelected = () =>
    field.evaluate((input: HTMLTextAreaElement) => input.selectionEnd! - input.selectionStart!);
  await expect.poll(countSelected).toBe(10);
  await page.keyboard.press("Alt+E");
  await page.getByRole("menuitem", { name: "Delete" }).dispatchEvent("click");
  // The text is still there, so the scripted click had no effect. The real click below deletes the
  // selection.
  expect(await field.inputValue()).toBe("B0EXAMPLE2");
  await page.getByRole("menuitem", { name: "Delete" }).click();
  await expect.poll(() => field.inputValue()).toBe("");
  // Alt only opens the menu bar when it's pressed alone. A click while it's held turns it into a
  // modifier, so releasing it must do nothing.
  await page.keyboard.down("Alt");
  await field.click();
  await page.keyboard.up("Alt");
  expect(await page.getByRole("menuitem").count()).toBe(0);
});

test("closes developer tools that the browser opens", async () => {
  const { devtools, targetId: target } = window.contents.connection!;
  const closed = vi.fn();
  // Listen before opening the tools, because their target may be destroyed before `send` has
  // returned its id.
  devtools.on("Target.targetDestroyed", ({ targetId }) => closed(targetId));
  const tools = await devtools.send("Target.openDevTools", { targetId: target });
  await expect.poll(() => closed).toHaveBeenCalledWith(tools.targetId);
});
