/*
 * Checks that costs hardly grow with the amount of data. Each quantity is measured with few
 * records and with many, and its target is double the result with few. Pauses are measured inside
 * the page, as the longest gap between two frames, while sent bytes and request times are measured
 * in this process. measureInventory() opens a new window for each size. measureWithAddedRecords()
 * keeps one window and adds records between its two passes, so the small count has to come first
 * there.
 */
import { subscribe, unsubscribe } from "node:diagnostics_channel";
import type { Socket } from "node:net";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { createDevTokens } from "#service/identity/sessions.ts";
import { DAY } from "#service/kernel/clock.ts";
import { findUserByEmail, PEOPLE } from "#service/kernel/service.ts";
import type { RunningService } from "#service/server.ts";
import type { Measurement } from "../bench.ts";
import { openSignedInWindow } from "../lib/signed-in-window.ts";

/** Only the fastest round counts, because other programs may slow some of them down. */
const ROUNDS = 7;
const SETTLING_MS = 3000;
/** Slows down the processor, because a fast one would hide the cost of a search. */
const CPU_SLOWDOWN = 6;

interface Action {
  /**
   * The selector of the element to click or type into. If it's a click, `undo` is the selector of the element
   * that undoes it.
   */
  selector: string;
  text?: string;
  undo?: string;
  /** How long to watch for pauses after the action. */
  ms: number;
}

/** Runs in the page, and returns the longest pause after each action. */
async function measurePauses({ selector, text, undo, ms, rounds }: Action & { rounds: number }) {
  const waitForFrame = () => new Promise<number>(requestAnimationFrame);
  // The prototype's setter bypasses a `value` property that a library such as React defines on the
  // field itself to track changes. After a plain assignment, such a library could take the input
  // event for no change and ignore it.
  const { set: setValue } = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")!;
  function type(field: Element, value: string) {
    setValue!.call(field, value);
    field.dispatchEvent(new Event("input", { bubbles: true }));
  }
  async function measureLongestPause(action: () => void) {
    let last = await waitForFrame();
    // Frames at 0, 16, 130 and 146 ms give a longest pause of 114 ms. A pause that begins before
    // the end counts in full, because the loop only stops after the frame that finishes it.
    const end = last + ms;
    let longest = 0;
    action();
    while (last < end) {
      const now = await waitForFrame();
      longest = Math.max(longest, now - last);
      last = now;
    }
    return longest;
  }
  const pauses: number[] = [];
  for (let round = 0; round <= rounds; round++) {
    const target = document.querySelector<HTMLElement>(selector)!;
    const pause = await measureLongestPause(() => (text ? type(target, text) : target.click()));
    if (round > 0) pauses.push(pause);
    // Watch the undo for just as long but drop its result, so that its work has time to finish and
    // doesn't count in the next round.
    await measureLongestPause(() => {
      if (text) type(target, "");
      else if (undo) document.querySelector<HTMLElement>(undo)!.click();
    });
  }
  return pauses;
}

async function measurePause(page: Page, action: Action): Promise<number> {
  await page.locator(action.selector).first().waitFor({ timeout: 60_000 });
  return Math.min(...(await page.evaluate(measurePauses, { ...action, rounds: ROUNDS })));
}

/** Returns how many bytes the service sends while the work runs. */
async function countSentBytes(work: () => Promise<void>): Promise<number> {
  // Requests share connections, so only count what each connection sends between a request's start and end.
  let bytes = 0;
  // `bytesWritten` counts from the opening of the connection. With 1,000 bytes at a request's
  // start and 1,400 at its finish, the two handlers together add 400.
  const handleStart = (message: unknown) => {
    bytes -= (message as { socket: Socket }).socket.bytesWritten;
  };
  const handleFinish = (message: unknown) => {
    bytes += (message as { socket: Socket }).socket.bytesWritten;
  };
  subscribe("http.server.request.start", handleStart);
  subscribe("http.server.response.finish", handleFinish);
  // The work has to last until its requests have finished. One that is still open at its end has
  // been subtracted but not added back.
  await work();
  unsubscribe("http.server.request.start", handleStart);
  unsubscribe("http.server.response.finish", handleFinish);
  return bytes;
}

/**
 * Returns a function that calls the service as the owner, without going through the page. With a
 * body it sends a POST, otherwise a GET. An unsuccessful status throws, so a failed request can't
 * pass for a fast one.
 */
