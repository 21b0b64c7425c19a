/*
 * Runs a search in the Product Finder and opens the history of a result, with an accessibility
 * check of both states. The price is filled in and the search started with nothing in between, so
 * the click itself has to take over the typed value.
 */
import { expect, test } from "vitest";
import { findAccessibilityProblems } from "./accessibility.ts";
import { openDemo } from "./demo.ts";

const demo = openDemo();

test("one click on Run includes the text that was just typed, and a result opens its history", async () => {
  const { page } = demo;
  await page.getByRole("link", { name: "Product Finder" }).first().click();
  await page.getByLabel("Lowest price").fill("25");
  await page.getByRole("button", { name: "Run Product Finder" }).click();
  // A new filter chip moves the button during the click. The button only has the focus if the click still
  // reached it.
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe("Run Product Finder");
  // The chip's name contains the typed 25, which shows that the value became a filter.
  await page.getByRole("button", { name: "Remove Buy Box at least $25" }).waitFor();

  // Matches only rows that contain an ASIN, so the header row is skipped.
  const row = page.getByRole("row", { name: /B0\w{8}/ }).first();
  await row.waitFor();
  expect(await findAccessibilityProblems(page)).toEqual([]);
  await row.press("Enter");
  const sheet = page.getByRole("dialog");
  await sheet.getByRole("img", { name: /^Price history\. The last 90 days/ }).waitFor();
  expect(await findAccessibilityProblems(page)).toEqual([]);
  await sheet.getByRole("button", { name: "Simulate" }).scrollIntoViewIfNeeded();
  // After scrolling down to a lower button, the close button must still be in view. A button
  // without a box gives undefined, which fails too.
  expect((await sheet.getByRole("button", { name: "Close" }).boundingBox())?.y).toBeGreaterThan(0);
});
