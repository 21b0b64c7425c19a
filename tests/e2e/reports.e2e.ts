/*
 * Generates a report for a custom period of one year and inspects how the page is laid out for
 * printing. The `beforeprint` event and the print medium are applied one after the other, with a
 * row count after each.
 */
import { expect, onTestFinished, test } from "vitest";
import { startService } from "#service/server.ts";
import { launch } from "./launch.ts";

test("prints a long report completely, and nothing else on the page", async () => {
  const { origin, close } = await startService({ port: 0 });
  const app = await launch({ service: origin });
  // The application closes before the service it talks to. `finally` stops the service even if
  // closing the application fails.
  onTestFinished(() => app.close().finally(close));
  const { page } = app;
  await page.getByRole("button", { name: "Continue in demo mode" }).click();
  await page.locator("#main").waitFor();
  await page.evaluate(() =>
    location.assign("/reports?type=seller_performance&period=custom&start=2025-01-01&end=2025-12-31"),
  );
  await page.getByRole("button", { name: "Generate report" }).click();
  const days = page.getByRole("table", { name: "Daily trend" }).locator("tbody > tr");
  await days.last().waitFor({ state: "attached" });

  await page.evaluate(() => dispatchEvent(new Event("beforeprint")));
  // The rows are only rendered for printing. Rendering them for the screen too would take twice as long.
  expect(await days.count()).toBe(0);
  await page.emulateMedia({ media: "print" });
  // The period includes both its first and last day, so 2025 gives 365 rows.
  expect(await days.count()).toBe(365);
  const paper = await page.locator("#report-print").evaluate((report) => {
    const { x, y } = report.getBoundingClientRect();
    // `contains` is also true for the report itself, so this covers its ancestors, the report and
    // the `div` elements inside it.
    const around = [...document.querySelectorAll("*")].filter(
      (it) => it.contains(report) || it.matches("#report-print div"),
    );
    return {
      place: [x + scrollX, y + scrollY],
      clipping: around.filter((it) => getComputedStyle(it).overflow !== "visible").length,
      others: [...document.body.querySelectorAll("*")].filter(
        (it) => !it.contains(report) && !report.contains(it) && it.checkVisibility(),
      ).length,
    };
  });
  expect(paper).toEqual({ place: [0, 0], clipping: 0, others: 0 });
});
