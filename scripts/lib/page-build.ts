import { createHash } from "node:crypto";
import { existsSync, globSync, mkdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { build } from "vite";

const root = fileURLToPath(new URL("../..", import.meta.url));
const stampFile = `${root}/.cache/page.stamp`;

/** Changes with every file that the page is built from. */
function stamp(): string {
  const hash = createHash("sha256");
  const sources = globSync(["web/**/*", "src/shared/**/*", "vite.config.ts", "package-lock.json"], {
    cwd: root,
  });
  for (const file of sources.sort()) {
    const { mtimeMs, size } = statSync(`${root}/${file}`);
    hash.update(`${file} ${mtimeMs} ${size}\n`);
  }
  return hash.digest("hex");
}

/** Builds the page into dist/page unless the one there is of these very sources. */
export async function buildPage({ quiet = false } = {}): Promise<void> {
  const current = stamp();
  const built = existsSync(stampFile) && existsSync(`${root}/dist/page/index.html`);
  if (built && readFileSync(stampFile, "utf8") === current) return;
  if (!quiet) console.log("Building the page …");
  await build({
    root: `${root}/web`,
    configFile: `${root}/vite.config.ts`,
    logLevel: quiet ? "warn" : "error",
  });
  mkdirSync(`${root}/.cache`, { recursive: true });
  writeFileSync(stampFile, current);
}

if (import.meta.main) await buildPage({ quiet: true });
