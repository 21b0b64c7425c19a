import { act, fireEvent, screen, within } from "@testing-library/react";
import { toast } from "sonner";
import { expect, test } from "vitest";
import type { Lead, LeadListPage } from "#core/api/records/sourcing.ts";
import { ASK_AGAIN_MS } from "#core/page/recovery.ts";
import { acceptHostState, chooseWorkspace, sessionStore } from "#core/session/session-store.ts";
import { WORKSPACES } from "#service/kernel/samples.ts";
import { openPage } from "#testing/open-page.tsx";
import { signInAgain } from "#testing/sign-in-again.ts";

const COST = "Your cost per unit ($)";
const SAVE = "PATCH /leads/*/fields";
const field = (label: string | RegExp) => screen.getByLabelText<HTMLInputElement>(label);
const row = (index: number) => document.querySelector<HTMLElement>(`tr[data-row-index="${index}"]`)!;
const ownTags = () =>
  [...field("This lead's tags").querySelectorAll("[data-slot=tag]")].map((tag) => tag.textContent);

/** Opens the newest lead in the inspector. */
async function openLead(address = "/leads") {
  const page = await openPage(address, {
    workspace: "quiet",
    before: ({ ask }) => ask("POST /leads", { asin: "B0SB000001", acquisition_cost: "5" }),
  });
  const { id } = (await page.ask<LeadListPage>("GET /leads")).items[0]!;
  act(() => row(0).focus());
  await page.user.keyboard("{Enter}");
  await page.settled();
  return {
    ...page,
    id,
    stored: () => page.ask<Lead>(`GET /leads/${id}`),
    saves: () => page.sent(SAVE).map(({ body }) => body),
    async fill(label: string | RegExp, text: string) {
      await page.user.tripleClick(field(label));
      await page.user.paste(text);
    },
  };
}

test("a slow save keeps newer input and shows a colleague's changes", async () => {
  const page = await openLead();
  await page.ask(`PATCH /leads/${page.id}/fields`, { supplier_sku: "theirs" });
  const first = page.hold(SAVE);
  await page.fill(COST, "6.5");
  await page.pass(400);
  await page.fill("Notes", "Call ");
  await page.fill("Pack quantity", "0");
  await page.pass(400);
  expect(page.saves()).toHaveLength(1);

  await first.release();
  await page.pass(400);
  expect(page.saves()).toEqual([{ acquisition_cost: "6.5" }, { notes: "Call" }]);
  expect([COST, "Notes", "Pack quantity", /^Supplier SKU/].map((label) => field(label).value)).toEqual([
    "6.5",
    "Call ",
    "0",
    "theirs",
  ]);
  screen.getByText("Fix the highlighted field to save it");
});

test("warns that a profit is based on an old price, until the product is purchased", async () => {
  const page = await openPage("/leads");
  const { items } = await page.ask<LeadListPage>("GET /leads?sort=-profit&status=approved");
  const old = items.find(({ refreshed_at }) => refreshed_at!.startsWith("2026-03-0"))!;
  await page.go(`/leads?lead=${old.id}`);
  const note = /^Analyzed on Mar \d, 2026: run it again for today's price/;
  screen.getByText(note);
  await page.user.selectOptions(field("Stage"), "purchased");
  await page.pass(400);
  expect(screen.queryByText(note)).toBeNull();
});

test("shows the notes from the product's page in the lead", async () => {
  const page = await openLead();
  await page.ask("POST /products/B0SB000001/notes", { body: "Only the 2026 edition" });
  await page.press("Close");
  await page.pass(60_000);
  act(() => row(0).focus());
  await page.user.keyboard("{Enter}");
  await page.settled();
  screen.getByText(/Only the 2026 edition/);
});

test("sends an edit after the user returns to the workspace, if it was waiting for another save when they left", async () => {
  const page = await openLead();
  const first = page.hold(SAVE);
  await page.fill(COST, "6");
  await page.pass(400);
  await page.fill(COST, "5");
  act(() => chooseWorkspace(WORKSPACES.live.id));
  await first.release();
  expect((await page.stored()).acquisition_cost).toBe("6.00");
  act(() => chooseWorkspace(WORKSPACES.quiet.id));
  await page.pass(10_000);
  expect((await page.stored()).acquisition_cost).toBe("5.00");
});

