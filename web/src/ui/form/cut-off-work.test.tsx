/** Typed text isn't lost when the user leaves the page or the session ends. */
import { act, screen, waitFor } from "@testing-library/react";
import { expect, test } from "vitest";
import type { ApprovalRecord } from "#core/api/records/eligibility.ts";
import type { Workflow } from "#core/api/records/repricer-workflows.ts";
import type { TrackedSeller } from "#core/api/records/seller-tracking.ts";
import type { SourcingSettings } from "#core/api/records/sourcing.ts";
import { acceptHostState } from "#core/session/session-store.ts";
import { type FormName, first, openForm, pressNamed, textField } from "#testing/forms.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";
import { signInAgain } from "#testing/sign-in-again.ts";

/**
 * How an editor departs from the full test. An empty object means that it keeps typed text both
 * when it is closed and when the user leaves the page.
 */
interface Left {
  /** When the editor discards typed text without asking: only when it closes, or also when the user leaves the page. */
  drops?: "closed" | "always";
  /** A colleague's change to another field. */
  meanwhile?: (page: OpenPage) => Promise<unknown>;
}

const changeSeller = async (page: OpenPage) =>
  page.ask(`PATCH /keepa/competitors/${(await first<TrackedSeller>("/keepa/competitors")(page)).id}`, {
    tags: ["new"],
  });

/**
 * The keys are the names that `openForm` takes, and they also complete the test titles. Because
 * the type is partial, the compiler doesn't report a form that has no entry here, and such a form
 * isn't covered by the test below.
 */
