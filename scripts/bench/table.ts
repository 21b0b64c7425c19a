import { chromium } from "playwright-core";
import type { Measured } from "../bench.ts";
import { median } from "../lib/median.ts";
import { pageServer } from "../lib/page-server.ts";

const ROUNDS = 7;
const FRAMES = 240;
const FRAME_MS = 1000 / 60;

/** What runs in the page. */
interface TableBench {
  timeSorting(count: number, rounds: number): number[];
  drawTable(count: number): Promise<{ table: HTMLElement; plain: HTMLElement }>;
  timeScrolling(element: HTMLElement, frames: number): Promise<number[]>;
}

const dropped = (times: number[]) =>
  times.reduce((sum, time) => sum + Math.max(0, Math.round(time / FRAME_MS) - 1), 0);

export async function measure(): Promise<Measured[]> {
  const browser = await chromium.launch({
    executablePath: process.env.ZQ_BROWSER,
    chromiumSandbox: process.getuid?.() !== 0,
  });
  const page = await browser.newPage({ viewport: { width: 1200, height: 900 } });
  const pages = await pageServer();
  await page.goto(`${pages}/icon.svg`);
  await page.goto(`${pages}/@id/zanquill-root`);
  await page.setContent("<!doctype html><title>Bench</title>");
  const module = `${pages}/src/ui/gallery/table-bench.tsx`;

  const sorting = await page.evaluate(async (module) => {
    const { timeSorting } = (await import(module)) as TableBench;
    return timeSorting(10_000, 9);
  }, module);

  // Whoever scrolls has the pointer over the rows, and they answer to it.
  await page.mouse.move(600, 450);
  const scrolling = await page.evaluate(
    async ({ module, rounds, frames }) => {
      const { drawTable, timeScrolling } = (await import(module)) as TableBench;
      const { table, plain } = await drawTable(500);
      const times = { table: [] as number[][], plain: [] as number[][] };
      // By turns, so that whatever else the machine does meets both.
      for (let round = 0; round < rounds; round++) {
        times.plain.push(await timeScrolling(plain, frames));
        times.table.push(await timeScrolling(table, frames));
      }
      return times;
    },
    { module, rounds: ROUNDS, frames: FRAMES },
  );
  await browser.close();

  const plain = median(scrolling.plain.map(dropped));
  return [
    ["Sorting 10,000 rows by their titles", `${median(sorting).toFixed(1)} ms`, "50 ms"],
    [
      `Frames dropped of ${FRAMES} while 500 rows scroll`,
      String(median(scrolling.table.map(dropped))),
      `${plain}, as a plain table of the same rows`,
    ],
  ];
}
