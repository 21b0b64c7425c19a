/*
 * Tests the lead inspector in whole pages that talk to a simulated service: how edits are saved,
 * queued, merged and retried, and how the user moves between leads. Most tests begin with
 * openLead, which creates a lead, opens it with the keyboard and returns helpers. Time is
 * simulated too: 400 ms after an edit gives the autosave time to start, and longer waits leave
 * room for retries. Held responses and faults create slow, lost and refused saves. The checks
 * compare what the service has stored with what the page shows.
 */
import { act, fireEvent, screen, within } from "@testing-library/react";
import { toast } from "sonner";
import { expect, test } from "vitest";
import type { Lead, LeadListPage } from "#core/api/records/sourcing.ts";
import { RETRY_INTERVAL_MS } from "#core/page/recovery.ts";
import { acceptHostState, chooseWorkspace, sessionStore } from "#core/session/session-store.ts";
import { WORKSPACES } from "#service/kernel/samples.ts";
import { openPage } from "#testing/open-page.tsx";
import { signInAgain } from "#testing/sign-in-again.ts";

const COST = "Your cost per unit ($)";
/**
 * The wildcard matches the save of whichever lead is open, so the same text serves to hold
 * responses and to count requests.
 */
const SAVE = "PATCH /leads/*/fields";
const getField = (label: string | RegExp) => screen.getByLabelText<HTMLInputElement>(label);
/**
 * Looks the row up by its place in the list, so the same index can mean another lead after the
 * list changes.
 */
const getRow = (index: number) => document.querySelector<HTMLElement>(`tr[data-row-index="${index}"]`)!;
const getLeadTags = () =>
  [...getField("This lead's tags").querySelectorAll("[data-slot=tag]")].map((tag) => tag.textContent);

/** Opens the newest lead in the inspector. */
async function openLead(address = "/leads") {
  const page = await openPage(address, {
    workspace: "quiet",
    // The lead must exist before the page loads, so that it's already in row 0 when the helper
    // opens that row. The service stores the cost "5" as "5.00".
    beforeRender: ({ callService }) =>
      callService("POST /leads", { asin: "B0SB000001", acquisition_cost: "5" }),
  });
  // Relies on the service's default order, with the newest lead first, which has to match row 0 of
  // the table.
  const { id } = (await page.callService<LeadListPage>("GET /leads")).items[0]!;
  act(() => getRow(0).focus());
  await page.user.keyboard("{Enter}");
  await page.waitUntilSettled();
  return {
    ...page,
    id,
    // Asks the service directly, so it returns what was stored and not what the page has cached.
    fetchLead: () => page.callService<Lead>(`GET /leads/${id}`),
    // Includes saves that failed or got no response, because it lists requests and not results.
    getSavedChanges: () => page.getRequests(SAVE).map(({ body }) => body),
    async fill(label: string | RegExp, text: string) {
      // The triple click selects the old text, so the paste replaces it in one change instead of
      // one per character.
      await page.user.tripleClick(getField(label));
      await page.user.paste(text);
    },
  };
}

test("a slow save keeps newer input and shows a colleague's changes", async () => {
  const page = await openLead();
  // Goes straight to the service, as a colleague's change would, so the page doesn't know about it
  // yet.
  await page.callService(`PATCH /leads/${page.id}/fields`, { supplier_sku: "theirs" });
  const first = page.holdResponse(SAVE);
  await page.fill(COST, "6.5");
  await page.advanceTime(400);
  await page.fill("Notes", "Call ");
  // 0 is below the minimum of 1, so this edit must stay in the field and out of the saves.
  await page.fill("Pack quantity", "0");
  await page.advanceTime(400);
  // The first response is still held, so the notes have to wait even though their 400 ms have
  // passed.
  expect(page.getSavedChanges()).toHaveLength(1);

  await first.release();
  await page.advanceTime(400);
  // The request drops the space after "Call", but the field checked below keeps it, so the user
  // can go on typing.
  expect(page.getSavedChanges()).toEqual([{ acquisition_cost: "6.5" }, { notes: "Call" }]);
  expect([COST, "Notes", "Pack quantity", /^Supplier SKU/].map((label) => getField(label).value)).toEqual([
    "6.5",
    "Call ",
    "0",
    "theirs",
  ]);
  // getByText throws when nothing matches, so a bare call like this is a check in itself.
  screen.getByText("Fix the highlighted field to save it");
});

