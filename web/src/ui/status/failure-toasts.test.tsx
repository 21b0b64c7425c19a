import { expect, test } from "vitest";
import { openForm } from "#testing/forms.ts";
import { openPage } from "#testing/open-page.tsx";

const DOWN = { path: "/*", status: 503, body: { detail: "Down" } };

test("a failed save's toast goes when the next try has worked", async () => {
  const page = await openForm("a new watchlist");
  page.control.fault(DOWN);
  await page.user.type(page.field()!, "Toys{Enter}");
  await page.settled();
  expect(page.toasts()).toContain("Down");
  page.control.clearFaults();
  await page.user.keyboard("{Enter}");
  await page.pass(500);
  expect(page.toasts()).not.toContain("Down");
});

test("the toast of a failed check of the listings report goes when the report is there", async () => {
  const page = await openPage("/inventory", { before: ({ ask }) => ask("POST /inventory/sync") });
  page.control.fault(DOWN);
  await page.pass(45_000);
  expect(page.toasts()).toContain("Down");
  page.control.clearFaults();
  page.control.advance(600_000);
  await page.ask("POST /inventory/listings/check");
  await page.pass(45_000);
  await page.pass(500);
  expect(page.toasts()).not.toContain("Down");
});
