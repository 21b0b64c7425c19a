/**
 * Measures the application. Each file of scripts/bench/ exports `measure`, which gives lines of
 * [what, figure, aim]. Words on the command line choose files by name.
 */
import { readdirSync } from "node:fs";
import { ensureBrowser } from "./lib/browser.ts";
import { buildPage } from "./lib/page-build.ts";

export type Measured = [what: string, figure: string, aim: string];

const words = process.argv.slice(2);
ensureBrowser();
await buildPage();
// One after the other: they would disturb each other.
for (const file of readdirSync(`${import.meta.dirname}/bench`).sort()) {
  if (words.length && !words.some((word) => file.includes(word))) continue;
  const { measure } = (await import(`./bench/${file}`)) as { measure(): Promise<Measured[]> };
  for (const [what, figure, aim] of await measure())
    console.log(`${what.padEnd(62)} ${figure.padStart(12)}   aim: ${aim}`);
}
process.exit();
