/*
 * Starts and quits the real host process, and judges it by its exit code, its output and what
 * reached the service. The stage supplies the page, the service and a temporary folder. Tests of
 * failing starts prepare a data folder or a fake browser first and use `startHost`, because no
 * page ever becomes available to connect to. Tests of quitting register their listeners before
 * they trigger the end, so that no event is missed.
 */
import { once } from "node:events";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { describe, expect, test } from "vitest";
import type { ZanquillBridge } from "#shared/ipc.ts";
import { ensureBrowser } from "../../scripts/lib/browser.ts";
import { connect, type LaunchedApp, startHost } from "./launch.ts";
import { createShellStage } from "./shell-stage.ts";

declare const zanquill: ZanquillBridge;

const stage = createShellStage();
const PREFERENCES = "browser/Default/Preferences";

/** Creates a data folder and calls `createFile` to create the file `name` in it. */
function createDataFolder(name: string, createFile: (file: string) => void): string {
  // Each call gets its own folder inside the stage's folder, which is deleted with everything in
  // it after the last test.
  const userData = mkdtempSync(join(stage.folder, "user-"));
  mkdirSync(dirname(join(userData, name)), { recursive: true });
  createFile(join(userData, name));
  return userData;
}
/**
 * Returns a function that fits `createFile`, so the table of cases below can describe a file by
 * its value.
 */
const writeJson = (value: unknown) => (file: string) => writeFileSync(file, JSON.stringify(value));

describe("starting", () => {
  test("repairs damaged preferences, and serves the page for a route that ends like a file name", async () => {
    // The JSON ends in the middle of a key, as if writing it had been interrupted.
    const userData = createDataFolder(PREFERENCES, (file) => writeFileSync(file, '{"downl'));
    const { page, close } = await stage.open({ userData });
    // No such file exists in the page folder. The route has to show the normal page despite its
    // ending.
    await page.goto(new URL("/brands/a.js", page.url()).href);
    expect(await page.getByRole("heading").textContent()).toBe("Page");
    // Read the preferences only after the application has closed, when it no longer changes them.
    await close();
    const preferences = JSON.parse(readFileSync(join(userData, PREFERENCES), "utf8"));
    expect(preferences.download).toMatchObject({ prompt_for_download: true });
  });

  test.each([
    [
      "a full disk",
      `${PREFERENCES}.new`,
      (file: string) => symlinkSync("/dev/full", file),
      "The disk is full",
    ],
    ["blocked developer tools", PREFERENCES, writeJson({ devtools: { availability: 2 } }), "A policy"],
    [
      "a blocked pipe",
      "browser/Local State",
      writeJson({ devtools: { remote_debugging: { allowed: false } } }),
      "A policy",
    ],
  ])("explains in one sentence why it can't start: %s", async (_what, file, createFile, sentence) => {
    const userData = createDataFolder(file, createFile);
    const { host, getOutput } = startHost({ service: stage.origin, pageFolder: stage.pageFolder, userData });
    // `close` comes after the output streams have ended, unlike `exit`, so `getOutput` is
    // complete. The values are the exit code and the signal: the host ended by itself with code 1.
    expect(await once(host, "close")).toEqual([1, null]);
    // The array has exactly one element, so a stack trace or a second line would fail the test.
    expect(getOutput().trim().split("\n")).toEqual([expect.stringContaining(sentence)]);
  });

  test.each([
    ["a missing sandbox", 'echo "No usable sandbox!" >&2; exit 1', "Install Google Chrome's package"],
    [
      "missing libraries",
      'echo "error while loading shared libraries: libnss3.so" >&2; exit 1',
      "npx playwright-core install-deps",
    ],
    [
      "an old version",
      // Changes the version in the browser's messages.
      `exec "${ensureBrowser()}" "$@" 4> >(sed --unbuffered --null-data "s#Chrome/[0-9]*#Chrome/139#" >&4)`,
      "needs version 140 or newer",
    ],
  ])("explains a browser's error in one sentence: %s", async (_what, command, sentence) => {
    // The script needs Bash, because `>(…)` in the last case isn't available in every `sh`.
    const script = `#!/bin/bash\n${command}\n`;
    const userData = createDataFolder("browser.sh", (file) => writeFileSync(file, script, { mode: 0o755 }));
    const env = { ZQ_BROWSER: join(userData, "browser.sh") };
    const { host, getOutput } = startHost({
      service: stage.origin,
      pageFolder: stage.pageFolder,
      userData,
      env,
    });
    expect(await once(host, "close")).toEqual([1, null]);
    expect(getOutput().trim().split("\n")).toEqual([expect.stringContaining(sentence)]);
  });
});