test("warns that a profit is based on an old price, until the product is purchased", async () => {
  const page = await openPage("/leads");
  const { items } = await page.callService<LeadListPage>("GET /leads?sort=-profit&status=approved");
  // Needs a sample lead with an analysis from the matching days. Sorting by falling profit makes a
  // profitable one come up first, and the note requires a good verdict.
  const old = items.find(({ refreshed_at }) => refreshed_at!.startsWith("2026-03-0"))!;
  await page.go(`/leads?lead=${old.id}`);
  const note = /^Analyzed on Mar \d, 2026: run it again for today's price/;
  screen.getByText(note);
  // "purchased" is no longer a stage before purchase, which is one of the conditions for the note
  // in LeadHero.
  await page.user.selectOptions(getField("Stage"), "purchased");
  await page.advanceTime(400);
  expect(screen.queryByText(note)).toBeNull();
});

test("shows the notes from the product's page in the lead", async () => {
  const page = await openLead();
  await page.callService("POST /products/B0SB000001/notes", { body: "Only the 2026 edition" });
  // The note was added without the page's knowledge, so the lead is closed, a minute passes, and
  // it's opened again.
  await page.press("Close");
  await page.advanceTime(60_000);
  act(() => getRow(0).focus());
  await page.user.keyboard("{Enter}");
  await page.waitUntilSettled();
  screen.getByText(/Only the 2026 edition/);
});

test("sends an edit after the user returns to the workspace, if it was waiting for another save when they left", async () => {
  const page = await openLead();
  const first = page.holdResponse(SAVE);
  await page.fill(COST, "6");
  await page.advanceTime(400);
  // This edit can't be sent yet, because the save of "6" is still waiting for its response.
  await page.fill(COST, "5");
  act(() => chooseWorkspace(WORKSPACES.live.id));
  await first.release();
  // The "6" was already on its way, but the "5" must not be sent while another workspace is
  // chosen. sendEdits stops when the session is no longer the one it started in.
  expect((await page.fetchLead()).acquisition_cost).toBe("6.00");
  act(() => chooseWorkspace(WORKSPACES.quiet.id));
  await page.advanceTime(10_000);
  // Back in the first workspace, the stored edit is found and sent without new input.
  expect((await page.fetchLead()).acquisition_cost).toBe("5.00");
});

test("sends an edit made right before the window closes", async () => {
  const page = await openLead();
  page.holdResponse(SAVE);
  await page.fill(COST, "6");
  // No time is advanced after the edit, so the save has to come from these events and not from the
  // usual delay.
  for (const event of ["beforeunload", "pagehide"]) window.dispatchEvent(new Event(event));
  await page.waitUntilSettled();
  expect((await page.fetchLead()).acquisition_cost).toBe("6.00");
});

test("edits from before the session ended don't end up in another lead", async () => {
  const page = await openLead();
  const { asin } = page.control.service.world.products[0]!;
  // This lead is newer, so it takes over row 0. After the new sign-in, the same row opens a
  // different lead from the one that was edited.
  const next = await page.callService<Lead>("POST /leads", { asin, acquisition_cost: "5" });
  await page.fill(COST, "7.25");
  await page.fill("Notes", "Call Bob");
  await page.advanceTime(400);
  await signInAgain(page);
  act(() => getRow(0).focus());
  await page.user.keyboard("{Enter}");
  // Gives a misplaced edit time to be saved before the checks, which would otherwise pass too
  // early.
  await page.advanceTime(400);
  expect([getField(COST).value, getField("Notes").value]).toEqual(["5.00", ""]);
  expect(await page.callService(`GET /leads/${next.id}`)).toMatchObject({
    acquisition_cost: "5.00",
    notes: null,
  });
});

