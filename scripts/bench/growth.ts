import { subscribe, unsubscribe } from "node:diagnostics_channel";
import type { Socket } from "node:net";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { devAccess } from "#service/identity/sessions.ts";
import { DAY } from "#service/kernel/clock.ts";
import { PEOPLE, userByEmail } from "#service/kernel/service.ts";
import type { RunningService } from "#service/server.ts";
import type { Measured } from "../bench.ts";
import { signedInWindow } from "../lib/signed-in-window.ts";

/** Only the fastest round counts, because other programs may slow some of them down. */
const ROUNDS = 7;
const SETTLING_MS = 3000;
/** Slows down the processor, because a fast one would hide the cost of a search. */
const SLOWER = 6;

interface Action {
  /**
   * The selector of the element to click or type into. If it's a click, `undo` is the selector of the element
   * that undoes it.
   */
  at: string;
  text?: string;
  undo?: string;
  /** How long to watch for pauses after the action. */
  ms: number;
}

/** Runs in the page, and returns the longest pause after each action. */
async function pausesOf({ at, text, undo, ms, rounds }: Action & { rounds: number }) {
  const frame = () => new Promise<number>(requestAnimationFrame);
  const { set: setValue } = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")!;
  function type(field: Element, value: string) {
    setValue!.call(field, value);
    field.dispatchEvent(new Event("input", { bubbles: true }));
  }
  async function longestPause(act: () => void) {
    let last = await frame();
    const end = last + ms;
    let longest = 0;
    act();
    while (last < end) {
      const now = await frame();
      longest = Math.max(longest, now - last);
      last = now;
    }
    return longest;
  }
  const pauses: number[] = [];
  for (let round = 0; round <= rounds; round++) {
    const target = document.querySelector<HTMLElement>(at)!;
    const pause = await longestPause(() => (text ? type(target, text) : target.click()));
    if (round > 0) pauses.push(pause);
    await longestPause(() => {
      if (text) type(target, "");
      else if (undo) document.querySelector<HTMLElement>(undo)!.click();
    });
  }
  return pauses;
}

async function pauseOf(page: Page, action: Action): Promise<number> {
  await page.locator(action.at).first().waitFor({ timeout: 60_000 });
  return Math.min(...(await page.evaluate(pausesOf, { ...action, rounds: ROUNDS })));
}

/** Returns how many bytes the service sends while the work runs. */
async function bytesDuring(work: () => Promise<void>): Promise<number> {
  let bytes = 0;
  const begin = (message: unknown) => {
    bytes -= (message as { socket: Socket }).socket.bytesWritten;
  };
  const end = (message: unknown) => {
    bytes += (message as { socket: Socket }).socket.bytesWritten;
  };
  subscribe("http.server.request.start", begin);
  subscribe("http.server.response.finish", end);
  await work();
  unsubscribe("http.server.request.start", begin);
  unsubscribe("http.server.response.finish", end);
  return bytes;
}

function apiOf({ origin, control }: RunningService) {
  const { access_token } = devAccess(userByEmail(control.service, PEOPLE.owner.email)!);
  return async (path: string, body?: object) => {
    const answer = await fetch(`${origin}/api/v1${path}`, {
      headers: { "content-type": "application/json", authorization: `Bearer ${access_token}` },
      ...(body && { method: "POST", body: JSON.stringify(body) }),
    });
    if (!answer.ok) throw new Error(`${path}: ${answer.status} ${await answer.text()}`);
    return answer.json();
  };
}

async function inventoryOf(size: "small" | "large") {
  const { page, service, close } = await signedInWindow(size);
  const api = apiOf(service);
  const { rows } = await api("/inventory/overview");
  await page.locator('a[href="/inventory"]').first().click({ timeout: 60_000 });
  await page.locator("main [data-row-index]").first().waitFor();
  await sleep(SETTLING_MS);
  const processor = await page.context().newCDPSession(page);
  await processor.send("Emulation.setCPUThrottlingRate", { rate: SLOWER });
  // All ASINs start with "b0", so the same rows stay visible, however many there are.
  const search = await pauseOf(page, { at: "main input[type=search]", text: "b0", ms: 400 });
  await page.getByRole("button", { name: "Sync from Amazon" }).click();
  await processor.detach();
  const again = page.getByRole("button", { name: "Check again" });
  await again.waitFor();
  await sleep(SETTLING_MS);
  const check = await bytesDuring(async () => {
    await again.click();
    await sleep(SETTLING_MS);
  });
  await close();
  return { count: rows.length, search, check };
}

/**
 * Measures the first request of a day and the opening of Saved Research, first with 20 folders and low-price
 * alerts, and then with 200.
 */
async function additionsOf() {
  const { page, service, close } = await signedInWindow();
  const api = apiOf(service);
  const low = { metric: "keepa_historical_low", operator: "gt", threshold: 0, asin: "B0SB000001" };
  const measured = [];
  let made = 0;
  for (const count of [20, 200]) {
    for (; made < count; made++) {
      await api("/keepa/alerts/rules", { name: `Low ${made}`, ...low });
      await api("/workspaces", { name: `Folder ${made}`, description: null, shared: false });
    }
    const days: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      service.control.advance(DAY);
      const started = performance.now();
      await api("/lead-tags");
      days.push(performance.now() - started);
    }
    await page.reload();
    const folders = await pauseOf(page, { at: 'a[href="/saved"]', undo: 'a[href="/calculator"]', ms: 800 });
    measured.push({ count, day: Math.min(...days), folders });
  }
  await close();
  return measured;
}

export async function measure(): Promise<Measured[]> {
  const [few, many] = [await inventoryOf("small"), await inventoryOf("large")];
  const [young, old] = await additionsOf();
  const line = (what: string, little: number, much: number, than: number, unit = "ms"): Measured => [
    what,
    `${much.toFixed(0)} ${unit}`,
    `${(2 * little).toFixed(0)} ${unit} or less, double the result with ${than}`,
  ];
  const skus = `${many.count.toLocaleString("en-US")} SKUs`;
  return [
    line(`Pause during a search in ${skus}, slow processor`, few.search, many.search, few.count),
    line(`Checking whether Amazon's report is ready, ${skus}`, few.check, many.check, few.count, "bytes"),
    line(`First request of the day with ${old!.count} low-price alerts`, young!.day, old!.day, young!.count),
    line(
      `Pause when opening Saved Research with ${old!.count} folders`,
      young!.folders,
      old!.folders,
      young!.count,
    ),
  ];
}
