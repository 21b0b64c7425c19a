/*
 * Tests the ungating page as a user sees it, against a simulated service. Most tests create their
 * records through the service, open the page with one record selected, then act through visible
 * labels and check the screen, the requests or the toasts. Held responses show what happens while
 * a save is running, and injected faults show what happens when one fails. Time moves only when a
 * test advances it or waits, so a step after a click often needs a short advance first.
 */
import { screen, within } from "@testing-library/react";
import { expect, test } from "vitest";
import type { ApprovalInput, ApprovalRecord } from "#core/api/records/eligibility.ts";
import { listUnsavedWork } from "#core/session/leaving.ts";
import { type OpenPage, openPage, type PageOptions } from "#testing/open-page.tsx";

/** Opens a workspace that only has records for these brands, and selects the last record. */
async function openWithRecords(records: Omit<ApprovalInput, "scope">[], options?: PageOptions) {
  const page = await openPage("/ungating", {
    workspace: "setup",
    // The records are created one after another, so their order is fixed. They are created as
    // owner because the page itself may be opened as a viewer, who can't add any.
    async beforeRender({ callService }) {
      for (const record of records)
        await callService("POST /approvals", { scope: "brand", ...record }, { role: "owner" });
    },
    ...options,
  });
  // The last record is the one whose details are open. With an empty list nothing is clicked, and
  // the page shows its empty state.
  const last = records.at(-1);
  if (last) await clickButton(page, last.scope_value);
  return page;
}

/**
 * The name has to match the whole accessible name, and the query throws if no button or several
 * buttons match. The short advance lets the effects of the click arrive.
 */
async function clickButton(page: OpenPage, name: string) {
  await page.user.click(screen.getByRole("button", { name }));
  await page.advanceTime(50);
}

const getFieldValue = (label: RegExp) => screen.getByLabelText<HTMLInputElement>(label).value;
/**
 * Has no checklist, so the service fills in the recommended steps. Tests that use it count on
 * there being 5.
 */
const ORU = { scope_value: "Oru" };

// The clock stands at 23:00 local time on March 11. A count based on UTC or on elapsed hours would
// go wrong so close to midnight.
test("warns about dates in the user's time zone, and filters count the whole list", async () => {
  // These lie -1, 0, 1, 30 and 31 days away, on both sides of each limit of the 30-day warning.
  const expiries = ["2026-03-10", "2026-03-11", "2026-03-12", "2026-04-10", "2026-04-11"];
  const page = await openWithRecords(
    expiries.map((expires_on, n) => ({ scope_value: `Brand ${n}`, expires_on })),
    { now: new Date(2026, 2, 11, 23).toISOString() },
  );
  // The fourth column is "Expires". The page lists the newest record first, so the texts are
  // reversed to match `expiries`.
  const getExpiryTexts = () =>
    [...document.querySelectorAll("tbody td:nth-child(4)")].map((cell) => cell.textContent).reverse();
  expect(getExpiryTexts()).toEqual([
    "Expires Mar 10, 2026 (passed)",
    "Expires Mar 11, 2026 (in 0 days)",
    "Expires Mar 12, 2026 (in 1 day)",
    "Expires Apr 10, 2026 (in 30 days)",
    "Expires Apr 11, 2026",
  ]);
  // The 3 in the button's name counts March 11, March 12 and April 10. Brand 4, 31 days away,
  // drops out of the table but stays open beside it, and there is no next row to go to from a
  // record that isn't listed.
  await clickButton(page, "Expiring in 30 days 3");
  expect(getExpiryTexts()).toHaveLength(3);
  screen.getByLabelText("Approval: Brand 4");
  expect(screen.queryByLabelText("Next row")).toBeNull();
});

