/** Typed text isn't lost when the user leaves the page or the session ends. */
import { act, screen, waitFor } from "@testing-library/react";
import { expect, test } from "vitest";
import type { ApprovalRecord } from "#core/api/records/eligibility.ts";
import type { Workflow } from "#core/api/records/repricer-workflows.ts";
import type { TrackedSeller } from "#core/api/records/seller-tracking.ts";
import type { SourcingSettings } from "#core/api/records/sourcing.ts";
import { acceptHostState } from "#core/session/session-store.ts";
import { clickNamed, type FormName, fetchFirstRecord, findTextField, openForm } from "#testing/forms.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";
import { signInAgain } from "#testing/sign-in-again.ts";

/**
 * An empty case is the strictest one: Escape mustn't lose the text, and leaving the page must
 * prompt. Each `discardsWhen` value drops some of those checks, but the text must still come back
 * after the sign-in in every case.
 */
interface DraftCase {
  /** When the editor discards typed text without asking: only when it closes, or also when the user leaves the page. */
  discardsWhen?: "closed" | "always";
  /** A colleague's change to another field. */
  changeOtherField?: (page: OpenPage) => Promise<unknown>;
}

/**
 * Changes only the tags, so the update touches the record while the typed field keeps its stored
 * value.
 */
async function changeSeller(page: OpenPage) {
  const { id } = await fetchFirstRecord<TrackedSeller>(page, "/keepa/competitors");
  await page.callService(`PATCH /keepa/competitors/${id}`, { tags: ["new"] });
}

/**
 * The type is partial, so a form name that isn't listed here compiles without being tested by this
 * table.
 */
const DRAFT_CASES: Partial<Record<FormName, DraftCase>> = {
  "an approval": {
    async changeOtherField(page) {
      const { id } = await fetchFirstRecord<ApprovalRecord>(page, "/approvals");
      await page.callService(`PATCH /approvals/${id}`, { remind_on: "2026-05-01" });
    },
  },
  "a document of an approval": {},
  "a workflow": {
    // PUT sends the whole workflow, so the stored fields are spread back in without `id`, which
    // goes in the path. Only `enabled` then differs from what the editor loaded.
    async changeOtherField(page) {
      const { id, ...stored } = await fetchFirstRecord<Workflow>(page, "/repricer/workflows");
      await page.callService(`PUT /repricer/workflows/${id}`, { ...stored, enabled: false });
    },
  },
  "a new strategy": {},
  "a listing's limits": {},
  "a fixed price": {},
  "a pasted CSV": { discardsWhen: "closed" },
  "a ship-from address": {},
  "notes on a tracked seller": { changeOtherField: changeSeller },
  "a tracked seller's alert settings": { changeOtherField: changeSeller },
  "a list of sellers": { discardsWhen: "closed" },
  "a list of ASINs": { discardsWhen: "closed" },
  "the buying criteria": {
    // Sends all stored settings back with one changed, so that this PUT doesn't alter the others.
    async changeOtherField(page) {
      const stored = await page.callService<SourcingSettings>("GET /settings/sourcing");
      await page.callService("PUT /settings/sourcing", { ...stored, min_roi_pct: "77" });
    },
  },
  "one's name": {},
  "an invitation": {},
  "the notification choices": {},
  "a SKU's source": {},
  "a buy cost": {},
  "the restock defaults": {},
  "a listing's new price": {},
  "a lead's cost that can't be read": {},
  "a shipment's units that can't be read": { discardsWhen: "closed" },
  "a new alert rule": {},
  "the seller activity alert": {},
  "a product's note": {},
  "a saved entry's notes": {},
  "a product for a watchlist": {},
  "a new watchlist": {},
  "a new keyword list": {},
  "a new folder": { discardsWhen: "closed" },
  "a new bundle": { discardsWhen: "always" },
  "a new review campaign": { discardsWhen: "always" },
  "a new offer": { discardsWhen: "always" },
};

test.each(Object.entries(DRAFT_CASES) as [FormName, DraftCase][])(
  "asks before leaving %s, and restores the typed text after a new sign-in",
  async (name, { discardsWhen, changeOtherField }) => {
    const page = await openForm(name);
    await page.user.type(page.findField()!, "7,");
    await page.waitUntilSettled();
    // Read back from the field instead of assuming "7,", because the field may already have held
    // text before the typing.
    const typed = page.findField()!.value;
    const keepEditing = () => clickNamed(page, "Keep editing");

    // Escape may either close nothing or bring up the prompt. The text has to be in the field in
    // both cases, so the prompt is answered only if it appears.
    if (!discardsWhen) {
      await page.user.keyboard("{Escape}");
      await page.waitUntilSettled();
      if (screen.queryByRole("button", { name: "Keep editing" })) await keepEditing();
      expect(page.findField()?.value).toBe(typed);
    }
    // A "closed" form skips the Escape check but still has to prompt here. Choosing to keep
    // editing leaves the form open for the steps below.
    if (discardsWhen !== "always") {
      await page.go("/settings/about");
      await screen.findByText(/^You have unsaved changes to /);
      await keepEditing();
    }
    // Runs while the text is still unsaved, so the restored draft meets a record that is newer
    // than the one the user started from.
    await changeOtherField?.(page);
    await signInAgain(page);
    // Matches `NOTICE_DELAY_MS`, the time after which the reminder for text that no open editor
    // has restored is shown.
    await page.advanceTime(3000);
    // If the text was kept but isn't visible, a toast mentions it.
    const hasReminder = page.getToasts().join().includes("You have unsaved changes to");
    // The toast and the visible text must exclude each other. If the editor closed, `findField()`
    // gives undefined, which differs from `typed`, so a reminder is required; if the field shows
    // the text again, a reminder is an error.
    if (discardsWhen !== "always") expect(hasReminder).toBe(page.findField()?.value !== typed);
    // Opening the form again must bring the text back, whether or not it was already visible.
    expect((await page.open()).value).toBe(typed);
  },
);

