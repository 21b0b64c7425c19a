/*
 * Checks that a press acts only on the version of a record that the user has seen. Two tables
 * describe the cases: how to find a record, what a colleague changes, what to press and which
 * request must stay back. In the first, the page hasn't read the colleague's change when the press
 * comes. In the second, it has, but behind an open question. The test between them covers the
 * opposite risk, that the user's own save is taken for someone else's.
 */
import { act, screen, within } from "@testing-library/react";
import { expect, test } from "vitest";
import type { InventoryOverview } from "#core/api/records/inventory.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";

interface Stored {
  id: string;
  [field: string]: unknown;
}

/**
 * One case in which the press comes before the page has read the change. The colleague's call must
 * leave the SKU or name alone, because the row is found by it again afterwards.
 */
interface Press {
  address: string;
  read(page: OpenPage): Promise<Stored>;
  colleague(record: Stored): [call: string, change: object];
  /** What is pressed in the record's row, or in what that opened; the last sends. */
  presses: [role: string, name: string | RegExp][];
  /**
   * The request that the presses lead to, with a star in place of the id. Its count decides the
   * test.
   */
  sends: string;
}

/**
 * Makes a reader that returns the first record meeting the condition, or simply the first if there
 * is none. It accepts a plain array as well as an object with items. Without a match the result is
 * undefined, whatever the type says.
 */
const listed =
  (path: string, isMeant: (record: Stored) => unknown = () => true) =>
  async (page: OpenPage) => {
    const answer = await page.ask<Stored[] | { items: Stored[] }>(`GET ${path}`);
    return (Array.isArray(answer) ? answer : answer.items).find(isMeant)!;
  };

const draft = {
  address: "/listings?tab=submissions",
  read: listed("/listings/submissions?status=draft"),
  // Sends the stored payload back with another price, so the draft differs in that one value.
  colleague: ({ id, payload }: Stored): [string, object] => [
    `PUT /listings/drafts/${id}`,
    { ...(payload as object), price: "99.00" },
  ],
};

const workflow = {
  address: "/repricer/workflows",
  read: listed("/repricer/workflows"),
  colleague: (record: Stored): [string, object] => [
    `PUT /repricer/workflows/${record.id}`,
    { ...record, actions: [{ type: "disable" }] },
  ],
};

const PRESSES: Record<string, Press> = {
  "submitting a draft": {
    ...draft,
    presses: [["button", "Submit"]],
    sends: "POST /listings/submissions/*/submit",
  },
  "deleting a draft": {
    ...draft,
    presses: [
      ["button", "Delete draft"],
      ["button", "Delete draft"],
    ],
    sends: "DELETE /listings/submissions/*",
  },
  "deleting a workflow": {
    ...workflow,
    presses: [
      ["button", /^Delete/],
      ["button", "Delete workflow"],
    ],
    sends: "DELETE /repricer/workflows/*",
  },
  "deleting a SKU format": {
    address: "/settings/sku-formats",
    read: listed("/listings/sku-templates"),
    colleague: (record) => [`PUT /listings/sku-templates/${record.id}`, { ...record, pattern: "T-{SEQ}" }],
    presses: [
      ["button", "Delete"],
      ["button", /^Delete ./],
    ],
    sends: "DELETE /listings/sku-templates/*",
  },
  "making a strategy the default": {
    address: "/repricer/strategies",
    read: listed("/repricer/strategies?channel=amazon", ({ is_default }) => !is_default),
    // Changes one value inside the configuration and sends the rest back as it was read.
    colleague: ({ id, name, description, config }) => [
      `PATCH /repricer/strategies/${id}`,
      { name, description, config: { ...(config as object), kind: "maven" } },
    ],
    presses: [
      ["button", /^More actions/],
      ["menuitem", "Make default"],
    ],
    sends: "POST /repricer/strategies/*/make-default",
  },
  "deleting a strategy": {
    address: "/repricer/strategies",
    // Here the colleague doesn't touch the strategy but puts another listing on it. Deleting it
    // would then affect a listing that the user never saw there.
    async read(page) {
      const strategy = await listed(
        "/repricer/strategies?channel=amazon",
        ({ is_default }) => !is_default,
      )(page);
      // A listing already on this strategy wouldn't do, because assigning it again would change
      // nothing.
      const isOnOther = ({ strategy_name }: Stored) => strategy_name !== strategy.name;
      const listing = await listed("/repricer/dashboard?channel=amazon", isOnOther)(page);
      // The listing's id travels with the record, since the colleague's call receives nothing
      // else.
      return { ...strategy, listing: listing.settings_id };
    },
    colleague: ({ id, listing }) => [`PATCH /repricer/listings/${listing}`, { strategy_id: id }],
    presses: [
      ["button", /^More actions/],
      ["menuitem", "Delete…"],
      ["button", "Delete strategy"],
    ],
    sends: "DELETE /repricer/strategies/*",
  },
  "running a workflow": {
    ...workflow,
    presses: [["button", "Run now"]],
    sends: "POST /repricer/workflows/*/run",
  },
  "turning a workflow on": {
    ...workflow,
    read: listed("/repricer/workflows", ({ enabled }) => !enabled),
    presses: [["switch", / on$/]],
    sends: "PUT /repricer/workflows/*",
  },
  "turning a campaign on": {
    address: "/reviews",
    read: listed("/reviews/campaigns", ({ active }) => !active),
    colleague: (record) => [`PATCH /reviews/campaigns/${record.id}`, { delay_days: 30 }],
    presses: [["switch", / on$/]],
    sends: "POST /reviews/campaigns/*/activate",
  },
};

