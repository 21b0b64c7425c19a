/*
 * Tests the report on seller-count anomalies: its saved image, its chart and the link that leads
 * to its setting. The tests reach into the running service as well as the page, to find a fitting
 * product and to change a setting. `openReport` brings the page to the open report, and
 * `measureImage` turns the saved file into numbers that a test can compare. The last test leaves
 * the check switched off.
 */
import { readFileSync } from "node:fs";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { assessIpRisk } from "#service/areas/ip-risk/ip-risk.ts";
import { getWorkspaceSettings } from "#service/areas/sourcing/criteria.ts";
import { WORKSPACES } from "#service/kernel/samples.ts";
import { findAccessibilityProblems } from "./accessibility.ts";
import { openDemo } from "./demo.ts";

const demo = openDemo();

async function openReport(layout: string, theme: string) {
  const { page, service } = demo;
  const workspace = service.control.service.workspaces.get(WORKSPACES.live.id)!;
  // The time comes from the workspace's clock, not the system's, so the assessment is made at the
  // workspace's own time.
  const moment = { workspace, now: workspace.clock.now() };
  // Asks the service's own assessment for a high-risk product, so no test depends on a fixed ASIN.
  const { asin } = workspace.world.products.find((it) => assessIpRisk(moment, it).category === "high")!;
  // The entries must be stored before the `goto` below, because that load is what applies them.
  await page.evaluate(
    (entries) => {
      for (const [key, value] of Object.entries(entries)) localStorage.setItem(key, value);
    },
    {
      "zq-ui-layout": JSON.stringify({ layout, changedAt: Date.now(), synced: false }),
      "zq-layout-theme": JSON.stringify({ tide: theme, aura: theme }),
      "zq-theme": theme,
    },
  );
  await page.goto(new URL(`/keepa?asin=${asin}`, page.url()).href);
  await page.getByRole("tab", { name: "Risk" }).click();
  await page.getByRole("button", { name: "Details" }).click();
  return { asin, report: page.getByRole("dialog", { name: "Seller-count anomalies and IP evidence" }) };
}

/**
 * Returns the image's width, the lightness of its background (0 to 255), and how much of the title and the
 * chart stands out from the background.
 */
const measureImage = (page: Page, png: Buffer) =>
  page.evaluate(async (bytes) => {
    const picture = await createImageBitmap(new Blob([new Uint8Array(bytes)]));
    const { width, height } = picture;
    const canvas = new OffscreenCanvas(width, height).getContext("2d")!;
    canvas.drawImage(picture, 0, 0);
    // Pixels have four bytes, and this keeps the second one, green, as the lightness. A row of
    // 1280 pixels has 5120 bytes and gives 1280 values.
    const getLightness = (top: number, rows: number) =>
      canvas.getImageData(0, top, width, rows).data.filter((_, i) => i % 4 === 1);
    // Takes the top left pixel as the background, so nothing may be drawn in that corner.
    const ground = getLightness(0, 1)[0]!;
    // The absolute difference serves both themes: on a background of 20, values above 170 count,
    // and on one of 250, values below 100.
    const getInkShare = (top: number, rows: number) =>
      getLightness(top, rows).filter((value) => Math.abs(value - ground) > 150).length / (width * rows);
    return { width, ground, title: getInkShare(40, 44), chart: getInkShare(200, 300) };
  }, Array.from(png));

test.each([
  ["sleek", "dark"],
  ["sleek", "light"],
  ["aura", "dark"],
  ["aura", "light"],
])("saves a readable image of a flagged event in %s, %s", async (layout, theme) => {
  const { page } = demo;
  const { asin, report } = await openReport(layout, theme);
  // Starts to wait before the click, because a download that began earlier would be missed.
  const [download] = await Promise.all([
    page.waitForEvent("download"),
    report.getByRole("button", { name: "Save image" }).first().click(),
  ]);
  // The time in the name has hyphens instead of colons, as in
  // `ip-risk-B0SB000001-2025-03-01T10-20-30Z.png`.
  expect(download.suggestedFilename()).toMatch(new RegExp(`^ip-risk-${asin}-[\\dT-]+Z\\.png$`));
  const { width, ground, title, chart } = await measureImage(page, readFileSync(await download.path()));
  expect([width, ground > 128 ? "light" : "dark"]).toEqual([1280, theme]);
  // The title's strip has 1280 × 44 = 56,320 pixels, so at least 564 must stand out. The chart's
  // has 384,000, and its thin lines need only 385.
  expect(title).toBeGreaterThan(0.01);
  expect(chart).toBeGreaterThan(0.001);
});

test("“Show” zooms and focuses the chart, and Escape closes only the report", async () => {
  const { page } = demo;
  const { report } = await openReport("sleek", "dark");
  await report.getByRole("button", { name: "Show event 1 on the chart" }).first().press("Enter");
  // One selector checks both effects: the chart has the focus, and it contains a zoomed part.
  await report.locator("[data-chart-anchor]:focus [data-zoom]").waitFor();
  expect(await findAccessibilityProblems(page)).toEqual([]);
  await page.keyboard.press("Escape");
  // The button can only have the focus if the view that holds it is still open, so Escape closed
  // nothing but the report.
  await page.locator("button:focus", { hasText: "Details" }).waitFor();
});

test("the link to turn on the check scrolls to its switch, in both layouts", async () => {
  const { page, service } = demo;
  const workspace = service.control.service.workspaces.get(WORKSPACES.live.id)!;
  Object.assign(getWorkspaceSettings(workspace).ip_risk as object, { enabled: false });
  for (const layout of ["sleek", "aura"]) {
    await page.evaluate((record) => localStorage.setItem("zq-ui-layout", JSON.stringify(record)), {
      layout,
      changedAt: Date.now(),
      synced: false,
    });
    // Any product will do here, because the link depends on the setting and not on the product's
    // risk.
    await page.goto(new URL(`/keepa?asin=${workspace.world.products[0]!.asin}`, page.url()).href);
    await page.getByRole("tab", { name: "Risk" }).click();
    await page.getByRole("link", { name: "Turn it on in Settings" }).click();
    // The setting may be too close to the end of the page to scroll to the top of the window.
    const isInSight = () =>
      page.evaluate(() => {
        // A missing element counts as 0, which fails the check, so the poll goes on until the
        // section exists. In a window 900 pixels high, its top must lie between 0 and 450.
        const top = document.getElementById("ip-risk")?.getBoundingClientRect().top ?? 0;
        return top > 0 && top < innerHeight / 2;
      });
    await expect.poll(isInSight).toBe(true);
  }
});
