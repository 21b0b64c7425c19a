/*
 * Plays out an edit conflict in three forms and compares the stored notes with what the form shows
 * after each save. The notes go from "Old" to "Theirs" behind the user's back, stay that way after
 * the first save, and become "Old, mine" with the second. `createNotesAccess` gives the test body
 * one way to read and change notes, whatever requests a record needs.
 */
import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import type { ApprovalRecord } from "#core/api/records/eligibility.ts";
import type { RepricerDashboard, RepricerListingSettings } from "#core/api/records/repricer.ts";
import type { TrackedSeller } from "#core/api/records/seller-tracking.ts";
import { type FormName, fetchFirstRecord, openForm } from "#testing/forms.ts";
import type { OpenPage } from "#testing/open-page.tsx";

interface RecordWithNotes {
  notes?: string | null;
}

/** The record in the form, and the request that a colleague sends to change it. */
interface NotesRequests<Stored extends RecordWithNotes> {
  read(page: OpenPage): Promise<Stored>;
  write(stored: Stored): [call: string, body?: object];
}

const createNotesAccess = <Stored extends RecordWithNotes>({ read, write }: NotesRequests<Stored>) => ({
  readNotes: async (page: OpenPage) => (await read(page)).notes,
  async changeNotes(page: OpenPage, notes: string) {
    const [call, body] = write(await read(page));
    await page.callService(call, { ...body, notes });
  },
});

test.each<[FormName, ReturnType<typeof createNotesAccess>]>([
  [
    "notes on a tracked seller",
    createNotesAccess<TrackedSeller>({
      read: (page) => fetchFirstRecord(page, "/keepa/competitors"),
      write: ({ id }) => [`PATCH /keepa/competitors/${id}`],
    }),
  ],
  [
    "notes on a repriced listing",
    createNotesAccess<RepricerListingSettings & { settings_id: string }>({
      async read(page) {
        const { items } = await page.callService<RepricerDashboard>("GET /repricer/dashboard");
        // The dashboard must contain a listing whose mode isn't "manual", or the destructuring
        // throws before the form is tested.
        const { settings_id } = items.find(({ mode }) => mode !== "manual")!;
        // `settings_id` is added to the fetched settings so that `write` can build its path from
        // the record alone.
        return { ...(await page.callService(`GET /repricer/listings/${settings_id}`)), settings_id };
      },
      write: ({ settings_id }) => [`PATCH /repricer/listings/${settings_id}`],
    }),
  ],
  [
    "an approval",
    createNotesAccess<ApprovalRecord>({
      read: (page) => fetchFirstRecord(page, "/approvals"),
      write: ({ id }) => [`PATCH /approvals/${id}`],
    }),
  ],
])("%s: shows a colleague's newer notes before replacing them", async (form, record) => {
  // The notes are set to "Old" through the setup callback, so the typed ", mine" makes "Old,
  // mine".
  const page = await openForm(form, (page) => record.changeNotes(page, "Old"));
  const notes = page.findField(/^(Research )?notes/i) as HTMLTextAreaElement;
  await page.user.type(notes, ", mine");
  await record.changeNotes(page, "Theirs");
  await page.save();
  const findNewerNotes = () => screen.queryByText("Theirs", { selector: "[data-slot=form-field] *" });
  expect(findNewerNotes()).not.toBeNull();
  // The first save has to change neither side: the service keeps the colleague's text and the
  // field keeps the user's.
  expect([await record.readNotes(page), notes.value]).toEqual(["Theirs", "Old, mine"]);
  await page.save();
  expect([await record.readNotes(page), findNewerNotes()]).toEqual(["Old, mine", null]);

  // The approval form closes after saving.
  if (!notes.isConnected) return;
  await page.user.type(notes, " too");
  await page.save();
  expect(await record.readNotes(page)).toBe("Old, mine too");
});