const LEFT: Partial<Record<FormName, Left>> = {
  "an approval": {
    meanwhile: async (page) =>
      page.ask(`PATCH /approvals/${(await first<ApprovalRecord>("/approvals")(page)).id}`, {
        remind_on: "2026-05-01",
      }),
  },
  "a document of an approval": {},
  "a workflow": {
    // PUT sends the whole workflow, so the stored one goes back with only `enabled` changed. The
    // id belongs in the path and is taken out of the body.
    async meanwhile(page) {
      const { id, ...stored } = await first<Workflow>("/repricer/workflows")(page);
      await page.ask(`PUT /repricer/workflows/${id}`, { ...stored, enabled: false });
    },
  },
  "a new strategy": {},
  "a listing's limits": {},
  "a fixed price": {},
  "a pasted CSV": { drops: "closed" },
  "a ship-from address": {},
  "notes on a tracked seller": { meanwhile: changeSeller },
  "a tracked seller's alert settings": { meanwhile: changeSeller },
  "a list of sellers": { drops: "closed" },
  "a list of ASINs": { drops: "closed" },
  "the buying criteria": {
    async meanwhile(page) {
      const stored = await page.ask<SourcingSettings>("GET /settings/sourcing");
      await page.ask("PUT /settings/sourcing", { ...stored, min_roi_pct: "77" });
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
  "a shipment's units that can't be read": { drops: "closed" },
  "a new alert rule": {},
  "the seller activity alert": {},
  "a product's note": {},
  "a saved entry's notes": {},
  "a product for a watchlist": {},
  "a new watchlist": {},
  "a new keyword list": {},
  "a new folder": { drops: "closed" },
  "a new bundle": { drops: "always" },
  "a new review campaign": { drops: "always" },
  "a new offer": { drops: "always" },
};

// Takes each form through up to three interruptions: Escape, leaving the page, and a session that
// ends and starts again. `drops` skips those at which the editor discards text without asking:
// "closed" skips Escape, and "always" skips leaving the page too. The new sign-in is tested for
// every form, after the colleague's change if there is one.
test.each(Object.entries(LEFT) as [FormName, Left][])(
  "asks before leaving %s, and restores the typed text after a new sign-in",
  async (name, { drops, meanwhile }) => {
    const page = await openForm(name);
    await page.user.type(page.field()!, "7,");
    await page.settled();
    // The field may have held text before, so the result is read back instead of being assumed to
    // be "7,".
    const typed = page.field()!.value;
    const keep = () => pressNamed(page, "Keep editing");

    if (!drops) {
      await page.user.keyboard("{Escape}");
      await page.settled();
      // An editor may also ignore Escape without asking. Either way, the text must still be there.
      if (screen.queryByRole("button", { name: "Keep editing" })) await keep();
      expect(page.field()?.value).toBe(typed);
    }
    if (drops !== "always") {
      await page.go("/settings/about");
      await screen.findByText(/^You have unsaved changes to /);
      await keep();
    }
    await meanwhile?.(page);
    await signInAgain(page);
    // Lets time pass, so that a delayed toast is there to be read.
    await page.pass(3000);
    // If the text was kept but isn't visible, a toast mentions it.
    const told = page.toasts().join().includes("You have unsaved changes to");
    // Exactly one of the two must be true: the text is visible, or a toast mentions it. If the
    // form is closed, its value is undefined, which counts as not visible.
    if (drops !== "always") expect(told).toBe(page.field()?.value !== typed);
    expect((await page.open()).value).toBe(typed);
  },
);

// Without an email the same user comes back. Without a typed text the field must show the stored
// value.
test.each([
  ["restores a form if the same user signs in again", undefined, "9.5"],
  ["doesn't restore a form for another user", "other@zanquill.example", undefined],
])("%s", async (_, email, typed) => {
  const page = await openPage("/settings");
  const label = /^Minimum profit/;
  const stored = textField(label)!.value;
  // The triple click selects the stored value, so that "9.5" replaces it.
  await page.user.tripleClick(textField(label)!);
  await page.user.keyboard("9.5");
  const host = await page.bridge.auth.state();
  // Ends the session by hand, so that the next state can carry another email. `generation` goes up
  // with each state, to 2 and then to 3.
  act(() => void acceptHostState({ ...host, signedIn: false, endReason: "expired", generation: 2 }));
  await page.settled();
  // The form hands over its values when it goes away, so the login page must have replaced it
  // before anyone signs in again.
  await waitFor(() => expect(page.address()).toMatch(/^\/login/));
  act(() => void acceptHostState({ ...host, email: email ?? host.email, generation: 3 }));
  await page.settled();
  // The values are kept under the user's email and the path, so another user's form finds none and
  // shows what is stored.
  expect(textField(label)!.value).toBe(typed ?? stored);
});

test("reports unsaved changes in a sheet that closed with the session, until the sheet is open again", async () => {
  const page = await openPage("/alerts");
  // `dispatchEvent` returns false if a listener prevented the default, so true here means that the
  // browser would ask before leaving.
  const isHeld = () => !window.dispatchEvent(new Event("beforeunload", { cancelable: true }));
  await page.press("New rule");
  await page.user.type(textField("Rule name")!, "Mine");
  await signInAgain(page);
  expect(screen.queryByLabelText("Rule name")).toBeNull();
  await page.pass(3000);
  expect([page.toasts(), isHeld()]).toEqual([["You have unsaved changes to your alert"], true]);
  await page.press("New rule");
  expect(textField("Rule name")?.value).toBe("Mine");
  // The text is visible again, so the toast has to go away after a moment.
  await page.pass(500);
  expect(page.toasts()).toEqual([]);
  await page.user.clear(textField("Rule name")!);
  expect(isHeld()).toBe(false);
});

test("restores notes only in their own approval, and doesn't silently replace a colleague's newer ones", async () => {
  const page = await openPage("/settings/about");
  const [one, other] = (await page.ask<ApprovalRecord[]>("GET /approvals")) as [
    ApprovalRecord,
    ApprovalRecord,
  ];
  // Both approvals get the same notes, and both are edited under the same path, so neither of
  // these can tell the two forms apart.
  for (const { id } of [one, other]) await page.ask(`PATCH /approvals/${id}`, { notes: "Old" });
  const notes = async ({ id }: ApprovalRecord) => {
    // Going to another page first makes the form start anew, even if the same approval was open
    // before.
    await page.go("/settings/about");
    await page.go(`/ungating?record=${id}`);
    await pressNamed(page, "Edit");
    return screen.getByLabelText<HTMLTextAreaElement>(/^Notes/, { selector: "textarea" });
  };
  await page.user.type(await notes(one), ", mine");
  await signInAgain(page);
  // The change arrives while the typed text is set aside, so "Old, mine" is now based on notes
  // that the service no longer has.
  await page.ask(`PATCH /approvals/${one.id}`, { notes: "Theirs" });
  expect((await notes(other)).value).toBe("Old");
  await pressNamed(page, "Cancel");
  expect((await notes(one)).value).toBe("Old, mine");
  // This save must not overwrite the colleague's notes: the form shows "Theirs" at the field, and
  // the service still has it afterwards.
  await pressNamed(page, "Save changes");
  screen.getByText("Theirs", { selector: "[data-slot=form-field] *" });
  expect((await page.ask<ApprovalRecord[]>("GET /approvals")).find(({ id }) => id === one.id)?.notes).toBe(
    "Theirs",
  );
});
