/*
 * Times three actions in a signed-in window with the large data, from the click until the result
 * is visible. For each action, measure() waits for the element to click and then runs measureTimes
 * inside the page, which repeats a cycle of click, copy and undo. The medians of both lists become
 * one line of output, with the copy's time as the target. The order of the steps matters, because
 * each action relies on the page that the links before it have opened.
 */
import type { Measurement } from "../bench.ts";
import { median } from "../lib/median.ts";
import { openSignedInWindow } from "../lib/signed-in-window.ts";

interface Action {
  /** The selectors of the element to click and of the element that this opens. */
  click: string;
  result: string;
  /** The selector of the element that undoes the action. Without it, Escape does. */
  undo?: string;
}

/**
 * Handed to the page as an argument, because a function that Playwright evaluates there can't
 * reach the variables of this module.
 */
const ROUNDS = 7;

/**
 * Runs in the page, and measures how long it takes until an action is visible. For comparison, it also
 * measures how long the browser takes to show a copy of the same elements.
 */
async function measureTimes({ click, result, undo, rounds }: Action & { rounds: number }) {
  const waitForFrame = () => new Promise<number>(requestAnimationFrame);
  const find = (selector: string) => document.querySelector<HTMLElement>(selector);
  async function waitUntil(isDone: () => boolean) {
    while (!isDone()) await waitForFrame();
  }
  const actionTimes: number[] = [];
  const copyTimes: number[] = [];
  // Round 0 runs the whole cycle without being counted, so 7 rounds mean 8 clicks and 7 times in
  // each list.
  for (let round = 0; round <= rounds; round++) {
    for (let settling = 0; settling < 20; settling++) await waitForFrame();
    let startedAt = performance.now();
    find(click)!.click();
    await waitUntil(() => find(result) !== null);
    // The callbacks of a frame run before it is painted, so only the second frame starts after the
    // result has been painted.
    await waitForFrame();
    await waitForFrame();
    if (round > 0) actionTimes.push(performance.now() - startedAt);

    const copy = find(result)!.cloneNode(true);
    startedAt = performance.now();
    document.body.append(copy);
    await waitForFrame();
    await waitForFrame();
    if (round > 0) copyTimes.push(performance.now() - startedAt);
    // Remove the copy before the undo. It can match `result` as well, as the copy of a dialog
    // does, and the wait below would then never end.
    copy.parentNode!.removeChild(copy);

    if (undo) find(undo)!.click();
    else
      document.activeElement!.dispatchEvent(
        new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true }),
      );
    await waitUntil(() => find(result) === null);
  }
  return { actionTimes, copyTimes };
}

export async function measure(): Promise<Measurement[]> {
  const { page, close } = await openSignedInWindow("large");

  const lines: Measurement[] = [];
  async function measureAction(label: string, action: Action) {
    await page.locator(action.click).first().waitFor({ timeout: 60_000 });
    const { actionTimes, copyTimes } = await page.evaluate(measureTimes, { ...action, rounds: ROUNDS });
    lines.push([
      label,
      `${median(actionTimes).toFixed(0)} ms`,
      `${median(copyTimes).toFixed(0)} ms, like a copy of the same elements`,
    ]);
  }
  const openPage = (address: string) =>
    page.locator(`a[href="${address}"]`).first().click({ timeout: 60_000 });

  await openPage("/leads");
  await page.locator("main [data-row-index]").first().waitFor();
  await measureAction('"Select all" in leads', {
    click: "main thead [role=checkbox][aria-checked=false]",
    result: "main table:has(thead [aria-checked=true])",
    undo: "main thead [role=checkbox]",
  });
  await openPage("/competitors");
  await measureAction("Opening a sheet", {
    click: "[data-slot=page-actions] [data-slot=sheet-trigger]",
    result: "[role=dialog]",
  });
  await openPage("/shipments");
  await page.getByRole("link", { name: "Quarterly pallet" }).click();
  await measureAction("Opening the packing step with 199 boxes", {
    click: "[aria-label='Shipment steps'] button:nth-child(2)",
    result: ".box-grid",
    undo: "[aria-label='Shipment steps'] button:nth-child(1)",
  });
  await close();
  return lines;
}
