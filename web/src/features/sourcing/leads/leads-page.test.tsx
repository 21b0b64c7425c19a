/*
 * Drives the whole leads page as a user would, against a simulated service, and checks what is
 * shown, requested and kept in the address. The helpers look up rows and requests anew at each
 * call, because the page re-renders between steps. Time is moved by hand where the page waits
 * before it reacts, such as after typing a search. Many steps use `getBy` queries without
 * `expect`: these throw if the text is missing, so they are checks too.
 */
import { screen, within } from "@testing-library/react";
import { expect, test } from "vitest";
import type { LeadListPage, LeadTag } from "#core/api/records/sourcing.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";

const getRows = () => [...document.querySelectorAll<HTMLElement>("tr[data-row-index]")];
/**
 * Only requests with a sort order count, so that other reads of the same path aren't mistaken for
 * the list's.
 */
const getLastQuery = (page: OpenPage) =>
  page.getRequests("GET /leads").findLast(({ query }) => query.sort)?.query;
/**
 * Waits for the requests and updates the click sets off, so the next line can check their result
 * at once.
 */
async function click(page: OpenPage, element: Element) {
  await page.user.click(element);
  await page.waitUntilSettled();
}
const selectRow = (page: OpenPage, row: HTMLElement) => page.user.click(within(row).getByRole("checkbox"));

test("requests the chosen stage, search and order, and returns to the first page after each change", async () => {
  // "lost" isn't a stage, so the first request below has no status. `keep` stands for a parameter
  // the page doesn't own and has to leave alone.
  const page = await openPage("/leads?status=lost&keep=1");
  expect(getLastQuery(page)).toEqual({ sort: "-discovered_at", limit: "25", offset: "0" });
  await click(page, screen.getByLabelText(/next page/i));
  expect(getLastQuery(page)?.offset).toBe("25");

  await click(page, screen.getByText("All leads"));
  // The arrow key moves the choice from "All leads" to the rejected stage, which also tests the
  // strip's keyboard use.
  await page.user.keyboard("{ArrowLeft}");
  await page.waitUntilSettled();
  expect(page.getAddress()).toBe("/leads?keep=1&status=rejected");
  // The offset was 25 before the stage changed, so 0 shows the return to the first page.
  expect(getLastQuery(page)).toMatchObject({ status: "rejected", offset: "0" });

  // Three clicks on the same header go through ascending, descending and back to the default order
  // by date added. Only the marked column is checked, not the request.
  for (const sort of ["opportunity_score", "-opportunity_score", "-discovered_at"]) {
    await click(page, screen.getByText("Score"));
    expect(document.querySelector("[aria-sort=descending], [aria-sort=ascending]")?.textContent).toBe(
      sort.includes("score") ? "Score" : "Added",
    );
  }
  await page.user.type(screen.getByLabelText(/^Search leads/), " zzz ");
  // The search isn't applied while the user types, so the clock has to move on before the list
  // changes.
  await page.advanceTime(350);
  screen.getByText(/^No leads match these filters/);
  await click(page, screen.getByText("Export CSV"));
  // The export gets the stage and the trimmed search text, but no order, limit or offset.
  expect(page.getRequests("/leads/export.csv")[0]?.query).toEqual({ status: "rejected", q: "zzz" });
  await click(page, screen.getByText("Clear filters"));
  // Clearing the filters also clears the stage, but not the unrelated parameter.
  expect(page.getAddress()).toBe("/leads?keep=1");
});

// The lead is opened from row 0 of a search and is at row 3 again after going back. Focusing the
// remembered position would pick the wrong lead.
test("going back from a product focuses its lead, even if the lead's position has changed", async () => {
  const page = await openPage("/settings/about");
  await page.go("/leads");
  // Looks up the row at each call, because the search changes which lead is in it.
  const getProductLink = (row: number) => within(getRows()[row]!).getAllByRole("link")[0]!;
  const title = getProductLink(3).textContent;
  await page.user.type(screen.getByLabelText(/^Search leads/), title);
  await page.advanceTime(350);
  expect(getProductLink(0).textContent).toBe(title);

  await click(page, getProductLink(0));
  await page.go(-1);
  expect(document.activeElement).toBe(getRows()[3]);
});

test("switches to the other plane if one is empty, and shows when a count couldn't load", async () => {
  // This workspace has no Amazon leads, so the page is expected to choose the Keepa list by
  // itself.
  const page = await openPage("/leads", { workspace: "setup" });
  expect(screen.getByText("Keepa research · 4").getAttribute("aria-checked")).toBe("true");
  expect(getRows()).toHaveLength(4);
  // Closes the first page before opening another, so that the queries below find only the second
  // one.
  page.close();

  await openPage("/leads", {
    workspace: "setup",
    // Set before rendering, so that the very first request for the Keepa leads fails. With that
    // count unknown, the page stays on the empty Amazon list.
    beforeRender: ({ control }) => control.fault({ path: "/keepa/leads", status: 500 }),
  });
  screen.getByText("Keepa research · couldn't load");
  screen.getByText("No Amazon research leads yet");
});

test("Edit lead in a row's menu focuses the form, even if the lead is already open", async () => {
  const page = await openPage("/leads");
  const getCostField = () => screen.getByLabelText("Your cost per unit ($)");
  // The second pass uses the same row while its lead is open, so the focus can't depend on the
  // inspector being mounted.
  for (const _ of ["opens", "is open"]) {
    await click(page, within(getRows()[1]!).getByLabelText(/^Actions for /));
    await click(page, screen.getByRole("menuitem", { name: "Edit lead" }));
    // Gives the focus time to move from the closing menu to the form.
    await page.advanceTime(50);
    expect(document.activeElement).toBe(getCostField());
  }
});

