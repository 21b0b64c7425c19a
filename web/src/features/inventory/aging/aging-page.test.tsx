/*
 * Drives the aging page through its real route. The first test follows a report from the empty
 * state through polling to its figures; the second checks that a viewer gets a disabled button
 * with the reason attached.
 */
import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { openPage } from "#testing/open-page.tsx";

test("requests the first report, waits for it, and shows what it is missing", async () => {
  const page = await openPage("/inventory/aging", { workspace: "quiet" });
  screen.getByText("No aging report yet");
  await page.user.click(screen.getByText("Request new report"));
  await screen.findByText(/check again every 30 seconds\.$/);
  expect(screen.getByText<HTMLButtonElement>("Report requested").disabled).toBe(true);

  // Moves the clock one polling interval at a time, so the pending report is read again before the
  // figures are expected.
  for (let poll = 0; poll < 3; poll++) await page.advanceTime(30_000);
  screen.getByText(/^At least [\d,]+ units across \d age buckets\.$/);
  screen.getByText(/^\d SKUs? without an estimate$/);
  // Polling has to end once the report is in: 60 more seconds would otherwise bring two more
  // reads.
  const reads = page.getRequests("GET /inventory/aging").length;
  await page.advanceTime(60_000);
  expect(page.getRequests("GET /inventory/aging")).toHaveLength(reads);
  screen.getByText("Report created 1 minute ago");
});

test("tells viewers why they can't request a report", async () => {
  await openPage("/inventory/aging", { workspace: "quiet", role: "viewer" });
  const request = screen.getByRole<HTMLButtonElement>("button", { description: /^Viewers can't request/ });
  expect(request.disabled).toBe(true);
});
