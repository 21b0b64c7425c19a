import { createHash } from "node:crypto";
import {
  cpSync,
  existsSync,
  globSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { SERVICE } from "./sample-service.ts";

const root = join(import.meta.dirname, "../..");
const sourceHashFile = `${root}/.cache/page.stamp`;

/** Returns a hash that changes with the page's source files. */
function hashSources(): string {
  const hash = createHash("sha256");
  const sources = globSync(
    ["web/**/*", "src/shared/**/*", "vite.config.ts", "scripts/lib/answer-shapes.ts", "package-lock.json"],
    {
      cwd: root,
    },
  );
  for (const file of sources.sort()) {
    const { mtimeMs, size } = statSync(`${root}/${file}`);
    hash.update(`${file} ${mtimeMs} ${size}\n`);
  }
  return hash.digest("hex");
}

/** Whether the page has been built, even from older sources. */
export const hasPage = () => existsSync(`${root}/dist/page/index.html`);

/** Builds the page into dist/page, unless it's up to date. */
export async function buildPage({ quiet = false } = {}): Promise<void> {
  const currentHash = hashSources();
  const isBuilt = existsSync(sourceHashFile) && hasPage();
  if (isBuilt && readFileSync(sourceHashFile, "utf8") === currentHash) return;
  if (!quiet) console.log("Building the page …");
  const { build } = await import("vite");
  await build({
    root: `${root}/web`,
    configFile: `${root}/vite.config.ts`,
    logLevel: quiet ? "warn" : "error",
  });
  mkdirSync(`${root}/.cache`, { recursive: true });
  writeFileSync(sourceHashFile, currentHash);
}

/**
 * Builds the page if necessary, and serves it. The built page loads several times faster than the development
 * server's.
 */
export async function serveBuiltPage() {
  await buildPage({ quiet: true });
  const { preview } = await import("vite");
  const server = await preview({
    configFile: false,
    root,
    build: { outDir: "dist/page" },
    preview: { host: "127.0.0.1", port: 0 },
  });
  return { origin: new URL(server.resolvedUrls!.local[0]!).origin, close: server.close };
}

/** Builds the gallery of the UI kit, and serves it. */
export async function serveGallery() {
  const { build, preview } = await import("vite");
  const outDir = mkdtempSync(join(tmpdir(), "zq-gallery-"));
  const options = { root: `${root}/web`, configFile: `${root}/vite.config.ts`, logLevel: "error" } as const;
  await build({ ...options, build: { outDir, rolldownOptions: { input: `${root}/web/gallery.html` } } });
  const server = await preview({ ...options, build: { outDir }, preview: { host: "127.0.0.1", port: 0 } });
  return {
    url: `${server.resolvedUrls!.local[0]}gallery.html`,
    async close() {
      await server.close();
      rmSync(outDir, { recursive: true });
    },
  };
}

/**
 * Returns the folder of the built page. If the service has a different URL, this is a copy of the page with
 * that URL.
 */
export const getPageFolder = (serviceUrl: string | undefined, copyFolder: string): string =>
  !serviceUrl || serviceUrl === SERVICE.origin ? `${root}/dist/page` : copyPage(serviceUrl, copyFolder);

/** Copies the built page, and changes the service's URL in the copy. */
export function copyPage(serviceUrl: string, copyFolder: string): string {
  cpSync(`${root}/dist/page`, copyFolder, { recursive: true });
  for (const script of globSync(`${copyFolder}/assets/*.js`)) {
    const text = readFileSync(script, "utf8");
    if (text.includes(SERVICE.origin)) writeFileSync(script, text.replaceAll(SERVICE.origin, serviceUrl));
  }
  return copyFolder;
}

if (import.meta.main) await buildPage({ quiet: true });
