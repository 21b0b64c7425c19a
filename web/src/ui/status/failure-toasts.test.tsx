/*
 * Checks that a failed save shows the service's message in a toast, and that a successful second
 * attempt removes it.
 */
import { expect, test } from "vitest";
import { openForm } from "#testing/forms.ts";

test("closes the toast about a failed save once the next attempt succeeds", async () => {
  const page = await openForm("a new watchlist");
  page.control.fault({ path: "/*", status: 503, body: { detail: "Down" } });
  await page.user.type(page.findField()!, "Toys{Enter}");
  await page.waitUntilSettled();
  expect(page.getToasts()).toContain("Down");
  page.control.clearFaults();
  // Submits again from the same field, without retyping.
  await page.user.keyboard("{Enter}");
  await page.advanceTime(500);
  expect(page.getToasts()).not.toContain("Down");
});