test("keeps tags added in the bulk bar, and before and after switching to another lead", async () => {
  const page = await openLead();
  // Space selects the focused row, which brings up the bulk bar.
  await page.user.keyboard(" ");
  await page.user.click(screen.getByText("Add tag"));
  await page.user.keyboard("a, b{Enter}");
  await page.waitUntilSettled();
  // The comma is part of the name: "a, b" has to remain one tag.
  expect(getLeadTags()).toEqual(["a, b"]);

  const first = page.holdResponse(SAVE);
  const pick = (name: string) => page.user.click(within(getField("Add a tag")).getByText(name));
  await pick("Reorder");
  // Leaves the lead and comes back while the save of "Reorder" is held, so the next tag must be
  // added to a list that includes it.
  await page.user.click(getField("Next row"));
  await page.user.click(getField("Previous row"));
  await pick("Too heavy");
  await page.advanceTime(400);
  await first.release();
  expect((await page.fetchLead()).tags).toEqual(["a, b", "Reorder", "Too heavy"]);
  expect(getLeadTags()).toEqual(["a, b", "Reorder", "Too heavy"]);
});

test("saves edits after an outage, even if another lead was opened, and the latest edit of a field wins", async () => {
  const page = await openLead();
  // Saves now fail with 503 until the faults are cleared, which counts as an outage that is worth
  // retrying.
  page.control.fault({ path: "/leads/*", method: "PATCH", status: 503 });
  await page.fill(COST, "7");
  await page.fill("Notes", "First thought");
  await page.user.click(getField("Next row"));
  await page.advanceTime(60_000);
  await page.user.click(getField("Previous row"));
  await page.advanceTime(1000);
  // The service never got this text, so it can only come from the edits kept on this computer.
  expect(getField("Notes").value).toBe("First thought");
  page.control.clearFaults();
  await page.fill("Notes", "Second thought");
  await page.advanceTime(400);
  await page.advanceTime(10_000);
  expect(await page.fetchLead()).toMatchObject({ acquisition_cost: "7.00", notes: "Second thought" });
  // The field may show the typed "7" or the stored "7.00", and both are fine.
  expect(getField(COST).value).toMatch(/^7/);
  // The message about waiting edits must disappear once none are left.
  expect(page.getToasts()).toEqual([]);
});

test("sends edits that were delayed by an outage when the user returns to the workspace", async () => {
  const page = await openLead();
  page.control.fault({ path: "/leads/*", method: "PATCH", status: 503 });
  await page.fill(COST, "7");
  await page.fill("Notes", "Mine");
  act(() => chooseWorkspace(WORKSPACES.live.id));
  await page.go("/calculator");
  page.control.clearFaults();
  await page.callService(`PATCH /leads/${page.id}/fields`, { notes: "Theirs" });
  await page.advanceTime(20_000);
  // 20 seconds with a working service change nothing, because the edits belong to the workspace
  // that the user has left.
  expect((await page.fetchLead()).acquisition_cost).toBe("5.00");

  act(() => chooseWorkspace(WORKSPACES.quiet.id));
  await page.waitUntilSettled();
  // The cost was changed on one side only, so it's simply saved. Notes are merged by line: they
  // began empty, so "Mine" counts as an added line and goes after "Theirs".
  expect(await page.fetchLead()).toMatchObject({ acquisition_cost: "7.00", notes: "Theirs\nMine" });
  // Saved edits must also leave the browser's storage, or they would be sent again later.
  expect(Object.keys(localStorage).join()).not.toContain("unsent");
});

