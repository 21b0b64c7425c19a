/*
 * Measures the compressed size of the files that index.html names, and the time it takes to switch
 * between two pages that have been opened before. The switching runs inside the page, where a new
 * h1 title marks the arrival. Round 0 opens both pages for the first time and isn't counted, which
 * leaves 20 times for the median.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { gzipSync } from "node:zlib";
import type { Measurement } from "../bench.ts";
import { median } from "../lib/median.ts";
import { openSignedInWindow } from "../lib/signed-in-window.ts";

const ROUNDS = 10;
const PAGES = ["/research", "/calculator"];

/**
 * Returns the compressed size of the scripts and styles that the window loads before it can show anything.
 */
function getFirstLoadSize(pageFolder: string): number {
  // The paths start with a slash, and `join` still keeps them inside the page folder. Files that
  // only a script refers to aren't counted.
  const files = readFileSync(join(pageFolder, "index.html"), "utf8").matchAll(/"(\/[^"]+\.(?:js|css))"/g);
  return [...files].reduce(
    (sum, [, file]) => sum + gzipSync(readFileSync(join(pageFolder, file!))).length,
    0,
  );
}

export async function measure(): Promise<Measurement[]> {
  const { page, pageFolder, close } = await openSignedInWindow();
  await page.locator(`a[href="${PAGES[0]}"]`).first().waitFor();

  const times = await page.evaluate(
    async ({ addresses, rounds }) => {
      const waitForFrame = () => new Promise(requestAnimationFrame);
      const getTitle = () => document.querySelector("h1")?.textContent;
      const times: number[] = [];
      for (let round = 0; round <= rounds; round++)
        for (const address of addresses) {
          const previousTitle = getTitle();
          const startedAt = performance.now();
          document.querySelector<HTMLElement>(`a[href="${address}"]`)!.click();
          // A title that is missing for a moment doesn't count as an arrival. The addresses need
          // different titles, or this would wait forever.
          while (!getTitle() || getTitle() === previousTitle) await waitForFrame();
          // Wait for one more frame, which starts when the page has been painted.
          await waitForFrame();
          if (round > 0) times.push(performance.now() - startedAt);
          await new Promise((resolve) => setTimeout(resolve, 300));
        }
      return times;
    },
    { addresses: PAGES, rounds: ROUNDS },
  );
  const size = getFirstLoadSize(pageFolder);
  await close();
  return [
    ["Scripts and styles of the first screen, compressed", `${(size / 1000).toFixed(0)} kB`, "under 150 kB"],
    ["Reopening a page", `${median(times).toFixed(0)} ms`, "under 100 ms"],
  ];
}
