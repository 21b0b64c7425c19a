/*
 * Takes three forms through a clash over their notes: a colleague's text is stored while the user
 * is typing. The first save must leave that text in place and show it, and the second must replace
 * it with the user's. Each table row pairs a form with a `read` and a `write`, from which `shared`
 * builds the means to look up and change the stored notes without going through the form.
 */
import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import type { ApprovalRecord } from "#core/api/records/eligibility.ts";
import type { RepricerDashboard, RepricerListingSettings } from "#core/api/records/repricer.ts";
import type { TrackedSeller } from "#core/api/records/seller-tracking.ts";
import { type FormName, first, openForm } from "#testing/forms.ts";
import type { OpenPage } from "#testing/open-page.tsx";

interface Noted {
  notes?: string | null;
}

/** The record in the form, and the request that a colleague sends to change it. */
interface Shared<Stored extends Noted> {
  read(page: OpenPage): Promise<Stored>;
  write(stored: Stored): [call: string, body?: object];
}

const shared = <Stored extends Noted>({ read, write }: Shared<Stored>) => ({
  notes: async (page: OpenPage) => (await read(page)).notes,
  async change(page: OpenPage, notes: string) {
    // The record is read first because `write` takes the id for its path from it. A missing `body`
    // spreads to nothing, so the request then carries only `notes`.
    const [call, body] = write(await read(page));
    await page.ask(call, { ...body, notes });
  },
});

test.each<[FormName, ReturnType<typeof shared>]>([
  [
    "notes on a tracked seller",
    shared<TrackedSeller>({
      read: first("/keepa/competitors"),
      write: ({ id }) => [`PATCH /keepa/competitors/${id}`],
    }),
  ],
  [
    "notes on a repriced listing",
    shared<RepricerListingSettings & { settings_id: string }>({
      async read(page) {
        const { items } = await page.ask<RepricerDashboard>("GET /repricer/dashboard");
        const { settings_id } = items.find(({ mode }) => mode !== "manual")!;
        return { ...(await page.ask(`GET /repricer/listings/${settings_id}`)), settings_id };
      },
      write: ({ settings_id }) => [`PATCH /repricer/listings/${settings_id}`],
    }),
  ],
  [
    "an approval",
    shared<ApprovalRecord>({
      read: first("/approvals"),
      write: ({ id }) => [`PATCH /approvals/${id}`],
    }),
  ],
])("%s: shows a colleague's newer notes before replacing them", async (form, record) => {
  const page = await openForm(form, (page) => record.change(page, "Old"));
  const notes = page.field(/^(Research )?notes/i) as HTMLTextAreaElement;
  await page.user.type(notes, ", mine");
  await record.change(page, "Theirs");
  await page.save();
  // Being a function, this searches the page again after each save. The selector skips matches
  // outside a form field.
  const shown = () => screen.queryByText("Theirs", { selector: "[data-slot=form-field] *" });
  expect(shown()).not.toBeNull();
  expect([await record.notes(page), notes.value]).toEqual(["Theirs", "Old, mine"]);
  await page.save();
  expect([await record.notes(page), shown()]).toEqual(["Old, mine", null]);

  // The approval form closes after saving.
  if (!notes.isConnected) return;
  // The form stays open with the user's own text stored, which mustn't count as a colleague's
  // change: one save has to be enough here.
  await page.user.type(notes, " too");
  await page.save();
  expect(await record.notes(page)).toBe("Old, mine too");
});
