/*
 * Tests the bulk upload page from choosing a CSV to sending its rows and retrying the failed ones,
 * in both layouts. Amazon's answers are set through `page.control`, and the requests that the page
 * made are checked along with what it shows.
 */
import { screen, waitFor } from "@testing-library/react";
import { expect, test } from "vitest";
import { type OpenPage, openPage } from "#testing/open-page.tsx";

/**
 * Uploads a CSV with one row for each price and waits until the page offers to submit the valid
 * ones.
 */
async function upload(page: OpenPage, ...prices: string[]) {
  const csv = ["asin,price,supplier", ...prices.map((price) => `B0SB000001,${price},Käse`)].join("\n");
  // Writes each character as a single byte, so "ä" becomes 0xE4 as in Windows-1252, where UTF-8
  // would need two bytes. The page has to decode it to send "Käse" correctly.
  const asWindowsSavesIt = Uint8Array.from(csv, (letter) => letter.charCodeAt(0));
  await page.user.upload(
    document.querySelector<HTMLInputElement>("input[type=file]")!,
    new File([asWindowsSavesIt], "offers.csv", { type: "text/csv" }),
  );
  // Counts the prices that are nonzero numbers: "20", "free" and "22" give 2.
  await page.main.findByText(new RegExp(`Submit ${prices.filter(Number).length} valid`));
  await page.waitUntilSettled();
}

test.each([
  ["sleek", "Batch sent: 1 accepted, 0 need attention, 2 failed or not sent."],
  ["aura", "Submitted: 1 accepted and processing, 0 need attention, 2 failed or not sent."],
] as const)(
  "%s: a corrected file is checked and sent once, and failed rows are only retried on request",
  async (layout, summary) => {
    const page = await openPage("/listings/bulk", { layout });
    await upload(page, "20", "free", "22");
    // Rows are numbered as in the file, where the header is 1, so the second price is in row 3.
    expect(page.main.getByText(/^price: /).closest("tr")?.cells[0]?.textContent).toBe("3");
    await upload(page, "20", "21", "22");
    expect(page.getAddress()).toMatch(/^\/listings\/bulk\?batch=/);
    expect(page.getRequests("POST /listings/batches")[0]?.body).toMatchObject({
      csv: expect.stringContaining("Käse"),
    });

    page.control.flip({ amazon: ["accepted", "throttled", "accepted"] });
    // Holding the response keeps the first submit running during the double click, which must
    // still send only one request.
    const run = page.holdResponse("POST /listings/batches/*/submit");
    await page.user.dblClick(page.main.getByText("Submit 3 valid rows"));
    await run.release();
    expect(page.getRequests("POST /listings/batches/*")).toHaveLength(1);
    // The throttled row stops the run, so the third row isn't sent either: 1 accepted and 2 failed
    // or not sent.
    expect(page.getToasts().at(-1)).toBe(summary);

    await page.user.click(page.main.getByText("Retry failed rows (2)"));
    await page.waitUntilSettled();
    expect(page.main.getAllByText("ACCEPTED")).toHaveLength(3);
    if (layout === "sleek") await waitFor(() => expect(page.getToasts()).not.toContain(summary));
  },
);

test("warns about rows whose outcome is unknown", async () => {
  const page = await openPage("/listings/bulk");
  await upload(page, "20", "21");
  page.control.flip({ amazon: ["accepted", "unknown"] });
  await page.user.click(page.main.getByText("Submit 2 valid rows"));
  await page.waitUntilSettled();
  const summary =
    "Batch sent: 1 accepted, 0 need attention, 0 failed or not sent, 1 with an unknown outcome: check them.";
  // The unknown row isn't counted as failed, but it turns the message into a warning.
  expect(screen.getByText(summary).closest("[data-type]")?.getAttribute("data-type")).toBe("warning");
});
