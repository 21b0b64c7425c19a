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
const stampFile = `${root}/.cache/page.stamp`;

/** Returns a hash that changes with the page's source files. */
function stamp(): string {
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
  const current = stamp();
  const built = existsSync(stampFile) && hasPage();
  if (built && readFileSync(stampFile, "utf8") === current) return;
  if (!quiet) console.log("Building the page …");
  const { build } = await import("vite");
  await build({
    root: `${root}/web`,
    configFile: `${root}/vite.config.ts`,
    logLevel: quiet ? "warn" : "error",
  });
  mkdirSync(`${root}/.cache`, { recursive: true });
  writeFileSync(stampFile, current);
}

/**
 * Builds the page if necessary, and serves it. The built page loads several times faster than the development
 * server's.
 */
export async function builtPageServer() {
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
export async function galleryServer() {
  const { build, preview } = await import("vite");
  const outDir = mkdtempSync(join(tmpdir(), "zq-gallery-"));
  const page = { root: `${root}/web`, configFile: `${root}/vite.config.ts`, logLevel: "error" } as const;
  await build({ ...page, build: { outDir, rolldownOptions: { input: `${root}/web/gallery.html` } } });
  const server = await preview({ ...page, build: { outDir }, preview: { host: "127.0.0.1", port: 0 } });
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
export const pageFor = (service: string | undefined, copy: string): string =>
  !service || service === SERVICE.origin ? `${root}/dist/page` : copyPage(service, copy);

/** Copies the built page, and changes the service's URL in the copy. */
export function copyPage(service: string, copy: string): string {
  cpSync(`${root}/dist/page`, copy, { recursive: true });
  for (const script of globSync(`${copy}/assets/*.js`)) {
    const text = readFileSync(script, "utf8");
    if (text.includes(SERVICE.origin)) writeFileSync(script, text.replaceAll(SERVICE.origin, service));
  }
  return copy;
}

if (import.meta.main) await buildPage({ quiet: true });
