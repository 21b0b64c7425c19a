/*
 * Checks two forms of the ungating pages in a shared demo window: the one that checks a list of
 * ASINs, and the one that tracks an approval. Each test goes to its own address first, so neither
 * depends on where the other ended.
 */
import { expect, test } from "vitest";
import { openDemo } from "./demo.ts";

const demo = openDemo();

test("a double click starts only one check, and doesn't open the row behind the dialog", async () => {
  const { page } = demo;
  await page.goto(new URL("/ungating/batches", page.url()).href);
  await page
    .getByRole("row", { name: /can sell|eligible/ })
    .first()
    .waitFor();
  await page.getByRole("button", { name: "Check a list of ASINs" }).click();
  await page.getByRole("textbox", { name: "ASINs" }).fill("B0SB000001");
  await page.getByRole("button", { name: "Check 1 product" }).dblclick();
  await page.getByText("Checked 1 product with your Amazon account.").waitFor();

  const saved = page.getByRole("row", { name: /Pasted list \(1 ASIN\).*just now/ });
  // Fails if several rows match, so it also shows that only one check was saved.
  await saved.waitFor();
  expect(new URL(page.url()).search).toBe("");
  await saved.click();
  await page.getByRole("button", { name: "Export CSV" }).waitFor();
});

test("doesn't accept an incomplete date", async () => {
  const { page } = demo;
  await page.goto(new URL("/ungating", page.url()).href);
  await page.getByRole("button", { name: "Track an approval" }).click();
  const sheet = page.getByRole("dialog");
  await sheet.getByRole("textbox", { name: "Brand" }).fill("Oru");
  // Fills in the month and day, and leaves the focus on the year. The year typed later therefore
  // completes the same date.
  await sheet.getByLabel("Expires on").pressSequentially("0312");
  await page.keyboard.press("Enter");
  await sheet.getByText("Use a valid date").waitFor();
  await page.keyboard.type("2031");
  await page.keyboard.press("Enter");
  await page.getByRole("row", { name: /^Oru .*2031/ }).waitFor();
});