test("a viewer can read a lead, and sees why they can't change it", async () => {
  const page = await openPage("/leads", { role: "viewer" });
  await click(page, getRows()[0]!);
  // A disabled fieldset disables the controls inside it, so checking the one around "Notes" is
  // enough.
  expect(screen.getByLabelText("Notes").closest("fieldset")?.disabled).toBe(true);
  screen.getByText("Viewers can read leads; an analyst, admin or owner can change them.");
});

test("the tag filter follows when its tag is renamed, even twice in a row", async () => {
  const page = await openPage("/leads");
  const [{ name }] = await page.callService<[LeadTag]>("GET /lead-tags");
  await click(page, screen.getByRole("button", { name: /^Tag/ }));
  await click(page, screen.getByRole("radio", { name }));
  // The filtered row count is kept, to show at the end that the filter still matches the same
  // leads.
  const rowCount = getRows().length;
  await click(page, screen.getByText("Manage tags"));
  // Holds back the answer to the first rename, so that the second is entered while the first is
  // still open.
  const firstSave = page.holdResponse("PATCH /lead-tags/*");
  for (const newName of ["First", "Second"]) {
    // Both passes find the field by the original name. The triple click selects the old text, so
    // that typing replaces it.
    await page.user.tripleClick(screen.getByLabelText(`Rename ${name}`));
    await page.user.keyboard(`${newName}{Enter}`);
  }
  await firstSave.release();
  // The late answer to "First" mustn't set the filter back from "Second".
  expect(getLastQuery(page)?.tag).toBe("Second");
  expect(getRows()).toHaveLength(rowCount);
});

test("a description replaces the filters", async () => {
  const page = await openPage("/leads?status=selling");
  await click(page, screen.getByText("Describe a filter"));
  await page.user.keyboard("approved or researching, ROI over 40%, profit over $5{Enter}");
  await page.waitUntilSettled();
  // The stage "selling" is gone from the address: two statuses are a filter, not a stage.
  expect(page.getAddress()).toBe("/leads");
  // The statuses aren't in the order they were described in. The profit condition isn't part of
  // the request and is reported to the user below.
  expect(getLastQuery(page)).toMatchObject({ status: ["researching", "approved"], min_roi: "40" });
  screen.getByText("Not applied: profit over $5.");
});

test("bulk actions apply to the selected leads on this page, but Google Sheets gets those from all pages", async () => {
  const page = await openPage("/leads");
  await selectRow(page, getRows()[0]!);
  await click(page, screen.getByLabelText(/next page/i));
  // The lead selected on the first page doesn't enable the actions on the second.
  expect(screen.getByLabelText("Set status for selected leads")).toHaveProperty("disabled", true);
  await selectRow(page, getRows()[0]!);
  screen.getByText("On this page: 1 selected. The actions here only affect this page.");

  await click(page, screen.getByLabelText("Set status for selected leads"));
  await click(page, screen.getByRole("option", { name: "Approved" }));
  await click(page, screen.getByLabelText("Send leads to Google Sheets"));
  // Counts the selected leads of both pages, while the status change above and the delete below
  // reach only one.
  await click(page, screen.getByLabelText("Send 2 selected leads to Buy list"));
  await page.user.keyboard("{Escape}");
  await click(page, screen.getByText("Delete"));
  await click(page, screen.getByText("Delete leads"));
  expect(page.getToasts()).toEqual([
    "Moved 1 lead to Approved",
    expect.stringMatching(/^Sent 2 leads to Buy list/),
    "Deleted 1 lead",
  ]);
  expect(screen.queryByText("Move to stage…")).toBeNull();
});

test("bulk actions in a merged list update each lead on its own plane, and create a new tag for the workspace", async () => {
  const page = await openPage("/leads", {
    workspace: "demo",
    // Shows both planes as one list, which is set before the first render.
    beforeRender: ({ control }) => control.flip({ lists: "combined" }),
  });
  expect(getRows()).toHaveLength(16);
  await click(page, screen.getByLabelText("Select all leads on this page"));
  // Deletes a Keepa lead behind the page's back, so that the selection holds a lead that no longer
  // exists.
  const [gone] = (await page.callService<LeadListPage>("GET /keepa/leads")).items;
  await page.callService(`DELETE /keepa/leads/${gone?.id}`);
  await click(page, screen.getByText("Add tag"));
  await page.user.keyboard("Both{Enter}");
  await page.waitUntilSettled();
  // All 4 Keepa ids are still sent, including the deleted one.
  expect(page.getRequests("POST /keepa/leads/bulk")[0]?.body).toMatchObject({
    ids: { length: 4 },
    add_tags: ["Both"],
  });
  // Of the 16 selected leads, 12 Amazon and 3 Keepa leads are updated and 1 is reported as gone.
  expect(page.getToasts()).toEqual(["Updated tags on 15 leads (1 no longer in this list)"]);
  expect(await page.callService<LeadTag[]>("GET /lead-tags")).toContainEqual(
    expect.objectContaining({ name: "Both" }),
  );

  // Only the Amazon leads can go to a sheet, so 12 of the 16 are offered.
  await click(page, screen.getByLabelText("Send leads to Google Sheets"));
  screen.getByText(/^Send 12 selected leads to a Google Sheet/);
  await page.user.keyboard("{Escape}");
});
