import { screen, within } from "@testing-library/react";
import { expect, test } from "vitest";
import type { ApprovalInput, ApprovalRecord } from "#core/api/records/eligibility.ts";
import { listUnsavedWork } from "#core/session/leaving.ts";
import { type Opening, type OpenPage, openPage } from "#testing/open-page.tsx";

/** Opens a workspace that only has records for these brands, and selects the last record. */
async function openWith(records: Omit<ApprovalInput, "scope">[], opening?: Opening) {
  const page = await openPage("/ungating", {
    workspace: "setup",
    async before({ ask }) {
      for (const record of records)
        await ask("POST /approvals", { scope: "brand", ...record }, { role: "owner" });
    },
    ...opening,
  });
  const last = records.at(-1);
  if (last) await press(page, last.scope_value);
  return page;
}

async function press(page: OpenPage, name: string) {
  await page.user.click(screen.getByRole("button", { name }));
  await page.pass(50);
}

const typedIn = (label: RegExp) => screen.getByLabelText<HTMLInputElement>(label).value;
const ORU = { scope_value: "Oru" };

test("warns about dates in the user's time zone, and filters count the whole list", async () => {
  const expiries = ["2026-03-10", "2026-03-11", "2026-03-12", "2026-04-10", "2026-04-11"];
  const page = await openWith(
    expiries.map((expires_on, n) => ({ scope_value: `Brand ${n}`, expires_on })),
    { now: new Date(2026, 2, 11, 23).toISOString() },
  );
  const column = () =>
    [...document.querySelectorAll("tbody td:nth-child(4)")].map((cell) => cell.textContent).reverse();
  expect(column()).toEqual([
    "Expires Mar 10, 2026 (passed)",
    "Expires Mar 11, 2026 (in 0 days)",
    "Expires Mar 12, 2026 (in 1 day)",
    "Expires Apr 10, 2026 (in 30 days)",
    "Expires Apr 11, 2026",
  ]);
  await press(page, "Expiring in 30 days 3");
  expect(column()).toHaveLength(3);
  screen.getByLabelText("Approval: Brand 4");
  expect(screen.queryByLabelText("Next row")).toBeNull();
});

test("checks a step immediately, and unchecks it if it can't be saved", async () => {
  const page = await openWith([ORU]);
  const [first, second] = screen.getAllByRole("checkbox");
  const saving = page.hold("PATCH /approvals/*");
  await page.user.click(first!);
  await page.settled();
  screen.getByText("1 of 5");
  expect([document.activeElement, first?.getAttribute("aria-disabled")]).toEqual([first, "true"]);
  await page.user.click(second!);
  await saving.release();
  expect(page.sent("PATCH /approvals/*")).toHaveLength(1);

  page.control.fault({ path: "/approvals*", status: 409, body: { detail: "Not now" } });
  await page.user.click(second!);
  await page.pass(50);
  screen.getByText("1 of 5");
  expect(page.toasts()).toEqual(["Not now"]);
});

test("validates a new record, and adds the recommended steps", async () => {
  const page = await openWith([]);
  await press(page, "Track your first approval");
  await page.user.selectOptions(screen.getByLabelText("Scope"), "ASIN");
  await page.user.type(screen.getByLabelText("ASIN"), " b0sb00000");
  await press(page, "Add approval");
  screen.getByText("An ASIN is 10 characters, like B0XXXXXXXX");
  await press(page, "Cancel");
  await press(page, "Keep editing");
  await page.user.type(screen.getByLabelText("ASIN"), "1");
  await press(page, "Add approval");
  expect(page.sent("POST /approvals")).toMatchObject([
    { body: { scope_value: "B0SB000001", approval_link: null, checklist: null } },
  ]);
  screen.getByText("0 of 5");
  expect(screen.queryByRole("dialog")).toBeNull();
});