test("checks a step immediately, and unchecks it if it can't be saved", async () => {
  const page = await openWithRecords([ORU]);
  const [first, second] = screen.getAllByRole("checkbox");
  // Holding the response keeps the save unfinished, so "1 of 5" below can only come from the page
  // itself.
  const saving = page.holdResponse("PATCH /approvals/*");
  await page.user.click(first!);
  await page.waitUntilSettled();
  screen.getByText("1 of 5");
  // The box is marked with `aria-disabled` and keeps the focus, so a keyboard user doesn't lose
  // their place during the save.
  expect([document.activeElement, first?.getAttribute("aria-disabled")]).toEqual([first, "true"]);
  // This click falls within the save and has to be ignored, hence the single request counted after
  // the release.
  await page.user.click(second!);
  await saving.release();
  expect(page.getRequests("PATCH /approvals/*")).toHaveLength(1);

  // From here on the service refuses the change. The second step would make it "2 of 5", so "1 of
  // 5" proves that the tick was taken back.
  page.control.fault({ path: "/approvals*", status: 409, body: { detail: "Not now" } });
  await page.user.click(second!);
  await page.advanceTime(50);
  screen.getByText("1 of 5");
  expect(page.getToasts()).toEqual(["Not now"]);
});

test("validates a new record, and adds the recommended steps", async () => {
  const page = await openWithRecords([]);
  await clickButton(page, "Track your first approval");
  await page.user.selectOptions(screen.getByLabelText("Scope"), "ASIN");
  // Nine characters once the space is trimmed, so it is refused. The "1" typed later makes ten,
  // and the request carries it trimmed and in capitals.
  await page.user.type(screen.getByLabelText("ASIN"), " b0sb00000");
  await clickButton(page, "Add approval");
  screen.getByText("An ASIN is 10 characters, like B0XXXXXXXX");
  await clickButton(page, "Cancel");
  // Cancelling a form with changes asks first. Staying keeps the typed text, which the next line
  // adds to.
  await clickButton(page, "Keep editing");
  await page.user.type(screen.getByLabelText("ASIN"), "1");
  await clickButton(page, "Add approval");
  // A null checklist leaves the steps to the service, which adds the 5 seen below.
  expect(page.getRequests("POST /approvals")).toMatchObject([
    { body: { scope_value: "B0SB000001", approval_link: null, checklist: null } },
  ]);
  screen.getByText("0 of 5");
  expect(screen.queryByRole("dialog")).toBeNull();
});

test("locks the fields during a save, which doesn't affect the next form if it takes long", async () => {
  const page = await openWithRecords([{ ...ORU, checklist: [{ label: "Ask", done: false }] }]);
  await clickButton(page, "Edit approval for Oru");
  await clickButton(page, "Remove step 1");
  // The save stays unfinished while the user types, cancels and opens another form, so its late
  // answer arrives when a different form is showing.
  const saving = page.holdResponse("PATCH /approvals/*");
  await clickButton(page, "Save changes");
  await page.user.type(screen.getByLabelText(/^Notes/), "Too late");
  expect(getFieldValue(/^Notes/)).toBe("");
  await clickButton(page, "Cancel");

  await clickButton(page, "Track an approval");
  await page.user.type(screen.getByLabelText("Brand name"), "Next");
  await saving.release();
  await page.advanceTime(50);
  expect(getFieldValue(/^Brand name/)).toBe("Next");
  expect(page.getToasts()).toEqual(["Approval updated"]);
  // Removing every step saves an empty list, which has to stay empty. Null would mean something
  // else: for a new record it brings in the recommended steps.
  expect(await page.callService<ApprovalRecord[]>("/approvals")).toMatchObject([{ checklist: [] }]);
});

test("warns about a document that isn't uploaded yet, and clears the form after the upload", async () => {
  const page = await openWithRecords([ORU]);
  await page.user.upload(screen.getByLabelText(/^Drop an invoice/), new File(["%PDF"], "letter.pdf"));
  // A chosen file counts as unsaved work until it is uploaded.
  expect(listUnsavedWork()).toEqual(["this document"]);
  await page.user.selectOptions(screen.getByLabelText("Document type"), "loa");
  await page.user.type(screen.getByLabelText(/^Supplier/), "Alder");
  await page.user.type(screen.getByLabelText(/^Expires on/), "2026-03-01");
  const uploading = page.holdResponse("POST /approvals/*/documents");
  await clickButton(page, "Upload document");
  // Typed during the upload, this must not survive in the cleared form.
  await page.user.type(screen.getByLabelText(/^Supplier/), " II");
  await uploading.release();
  await page.advanceTime(50);
  expect([page.getToasts(), listUnsavedWork()]).toEqual([["Uploaded letter.pdf"], []]);
  // The document type is kept for the next upload, while the supplier and the expiry date are
  // emptied.
  expect([/^Document type/, /^Supplier/, /^Expires on/].map(getFieldValue)).toEqual(["loa", "", ""]);
  screen.getByText("Expired Mar 1, 2026");
  await clickButton(page, "Download letter.pdf");
  expect(page.files).toMatchObject([{ name: "letter.pdf" }]);
});