test("sends an edit made right before the window closes", async () => {
  const page = await openLead();
  page.hold(SAVE);
  await page.fill(COST, "6");
  for (const event of ["beforeunload", "pagehide"]) window.dispatchEvent(new Event(event));
  await page.settled();
  expect((await page.stored()).acquisition_cost).toBe("6.00");
});

test("edits from before the session ended don't end up in another lead", async () => {
  const page = await openLead();
  const { asin } = page.control.service.world.products[0]!;
  const next = await page.ask<Lead>("POST /leads", { asin, acquisition_cost: "5" });
  await page.fill(COST, "7.25");
  await page.fill("Notes", "Call Bob");
  await page.pass(400);
  await signInAgain(page);
  act(() => row(0).focus());
  await page.user.keyboard("{Enter}");
  await page.pass(400);
  expect([field(COST).value, field("Notes").value]).toEqual(["5.00", ""]);
  expect(await page.ask(`GET /leads/${next.id}`)).toMatchObject({ acquisition_cost: "5.00", notes: null });
});

test("keeps tags added in the bulk bar, and before and after switching to another lead", async () => {
  const page = await openLead();
  await page.user.keyboard(" ");
  await page.user.click(screen.getByText("Add tag"));
  await page.user.keyboard("a, b{Enter}");
  await page.settled();
  expect(ownTags()).toEqual(["a, b"]);

  const first = page.hold(SAVE);
  const pick = (name: string) => page.user.click(within(field("Add a tag")).getByText(name));
  await pick("Reorder");
  await page.user.click(field("Next row"));
  await page.user.click(field("Previous row"));
  await pick("Too heavy");
  await page.pass(400);
  await first.release();
  expect((await page.stored()).tags).toEqual(["a, b", "Reorder", "Too heavy"]);
  expect(ownTags()).toEqual(["a, b", "Reorder", "Too heavy"]);
});

test("saves edits after an outage, even if another lead was opened, and the latest edit of a field wins", async () => {
  const page = await openLead();
  page.control.fault({ path: "/leads/*", method: "PATCH", status: 503 });
  await page.fill(COST, "7");
  await page.fill("Notes", "First thought");
  await page.user.click(field("Next row"));
  await page.pass(60_000);
  await page.user.click(field("Previous row"));
  await page.pass(1000);
  expect(field("Notes").value).toBe("First thought");
  page.control.clearFaults();
  await page.fill("Notes", "Second thought");
  await page.pass(400);
  await page.pass(10_000);
  expect(await page.stored()).toMatchObject({ acquisition_cost: "7.00", notes: "Second thought" });
  expect(field(COST).value).toMatch(/^7/);
  expect(page.toasts()).toEqual([]);
});

test("sends edits that were delayed by an outage when the user returns to the workspace", async () => {
  const page = await openLead();
  page.control.fault({ path: "/leads/*", method: "PATCH", status: 503 });
  await page.fill(COST, "7");
  await page.fill("Notes", "Mine");
  act(() => chooseWorkspace(WORKSPACES.live.id));
  await page.go("/calculator");
  page.control.clearFaults();
  await page.ask(`PATCH /leads/${page.id}/fields`, { notes: "Theirs" });
  await page.pass(20_000);
  expect((await page.stored()).acquisition_cost).toBe("5.00");

  act(() => chooseWorkspace(WORKSPACES.quiet.id));
  await page.settled();
  expect(await page.stored()).toMatchObject({ acquisition_cost: "7.00", notes: "Theirs\nMine" });
  expect(Object.keys(localStorage).join()).not.toContain("unsent");
});

test("signing out asks about edits that were delayed by an outage and keeps them, but doesn't ask during a normal save", async () => {
  const page = await openLead();
  const signOut = async () => {
    fireEvent.keyDown(screen.getByRole("button", { name: /^Account and/ }), { key: "Enter" });
    await page.user.click(screen.getByRole("menuitem", { name: "Sign out" }));
    await page.pass(500);
  };
  const host = sessionStore.get().host!;
  const signIn = async () => {
    const { generation } = sessionStore.get().host!;
    await act(async () => void acceptHostState({ ...host, generation: generation + 1 }));
    await page.settled();
  };
  const read = page.hold("GET /leads/*");
  await page.fill(COST, "6");
  await signOut();
  await read.release();
  await page.pass(500);
  expect(page.address()).toBe("/login");
  expect((await page.stored()).acquisition_cost).toBe("6.00");

  await signIn();
  await page.go(`/leads?lead=${page.id}`);
  page.control.fault({ path: "/leads/*", method: "PATCH", status: 503 });
  await page.fill(COST, "7");
  await page.go("/calculator");
  await signOut();
  await page.pass(1000);
  screen.getByText(/saves leads when you next sign in here/);
  await page.press("Leave without saving");
  expect(page.address()).toBe("/login");
  page.control.clearFaults();
  await signIn();
  expect((await page.stored()).acquisition_cost).toBe("7.00");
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
        await page.pass(400);
      },
    };
    const answer = page.hold(first === "table" ? "POST /leads/bulk" : SAVE);
    await choose[first as "table"]();
    await page.settled();
    await choose[first === "table" ? "details" : "table"]();
    await page.settled();
    await answer.release();
    expect((await page.stored()).status).toBe(first === "table" ? "purchased" : "approved");
    expect(page.toasts().join()).not.toMatch(/elsewhere/);
  },
);

