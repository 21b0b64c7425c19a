import { readFileSync } from "node:fs";
import { join } from "node:path";
import { gzipSync } from "node:zlib";
import type { Measured } from "../bench.ts";
import { median } from "../lib/median.ts";
import { signedInWindow } from "../lib/signed-in-window.ts";

const ROUNDS = 10;
const PAGES = ["/research", "/calculator"];

/**
 * Returns the compressed size of the scripts and styles that the window loads before it can show anything.
 */
function firstLoad(pages: string): number {
  const files = readFileSync(join(pages, "index.html"), "utf8").matchAll(/"(\/[^"]+\.(?:js|css))"/g);
  return [...files].reduce((sum, [, file]) => sum + gzipSync(readFileSync(join(pages, file!))).length, 0);
}

export async function measure(): Promise<Measured[]> {
  const { page, pages, close } = await signedInWindow();
  await page.locator(`a[href="${PAGES[0]}"]`).first().waitFor();

  const times = await page.evaluate(
    async ({ addresses, rounds }) => {
      const frame = () => new Promise(requestAnimationFrame);
      const title = () => document.querySelector("h1")?.textContent;
      const times: number[] = [];
      for (let round = 0; round <= rounds; round++)
        for (const address of addresses) {
          const last = title();
          const started = performance.now();
          document.querySelector<HTMLElement>(`a[href="${address}"]`)!.click();
          while (!title() || title() === last) await frame();
          // Wait for one more frame, which starts when the page has been painted.
          await frame();
          if (round > 0) times.push(performance.now() - started);
          await new Promise((resolve) => setTimeout(resolve, 300));
        }
      return times;
    },
    { addresses: PAGES, rounds: ROUNDS },
  );
  const size = firstLoad(pages);
  await close();
  return [
    ["Scripts and styles of the first screen, compressed", `${(size / 1000).toFixed(0)} kB`, "under 150 kB"],
    ["Reopening a page", `${median(times).toFixed(0)} ms`, "under 100 ms"],
  ];
}
