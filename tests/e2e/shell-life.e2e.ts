import { once } from "node:events";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { describe, expect, test } from "vitest";
import type { ZanquillBridge } from "#shared/ipc.ts";
import { ensureBrowser } from "../../scripts/lib/browser.ts";
import { connect, type Launched, startHost } from "./launch.ts";
import { shellStage } from "./shell-stage.ts";

declare const zanquill: ZanquillBridge;

const stage = shellStage();
const PREFERENCES = "browser/Default/Preferences";

/** Creates a data folder and calls `make` to create the file `name` in it. */
function dataFolder(name: string, make: (file: string) => void): string {
  const userData = mkdtempSync(join(stage.folder, "user-"));
  mkdirSync(dirname(join(userData, name)), { recursive: true });
  make(join(userData, name));
  return userData;
}
const holding = (value: unknown) => (file: string) => writeFileSync(file, JSON.stringify(value));

describe("starting", () => {
  test("repairs damaged preferences, and serves the page for a route that ends like a file name", async () => {
    const userData = dataFolder(PREFERENCES, (file) => writeFileSync(file, '{"downl'));
    const { page, close } = await stage.open({ userData });
    await page.goto(new URL("/brands/a.js", page.url()).href);
    expect(await page.getByRole("heading").textContent()).toBe("Page");
    await close();
    const kept = JSON.parse(readFileSync(join(userData, PREFERENCES), "utf8"));
    expect(kept.download).toMatchObject({ prompt_for_download: true });
  });

  test.each([
    [
      "a full disk",
      `${PREFERENCES}.new`,
      (file: string) => symlinkSync("/dev/full", file),
      "The disk is full",
    ],
    ["blocked developer tools", PREFERENCES, holding({ devtools: { availability: 2 } }), "A policy"],
    [
      "a blocked pipe",
      "browser/Local State",
      holding({ devtools: { remote_debugging: { allowed: false } } }),
      "A policy",
    ],
  ])("explains in one sentence why it can't start: %s", async (_what, file, make, sentence) => {
    const userData = dataFolder(file, make);
    const { host, output } = startHost({ service: stage.origin, pages: stage.pages, userData });
    expect(await once(host, "close")).toEqual([1, null]);
    expect(output().trim().split("\n")).toEqual([expect.stringContaining(sentence)]);
  });

  test.each([
    ["No usable sandbox!", "Install Google Chrome's package"],
    ["error while loading shared libraries: libnss3.so", "npx playwright-core install-deps"],
  ])("explains a browser's error in one sentence: %j", async (said, sentence) => {
    const script = `#!/bin/sh\necho "${said}" >&2\nexit 1\n`;
    const userData = dataFolder("browser.sh", (file) => writeFileSync(file, script, { mode: 0o755 }));
    const env = { ZQ_BROWSER: join(userData, "browser.sh") };
    const { host, output } = startHost({ service: stage.origin, pages: stage.pages, userData, env });
    expect(await once(host, "close")).toEqual([1, null]);
    expect(output().trim().split("\n")).toEqual([expect.stringContaining(sentence)]);
  });
});

describe("quitting", () => {
  const ways: [string, (app: Launched) => unknown][] = [
    ["closing the window", ({ page }) => page.close({ runBeforeUnload: true })],
    ["SIGTERM", ({ host }) => host.kill("SIGTERM")],
    ["Ctrl+C", ({ host }) => host.kill("SIGINT")],
  ];

  test.each(ways)(
    "by %s waits until a slow service has finished every save, including the page's last",
    async (_way, end) => {
      const saved: string[] = [];
      stage.answer(async (request, response) => {
        for await (const _ of request);
        await sleep(800);
        if (!response.destroyed) saved.push(request.url!.replace("/api/v1/", ""));
        response.end();
      });
      const app = await stage.open();
      const started = once(stage.service, "request");
      await app.page.evaluate((api) => {
        const save = (name: string) =>
          void zanquill.api.request({ method: "POST", url: api + name, body: { kind: "json", text: "{}" } });
        save("running");
        for (const event of ["beforeunload", "pagehide", "visibilitychange"]) {
          addEventListener(event, () => save(event));
        }
      }, `${stage.origin}/api/v1/`);
      await started;
      const ended = once(app.host, "exit");
      await end(app);
      expect(await ended).toEqual([0, null]);
      expect(saved.sort()).toEqual(["beforeunload", "pagehide", "running", "visibilitychange"]);
    },
  );

  test("on macOS, closing the window keeps the application running, and another start opens a new one", async () => {
    const platform = `Object.defineProperty(process, "platform", { value: "darwin" })`;
    const slowly = `#!/bin/sh\n"${ensureBrowser()}" "$@"\nsleep 2\n`;
    const userData = dataFolder("browser.sh", (file) => writeFileSync(file, slowly, { mode: 0o755 }));
    const env = {
      NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(platform)}`,
      ZQ_BROWSER: join(userData, "browser.sh"),
    };
    const { page, host } = await stage.open({ userData, env });
    const closed = page.waitForEvent("close");
    await page.close({ runBeforeUnload: true });
    await closed;
    rmSync(join(userData, "browser/DevToolsActivePort"));
    const second = startHost({ service: stage.origin, pages: stage.pages, userData, env });
    expect(await once(second.host, "exit")).toEqual([0, null]);
    await connect(userData);
    const ended = once(host, "exit");
    host.kill("SIGTERM");
    expect(await ended).toEqual([0, null]);
  });

  test("works while the page is reloading", async () => {
    // The browser can't close a page until its new document has started to load. The loop below delays that.
    const { page, host } = await stage.open();
    // Wait for the new document's response, because messages from the old one may get lost.
    const answered = page.waitForEvent("response");
    await page.evaluate(() => {
      addEventListener("pagehide", () => {
        for (const end = Date.now() + 400; Date.now() < end; );
      });
      setTimeout(() => location.reload());
    });
    await answered;
    host.kill("SIGTERM");
    expect(await once(host, "exit")).toEqual([0, null]);
  });

  test("waits until the user agrees to lose unsaved work", async () => {
    const { page, host } = await stage.open();
    await page.getByRole("heading").click();
    await page.evaluate(() => addEventListener("beforeunload", (event) => event.preventDefault()));
    async function answer(end: () => unknown, leave: boolean) {
      const asked = page.waitForEvent("dialog");
      end();
      const dialog = await asked;
      expect(dialog.type()).toBe("beforeunload");
      await (leave ? dialog.accept() : dialog.dismiss());
    }
    // Don't wait for `press`, because it only resolves after the prompt has been answered.
    const quit = () => page.keyboard.press("Control+Q").catch(() => {});
    for (const end of [quit, () => host.kill("SIGTERM")]) {
      await answer(end, false);
      expect(await page.title()).toBe("Zanquill (Development)");
    }
    const ended = once(host, "exit");
    await answer(quit, true);
    expect(await ended).toEqual([0, null]);
  });
});
