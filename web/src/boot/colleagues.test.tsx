/*
 * Checks that saving an editor keeps what somebody else has stored in the same record in the
 * meantime. A table describes each form as data: where it is, how to read its record, how to open
 * it, a change from elsewhere and the text to type. Two tests run over the whole table through
 * openEditor, which opens the form and gives the page the means to type and save. Changes from
 * elsewhere go through page.ask, past the form, so that the form's own copy is out of date. The
 * remaining tests cover cases with steps of their own.
 */
import { fireEvent, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import type { InventoryOverview } from "#core/api/records/inventory.ts";
import type { SourcingSettings } from "#core/api/records/sourcing.ts";
import { ASK_AGAIN_MS } from "#core/session/recovery.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";

interface Stored {
  id: string;
  [field: string]: unknown;
}

/**
 * The colleague's change and the typed text must concern different fields. Otherwise, the two
 * couldn't both survive, and the first test would be impossible to pass.
 */
interface Editor {
  address: string;
  /**
   * Reads the stored record, both for the state at the start and for the checks after a save.
   */
  read(page: OpenPage): Promise<object>;
  /** The buttons that open the editor. */
  opens?(record: Stored): (string | RegExp)[];
  /**
   * Names the call and the fields that it changes. With takesParts, the first test sends just
   * these fields; without it, the whole record with these fields laid over it.
   */
  colleague(record: Stored): [call: string, change: object];
  takesParts?: boolean;
  /** Its save is switched off while the field holds what was read last. */
  waitsForRead?: boolean;
  /**
   * The stored value can differ in type from the text, as with the text "33" and the number 33.
   */
  types: [label: string | RegExp, text: string, stored: object];
  saves: string;
}

/**
 * Takes the first record of a list, so the test data must contain at least one.
 */
const first = (path: string) => async (page: OpenPage) => (await page.ask<object[]>(`GET ${path}`))[0]!;
const inventory = (page: OpenPage) => page.ask<InventoryOverview>("GET /inventory/overview");

/**
 * Each key completes the names of the tests, as in "an edit of a bundle outlasts a failed save".
 */
const EDITORS: Record<string, Editor> = {
  "an approval": {
    address: "/ungating",
    read: first("/approvals"),
    opens: ({ scope_value }) => [`${scope_value}`, `Edit approval for ${scope_value}`],
    colleague: ({ id }) => [
      `PATCH /approvals/${id}`,
      { approval_link: "https://sellercentral.amazon.com/a" },
    ],
    takesParts: true,
    types: [/^Notes/, "Mine", { notes: "Mine" }],
    saves: "Save changes",
  },
  "a keyword list": {
    address: "/market?tab=keywords",
    read: first("/keywords/lists"),
    opens: ({ name }) => [`Edit ${name}`],
    colleague: ({ id }) => [`PUT /keywords/lists/${id}`, { keywords: ["theirs"] }],
    types: [/^Name/, "Mine", { name: "Mine" }],
    saves: "Save list",
  },
  "a bundle": {
    address: "/inventory/bundles",
    read: async (page) => (await inventory(page)).bundles[0]!,
    opens: ({ bundle_sku }) => [`Edit ${bundle_sku}`],
    colleague: ({ id }) => [`PUT /inventory/bundles/${id}`, { title: "Theirs" }],
    types: ["Bundle SKU", "MINE", { bundle_sku: "MINE" }],
    saves: "Save bundle",
  },
  "the restock plan": {
    address: "/inventory/restock",
    read: async (page) => (await inventory(page)).preferences!,
    colleague: () => ["PUT /inventory/preferences", { target_days: 77 }],
    waitsForRead: true,
    types: [/^Lead time/, "33", { lead_days: 33 }],
    saves: "Save plan settings",
  },
  "a strategy": {
    address: "/repricer/strategies",
    // Keeps only these four fields, so that the whole record which the first test sends back
    // carries nothing else from the answer.
    async read(page) {
      const { id, name, description, config } = (await first("/repricer/strategies")(page)) as Stored;
      return { id, name, description, config };
    },
    opens: () => ["Edit"],
    colleague: ({ id }) => [`PATCH /repricer/strategies/${id}`, { description: "Theirs" }],
    types: ["Name", "Mine", { name: "Mine" }],
    saves: "Save strategy",
  },
  "a workflow": {
    address: "/repricer/workflows",
    read: first("/repricer/workflows"),
    opens: () => ["Edit"],
    // Negating the stored value makes this a real change whatever the data holds. With a fixed
    // value, the check could pass although nothing had changed.
    colleague: ({ id, enabled }) => [`PUT /repricer/workflows/${id}`, { enabled: !enabled }],
    types: ["Name", "Mine", { name: "Mine" }],
    saves: "Save workflow",
  },
  "a review campaign": {
    address: "/reviews",
    read: first("/reviews/campaigns"),
    opens: ({ name }) => [`Edit ${name}`],
    colleague: ({ id }) => [`PATCH /reviews/campaigns/${id}`, { exclude_skus: ["THEIRS"] }],
    takesParts: true,
    types: [/^Name/, "Mine", { name: "Mine" }],
    saves: "Save changes",
  },
  "an alert rule": {
    address: "/alerts",
    read: first("/alerts/rules"),
    opens: ({ name }) => [`Edit rule ${name}`],
    colleague: ({ id }) => [`PATCH /alerts/rules/${id}`, { threshold: 3 }],
    takesParts: true,
    types: ["Rule name", "Mine", { name: "Mine" }],
    saves: "Save changes",
  },
  "a folder": {
    address: "/saved",
    read: first("/workspaces"),
    // Needs two presses: the folder itself, then its edit button. The pattern also fits a label
    // with more text around the name.
    opens: ({ name }) => [new RegExp(String(name)), "Edit"],
    colleague: ({ id }) => [`PATCH /workspaces/${id}`, { description: "Theirs" }],
    takesParts: true,
    types: ["Name", "Mine", { name: "Mine" }],
    saves: "Save",
  },
  "a SKU format": {
    address: "/settings/sku-formats",
    read: first("/listings/sku-templates"),
    opens: () => ["Edit"],
    colleague: ({ id }) => [`PUT /listings/sku-templates/${id}`, { pattern: "T-{SEQ}" }],
    types: [/^Name/, "Mine", { name: "Mine" }],
    saves: "Save changes",
  },
  "the label printer": {
    address: "/shipments",
    read: (page) => page.ask("GET /shipments/label-settings"),
    opens: () => [/settings/i],
    colleague: ({ auto_print }) => ["PUT /shipments/label-settings", { auto_print: !auto_print }],
    types: ["Condition", "Mine", { condition: "Mine" }],
    saves: "Save settings",
  },
  "the notification choices": {
    address: "/settings/notifications",
    read: async (page) => (await page.ask<{ preferences: object }>("GET /me/notifications")).preferences,
    colleague: ({ desktop_enabled }) => ["PUT /me/notifications", { desktop_enabled: !desktop_enabled }],
    waitsForRead: true,
    types: ["Low-stock threshold", "17", { low_stock_units: 17 }],
    saves: "Save",
  },
};

/**
 * Reads the record before it opens the form, because the names of the buttons can depend on the
 * record.
 */
async function openEditor({ address, read, opens, types: [label], saves }: Editor) {
  const page = await openPage(address);
  // Settings may come without an id. The default only fills that gap, since a real id overwrites
  // it.
  const record = { id: "", ...(await read(page)) };
  for (const name of opens?.(record) ?? []) await page.press(name);
  // Looks the field up again at each use, because a render may have replaced the element.
  const field = () => screen.getByLabelText<HTMLInputElement>(label, { selector: "input, textarea" });
  // The opening value is read once, before a test types, so it stays the original.
  return Object.assign(page, {
    record,
    opening: field().value,
    type: (value: string) => fireEvent.change(field(), { target: { value } }),
    save: () => page.press(saves),
  });
}

test.each(Object.entries(EDITORS))(
  "an edit of %s outlasts a failed save, and leaves what was changed elsewhere meanwhile",
  async (_, editor) => {
    const { read, colleague, takesParts } = editor;
    const [, text, mine] = editor.types;
    const page = await openEditor(editor);
    page.type(text);
    // Makes every call fail, so the first save can't be stored. It has to be cleared before the
    // colleague's call, which would fail too.
    page.control.fault({ path: "/*", status: 503 });
    await page.save();
    page.control.clearFaults();

    const [call, theirs] = colleague(page.record);
    // For the bundle, this sends the fields as read at the start with the title "Theirs", so the
    // SKU is still the old one. The id becomes undefined, which JSON leaves out.
    await page.ask(call, takesParts ? theirs : { ...page.record, id: undefined, ...theirs });
    // Nothing is typed again: the editor must still hold the text from before the failure.
    await page.save();
    expect(await read(page)).toMatchObject({ ...mine, ...theirs });
  },
);

test.each(Object.entries(EDITORS))(
  "an edit of %s whose answer was lost can be taken back",
  async (_, editor) => {
    const [, text, mine] = editor.types;
    const page = await openEditor(editor);
    // Nobody else changes anything here. Only the name of the call is used, because the editor
    // saves through the same one.
    const [call] = editor.colleague(page.record);
    const save = page.hold(call);
    page.type(text);
    await page.save();
    // The change is stored while its answer is still held back, so the save has worked without the
    // editor knowing.
    await expect.poll(() => editor.read(page)).toMatchObject(mine);
    // No read tells the editor of it either.
    page.control.fault({ path: "/*", status: 503 });
    await save.lose();

    page.control.clearFaults();
    // These forms can't save a value equal to the last one read, and the opening value is just
    // that. After this time, a new read has to bring the typed value, such as 33, so that going
    // back counts as a change.
    if (editor.waitsForRead) await page.pass(ASK_AGAIN_MS);
    page.type(page.opening);
    await page.save();
    // Picks the original values of the edited fields: with a typed name, only the name from the
    // start remains.
    const old = Object.entries(page.record).filter(([name]) => name in mine);
    await expect.poll(() => editor.read(page)).toMatchObject(Object.fromEntries(old));
  },
);

test("after a colleague has deleted a bundle, saving it fails and its editor stays open", async () => {
  const editor = EDITORS["a bundle"]!;
  const page = await openEditor(editor);
  page.type("MINE");
  // Deletes the record while the editor is open with unsaved text.
  await page.ask(`DELETE /inventory/bundles/${page.record.id}`);
  await page.save();
  expect(page.toasts()).toHaveLength(1);
  expect(screen.getByLabelText<HTMLInputElement>("Bundle SKU").value).toBe("MINE");
});

test.each([
  ["beside the list", [], []],
  ["in the editor", ["Edit approval for Oru"], ["Save changes"]],
])("a tick %s of approvals leaves a colleague's tick and their new step", async (_, opens, saves) => {
  // For example, steps(false, true) gives "Step 0" undone and "Step 1" done.
  const steps = (...done: boolean[]) => done.map((done, place) => ({ label: `Step ${place}`, done }));
  const page = await openPage("/ungating", {
    workspace: "setup",
    before: ({ ask }) =>
      ask("POST /approvals", { scope: "brand", scope_value: "Oru", checklist: steps(false, false) }),
  });
  const read = async () => (await page.ask<Stored[]>("GET /approvals"))[0]!;
  for (const name of ["Oru", ...opens]) await page.press(name);
  // The colleague ticks "Step 1" and adds "Step 2", while the page was opened with two undone
  // steps.
  await page.ask(`PATCH /approvals/${(await read()).id}`, { checklist: steps(false, true, false) });
  await page.user.click(screen.getAllByRole("checkbox")[0]!);
  for (const name of saves) await page.press(name);
  // Storing the page's old list with its own tick would give steps(true, false), and lose both of
  // the colleague's changes.
  expect((await read()).checklist).toEqual(steps(true, true, false));
});

test("formula columns of the sheets that two people add at once are both kept", async () => {
  const page = await openPage("/settings/sheets");
  await page.press(/^Add a formula column/);
  fireEvent.change(screen.getByLabelText("Formula 1 header"), { target: { value: "Mine" } });
  fireEvent.change(screen.getByLabelText("Formula 1"), { target: { value: "=L{row}" } });
  const theirs = { header: "Theirs", template: "=K{row}" };
  const stored = await page.ask<SourcingSettings>("GET /settings/sourcing");
  // Spreads the stored settings, so that the colleague's call changes nothing but the formulas.
  await page.ask("PUT /settings/sourcing", { ...stored, sheets_formulas: [theirs] });
  await page.press(/^Save/);
  const { sheets_formulas } = await page.ask<SourcingSettings>("GET /settings/sourcing");
  // The colleague's formula comes first, because it was stored first.
  expect(sheets_formulas).toEqual([theirs, { header: "Mine", template: "=L{row}" }]);
});
