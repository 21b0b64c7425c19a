/*
 * Follows a page's requests and errors through Playwright events, to tell when the page has
 * settled and to print what went wrong. Both exported functions only notice what happens after
 * they're called, so call them before opening the page. They compare requests with the faults, so
 * that a delayed response doesn't hold up the wait and a failing one that was asked for isn't
 * printed.
 */
import type { Page, Request } from "playwright-core";
import { delaysResponse, type Fault, matchesRequest } from "./faults.ts";

/** The page repeats a failed read after this time. */
const RETRY_MS = 1000;
const QUIET_MS = 300;
const MAX_WAIT_MS = 20_000;

/**
 * Returns a function that waits until there have been no requests for a moment. It ignores requests that a
 * fault delays.
 */
export function createQuietWaiter(page: Page, faults: readonly Fault[]): () => Promise<void> {
  const openRequests = new Set<Request>();
  let quietAt = 0;
  const extendWait = (ms: number) => {
    // The end only ever moves later, so a short extension can't cut a longer one.
    quietAt = Math.max(quietAt, Date.now() + ms);
  };
  const handleEnd = (request: Request) => {
    // `delete` returns false for a request that was never added, so a delayed one doesn't extend
    // the wait. After a fault with a status, the wait is 1300 ms, so that the page's next attempt
    // starts before it ends.
    if (openRequests.delete(request))
      extendWait(faults.some((it) => matchesRequest(it, request)) ? QUIET_MS + RETRY_MS : QUIET_MS);
  };
  page.on("request", (request) => {
    if (!faults.some((it) => delaysResponse(it) && matchesRequest(it, request))) openRequests.add(request);
  });
  page.on("requestfinished", handleEnd);
  page.on("requestfailed", handleEnd);
  return async () => {
    const startedAt = Date.now();
    extendWait(QUIET_MS);
    // At the limit, the wait ends without an error, so a page that never stops sending requests
    // still gets its screenshot.
    while (Date.now() - startedAt < MAX_WAIT_MS && (openRequests.size > 0 || Date.now() < quietAt))
      await page.waitForTimeout(50);
    await page.evaluate(() => document.fonts.ready.then(() => {}));
  };
}

/** Prints each error in the page once, except for those that `--fault` causes. */
export function printPageErrors(page: Page, title: string, faults: readonly Fault[]) {
  const printedTexts = new Set<string>();
  const printOnce = (text: string) => {
    if (!printedTexts.has(text)) console.log(`  ${title}: ${text}`);
    printedTexts.add(text);
  };
  page.on("console", (message) => {
    // The browser logs this text for failed requests, which the listeners below print with more
    // detail.
    if (message.type() === "error" && !message.text().startsWith("Failed to load resource"))
      printOnce(message.text());
  });
  page.on("pageerror", (error) => printOnce(error.stack ?? error.message));
  page.on("requestfailed", (request) => {
    const reason = request.failure()?.errorText ?? "failed";
    // The browser reports this for requests that were canceled, for example by a navigation.
    if (reason !== "net::ERR_ABORTED") printOnce(`${request.method()} ${request.url()}: ${reason}`);
  });
  page.on("response", async (response) => {
    if (response.status() < 400) return;
    if (faults.some((it) => matchesRequest(it, response.request()))) return;
    const text = await response.text().catch(() => "");
    printOnce(
      `${response.request().method()} ${response.url()}: ${response.status()} ${text.slice(0, 1000)}`,
    );
  });
}