test("signing out asks about edits that were delayed by an outage and keeps them, but doesn't ask during a normal save", async () => {
  const page = await openLead();
  const signOut = async () => {
    fireEvent.keyDown(screen.getByRole("button", { name: /^Account and/ }), { key: "Enter" });
    await page.user.click(screen.getByRole("menuitem", { name: "Sign out" }));
    await page.advanceTime(500);
  };
  // Remembers the signed-in state before signing out, so that signIn can restore it.
  const host = sessionStore.get().authState!;
  const signIn = async () => {
    const { generation } = sessionStore.get().authState!;
    // The generation goes up by one, which marks the state as newer than the signed-out one.
    await act(async () => void acceptHostState({ ...host, generation: generation + 1 }));
    await page.waitUntilSettled();
  };
  const read = page.holdResponse("GET /leads/*");
  await page.fill(COST, "6");
  // Signs out right after the edit. The page must reach the login without a question, and the save
  // must still arrive.
  await signOut();
  await read.release();
  await page.advanceTime(500);
  expect(page.getAddress()).toBe("/login");
  expect((await page.fetchLead()).acquisition_cost).toBe("6.00");

  await signIn();
  await page.go(`/leads?lead=${page.id}`);
  page.control.fault({ path: "/leads/*", method: "PATCH", status: 503 });
  await page.fill(COST, "7");
  // The edit is waiting because of the outage and its lead isn't open any more, but signing out
  // still has to ask about it.
  await page.go("/calculator");
  await signOut();
  await page.advanceTime(1000);
  screen.getByText(/saves leads when you next sign in here/);
  // Despite the button's words, the edit stays on this computer, and the last check finds it saved
  // after the next sign-in.
  await page.press("Leave without saving");
  expect(page.getAddress()).toBe("/login");
  page.control.clearFaults();
  await signIn();
  expect((await page.fetchLead()).acquisition_cost).toBe("7.00");
});

test.each(["table", "details"])(
  "if a stage is chosen in the table and in the details, the last one wins: %s first",
  async (first) => {
    const page = await openLead();
    await page.user.keyboard(" ");
    const choose = {
      async table() {
        await page.user.click(screen.getByLabelText("Set status for selected leads"));
        await page.user.click(screen.getByRole("option", { name: "Approved" }));
      },
      async details() {
        await page.user.selectOptions(screen.getByLabelText("Stage", { selector: "select" }), "purchased");
        await page.advanceTime(400);
      },
    };
    // Holds whichever save comes first, so that the second choice is made while the first is still
    // unanswered.
    const answer = page.holdResponse(first === "table" ? "POST /leads/bulk" : SAVE);
    await choose[first as "table"]();
    await page.waitUntilSettled();
    await choose[first === "table" ? "details" : "table"]();
    await page.waitUntilSettled();
    await answer.release();
    // With the table first, the details decide and the result is "purchased". The other way round
    // it's "approved".
    expect((await page.fetchLead()).status).toBe(first === "table" ? "purchased" : "approved");
    // The user's own two choices must not be reported as a change made elsewhere.
    expect(page.getToasts().join()).not.toMatch(/elsewhere/);
  },
);

test("keeps a colleague's notes, and doesn't repeat lines after a save without a response", async () => {
  const page = await openLead();
  const lost = page.holdResponse(SAVE);
  await page.fill("Notes", "First");
  await page.advanceTime(400);
  // The response is lost, so the page can't tell whether "First" was stored. sendEdits then adds
  // it to the `begun` values, so a stored "First" counts as the user's own old text.
  await lost.lose();
  page.control.fault({ path: "/leads/*", method: "PATCH", status: 503 });
  await page.fill("Notes", "Second");
  await page.advanceTime(400);
  page.control.clearFaults();
  await page.advanceTime(10_000);
  // Without that record, the merge would take "First" for a colleague's line and keep it next to
  // "Second".
  expect((await page.fetchLead()).notes).toBe("Second");

  page.control.fault({ path: "/leads/*", method: "PATCH", status: 503 });
  await page.fill("Notes", "Third");
  await page.advanceTime(400);
  page.control.clearFaults();
  await page.callService(`PATCH /leads/${page.id}/fields`, { notes: "Theirs" });
  await page.advanceTime(10_000);
  // The merged text has to reach the open field too, not just the service.
  expect([getField("Notes").value, (await page.fetchLead()).notes]).toEqual([
    "Theirs\nThird",
    "Theirs\nThird",
  ]);
  screen.getByText("All changes saved");
});