test("keeps a colleague's notes, and doesn't repeat lines after a save without a response", async () => {
  const page = await openLead();
  const lost = page.hold(SAVE);
  await page.fill("Notes", "First");
  await page.pass(400);
  await lost.lose();
  page.control.fault({ path: "/leads/*", method: "PATCH", status: 503 });
  await page.fill("Notes", "Second");
  await page.pass(400);
  page.control.clearFaults();
  await page.pass(10_000);
  expect((await page.stored()).notes).toBe("Second");

  page.control.fault({ path: "/leads/*", method: "PATCH", status: 503 });
  await page.fill("Notes", "Third");
  await page.pass(400);
  page.control.clearFaults();
  await page.ask(`PATCH /leads/${page.id}/fields`, { notes: "Theirs" });
  await page.pass(10_000);
  expect([field("Notes").value, (await page.stored()).notes]).toEqual(["Theirs\nThird", "Theirs\nThird"]);
  screen.getByText("All changes saved");
});

test("saves an edit made during another save, even if the window was about to close", async () => {
  const page = await openLead();
  const first = page.hold(SAVE);
  await page.fill(COST, "6");
  await page.pass(400);
  await page.fill(COST, "8");
  act(() => void window.dispatchEvent(new Event("beforeunload")));
  await page.go("/calculator");
  await page.ask(`PATCH /leads/${page.id}/fields`, { acquisition_cost: "6" });
  await first.release();
  await page.pass(10_000);
  expect((await page.stored()).acquisition_cost).toBe("8.00");
});

test("shows a failed save and retries it with the next edit, before a new analysis", async () => {
  const page = await openLead();
  page.control.fault({ path: `/leads/${page.id}/fields`, status: 409, body: { detail: "Busy" }, times: 1 });
  await page.fill("Sale price ($)", "40");
  await page.pass(400);
  screen.getByText("Not saved. Edit again to retry");
  expect(page.toasts()).toEqual(["Couldn't save the lead: Busy"]);
  await page.fill(COST, "7");
  await page.user.click(screen.getByText("Run on Amazon"));
  await page.settled();
  expect(page.toasts()[0]).toBe("Lead saved and re-analyzed");
  expect(await page.stored()).toMatchObject({
    sale_price: "40.00",
    acquisition_cost: "7.00",
    figures_stale: false,
  });
  screen.getByText("All changes saved");
});

test("saves an edit even if another field's stored value is invalid", async () => {
  const page = await openLead();
  const tags = Array.from({ length: 10 }, (_, i) => `${i}`.repeat(60));
  await page.ask(`PATCH /leads/${page.id}/fields`, { tags });
  await act(() => page.cache.invalidateQueries());
  await page.settled();
  await page.fill(COST, "7");
  await page.pass(400);
  expect(page.saves()).toEqual([{ acquisition_cost: "7" }]);
});

test("says so if an analysis ran without the entered cost", async () => {
  const page = await openLead();
  await page.fill(COST, "12,5");
  await page.user.click(screen.getByText("Run on Amazon"));
  await page.settled();
  expect(page.toasts()).toEqual(["Lead re-analyzed without your latest changes, because they aren't saved"]);
});

test("stepping to the next lead keeps the focus in the same field, even if the open lead has left the list", async () => {
  const page = await openLead("/leads?status=discovered");
  const next = row(1).textContent;
  await page.user.keyboard("{Enter}8");
  await page.user.selectOptions(field("Stage"), "approved");
  await page.pass(400);
  await page.user.keyboard("{Alt>}{ArrowDown}{/Alt}");
  await page.settled();
  expect(await page.stored()).toMatchObject({ acquisition_cost: "8.00", status: "approved" });
  expect(document.activeElement).toBe(field("Stage"));
  await page.user.keyboard("{Escape}");
  expect(document.activeElement?.textContent).toBe(next);
});

