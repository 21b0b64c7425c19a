/*
 * Compares the start of the app with that of a nearly empty browser window, so that most results
 * are ratios, which depend less on the speed of the machine. Each round measures the empty window,
 * a signed-out start and a signed-in start. Each of them has its own profile, which stays in the
 * temporary folder between rounds. Times from inside a page are milliseconds since the epoch, so a
 * `Date.now()` taken in this process can be subtracted from them.
 */
import { once } from "node:events";
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { chromium, type Page } from "playwright-core";
import { startService } from "#service/server.ts";
import { startBrowser } from "#shell/chromium/browser.ts";
import { launch } from "../../tests/e2e/launch.ts";
import type { Measurement } from "../bench.ts";
import { median } from "../lib/median.ts";
import { getPageFolder } from "../lib/page-build.ts";

const ROUNDS = 5;

/** Returns the time of the first paint, in milliseconds since the epoch. */
const getFirstPaint = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        // `buffered` also delivers paints from before the observer existed, so connecting late
        // doesn't change the result. A list without the contentful paint is skipped, and the
        // observer waits for the next one.
        new PerformanceObserver((list) => {
          const [paint] = list.getEntriesByName("first-contentful-paint");
          if (paint) resolve(performance.timeOrigin + paint.startTime);
        }).observe({ type: "paint", buffered: true });
      }),
  );

/** Returns the time at which the sign-in page was ready to use. Its buttons are part of its largest paint. */
async function waitUntilUsable(page: Page): Promise<number> {
  await page.getByRole("button", { name: "Continue in demo mode" }).waitFor();
  return page.evaluate(async () => {
    // These frames give the browser time to paint the buttons and to record that, or the last
    // entry could still be an earlier paint.
    for (let frames = 0; frames < 3; frames++) await new Promise(requestAnimationFrame);
    return new Promise<number>((resolve) => {
      new PerformanceObserver((list) => {
        // Each new entry stands for a larger element than the one before, so the last one is the
        // largest so far.
        resolve(performance.timeOrigin + list.getEntries().at(-1)!.startTime);
      }).observe({ type: "largest-contentful-paint", buffered: true });
    });
  });
}

/** Returns the time at which the home page showed its amounts, and the number of files it had loaded by then. */
async function waitForAmounts(page: Page) {
  await page.getByTestId("ov-band").waitFor();
  // Reading both values in one call makes the number of files belong to the same moment as the
  // time.
  return page.evaluate(() => [Date.now(), performance.getEntriesByType("resource").length] as const);
}

/** Measures how long the same browser takes to open a window with a single word. */
async function measureEmptyWindow(folder: string): Promise<number> {
  const startedAt = Date.now();
  const profile = join(folder, "empty");
  const portFile = join(profile, "DevToolsActivePort");
  // A file left by the previous round would end the wait below at once, with the port of a browser
  // that is gone.
  rmSync(portFile, { force: true });
  const { process: browser } = startBrowser({
    executable: process.env.ZQ_BROWSER!,
    profile,
    url: "data:text/html,<h1>Empty</h1>",
    width: 1440,
    height: 900,
    backgroundColor: "#121113",
    hosts: [],
    headless: true,
    debuggable: true,
  });
  // The port is on the first line, so a line break shows that it has been written completely.
  while (!existsSync(portFile) || !readFileSync(portFile, "utf8").includes("\n")) await sleep(20);
  const connection = await chromium.connectOverCDP(
    `http://127.0.0.1:${readFileSync(portFile, "utf8").split("\n")[0]}`,
  );
  const time = (await getFirstPaint(connection.contexts()[0]!.pages()[0]!)) - startedAt;
  browser.kill();
  // The next round starts a browser with the same profile, so this one has to be gone first.
  await once(browser, "exit");
  return time;
}

export async function measure(): Promise<Measurement[]> {
  const service = await startService({ port: 0 });
  const folder = mkdtempSync(join(tmpdir(), "zq-bench-"));
  const pageFolder = getPageFolder(service.origin, join(folder, "page"));
  const emptyTimes: number[] = [];
  const paintTimes: number[] = [];
  const usableTimes: number[] = [];
  const amountTimes: number[] = [];
  const fileCounts: number[] = [];
  const openApp = (profile: string, env?: NodeJS.ProcessEnv) =>
    launch({ service: service.origin, userData: join(folder, profile), pageFolder, env });
  // The first round only creates the profiles.
  for (let round = 0; round <= ROUNDS; round++) {
    const emptyTime = await measureEmptyWindow(folder);
    let startedAt = Date.now();
    const signedOut = await openApp("signed-out");
    const paintTime = (await getFirstPaint(signedOut.page)) - startedAt;
    const usableTime = (await waitUntilUsable(signedOut.page)) - startedAt;
    await signedOut.close();

    // The signed-in start is timed from here, so the paint and usable times above have to be
    // calculated before this.
    startedAt = Date.now();
    const signedIn = await openApp("signed-in", { ZQ_SIGN_IN: join(folder, "person.json") });
    const [amountsShownAt, fileCount] = await waitForAmounts(signedIn.page);
    // At the first start, the home page waits until the user has chosen a layout.
    if (round === 0) await signedIn.page.getByRole("button", { name: "Continue with" }).click();
    await signedIn.close();
    if (round === 0) continue;
    emptyTimes.push(emptyTime);
    paintTimes.push(paintTime);
    usableTimes.push(usableTime);
    amountTimes.push(amountsShownAt - startedAt);
    fileCounts.push(fileCount);
  }
  await service.close();
  rmSync(folder, { recursive: true, force: true });
  // Medians of 900 ms and 600 ms give "1.50 ×". This may only be called after the loop has filled
  // `emptyTimes`.
  const formatRatio = (times: number[]) => `${(median(times) / median(emptyTimes)).toFixed(2)} ×`;
  return [
    ["An empty window of the same browser", `${median(emptyTimes).toFixed(0)} ms`, "—"],
    ["First paint, compared with that", formatRatio(paintTimes), "1.5 × or less"],
    ["Usable page, compared with that", formatRatio(usableTimes), "—"],
    ["First amounts when signed in, compared with that", formatRatio(amountTimes), "—"],
    ["Files that the window has loaded by then", `${median(fileCounts)}`, "under 20"],
  ];
}
