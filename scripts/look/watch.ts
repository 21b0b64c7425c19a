import type { Page, Request } from "playwright-core";
import { type Fault, isHitBy } from "./faults.ts";

/** The page repeats a failed read after this time. */
const RETRY_MS = 1000;
const STILL_MS = 300;
const AT_MOST_MS = 20_000;

/**
 * Returns a function that waits until there have been no requests for a moment. It ignores requests that a
 * fault delays.
 */
export function quiet(page: Page, faults: readonly Fault[]): () => Promise<void> {
  const open = new Set<Request>();
  let until = 0;
  const wait = (ms: number) => {
    until = Math.max(until, Date.now() + ms);
  };
  const end = (request: Request) => {
    if (open.delete(request)) wait(STILL_MS + (faults.some((it) => isHitBy(it, request)) ? RETRY_MS : 0));
  };
  page.on("request", (request) => {
    if (!faults.some((it) => !it.status && isHitBy(it, request))) open.add(request);
  });
  page.on("requestfinished", end);
  page.on("requestfailed", end);
  return async () => {
    const started = Date.now();
    wait(STILL_MS);
    while (Date.now() - started < AT_MOST_MS && (open.size > 0 || Date.now() < until))
      await page.waitForTimeout(50);
    await page.evaluate(() => document.fonts.ready.then(() => {}));
  };
}

/** Prints each error in the page once, except for those that `--fault` causes. */
export function report(page: Page, title: string, faults: readonly Fault[]) {
  const said = new Set<string>();
  const say = (text: string) => {
    if (!said.has(text)) console.log(`  ${title}: ${text}`);
    said.add(text);
  };
  page.on("console", (message) => {
    if (message.type() === "error" && !message.text().startsWith("Failed to load resource"))
      say(message.text());
  });
  page.on("pageerror", (error) => say(error.stack ?? error.message));
  page.on("requestfailed", (request) => {
    const reason = request.failure()?.errorText ?? "failed";
    if (reason !== "net::ERR_ABORTED") say(`${request.method()} ${request.url()}: ${reason}`);
  });
  page.on("response", async (response) => {
    if (response.status() < 400) return;
    if (faults.some((it) => isHitBy(it, response.request()))) return;
    const text = await response.text().catch(() => "");
    say(`${response.request().method()} ${response.url()}: ${response.status()} ${text.slice(0, 1000)}`);
  });
}
