import type { Measured } from "../bench.ts";
import { median } from "../lib/median.ts";
import { signedInWindow } from "../lib/signed-in-window.ts";

interface Action {
  /** The selectors of the element to click and of the element that this opens. */
  click: string;
  shows: string;
  /** The selector of the element that undoes the action. Without it, Escape does. */
  undo?: string;
}

const ROUNDS = 7;

/**
 * Runs in the page, and measures how long it takes until an action is visible. For comparison, it also
 * measures how long the browser takes to show a copy of the same elements.
 */
async function compare({ click, shows, undo, rounds }: Action & { rounds: number }) {
  const frame = () => new Promise<number>(requestAnimationFrame);
  const find = (selector: string) => document.querySelector<HTMLElement>(selector);
  async function until(isDone: () => boolean) {
    while (!isDone()) await frame();
  }
  const own: number[] = [];
  const plain: number[] = [];
  for (let round = 0; round <= rounds; round++) {
    for (let settling = 0; settling < 20; settling++) await frame();
    let started = performance.now();
    find(click)!.click();
    await until(() => find(shows) !== null);
    await frame();
    await frame();
    if (round > 0) own.push(performance.now() - started);

    const copy = find(shows)!.cloneNode(true);
    started = performance.now();
    document.body.append(copy);
    await frame();
    await frame();
    if (round > 0) plain.push(performance.now() - started);
    copy.parentNode!.removeChild(copy);

    if (undo) find(undo)!.click();
    else
      document.activeElement!.dispatchEvent(
        new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true }),
      );
    await until(() => find(shows) === null);
  }
  return { own, plain };
}

export async function measure(): Promise<Measured[]> {
  const { page, close } = await signedInWindow("large");

  const lines: Measured[] = [];
  async function time(what: string, action: Action) {
    await page.locator(action.click).first().waitFor({ timeout: 60_000 });
    const { own, plain } = await page.evaluate(compare, { ...action, rounds: ROUNDS });
    lines.push([
      what,
      `${median(own).toFixed(0)} ms`,
      `${median(plain).toFixed(0)} ms, like a copy of the same elements`,
    ]);
  }
  const visit = (address: string) => page.locator(`a[href="${address}"]`).first().click({ timeout: 60_000 });

  await visit("/leads");
  await page.locator("main [data-row-index]").first().waitFor();
  await time('"Select all" in leads', {
    click: "main thead [role=checkbox][aria-checked=false]",
    shows: "main table:has(thead [aria-checked=true])",
    undo: "main thead [role=checkbox]",
  });
  await visit("/competitors");
  await time("Opening a sheet", {
    click: "[data-slot=page-actions] [data-slot=sheet-trigger]",
    shows: "[role=dialog]",
  });
  await visit("/shipments");
  await page.getByRole("link", { name: "Quarterly pallet" }).click();
  await time("Opening the packing step with 199 boxes", {
    click: "[aria-label='Shipment steps'] button:nth-child(2)",
    shows: ".box-grid",
    undo: "[aria-label='Shipment steps'] button:nth-child(1)",
  });
  await close();
  return lines;
}
