/*
 * Times scrolling, sorting and filtering in the inventory table, and in a plain table with equally
 * many rows that is built from copies of its cells. measure() opens the page and runs
 * compareTables inside it, which puts both tables through the same steps in turn. The medians of
 * the plain table become the targets. Only one of the two is displayed at a time, so neither adds
 * to the other's layout work.
 */
import type { Measurement } from "../bench.ts";
import { median } from "../lib/median.ts";
import { openSignedInWindow } from "../lib/signed-in-window.ts";

const ROUNDS = 3;
const FRAMES = 120;

/** Runs in the page, and compares the inventory table with a plain HTML table that has the same rows. */
async function compareTables({ rounds, frames }: { rounds: number; frames: number }) {
  const waitForFrame = () => new Promise<number>(requestAnimationFrame);
  const section = document.querySelector<HTMLElement>('[aria-label="Stock by SKU"]')!;
  const table = section.querySelector("table")!;
  // Leaves out the header, so 501 rows give 500. The document itself may hold fewer rows than
  // that.
  const count = Number(table.ariaRowCount) - 1;
  const visibleRows = [...table.querySelectorAll<HTMLTableRowElement>("[data-row-index]")];
  const plain = document.createElement("table");
  const body = plain.createTBody();
  // The copies repeat the rendered rows in a cycle: if there are 30, the row with index 30 copies
  // the first one again.
  const rows = Array.from({ length: count }, (_, index) => {
    const row = body.insertRow();
    for (const cell of visibleRows[index % visibleRows.length]!.cells)
      row.insertCell().append(...cell.cloneNode(true).childNodes);
    row.querySelector("[aria-pressed]")?.remove();
    return row;
  });
  const pressButton = (text: string) =>
    [...section.querySelectorAll("button")].findLast((it) => it.textContent.startsWith(text))!.click();

  /** Measures the time until the result is visible. */
  async function measureTime(action: () => void) {
    const startedAt = performance.now();
    action();
    await waitForFrame();
    // This second frame starts after the first one has been painted with the change.
    await waitForFrame();
    return performance.now() - startedAt;
  }

  async function measureRound(sort: () => void, filterRows: () => void, showAllRows: () => void) {
    window.scrollTo(0, 0);
    for (let settling = 0; settling < 10; settling++) await waitForFrame();
    const sorting = await measureTime(sort);
    // Showing all rows has to come last, because the scrolling below needs the full table.
    const filtering = ((await measureTime(filterRows)) + (await measureTime(showAllRows))) / 2;
    const startedAt = await waitForFrame();
    let last = startedAt;
    for (let step = 0; step < frames; step++) {
      window.scrollBy(0, 50);
      last = await waitForFrame();
    }
    // If 120 steps take 2,400 ms, the result is 20 ms per frame.
    return { sorting, filtering, scrolling: (last - startedAt) / frames };
  }

  const times = [];
  for (let turn = 0; turn < rounds; turn++) {
    const inventoryTimes = await measureRound(
      () => pressButton("Product"),
      () => pressButton("Reorder now"),
      () => pressButton("All"),
    );
    section.hidden = true;
    section.after(plain);
    // `append` moves the existing rows instead of copying them. `reverse` changes the array
    // itself, so each turn flips the order again, and the filter and the full list below use the
    // flipped order.
    const plainTimes = await measureRound(
      () => body.append(...rows.reverse()),
      () => body.replaceChildren(...rows.filter((_, index) => index % 5 === 0)),
      () => body.replaceChildren(...rows),
    );
    plain.remove();
    section.hidden = false;
    times.push({ inventoryTimes, plainTimes });
  }
  return { count, times };
}

export async function measure(): Promise<Measurement[]> {
  const { page, close } = await openSignedInWindow("large");
  await page.locator('a[href="/inventory"]').first().click({ timeout: 60_000 });
  await page.getByRole("table", { name: "Inventory by SKU" }).locator("[data-row-index]").first().waitFor();
  // Put the pointer over the rows, because they react to it while users scroll.
  await page.mouse.move(700, 600);
  const { count, times } = await page.evaluate(compareTables, { rounds: ROUNDS, frames: FRAMES });
  await close();

  return (["scrolling", "sorting", "filtering"] as const).map((job) => [
    `Time for ${job} ${count.toLocaleString("en-US")} SKUs`,
    `${median(times.map(({ inventoryTimes }) => inventoryTimes[job])).toFixed(0)} ms`,
    `${median(times.map(({ plainTimes }) => plainTimes[job])).toFixed(0)} ms, like a plain table with the same rows`,
  ]);
}