test("doesn't repeat notes that end with a space after a save without a response", async () => {
  const page = await openLead();
  const lost = page.holdResponse(SAVE);
  // The request drops the space at the end, so the stored line differs from the typed one. The
  // retry must still see them as the same line.
  await page.fill("Notes", "Call Bob ");
  await page.advanceTime(400);
  await lost.lose();
  await page.advanceTime(10_000);
  // One request is the save whose response was lost, and the other is its retry.
  expect(page.getSavedChanges()).toHaveLength(2);
  expect((await page.fetchLead()).notes).toBe("Call Bob");
});

test("saves an edit made during another save, even if the window was about to close", async () => {
  const page = await openLead();
  const first = page.holdResponse(SAVE);
  await page.fill(COST, "6");
  await page.advanceTime(400);
  await page.fill(COST, "8");
  // The event announces a close that doesn't happen, so the page goes on with "8" still unsaved.
  act(() => void window.dispatchEvent(new Event("beforeunload")));
  await page.go("/calculator");
  // Sets the cost to "6" once more from outside, which must not make the page drop the newer "8".
  await page.callService(`PATCH /leads/${page.id}/fields`, { acquisition_cost: "6" });
  await first.release();
  await page.advanceTime(10_000);
  expect((await page.fetchLead()).acquisition_cost).toBe("8.00");
});

test("shows a failed save and retries it with the next edit, before a new analysis", async () => {
  const page = await openLead();
  // `times: 1` lets just the first save fail. A 409 is a refusal and not an outage, so the page
  // waits for another edit instead of retrying by itself.
  page.control.fault({ path: `/leads/${page.id}/fields`, status: 409, body: { detail: "Busy" }, times: 1 });
  await page.fill("Sale price ($)", "40");
  await page.advanceTime(400);
  screen.getByText("Not saved. Edit again to retry");
  expect(page.getToasts()).toEqual(["Couldn't save the lead: Busy"]);
  await page.fill(COST, "7");
  // Clicks before the 400 ms are over, so the analysis has to wait for the save of both the new
  // cost and the refused price.
  await page.user.click(screen.getByText("Run on Amazon"));
  await page.waitUntilSettled();
  expect(page.getToasts()[0]).toBe("Lead saved and re-analyzed");
  // `figures_stale: false` shows that the analysis came after the save, since it used the stored
  // cost and price.
  expect(await page.fetchLead()).toMatchObject({
    sale_price: "40.00",
    acquisition_cost: "7.00",
    figures_stale: false,
  });
  screen.getByText("All changes saved");
});

test("saves an edit even if another field's stored value is invalid", async () => {
  const page = await openLead();
  // Ten tags of 60 characters come to 618 with their separators, more than the 500 the form
  // allows. The service accepts them, so the form starts with an invalid field.
  const tags = Array.from({ length: 10 }, (_, i) => `${i}`.repeat(60));
  await page.callService(`PATCH /leads/${page.id}/fields`, { tags });
  await act(() => page.cache.invalidateQueries());
  await page.waitUntilSettled();
  await page.fill(COST, "7");
  await page.advanceTime(400);
  // Only the cost was edited, so the invalid tags neither block the save nor go along with it.
  expect(page.getSavedChanges()).toEqual([{ acquisition_cost: "7" }]);
});