/**
 * Finds the row by the SKU, or by the name if there is none. The selector keeps to cells and list
 * items of the main area, so the same text in a heading or a dialog isn't taken. Of several
 * matches, the first counts.
 */
const rowOf = ({ sku, name }: Stored) =>
  screen
    .getAllByText(`${sku ?? name}`, { selector: "main :is(td, li) *" })[0]!
    .closest<HTMLElement>("tr, li")!;

test.each(Object.entries(PRESSES))(
  "%s is sent only for what was on screen: what a colleague changed is shown first",
  async (_, { address, read, colleague, presses, sends }) => {
    const page = await openPage(address);
    const record = await read(page);
    async function press(): Promise<number> {
      for (const [role, name] of presses) {
        // Stops once the request is out. In the second round, a dialog left open may send it at
        // the first step, and the deleted record's row could no longer be found for the next.
        if (page.sent(sends).length > 0) break;
        // An open menu comes first, then a dialog of either kind, and otherwise the record's own
        // row. This lets one list of presses lead from the row through a menu to the question.
        const asked = screen.queryByRole("menu") ?? document.querySelector<HTMLElement>("[role$=dialog]");
        // Looks without insisting: a control that isn't there gives null and its step is skipped.
        const control = within(asked ?? rowOf(record)).queryByRole(role, { name });
        // After a refusal the question may still stand.
        if (control) await page.user.click(control);
        await page.settled();
      }
      return page.sent(sends).length;
    }
    // The change goes to the service without telling the page, so the row still shows the older
    // version.
    await page.ask(...colleague(record));
    expect(await press()).toBe(0);
    expect(page.toasts().at(-1)).toMatch(/^This has changed since it was shown/);
    // The count covers both rounds, so 1 means that the refused press sent nothing and the
    // repeated one sent exactly one request.
    expect(await press()).toBe(1);
  },
);

// The user's own save also makes the listed version outdated. Pressing again right away must not
// be refused as if a colleague had made the change.
test("what was just saved can be pressed before the list has been read anew", async () => {
  const page = await openPage("/repricer/workflows");
  const { name } = await workflow.read(page);
  const press = async (inside: HTMLElement, button: string) => {
    await page.user.click(within(inside).getByRole("button", { name: button }));
    await page.settled();
  };
  // Only the name is used to find the row. The empty id is there for the type.
  await press(rowOf({ id: "", name }), "Edit");
  await press(screen.getByRole("dialog"), "Add an action");
  const save = page.hold("PUT /repricer/workflows/*");
  await press(screen.getByRole("dialog"), "Save workflow");
  // Set before the save is released, so that the reading that may follow it is caught. It is never
  // let go, so the next press can't depend on a fresh list.
  page.hold("GET /repricer/workflows");
  await save.release();
  await press(rowOf({ id: "", name }), "Run now");
  expect(page.sent("POST /repricer/workflows/*/run")).toHaveLength(1);
});

/**
 * One case in which the change arrives while the user is being asked to confirm.
 */
interface Question {
  address: string;
  read(page: OpenPage): Promise<Stored>;
  /** Buttons and entries of menus, down to the question. */
  asks(record: Stored): (string | RegExp)[];
  colleague(record: Stored): [call: string, change: object];
  confirms: string;
  sends: string;
}

