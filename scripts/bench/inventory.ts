import type { Measured } from "../bench.ts";
import { median } from "../lib/median.ts";
import { signedInWindow } from "../lib/signed-in-window.ts";

const ROUNDS = 3;
const FRAMES = 120;

/** Runs in the page, and compares the inventory table with a plain HTML table that has the same rows. */
async function compare({ rounds, frames }: { rounds: number; frames: number }) {
  const frame = () => new Promise<number>(requestAnimationFrame);
  const section = document.querySelector<HTMLElement>('[aria-label="Stock by SKU"]')!;
  const table = section.querySelector("table")!;
  const count = Number(table.ariaRowCount) - 1;
  const drawn = [...table.querySelectorAll<HTMLTableRowElement>("[data-row-index]")];
  const plain = document.createElement("table");
  const body = plain.createTBody();
  const rows = Array.from({ length: count }, (_, index) => {
    const row = body.insertRow();
    for (const cell of drawn[index % drawn.length]!.cells)
      row.insertCell().append(...cell.cloneNode(true).childNodes);
    row.querySelector("[aria-pressed]")?.remove();
    return row;
  });
  const press = (text: string) =>
    [...section.querySelectorAll("button")].findLast((it) => it.textContent.startsWith(text))!.click();

  /** Measures the time until the result is visible. */
  async function time(act: () => void) {
    const started = performance.now();
    act();
    await frame();
    await frame();
    return performance.now() - started;
  }

  async function round(sort: () => void, narrow: () => void, widen: () => void) {
    window.scrollTo(0, 0);
    for (let settling = 0; settling < 10; settling++) await frame();
    const sorting = await time(sort);
    const filtering = ((await time(narrow)) + (await time(widen))) / 2;
    const started = await frame();
    let last = started;
    for (let step = 0; step < frames; step++) {
      window.scrollBy(0, 50);
      last = await frame();
    }
    return { sorting, filtering, scrolling: (last - started) / frames };
  }

  const times = [];
  for (let turn = 0; turn < rounds; turn++) {
    const own = await round(
      () => press("Product"),
      () => press("Reorder now"),
      () => press("All"),
    );
    section.hidden = true;
    section.after(plain);
    const other = await round(
      () => body.append(...rows.reverse()),
      () => body.replaceChildren(...rows.filter((_, index) => index % 5 === 0)),
      () => body.replaceChildren(...rows),
    );
    plain.remove();
    section.hidden = false;
    times.push({ own, other });
  }
  return { count, times };
}

export async function measure(): Promise<Measured[]> {
  const { page, close } = await signedInWindow("large");
  await page.locator('a[href="/inventory"]').first().click({ timeout: 60_000 });
  await page.getByRole("table", { name: "Inventory by SKU" }).locator("[data-row-index]").first().waitFor();
  // Put the pointer over the rows, because they react to it while users scroll.
  await page.mouse.move(700, 600);
  const { count, times } = await page.evaluate(compare, { rounds: ROUNDS, frames: FRAMES });
  await close();

  return (["scrolling", "sorting", "filtering"] as const).map((job) => [
    `Time for ${job} ${count.toLocaleString("en-US")} SKUs`,
    `${median(times.map(({ own }) => own[job])).toFixed(0)} ms`,
    `${median(times.map(({ other }) => other[job])).toFixed(0)} ms, like a plain table with the same rows`,
  ]);
}
