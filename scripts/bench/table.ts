import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { chromium } from "playwright-core";
import { build } from "vite";
import type { Measurement } from "../bench.ts";
import { median } from "../lib/median.ts";

const ROUNDS = 5;
const FRAMES = 120;
const FRAME_MS = 1000 / 60;

/** These functions are defined in `table-bench.tsx`, and run in the page. */
declare const bench: {
  timeSorting(count: number, rounds: number): number[];
  drawTable(count: number): Promise<{ table: HTMLElement; plain: HTMLElement }>;
  timeScrolling(element: HTMLElement, frames: number): Promise<number[]>;
};

const countDroppedFrames = (times: number[]) =>
  times.reduce((sum, time) => sum + Math.max(0, Math.round(time / FRAME_MS) - 1), 0);

/**
 * Builds the page for production, because React's development version is slower. Returns the path of its HTML
 * file.
 */
async function buildBench(): Promise<string> {
  const root = join(import.meta.dirname, "../..");
  const outDir = `${root}/.cache/table-bench`;
  await build({
    root: `${root}/web`,
    configFile: `${root}/vite.config.ts`,
    logLevel: "error",
    define: { "process.env.NODE_ENV": '"production"' },
    build: {
      outDir,
      lib: { entry: "src/ui/gallery/table-bench.tsx", name: "bench", fileName: "bench", formats: ["iife"] },
      // Turn off the application's code splitting, which this format doesn't support.
      rolldownOptions: { output: { codeSplitting: false } },
    },
  });
  writeFileSync(
    `${outDir}/index.html`,
    '<!doctype html><meta charset="utf-8"><link rel="stylesheet" href="bench.css"><script src="bench.iife.js"></script>',
  );
  return `${outDir}/index.html`;
}

export async function measure(): Promise<Measurement[]> {
  const browser = await chromium.launch({
    executablePath: process.env.ZQ_BROWSER,
    chromiumSandbox: process.getuid?.() !== 0,
  });
  const page = await browser.newPage({ viewport: { width: 1200, height: 900 } });
  await page.goto(pathToFileURL(await buildBench()).href);

  const sorting = await page.evaluate(() => bench.timeSorting(10_000, 9));

  // Put the pointer over the rows, because they react to it while users scroll.
  await page.mouse.move(600, 450);
  const scrolling = await page.evaluate(
    async ({ rounds, frames }) => {
      const { drawTable, timeScrolling } = bench;
      const { table, plain } = await drawTable(500);
      const times = { table: [] as number[][], plain: [] as number[][] };
      // Alternate between the two, so that other programs affect both equally.
      for (let round = 0; round < rounds; round++) {
        times.plain.push(await timeScrolling(plain, frames));
        times.table.push(await timeScrolling(table, frames));
      }
      return times;
    },
    { rounds: ROUNDS, frames: FRAMES },
  );
  await browser.close();

  const plain = median(scrolling.plain.map(countDroppedFrames));
  return [
    ["Sorting 10,000 rows by title", `${median(sorting).toFixed(1)} ms`, "50 ms"],
    [
      `Dropped frames while scrolling 500 rows, of ${FRAMES}`,
      String(median(scrolling.table.map(countDroppedFrames))),
      `${plain}, like a plain table with the same rows`,
    ],
  ];
}
