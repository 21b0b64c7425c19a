/*
 * Checks the UI kit's gallery page for accessibility problems in four combinations of layout and
 * theme, and for the return of the focus after a dialog. One server and one browser serve all
 * tests here. Each test opens its own page with separate storage, so the settings of one don't
 * reach the next.
 */
import { type Browser, chromium } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { ensureBrowser } from "../../scripts/lib/browser.ts";
import { serveGallery } from "../../scripts/lib/page-build.ts";
import { findAccessibilityProblems } from "./accessibility.ts";

let browser: Browser;
let gallery: Awaited<ReturnType<typeof serveGallery>>;

beforeAll(async () => {
  gallery = await serveGallery();
  // Chromium doesn't start with its sandbox as root, so the sandbox is off for user ID 0 only.
  // Where `getuid` doesn't exist, the comparison is true and the sandbox stays on.
  browser = await chromium.launch({
    executablePath: ensureBrowser(),
    chromiumSandbox: process.getuid?.() !== 0,
  });
});
afterAll(async () => {
  await browser.close();
  await gallery.close();
});

test.each([
  ["sleek", "dark"],
  ["sleek", "light"],
  ["aura", "dark"],
  ["aura", "light"],
])("the whole UI kit is accessible in the %s layout, %s", async (layout, theme) => {
  const page = await browser.newPage({ viewport: { width: 1280, height: 900 }, reducedMotion: "reduce" });
  // An init script runs before the page's own scripts, so the settings are already stored when the
  // page first reads them.
  await page.addInitScript(
    ([layout, theme]) => {
      localStorage.setItem("zq-ui-layout", JSON.stringify({ layout }));
      localStorage.setItem("zq-theme", theme);
    },
    [layout, theme] as const,
  );
  await page.goto(gallery.url);
  await page.getByRole("main").waitFor();
  expect(await findAccessibilityProblems(page)).toEqual([]);
  await page.close();
});

test("the focus returns from a dialog to the menu that opened it", async () => {
  const page = await browser.newPage();
  await page.goto(gallery.url);
  const menu = page.getByRole("button", { name: "Views" });
  await menu.click();
  await page.getByRole("menuitem", { name: "Save current view…" }).click();
  await page.getByRole("button", { name: "Cancel" }).click();
  await expect.poll(() => menu.evaluate((button) => button === document.activeElement)).toBe(true);
  await page.close();
});