// In the rows, an undefined email stands for the same user, and an undefined text means that the
// stored value is expected.
test.each([
  ["restores a form if the same user signs in again", undefined, "9.5"],
  ["doesn't restore a form for another user", "other@zanquill.example", undefined],
])("%s", async (_, email, typed) => {
  const page = await openPage("/settings");
  const label = /^Minimum profit/;
  const stored = findTextField(label)!.value;
  await page.user.tripleClick(findTextField(label)!);
  await page.user.keyboard("9.5");
  // Taken while signed in, so that both states below differ from it only in the listed properties.
  const host = await page.bridge.auth.state();
  // Ends the session as expired, which unmounts the form and lets it keep its draft. `void` makes
  // the callback return undefined, so `act` treats it as synchronous.
  act(() => void acceptHostState({ ...host, signedIn: false, endReason: "expired", generation: 2 }));
  await page.waitUntilSettled();
  await waitFor(() => expect(page.getAddress()).toMatch(/^\/login/));
  // The generation rises from 2 to 3, so this state follows the one that ended the session.
  act(() => void acceptHostState({ ...host, email: email ?? host.email, generation: 3 }));
  await page.waitUntilSettled();
  expect(findTextField(label)!.value).toBe(typed ?? stored);
});

test("reports unsaved changes in a sheet that closed with the session, until the sheet is open again", async () => {
  const page = await openPage("/alerts");
  // `dispatchEvent` returns false if a listener called `preventDefault`, which works only on a
  // cancelable event. The negation therefore gives true while the window is guarded.
  const isWindowGuarded = () => !window.dispatchEvent(new Event("beforeunload", { cancelable: true }));
  await page.press("New rule");
  await page.user.type(findTextField("Rule name")!, "Mine");
  await signInAgain(page);
  // The sheet doesn't reopen by itself after the sign-in, so nothing has claimed the kept text
  // yet.
  expect(screen.queryByLabelText("Rule name")).toBeNull();
  await page.advanceTime(3000);
  expect([page.getToasts(), isWindowGuarded()]).toEqual([["You have unsaved changes to your alert"], true]);
  await page.press("New rule");
  expect(findTextField("Rule name")?.value).toBe("Mine");
  // Restoring took the draft out of the store, which cleared the message and dismissed the toast.
  // The wait gives the toast time to disappear.
  await page.advanceTime(500);
  expect(page.getToasts()).toEqual([]);
  // With the name empty again there is nothing unsaved, so a guard that remained would have to
  // come from a leftover draft.
  await page.user.clear(findTextField("Rule name")!);
  expect(isWindowGuarded()).toBe(false);
});

test("restores notes only in their own approval, and doesn't silently replace a colleague's newer ones", async () => {
  const page = await openPage("/settings/about");
  const [one, other] = (await page.callService<ApprovalRecord[]>("GET /approvals")) as [
    ApprovalRecord,
    ApprovalRecord,
  ];
  // Both approvals start with the same notes, so only the record can tell their editors apart.
  for (const { id } of [one, other]) await page.callService(`PATCH /approvals/${id}`, { notes: "Old" });
  // Passes through another page first, so that an editor from an earlier call isn't still open
  // when the record is shown.
  const openNotes = async ({ id }: ApprovalRecord) => {
    await page.go("/settings/about");
    await page.go(`/ungating?record=${id}`);
    await clickNamed(page, "Edit");
    return screen.getByLabelText<HTMLTextAreaElement>(/^Notes/, { selector: "textarea" });
  };
  await page.user.type(await openNotes(one), ", mine");
  await signInAgain(page);
  // The draft was typed on top of "Old", so from here on it is based on outdated notes.
  await page.callService(`PATCH /approvals/${one.id}`, { notes: "Theirs" });
  expect((await openNotes(other)).value).toBe("Old");
  await clickNamed(page, "Cancel");
  // The draft wins in the field even though the server now has "Theirs". Opening the other
  // approval in between must not have used it up.
  expect((await openNotes(one)).value).toBe("Old, mine");
  // Saving must not overwrite the newer notes: the form shows "Theirs" next to the field, and the
  // server still has it afterwards.
  await clickNamed(page, "Save changes");
  screen.getByText("Theirs", { selector: "[data-slot=form-field] *" });
  expect(
    (await page.callService<ApprovalRecord[]>("GET /approvals")).find(({ id }) => id === one.id)?.notes,
  ).toBe("Theirs");
});