describe("quitting", () => {
  const ways: [string, (app: LaunchedApp) => unknown][] = [
    ["closing the window", ({ page }) => page.close({ runBeforeUnload: true })],
    ["SIGTERM", ({ host }) => host.kill("SIGTERM")],
    ["Ctrl+C", ({ host }) => host.kill("SIGINT")],
  ];

  test.each(ways)(
    "by %s waits until a slow service has finished every save, including the page's last",
    async (_way, end) => {
      const saved: string[] = [];
      stage.respondWith(async (request, response) => {
        // Reads the whole body before the delay starts.
        for await (const _ of request);
        await sleep(800);
        // A request only counts if its connection survived the delay. If the host quits early, the
        // response is destroyed and the name is missing from the list.
        if (!response.destroyed) saved.push(request.url!.replace("/api/v1/", ""));
        response.end();
      });
      const app = await stage.open();
      const started = once(stage.service, "request");
      // One save is already running when the application ends. The others start from events that
      // the page only receives while it closes.
      await app.page.evaluate((api) => {
        const save = (name: string) =>
          void zanquill.api.request({ method: "POST", url: api + name, body: { kind: "json", text: "{}" } });
        save("running");
        for (const event of ["beforeunload", "pagehide", "visibilitychange"]) {
          addEventListener(event, () => save(event));
        }
      }, `${stage.origin}/api/v1/`);
      // Makes sure that the first save has reached the service before the application is told to
      // end.
      await started;
      const ended = once(app.host, "exit");
      await end(app);
      expect(await ended).toEqual([0, null]);
      // The requests can finish in a different order each time, so the names are sorted before
      // they are compared.
      expect(saved.sort()).toEqual(["beforeunload", "pagehide", "running", "visibilitychange"]);
    },
  );

  test("on macOS, closing the window keeps the application running, and another start opens a new one", async () => {
    // This code is preloaded into Node as a module in a `data:` URL, so the platform is already
    // changed when the host's own code runs.
    const platform = `Object.defineProperty(process, "platform", { value: "darwin" })`;
    // The shell doesn't use `exec`, so it outlives the browser by two seconds. The host sees a
    // browser process that is still running although its window is gone.
    const slowBrowserScript = `#!/bin/sh\n"${ensureBrowser()}" "$@"\nsleep 2\n`;
    const userData = createDataFolder("browser.sh", (file) =>
      writeFileSync(file, slowBrowserScript, { mode: 0o755 }),
    );
    const env = {
      NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(platform)}`,
      ZQ_BROWSER: join(userData, "browser.sh"),
    };
    const { page, host } = await stage.open({ userData, env });
    const closed = page.waitForEvent("close");
    await page.close({ runBeforeUnload: true });
    await closed;
    // Chromium writes its debugging port to this file when it starts. Without the old file, one
    // that is found later belongs to the new browser.
    rmSync(join(userData, "browser/DevToolsActivePort"));
    const second = startHost({ service: stage.origin, pageFolder: stage.pageFolder, userData, env });
    // The second process hands over to the first one and exits successfully. The first one remains
    // the host of the new window.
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
    // The timer lets `evaluate` return before the reload destroys the document it runs in.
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
    // Chromium only shows the prompt for unsaved work after the user has interacted with the page,
    // so click something first.
    await page.getByRole("heading").click();
    await page.evaluate(() => addEventListener("beforeunload", (event) => event.preventDefault()));
    async function answerPrompt(end: () => unknown, shouldLeave: boolean) {
      // Listen before ending, and don't await `end`, because the prompt blocks the page until it's
      // answered.
      const asked = page.waitForEvent("dialog");
      end();
      const dialog = await asked;
      expect(dialog.type()).toBe("beforeunload");
      await (shouldLeave ? dialog.accept() : dialog.dismiss());
    }
    // Don't wait for `press`, because it only resolves after the prompt has been answered.
    const quit = () => page.keyboard.press("Control+Q").catch(() => {});
    // Dismissing the prompt must cancel quitting. The second round also shows that the application
    // can be asked again after a refusal.
    for (const end of [quit, () => host.kill("SIGTERM")]) {
      await answerPrompt(end, false);
      expect(await page.title()).toBe("Zanquill (Development)");
    }
    const ended = once(host, "exit");
    await answerPrompt(quit, true);
    expect(await ended).toEqual([0, null]);
  });
});
