import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { chromium } from "playwright-core";
import { build } from "vite";
import type { Measured } from "../bench.ts";
import { median } from "../lib/median.ts";

const ROUNDS = 5;
const FRAMES = 120;
const FRAME_MS = 1000 / 60;

/** What runs in the page. */
declare const bench: {
  timeSorting(count: number, rounds: number): number[];
  drawTable(count: number): Promise<{ table: HTMLElement; plain: HTMLElement }>;
  timeScrolling(element: HTMLElement, frames: number): Promise<number[]>;
};

const dropped = (times: number[]) =>
  times.reduce((sum, time) => sum + Math.max(0, Math.round(time / FRAME_MS) - 1), 0);

/** Built as the application is, since React for development draws rows more slowly. Gives the document's path. */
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
      // The application's start files don't fit into a single one.
      rolldownOptions: { output: { codeSplitting: false } },
    },
  });
  writeFileSync(
    `${outDir}/index.html`,
    '<!doctype html><meta charset="utf-8"><link rel="stylesheet" href="bench.css"><script src="bench.iife.js"></script>',
  );
  return `${outDir}/index.html`;
}

export async function measure(): Promise<Measured[]> {
  const browser = await chromium.launch({
    executablePath: process.env.ZQ_BROWSER,
    chromiumSandbox: process.getuid?.() !== 0,
  });
  const page = await browser.newPage({ viewport: { width: 1200, height: 900 } });
  await page.goto(pathToFileURL(await buildBench()).href);

  const sorting = await page.evaluate(() => bench.timeSorting(10_000, 9));

  // Whoever scrolls has the pointer over the rows, and they answer to it.
  await page.mouse.move(600, 450);
  const scrolling = await page.evaluate(
    async ({ rounds, frames }) => {
      const { drawTable, timeScrolling } = bench;
      const { table, plain } = await drawTable(500);
      const times = { table: [] as number[][], plain: [] as number[][] };
      // By turns, so that whatever else the machine does meets both.
      for (let round = 0; round < rounds; round++) {
        times.plain.push(await timeScrolling(plain, frames));
        times.table.push(await timeScrolling(table, frames));
      }
      return times;
    },
    { rounds: ROUNDS, frames: FRAMES },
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
