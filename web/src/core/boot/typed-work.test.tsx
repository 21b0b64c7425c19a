/** What somebody typed is still there, or was asked about, whichever way they left it. */
import { act, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import type { ApprovalRecord } from "#core/api/records/eligibility.ts";
import type { Workflow } from "#core/api/records/repricer-workflows.ts";
import type { TrackedSeller } from "#core/api/records/seller-tracking.ts";
import type { SourcingSettings } from "#core/api/records/sourcing.ts";
import { acceptHostState, sessionStore } from "#core/session/session-store.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";
import { field } from "#testing/open-plan.ts";

/**
 * Looks only inside the main content and dialogs, so the same words in the navigation don't match.
 * If several elements match, the first one is clicked.
 */
async function press(page: OpenPage, name: string | RegExp) {
  await page.user.click(screen.getAllByText(name, { selector: "main *, [role=dialog] *" })[0]!);
  await page.settled();
}

/**
 * Ends the session and starts it again by handing over host states directly, without filling in
 * the login form. The generation rises with each state: a host at generation 3 goes to 4 when
 * signed out and to 5 when signed in. The second state is otherwise the original one, so the same
 * user returns to the same workspace.
 */
async function signInAgain(page: OpenPage) {
  const host = sessionStore.get().host!;
  const { generation } = host;
  act(
    () =>
      void acceptHostState({ ...host, signedIn: false, endReason: "expired", generation: generation + 1 }),
  );
  await page.settled();
  expect(page.address()).toMatch(/^\/login/);
  act(() => void acceptHostState({ ...host, generation: generation + 2 }));
  await page.settled();
}

/**
 * Describes one place where people type. The test calls `find` before it visits the editor, so
 * `find` can look up a record's id for the address and prepare the colleague's request.
 */
interface Editor {
  find(page: OpenPage): Promise<{
    address: string;
    /** Opens the editor. */
    via?: string | RegExp;
    /** A colleague changes another field. */
    changes?: [call: string, body: object];
  }>;
  /**
   * The label of the field that gets the typed text. It must differ from whatever `changes`
   * touches, otherwise the test couldn't tell a kept draft from a reloaded value.
   */
  field: string | RegExp;
  /** It needs no press the second time. */
  comesOpen?: true;
}

/**
 * Each key completes the test's title, and each entry is one run. Add an editor here to have its
 * draft checked in the same way.
 */
const EDITORS: Record<string, Editor> = {
  "an approval": {
    async find(page) {
      const [one] = await page.ask<ApprovalRecord[]>("GET /approvals");
      const changes: [string, object] = [`PATCH /approvals/${one!.id}`, { remind_on: "2026-05-01" }];
      return { address: `/ungating?record=${one!.id}`, via: "Edit", changes };
    },
    field: /^Seller Central link/,
  },
  "a workflow": {
    // The request is a PUT, so it sends the rest of the record back along with the one flipped
    // switch. The name goes back as it was, because the name is the field under test.
    async find(page) {
      const [{ id, name, ...rest }] = (await page.ask<Workflow[]>("GET /repricer/workflows")) as [Workflow];
      return {
        address: "/repricer/workflows",
        via: name,
        changes: [`PUT /repricer/workflows/${id}`, { ...rest, name, enabled: !rest.enabled }],
      };
    },
    field: "Name",
  },
  "the buying criteria": {
    // Only `min_roi` differs from the stored settings, while the text is typed into the minimum
    // profit field. There is no `via`, because the form is on the page itself.
    async find(page) {
      const stored = await page.ask<SourcingSettings>("GET /settings/sourcing");
      return { address: "/settings", changes: ["PUT /settings/sourcing", { ...stored, min_roi: "0.77" }] };
    },
    field: /^Minimum profit/,
  },
  "notes on a tracked seller": {
    async find(page) {
      const [one] = await page.ask<TrackedSeller[]>("GET /keepa/competitors");
      return {
        address: `/competitors/${one!.id}`,
        changes: [`PATCH /keepa/competitors/${one!.id}`, { tags: ["new"] }],
      };
    },
    field: /^Research notes/,
  },
  "a tracked seller's alert settings": {
    // The same page and the same change as for the research notes, but another form on it, whose
    // draft has to survive separately.
    async find(page) {
      const [one] = await page.ask<TrackedSeller[]>("GET /keepa/competitors");
      return {
        address: `/competitors/${one!.id}`,
        changes: [`PATCH /keepa/competitors/${one!.id}`, { tags: ["new"] }],
      };
    },
    field: "Notifications per day",
  },
  "a list of sellers to add": {
    // Nothing stored is being edited here, so there is no colleague's change to make.
    find: async () => ({ address: "/competitors", via: "Add sellers in bulk" }),
    field: "Paste sellers",
    comesOpen: true,
  },
  "a seller search with its filters": {
    find: async () => ({ address: "/sellers", via: "Filters" }),
    field: "Min rating %",
    comesOpen: true,
  },
};

test.each(Object.entries(EDITORS))(
  "%s comes back after the session's end, whatever a colleague changed meanwhile",
  async (_, editor) => {
    // Starts on a page apart from the editors, because `find` needs an open page to send its
    // requests through.
    const page = await openPage("/settings/about");
    const { address, via, changes } = await editor.find(page);
    await page.go(address);
    if (via) await press(page, via);
    await page.user.type(field(editor.field), "7");
    await page.settled();
    // Reads the value back instead of expecting "7", because typing adds to what the field already
    // holds. A stored 12 would become 127.
    const typed = field(editor.field).value;
    // The change comes after the typing and before the new sign-in, so the editor reopens on a
    // record that is newer than the draft.
    if (changes) await page.ask(...changes);
    await signInAgain(page);
    if (via && !editor.comesOpen) await press(page, via);
    expect(field(editor.field).value).toBe(typed);
  },
);

test("the notes of one approval never come up in another, and don't replace a colleague's newer ones unseen", async () => {
  const page = await openPage("/settings/about");
  const [one, other] = (await page.ask<ApprovalRecord[]>("GET /approvals")) as [
    ApprovalRecord,
    ApprovalRecord,
  ];
  // Both approvals start with the same notes. A draft that leaked from one into the other would
  // therefore show as "Old, mine" instead of "Old".
  for (const { id } of [one, other]) await page.ask(`PATCH /approvals/${id}`, { notes: "Old" });
  // Goes to another page first, so that each call leaves the previous editor and opens the
  // record's editor afresh.
  const notes = async ({ id }: ApprovalRecord) => {
    await page.go("/settings/about");
    await page.go(`/ungating?record=${id}`);
    await press(page, "Edit");
    return screen.getByLabelText<HTMLTextAreaElement>(/^Notes/, { selector: "textarea" });
  };
  await page.user.type(await notes(one), ", mine");
  await signInAgain(page);
  // The draft was based on "Old", so from here on it is out of date compared with the stored
  // notes.
  await page.ask(`PATCH /approvals/${one.id}`, { notes: "Theirs" });
  expect((await notes(other)).value).toBe("Old");
  await press(page, "Cancel");
  expect((await notes(one)).value).toBe("Old, mine");
  // Saving must not overwrite the newer notes. The form shows "Theirs" next to the draft, and the
  // request below confirms that the service still holds it.
  await press(page, "Save changes");
  screen.getByText("Theirs", { selector: "[data-slot=form-field] *" });
  expect((await page.ask<ApprovalRecord[]>("GET /approvals")).find(({ id }) => id === one.id)?.notes).toBe(
    "Theirs",
  );
});
