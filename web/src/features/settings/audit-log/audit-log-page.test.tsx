/*
 * Tests the audit log page through its real route: who may see it, how its filters and pages work,
 * and what it does when requests fail. The tests check the text on screen, the requests sent and
 * the name of the saved file.
 */
import { fireEvent, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { openPage, type PageOptions } from "#testing/open-page.tsx";

const openAuditLog = (opening?: PageOptions) => openPage("/settings/audit-log", opening);

test("tells an analyst whom to ask, and sends no request", async () => {
  const page = await openAuditLog({ role: "analyst" });
  page.main.getByText(/only available to organization owners and admins/);
  // The role check comes before the component that calls `useAuditLog`, so neither the list nor
  // the actions may be requested.
  expect(page.getRequests("/audit-logs*")).toEqual([]);
});

test("lists a new action, which can be used as a filter", async () => {
  const page = await openAuditLog({
    beforeRender: ({ callService }) => callService("POST /lead-tags", { name: "Autumn", color: null }),
  });
  const row = page.main.getByText("Autumn").closest("tr")!;
  await page.user.click(row);
  screen.getByText("Recorded details");

  fireEvent.contextMenu(row);
  const action = "lead_tag.create";
  await page.user.click(await screen.findByRole("menuitem", { name: `Only show ${action}` }));
  await page.waitUntilSettled();
  // With no dates set, the query has no `since` or `until`. The numbers are compared as strings,
  // as they stand in a query string.
  expect(page.getRequests("GET /audit-logs").at(-1)?.query).toEqual({ action, limit: "50", offset: "0" });
});

test("while the next page loads, the text and the CSV file match the rows on screen, and a new filter goes back to the first page", async () => {
  const page = await openAuditLog();
  // Holding the response keeps the rows of the first page on screen after the pager has asked for
  // the second.
  const next = page.holdResponse("GET /audit-logs");
  await page.user.click(page.main.getByRole("button", { name: "Next" }));
  page.main.getByText(/^Showing 1–50 of/);
  await page.user.click(page.main.getByRole("button", { name: "Download CSV (this page)" }));
  // The name ends in `p1` because it follows the rows shown, not the page just requested.
  expect(page.files.at(-1)?.name).toBe("zanquill-audit-log-2026-03-11-p1.csv");
  await next.release();
  page.main.getByText(/^Showing 51–/);

  await page.user.selectOptions(page.main.getByLabelText("Action"), "lead.");
  await page.main.findByText(/^Showing 1–/);
  // The second click of the double click must not send a second export, hence the single entry
  // expected below.
  await page.user.dblClick(page.main.getByRole("button", { name: "Download all matching (CSV)" }));
  await page.waitUntilSettled();
  expect(page.getRequests("GET /audit-logs/export.csv").map(({ query }) => query)).toEqual([
    { action: "lead." },
  ]);
});

test("keeps the filters after an error, and loads the rows on a retry", async () => {
  const page = await openAuditLog({
    // The fault is limited to two responses, so a later request can load the rows.
    beforeRender: ({ control }) => control.fault({ path: "/audit-logs", status: 500, times: 2 }),
  });
  await page.main.findByText("Couldn't load the audit log");
  page.main.getByLabelText("Action");
  await page.user.click(page.main.getByRole("button", { name: "Try again" }));
  await page.main.findByText(/^Showing 1–50 of/);
});

// Without a `/me` record the role is unknown, so the page has to report an error and not claim
// that the user lacks access.
test("doesn't turn an owner away if their role can't be loaded", async () => {
  const page = await openAuditLog({
    beforeRender: ({ control }) => control.fault({ path: "/me", status: 503 }),
  });
  page.main.getByText("Couldn't load the audit log");
});
