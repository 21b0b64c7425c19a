/**
 * Runs the benchmarks in scripts/bench/. Arguments select files by name. Each file exports `measure`, which
 * returns lines of [name, result, target].
 */
import { readdirSync } from "node:fs";
import { ensureBrowser } from "./lib/browser.ts";
import { buildPage } from "./lib/page-build.ts";

export type Measurement = [name: string, result: string, target: string];

const filters = process.argv.slice(2);
ensureBrowser();
await buildPage();
// Run the benchmarks one after another, or they would slow each other down.
for (const file of readdirSync(`${import.meta.dirname}/bench`).sort()) {
  if (filters.length && !filters.some((filter) => file.includes(filter))) continue;
  const { measure } = (await import(`./bench/${file}`)) as { measure(): Promise<Measurement[]> };
  for (const [name, result, target] of await measure())
    console.log(`${name.padEnd(62)} ${result.padStart(12)}   target: ${target}`);
}
process.exit();
