import type { Measured } from "../bench.ts";
import { median } from "../lib/median.ts";
import { signedInWindow } from "../lib/signed-in-window.ts";

interface Action {
  /** Selectors of what is clicked, and of what it brings. */
  click: string;
  brings: string;
  /** Clicked to undo it; without one, Escape does. */
  undo?: string;
}

const ROUNDS = 7;

/**
 * Runs in the page: how long an action takes to the next picture. By turns the same elements are put into the page and
 * taken out by hand, which is what the browser itself needs for them.
 */
async function compare({ click, brings, undo, rounds }: Action & { rounds: number }) {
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
    await until(() => find(brings) !== null);
    await frame();
    await frame();
    if (round > 0) own.push(performance.now() - started);

    const copy = find(brings)!.cloneNode(true);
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
    await until(() => find(brings) === null);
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
      `${median(plain).toFixed(0)} ms, as the same elements put there by hand`,
    ]);
  }
  const visit = (address: string) => page.locator(`a[href="${address}"]`).first().click({ timeout: 60_000 });

  await visit("/leads");
  await page.locator("main [data-row-index]").first().waitFor();
  await time('"Select all" in leads', {
    click: "main thead [role=checkbox][aria-checked=false]",
    brings: "main table:has(thead [aria-checked=true])",
    undo: "main thead [role=checkbox]",
  });
  await visit("/competitors");
  await time("Opening a sheet", {
    click: "[data-slot=page-actions] [data-slot=sheet-trigger]",
    brings: "[role=dialog]",
  });
  await visit("/shipments");
  await page.getByRole("link", { name: "Quarterly pallet" }).click();
  await time("Opening the packing step of 199 boxes", {
    click: "[aria-label='Shipment steps'] button:nth-child(2)",
    brings: ".box-grid",
    undo: "[aria-label='Shipment steps'] button:nth-child(1)",
  });
  await close();
  return lines;
}