test("says so if an analysis ran without the entered cost", async () => {
  const page = await openLead();
  // A comma isn't allowed in an amount, so this cost can't be saved and the analysis runs with the
  // stored one.
  await page.fill(COST, "12,5");
  await page.user.click(screen.getByText("Run on Amazon"));
  await page.waitUntilSettled();
  expect(page.getToasts()).toEqual([
    "Lead re-analyzed without your latest changes, because they aren't saved",
  ]);
});

test("stepping to the next lead keeps the focus in the same field, even if the open lead has left the list", async () => {
  const page = await openLead("/leads?status=discovered");
  // Read before the edit, because the approved lead leaves this filtered list and the rows then
  // move up.
  const next = getRow(1).textContent;
  // The cost ends up as "8.00", so Enter has to focus the cost field in a way that typing replaces
  // its old value.
  await page.user.keyboard("{Enter}8");
  await page.user.selectOptions(getField("Stage"), "approved");
  await page.advanceTime(400);
  await page.user.keyboard("{Alt>}{ArrowDown}{/Alt}");
  await page.waitUntilSettled();
  expect(await page.fetchLead()).toMatchObject({ acquisition_cost: "8.00", status: "approved" });
  expect(document.activeElement).toBe(getField("Stage"));
  await page.user.keyboard("{Escape}");
  // Escape returns the focus to the row of the lead that is open now, not to the one that was
  // opened first.
  expect(document.activeElement?.textContent).toBe(next);
});

test("stepping through leads follows the original order, even if new costs change how they are sorted", async () => {
  const page = await openPage("/leads?status=approved");
  await page.user.click(screen.getByText("Profit / unit"));
  await page.waitUntilSettled();
  // Fetches the order before the edits, because new costs change the profits that it's based on.
  const { items } = await page.callService<LeadListPage>("GET /leads?status=approved&sort=profit");
  act(() => getRow(0).focus());
  await page.user.keyboard("{Enter}");
  await page.waitUntilSettled();
  await page.user.tripleClick(getField(COST));
  // High and low costs alternate, so a list that sorted itself again after each save would lead to
  // the wrong next lead.
  const costs = ["90.00", "1.00", "80.00", "2.00"];
  for (const cost of costs) {
    await page.user.keyboard(cost);
    await page.advanceTime(1000);
    await page.user.keyboard("{Alt>}{ArrowDown}{/Alt}");
    await page.waitUntilSettled();
  }
  // The cost typed at each step must be in the lead that had the same place in the original order.
  const stored = costs.map((_, place) => page.callService<Lead>(`GET /leads/${items[place]!.id}`));
  expect((await Promise.all(stored)).map((lead) => lead.acquisition_cost)).toEqual(costs);
});

test("Alt with an arrow also works in the table, but asks before a typed tag is lost", async () => {
  const page = await openLead();
  async function goToNextLead() {
    await page.user.keyboard("{Alt>}{ArrowDown}{/Alt}");
    await page.waitUntilSettled();
  }
  await goToNextLead();
  expect(getRow(1).getAttribute("aria-current")).toBe("true");
  expect(document.activeElement).toBe(getRow(1));

  // The name is typed but not added as a tag, so no save would keep it when the lead changes.
  await page.user.type(getField("New tag name"), "Q4");
  act(() => getRow(1).focus());
  await goToNextLead();
  await page.press("Keep editing");
  // Declining leaves both the focus and the typed name where they were.
  expect(document.activeElement).toBe(getRow(1));
  expect(getField("New tag name").value).toBe("Q4");

  await page.press("Delete");
  // Deleting the lead is confirmed once and goes through, although the typed tag name is still
  // there.
  await page.press("Delete lead");
  expect(page.getToasts()).toEqual(["Lead deleted"]);
  expect(screen.queryByLabelText("New tag name")).toBeNull();
});

test("a colleague's new lead appears at the top of the list, even while another lead is open", async () => {
  const page = await openLead();
  // Lets a second pass, so that the new lead is later than the open one and sorts above it.
  page.control.advance(1000);
  await page.callService("POST /leads", { asin: "B0SB000002" });
  // Nothing is clicked here, so the list has to refresh by itself within these 11 minutes.
  await page.advanceTime(11 * 60_000);
  expect(getRow(0).textContent).toContain("B0SB000002");
});