test("locks the fields during a save, which doesn't affect the next form if it takes long", async () => {
  const page = await openWith([{ ...ORU, checklist: [{ label: "Ask", done: false }] }]);
  await press(page, "Edit approval for Oru");
  await press(page, "Remove step 1");
  const saving = page.hold("PATCH /approvals/*");
  await press(page, "Save changes");
  await page.user.type(screen.getByLabelText(/^Notes/), "Too late");
  expect(typedIn(/^Notes/)).toBe("");
  await press(page, "Cancel");

  await press(page, "Track an approval");
  await page.user.type(screen.getByLabelText("Brand name"), "Next");
  await saving.release();
  await page.pass(50);
  expect(typedIn(/^Brand name/)).toBe("Next");
  expect(page.toasts()).toEqual(["Approval updated"]);
  expect(await page.ask<ApprovalRecord[]>("/approvals")).toMatchObject([{ checklist: [] }]);
});

test("warns about a document that isn't uploaded yet, and clears the form after the upload", async () => {
  const page = await openWith([ORU]);
  await page.user.upload(screen.getByLabelText(/^Drop an invoice/), new File(["%PDF"], "letter.pdf"));
  expect(listUnsavedWork()).toEqual(["this document"]);
  await page.user.selectOptions(screen.getByLabelText("Document type"), "loa");
  await page.user.type(screen.getByLabelText(/^Supplier/), "Alder");
  await page.user.type(screen.getByLabelText(/^Expires on/), "2026-03-01");
  const uploading = page.hold("POST /approvals/*/documents");
  await press(page, "Upload document");
  await page.user.type(screen.getByLabelText(/^Supplier/), " II");
  await uploading.release();
  await page.pass(50);
  expect([page.toasts(), listUnsavedWork()]).toEqual([["Uploaded letter.pdf"], []]);
  expect([/^Document type/, /^Supplier/, /^Expires on/].map(typedIn)).toEqual(["loa", "", ""]);
  screen.getByText("Expired Mar 1, 2026");
  await press(page, "Download letter.pdf");
  expect(page.files).toMatchObject([{ name: "letter.pdf" }]);
});

test("keeps the dialog open if a record can't be deleted, and closes the panel once it is", async () => {
  const page = await openWith([{ scope_value: "Other" }, ORU]);
  page.control.fault({ path: "/approvals/*", method: "DELETE", status: 500, times: 1 });
  await press(page, "Delete approval for Oru");
  await press(page, "Delete record");
  within(screen.getByRole("dialog")).getByText("Delete the brand approval for “Oru”?");
  await press(page, "Delete record");
  expect(screen.queryByText(/Oru/)).toBeNull();
});

test("a viewer can't change anything", async () => {
  await openWith([ORU], { role: "viewer" });
  screen.getByText("Viewers can read this record; an analyst, admin or owner can change it.");
  expect(screen.queryByText(/^(Track an approval|Edit|Delete|Add a document)$/)).toBeNull();
  expect(screen.getAllByRole<HTMLButtonElement>("checkbox").every((box) => box.disabled)).toBe(true);
});

test.each([
  ["next to the list", [], []],
  ["in the editor", ["Edit approval for Oru"], ["Save changes"]],
])("checking a step %s keeps a colleague's changes to the checklist", async (_, opens, saves) => {
  const steps = (...done: boolean[]) => done.map((done, place) => ({ label: `Step ${place}`, done }));
  const page = await openPage("/ungating", {
    workspace: "setup",
    before: ({ ask }) =>
      ask("POST /approvals", { scope: "brand", scope_value: "Oru", checklist: steps(false, false) }),
  });
  const read = async () => (await page.ask<ApprovalRecord[]>("GET /approvals"))[0]!;
  for (const name of ["Oru", ...opens]) await page.press(name);
  await page.ask(`PATCH /approvals/${(await read()).id}`, { checklist: steps(false, true, false) });
  await page.user.click(screen.getAllByRole("checkbox")[0]!);
  for (const name of saves) await page.press(name);
  expect((await read()).checklist).toEqual(steps(true, true, false));
});

test("shows scopes and states that this version doesn't know", async () => {
  const page = await openPage("/ungating", {
    async before({ control, ask }) {
      const [record] = await ask<object[]>("/approvals");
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
