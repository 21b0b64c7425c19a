/*
 * Uploads a settlement report with a single, very long line through the integrations page, and
 * waits until the page reports the import.
 */
import { test } from "vitest";
import { openDemo } from "./demo.ts";

const demo = openDemo();

test("uploads a file over 4 MiB through the sample service's storage", async () => {
  const { page } = demo;
  await page.goto(new URL("/integrations#amazon-data", page.url()).href);
  // Create the file in the page, because sending megabytes to the browser is slow.
  await page.getByLabel("Drop a settlement report").evaluate((field: HTMLInputElement) => {
    // The note column is padded with 4,404,019 characters, which takes the file past 4 MiB
    // (4,194,304 bytes) with only one line to import.
    const report = [
      "settlement-id,transaction-type,amount-type,amount-description,amount,posted-date,note",
      `7,other,other,Storage Fee,-2.00,2025-03-01,${"x".repeat(4.2 * 1024 * 1024)}`,
    ];
    const chosen = new DataTransfer();
    chosen.items.add(new File([report.join("\n")], "report.csv"));
    field.files = chosen.files;
    // Setting `files` from a script fires no event, so the page has to be told.
    field.dispatchEvent(new Event("change", { bubbles: true }));
  });
  await page.getByText("Imported 1 settlement line").waitFor();
});
