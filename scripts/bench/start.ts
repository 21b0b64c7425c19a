import { once } from "node:events";
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { chromium, type Page } from "playwright-core";
import { startService } from "#service/server.ts";
import { startBrowser } from "#shell/chromium/browser.ts";
import { launch } from "../../tests/e2e/launch.ts";
import type { Measured } from "../bench.ts";
import { median } from "../lib/median.ts";
import { pageFor } from "../lib/page-build.ts";

const ROUNDS = 5;

/** When the first thing was painted, in milliseconds since the epoch. */
const firstPicture = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        new PerformanceObserver((list) => {
          const [paint] = list.getEntriesByName("first-contentful-paint");
          if (paint) resolve(performance.timeOrigin + paint.startTime);
        }).observe({ type: "paint", buffered: true });
      }),
  );

/** When the largest piece of the sign-in page was painted, which comes with its buttons. */
async function usablePage(page: Page): Promise<number> {
  await page.getByRole("button", { name: "Continue in demo mode" }).waitFor();
  return page.evaluate(async () => {
    for (let frames = 0; frames < 3; frames++) await new Promise(requestAnimationFrame);
    return new Promise<number>((resolve) => {
      new PerformanceObserver((list) => {
        resolve(performance.timeOrigin + list.getEntries().at(-1)!.startTime);
      }).observe({ type: "largest-contentful-paint", buffered: true });
    });
  });
}

/** When the home page had its amounts, and how many files the window had loaded until then. */
async function firstAmounts(page: Page) {
  await page.getByTestId("ov-band").waitFor();
  return page.evaluate(() => [Date.now(), performance.getEntriesByType("resource").length] as const);
}

/** A window with one word in it, opened by the same browser with the same switches. */
async function emptyWindow(folder: string): Promise<number> {
  const started = Date.now();
  const profile = join(folder, "empty");
  const portFile = join(profile, "DevToolsActivePort");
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
  while (!existsSync(portFile) || !readFileSync(portFile, "utf8").includes("\n")) await sleep(20);
  const connection = await chromium.connectOverCDP(
    `http://127.0.0.1:${readFileSync(portFile, "utf8").split("\n")[0]}`,
  );
  const time = (await firstPicture(connection.contexts()[0]!.pages()[0]!)) - started;
  browser.kill();
  await once(browser, "exit");
  return time;
}

export async function measure(): Promise<Measured[]> {
  const service = await startService({ port: 0 });
  const folder = mkdtempSync(join(tmpdir(), "zq-bench-"));
  const pages = pageFor(service.origin, join(folder, "page"));
  const empty: number[] = [];
  const pictures: number[] = [];
  const usable: number[] = [];
  const amounts: number[] = [];
  const files: number[] = [];
  const open = (profile: string, env?: NodeJS.ProcessEnv) =>
    launch({ service: service.origin, userData: join(folder, profile), pages, env });
  // The first round only makes the profiles.
  for (let round = 0; round <= ROUNDS; round++) {
    const bare = await emptyWindow(folder);
    let started = Date.now();
    const signedOut = await open("signed-out");
    const picture = (await firstPicture(signedOut.page)) - started;
    const ready = (await usablePage(signedOut.page)) - started;
    await signedOut.close();

    started = Date.now();
    const signedIn = await open("signed-in", { ZQ_SIGN_IN: join(folder, "person.json") });
    const [shown, loaded] = await firstAmounts(signedIn.page);
    // Until a layout is chosen, the home page waits for the question about it.
    if (round === 0) await signedIn.page.getByRole("button", { name: "Continue with" }).click();
    await signedIn.close();
    if (round === 0) continue;
    empty.push(bare);
    pictures.push(picture);
    usable.push(ready);
    amounts.push(shown - started);
    files.push(loaded);
  }
  await service.close();
  rmSync(folder, { recursive: true, force: true });
  const figure = (times: number[]) => `${(median(times) / median(empty)).toFixed(2)} ×`;
  return [
    ["An empty window of the same browser", `${median(empty).toFixed(0)} ms`, "—"],
    ["First picture, against that", figure(pictures), "1.5 × or less"],
    ["Usable page, against that", figure(usable), "—"],
    ["First amounts where somebody is signed in, against that", figure(amounts), "—"],
    ["Files that the window loads for them", `${median(files)}`, "under 20"],
  ];
}
