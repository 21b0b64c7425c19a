import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type Browser, chromium } from "playwright-core";
import { build, type PreviewServer, preview } from "vite";
import { afterAll, beforeAll, expect, test } from "vitest";
import { ensureBrowser } from "../../scripts/lib/browser.ts";
import { accessibilityFaults } from "./accessibility.ts";

const root = join(import.meta.dirname, "../..");
const outDir = mkdtempSync(join(tmpdir(), "zq-gallery-"));

let browser: Browser;
let server: PreviewServer;

beforeAll(async () => {
  const page = { root: `${root}/web`, configFile: `${root}/vite.config.ts`, logLevel: "error" } as const;
  await build({ ...page, build: { outDir, rolldownOptions: { input: `${root}/web/gallery.html` } } });
  server = await preview({ ...page, build: { outDir }, preview: { host: "127.0.0.1", port: 0 } });
  browser = await chromium.launch({
    executablePath: ensureBrowser(),
    chromiumSandbox: process.getuid?.() !== 0,
  });
});
afterAll(async () => {
  await browser.close();
  await server.close();
  rmSync(outDir, { recursive: true });
});

test.each([
  ["sleek", "dark"],
  ["sleek", "light"],
  ["aura", "dark"],
  ["aura", "light"],
])("every part of the kit is accessible in the %s layout, %s", async (layout, theme) => {
  const page = await browser.newPage({ viewport: { width: 1280, height: 900 }, reducedMotion: "reduce" });
  await page.addInitScript(
    ([layout, theme]) => {
      localStorage.setItem("zq-ui-layout", JSON.stringify({ layout }));
      localStorage.setItem("zq-theme", theme);
    },
    [layout, theme] as const,
  );
  await page.goto(`${server.resolvedUrls?.local[0]}gallery.html`);
  await page.getByRole("main").waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.close();
});

test("after a dialog the focus is back on the menu that opened it", async () => {
  const page = await browser.newPage();
  await page.goto(`${server.resolvedUrls?.local[0]}gallery.html`);
  const menu = page.getByRole("button", { name: "Views" });
  await menu.click();
  await page.getByRole("menuitem", { name: "Save current view…" }).click();
  await page.getByRole("button", { name: "Cancel" }).click();
  await expect.poll(() => menu.evaluate((button) => button === document.activeElement)).toBe(true);
  await page.close();
});