test("keeps the dialog open if a record can't be deleted, and closes the panel once it is", async () => {
  const page = await openWithRecords([{ scope_value: "Other" }, ORU]);
  // Fails just the first deletion, so the second press of the same button in the still open dialog
  // succeeds.
  page.control.fault({ path: "/approvals/*", method: "DELETE", status: 500, times: 1 });
  await clickButton(page, "Delete approval for Oru");
  await clickButton(page, "Delete record");
  within(screen.getByRole("dialog")).getByText("Delete the brand approval for “Oru”?");
  await clickButton(page, "Delete record");
  expect(screen.queryByText(/Oru/)).toBeNull();
});

test("a viewer can't change anything", async () => {
  await openWithRecords([ORU], { role: "viewer" });
  screen.getByText("Viewers can read this record; an analyst, admin or owner can change it.");
  expect(screen.queryByText(/^(Track an approval|Edit|Delete|Add a document)$/)).toBeNull();
  expect(screen.getAllByRole<HTMLButtonElement>("checkbox").every((box) => box.disabled)).toBe(true);
});

// Each row gives the buttons to press before ticking a step and those to press afterwards. Next to
// the list a tick is saved at once; in the editor it waits for "Save changes".
test.each([
  ["next to the list", [], []],
  ["in the editor", ["Edit approval for Oru"], ["Save changes"]],
])(
  "checking a step %s keeps a colleague's changes to the checklist",
  async (_, openingButtons, savingButtons) => {
    // Builds steps from their done flags: `createSteps(false, true)` gives "Step 0" not done and
    // "Step 1" done.
    const createSteps = (...done: boolean[]) => done.map((done, place) => ({ label: `Step ${place}`, done }));
    const page = await openPage("/ungating", {
      workspace: "setup",
      beforeRender: ({ callService }) =>
        callService("POST /approvals", {
          scope: "brand",
          scope_value: "Oru",
          checklist: createSteps(false, false),
        }),
    });
    const fetchRecord = async () => (await page.callService<ApprovalRecord[]>("GET /approvals"))[0]!;
    for (const name of ["Oru", ...openingButtons]) await page.press(name);
    // Plays the colleague, who ticks Step 1 and adds Step 2 after the page has loaded its copy
    // with two open steps.
    await page.callService(`PATCH /approvals/${(await fetchRecord()).id}`, {
      checklist: createSteps(false, true, false),
    });
    await page.user.click(screen.getAllByRole("checkbox")[0]!);
    for (const name of savingButtons) await page.press(name);
    // The result has the user's tick on Step 0 and both of the colleague's changes. Sending the
    // page's old list with one tick would have saved (true, false) and lost them.
    expect((await fetchRecord()).checklist).toEqual(createSteps(true, true, false));
  },
);

test("shows scopes and states that this version doesn't know", async () => {
  const page = await openPage("/ungating", {
    async beforeRender({ control, callService }) {
      const [record] = await callService<object[]>("/approvals");
      // Replaces the list's response with a real record whose scope and state are unknown. The
      // page has to label the scope from its raw value and still open the record.
      control.fault({
        path: "/approvals",
        status: 200,
        body: [{ ...record, scope: "sub_brand", state: "x" }],
      });
    },
  });
  await page.user.click(page.main.getByText("Sub brand"));
  await screen.findByText(/^Sub brand approval/);
});