test("stepping through leads follows the original order, even if new costs change how they are sorted", async () => {
  const page = await openPage("/leads?status=approved");
  await page.user.click(screen.getByText("Profit / unit"));
  await page.settled();
  const { items } = await page.ask<LeadListPage>("GET /leads?status=approved&sort=profit");
  act(() => row(0).focus());
  await page.user.keyboard("{Enter}");
  await page.settled();
  await page.user.tripleClick(field(COST));
  const costs = ["90.00", "1.00", "80.00", "2.00"];
  for (const cost of costs) {
    await page.user.keyboard(cost);
    await page.pass(1000);
    await page.user.keyboard("{Alt>}{ArrowDown}{/Alt}");
    await page.settled();
  }
  const stored = costs.map((_, place) => page.ask<Lead>(`GET /leads/${items[place]!.id}`));
  expect((await Promise.all(stored)).map((lead) => lead.acquisition_cost)).toEqual(costs);
});

test("a colleague's new lead appears at the top of the list, even while another lead is open", async () => {
  const page = await openLead();
  page.control.advance(1000);
  await page.ask("POST /leads", { asin: "B0SB000002" });
  await page.pass(11 * 60_000);
  expect(row(0).textContent).toContain("B0SB000002");
});

test("opens a linked lead, and closes it when it's deleted from the table", async () => {
  const page = await openLead();
  await page.user.keyboard("{Escape}");
  await page.go(`/leads?lead=${page.id}`);
  expect(field(COST).value).toBe("5.00");
  await page.user.click(within(row(0)).getByRole("checkbox"));
  await page.user.click(
    within(document.querySelector<HTMLElement>("[data-slot=bulk-bar]")!).getByText("Delete"),
  );
  await page.user.click(screen.getByText("Delete leads"));
  await page.settled();
  expect(screen.queryByLabelText(COST)).toBeNull();
  expect(page.toasts()).toEqual(["Deleted 1 lead"]);
});

test("keeps the input in a lead that a colleague deleted, until the user closes it", async () => {
  const page = await openLead();
  await page.ask(`DELETE /leads/${page.id}`);
  await page.fill("Notes", "Mine");
  await page.pass(400);
  await act(() => page.cache.invalidateQueries());
  await page.pass(10_000);
  expect(page.toasts()).toEqual(["Couldn't save the lead: This lead was deleted."]);
  expect(field("Notes").value).toBe("Mine");
  await page.user.click(screen.getByText("Close"));
  await page.pass(10_000);
  expect(screen.queryByLabelText("Notes")).toBeNull();
});

test("reports a failed save only once while retrying, and says that it retries", async () => {
  const page = await openLead();
  const type = async (text: string) => {
    await page.user.tripleClick(field("Notes"));
    await page.user.keyboard(`${text}{Enter}`);
    await page.pass(400);
  };
  const down = () =>
    page.control.fault({ path: "/*", method: "PATCH", status: 503, body: { detail: "Down" } });
  down();
  await type("71");
  expect(page.toasts().join()).toContain("Down");
  screen.getByText(/tries again automatically/);
  act(() => void toast.dismiss());
  const tries = page.sent("PATCH *").length;
  for (let i = 0; i < 3; i++) await page.pass(ASK_AGAIN_MS);
  expect(page.sent("PATCH *").length).toBeGreaterThan(tries);
  expect(page.toasts()).toEqual([]);
  page.control.clearFaults();
  await page.pass(ASK_AGAIN_MS);
  down();
  await type("72");
  expect(page.toasts().join()).toContain("Down");
});

test("sends an edit after the next sign-in if the session ended during its save", async () => {
  const page = await openLead();
  page.control.fault({ path: "/leads/*", method: "PATCH", status: 401 });
  const save = page.hold("PATCH /leads/*/fields");
  await page.user.type(field("Notes"), "Call Bob");
  await page.pass(400);
  expect(page.sent("PATCH *")).toHaveLength(1);
  await signInAgain(page, async () => {
    await save.release();
    page.control.clearFaults();
  });
  await page.pass(ASK_AGAIN_MS);
  expect(page.toasts()).toEqual([]);
  expect((await page.stored()).notes).toBe("Call Bob");
});