test("opens a linked lead, and closes it when it's deleted from the table", async () => {
  const page = await openLead();
  await page.user.keyboard("{Escape}");
  await page.go(`/leads?lead=${page.id}`);
  expect(getField(COST).value).toBe("5.00");
  // Leaves a tag name unfinished, which must not keep the inspector open once its lead is deleted.
  await page.user.type(getField("New tag name"), "Q4");
  await page.user.click(within(getRow(0)).getByRole("checkbox"));
  await page.user.click(
    within(document.querySelector<HTMLElement>("[data-slot=bulk-bar]")!).getByText("Delete"),
  );
  await page.user.click(screen.getByText("Delete leads"));
  await page.waitUntilSettled();
  expect(screen.queryByLabelText(COST)).toBeNull();
  expect(page.getToasts()).toEqual(["Deleted 1 lead"]);
});

test("keeps the input in a lead that a colleague deleted, until the user closes it", async () => {
  const page = await openLead();
  await page.callService(`DELETE /leads/${page.id}`);
  await page.fill("Notes", "Mine");
  await page.advanceTime(400);
  await act(() => page.cache.invalidateQueries());
  await page.advanceTime(10_000);
  // There is exactly one message after 10 seconds, so a save to a deleted lead isn't reported
  // again and again.
  expect(page.getToasts()).toEqual(["Couldn't save the lead: This lead was deleted."]);
  expect(getField("Notes").value).toBe("Mine");
  await page.user.click(screen.getByText("Close"));
  await page.advanceTime(10_000);
  expect(screen.queryByLabelText("Notes")).toBeNull();
});

test("reports a failed save only once while retrying, and says that it retries", async () => {
  const page = await openLead();
  const type = async (text: string) => {
    await page.user.tripleClick(getField("Notes"));
    await page.user.keyboard(`${text}{Enter}`);
    await page.advanceTime(400);
  };
  const simulateOutage = () =>
    page.control.fault({ path: "/*", method: "PATCH", status: 503, body: { detail: "Down" } });
  simulateOutage();
  await type("71");
  expect(page.getToasts().join()).toContain("Down");
  screen.getByText(/tries again automatically/);
  // Clears the first message, so that a toast found later must come from a retry.
  act(() => void toast.dismiss());
  const tries = page.getRequests("PATCH *").length;
  for (let i = 0; i < 3; i++) await page.advanceTime(RETRY_INTERVAL_MS);
  // Proves that retries took place. Otherwise the empty list of toasts below would mean nothing.
  expect(page.getRequests("PATCH *").length).toBeGreaterThan(tries);
  expect(page.getToasts()).toEqual([]);
  page.control.clearFaults();
  // A successful save ends the waiting state, so the next outage counts as new and is reported
  // again.
  await page.advanceTime(RETRY_INTERVAL_MS);
  simulateOutage();
  await type("72");
  expect(page.getToasts().join()).toContain("Down");
});

test("sends an edit after the next sign-in if the session ended during its save", async () => {
  const page = await openLead();
  page.control.fault({ path: "/leads/*", method: "PATCH", status: 401 });
  // The 401 response is held, so the session ends while the save is still open.
  const save = page.holdResponse("PATCH /leads/*/fields");
  await page.user.type(getField("Notes"), "Call Bob");
  await page.advanceTime(400);
  expect(page.getRequests("PATCH *")).toHaveLength(1);
  // Releases the refused save as part of signing in again, and then clears the fault so that the
  // next attempt can succeed.
  await signInAgain(page, async () => {
    await save.release();
    page.control.clearFaults();
  });
  await page.advanceTime(RETRY_INTERVAL_MS);
  expect(page.getToasts()).toEqual([]);
  expect((await page.fetchLead()).notes).toBe("Call Bob");
});