const QUESTIONS: Record<string, Question> = {
  "an approval": {
    address: "/ungating",
    read: listed("/approvals"),
    asks: ({ scope_value }) => [`${scope_value}`, `Delete approval for ${scope_value}`],
    colleague: ({ id }) => [`PATCH /approvals/${id}`, { notes: "Theirs" }],
    confirms: "Delete record",
    sends: "DELETE /approvals/*",
  },
  "a watchlist": {
    address: "/watchlists",
    read: listed("/watchlists"),
    asks: ({ name }) => [`Delete watchlist ${name}`],
    // Adds an item and leaves the watchlist's own fields alone. What it contains has to count as a
    // change too.
    colleague: ({ id }) => [`POST /watchlists/${id}/items`, { asin: "B0SB000099", note: "Theirs" }],
    confirms: "Delete",
    sends: "DELETE /watchlists/*",
  },
  "a bundle": {
    address: "/inventory/bundles",
    // Bundles are a part of the overview and don't come as a list of their own, so the general
    // reader can't fetch them.
    read: async (page) => (await page.ask<InventoryOverview>("GET /inventory/overview")).bundles[0]! as never,
    asks: ({ bundle_sku }) => [`Delete ${bundle_sku}`],
    colleague: ({ id, bundle_sku, components }) => [
      `PUT /inventory/bundles/${id}`,
      { bundle_sku, components, title: "Theirs" },
    ],
    confirms: "Delete",
    sends: "DELETE /inventory/bundles/*",
  },
  "a draft shipment": {
    address: "/shipments",
    read: async (page) => (await page.ask<{ plans: Stored[] }>("GET /shipments?q=Weekend")).plans[0]!,
    asks: ({ name }) => [`${name}`, "More shipment actions", "Delete draft"],
    // The change is made to the boxes through their own call, not to the fields of the shipment.
    colleague: ({ id }) => [`PUT /shipments/${id}/boxes`, { boxes: [], expected_revision: 1 }],
    confirms: "Delete the draft",
    sends: "DELETE /shipments/*",
  },
  "a tracked seller": {
    address: "/competitors?tab=sellers",
    read: listed("/keepa/competitors"),
    // The menu is named after the display name, or after the other name where that is null.
    asks: ({ display_name, keepa_name }) => [
      `More actions for ${display_name ?? keepa_name}`,
      "Stop tracking…",
    ],
    colleague: ({ id }) => [`PATCH /keepa/competitors/${id}`, { notes: "Theirs" }],
    confirms: "Stop tracking",
    sends: "POST /keepa/competitors/bulk",
  },
  "a lead": {
    address: "/leads",
    read: listed("/leads"),
    asks: ({ title }) => [`Actions for ${title}`, "Edit lead", "Delete"],
    colleague: ({ id }) => [`PATCH /leads/${id}/fields`, { notes: "Theirs" }],
    confirms: "Delete lead",
    sends: "DELETE /leads/*",
  },
};

test.each(Object.entries(QUESTIONS))(
  "%s doesn't go with what a colleague wrote while the question stood open",
  async (_, { address, read, asks, colleague, confirms, sends }) => {
    const page = await openPage(address);
    const record = await read(page);
    async function press(name: string | RegExp) {
      // Roles are searched in this order, so an entry of an open menu wins over a button with the
      // same name. Where no role fits, the plain text is clicked.
      const buttons = ["menuitem", "button", "link", "row"].flatMap((role) =>
        screen.queryAllByRole(role, { name }),
      );
      await page.user.click(buttons[0] ?? screen.getAllByText(name)[0]!);
      await page.settled();
    }
    // Stops short of confirming: after the last of these, the question is open.
    for (const name of asks(record)) await press(name);
    await page.ask(...colleague(record));
    // Makes the page read the change while the question stands. The data behind it is now current,
    // so comparing that with the service would find no difference. The press has to be judged by
    // what was shown when the question opened.
    await act(() => page.cache.invalidateQueries());
    await page.settled();
    await press(confirms);
    expect(page.sent(sends)).toEqual([]);
    // Exactly one message, so neither the reading nor the opening of the question may add another.
    expect(page.toasts()).toEqual([expect.stringMatching(/^This has changed since it was shown/)]);
    // The question must close as well, so that a second press can't confirm it without a new look
    // at the record.
    expect(screen.queryByRole("button", { name: confirms })).toBeNull();
  },
);