function createApi({ origin, control }: RunningService) {
  const { access_token } = createDevTokens(findUserByEmail(control.service, PEOPLE.owner.email)!);
  return async (path: string, body?: object) => {
    const response = await fetch(`${origin}/api/v1${path}`, {
      headers: { "content-type": "application/json", authorization: `Bearer ${access_token}` },
      ...(body && { method: "POST", body: JSON.stringify(body) }),
    });
    if (!response.ok) throw new Error(`${path}: ${response.status} ${await response.text()}`);
    return response.json();
  };
}

async function measureInventory(size: "small" | "large") {
  const { page, service, close } = await openSignedInWindow(size);
  const sendRequest = createApi(service);
  const { rows } = await sendRequest("/inventory/overview");
  await page.locator('a[href="/inventory"]').first().click({ timeout: 60_000 });
  await page.locator("main [data-row-index]").first().waitFor();
  await sleep(SETTLING_MS);
  const cdpSession = await page.context().newCDPSession(page);
  await cdpSession.send("Emulation.setCPUThrottlingRate", { rate: CPU_SLOWDOWN });
  // All ASINs start with "b0", so the same rows stay visible, however many there are.
  const searchPause = await measurePause(page, { selector: "main input[type=search]", text: "b0", ms: 400 });
  await page.getByRole("button", { name: "Sync from Amazon" }).click();
  await cdpSession.detach();
  const checkButton = page.getByRole("button", { name: "Check again" });
  await checkButton.waitFor();
  await sleep(SETTLING_MS);
  // The requests of the sync have had time to settle, so this counts what the click on "Check
  // again" causes. The sleep inside the work gives the responses time to finish.
  const sentBytes = await countSentBytes(async () => {
    await checkButton.click();
    await sleep(SETTLING_MS);
  });
  await close();
  return { count: rows.length, searchPause, sentBytes };
}

/**
 * Measures the first request of a day and the opening of Saved Research, first with 20 folders and low-price
 * alerts, and then with 200.
 */
async function measureWithAddedRecords() {
  const { page, service, close } = await openSignedInWindow();
  const sendRequest = createApi(service);
  const lowPriceRule = { metric: "keepa_historical_low", operator: "gt", threshold: 0, asin: "B0SB000001" };
  const results = [];
  let createdCount = 0;
  for (const count of [20, 200]) {
    // `createdCount` carries over, so the first pass creates 20 of each and the second adds 180 to
    // reach 200.
    for (; createdCount < count; createdCount++) {
      await sendRequest("/keepa/alerts/rules", { name: `Low ${createdCount}`, ...lowPriceRule });
      await sendRequest("/workspaces", { name: `Folder ${createdCount}`, description: null, shared: false });
    }
    const requestTimes: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      // Without moving the clock on in every round, only the first request would be the first of
      // its day.
      service.control.advance(DAY);
      const startedAt = performance.now();
      await sendRequest("/lead-tags");
      requestTimes.push(performance.now() - startedAt);
    }
    // The records were added without the page, which could still hold older data.
    await page.reload();
    const openingPause = await measurePause(page, {
      selector: 'a[href="/saved"]',
      undo: 'a[href="/calculator"]',
      ms: 800,
    });
    results.push({ count, requestTime: Math.min(...requestTimes), openingPause });
  }
  await close();
  return results;
}

export async function measure(): Promise<Measurement[]> {
  const few = await measureInventory("small");
  const many = await measureInventory("large");
  const [withFewRecords, withManyRecords] = await measureWithAddedRecords();
  // A small result of 40 ms gives the target "80 ms or less". The counts only appear in the texts
  // and don't scale the target, although the added records grow tenfold.
  const toMeasurement = (
    label: string,
    smallResult: number,
    largeResult: number,
    smallCount: number,
    unit = "ms",
  ): Measurement => [
    label,
    `${largeResult.toFixed(0)} ${unit}`,
    `${(2 * smallResult).toFixed(0)} ${unit} or less, double the result with ${smallCount}`,
  ];
  const skus = `${many.count.toLocaleString("en-US")} SKUs`;
  return [
    toMeasurement(
      `Pause during a search in ${skus}, slow processor`,
      few.searchPause,
      many.searchPause,
      few.count,
    ),
    toMeasurement(
      `Checking whether Amazon's report is ready, ${skus}`,
      few.sentBytes,
      many.sentBytes,
      few.count,
      "bytes",
    ),
    toMeasurement(
      `First request of the day with ${withManyRecords!.count} low-price alerts`,
      withFewRecords!.requestTime,
      withManyRecords!.requestTime,
      withFewRecords!.count,
    ),
    toMeasurement(
      `Pause when opening Saved Research with ${withManyRecords!.count} folders`,
      withFewRecords!.openingPause,
      withManyRecords!.openingPause,
      withFewRecords!.count,
    ),
  ];
}
