/*
 * Checks that a press acts only on what its user has seen. For each entry in `PRESSES` the page is
 * opened, the record is changed behind its back through `page.ask`, and the same presses are made
 * twice: the first time nothing may go out and a toast says why, the second time exactly one
 * request does. The last test is the counterpart, where the change is the user's own and must not
 * stand in the way.
 */
import { screen, within } from "@testing-library/react";
import { expect, test } from "vitest";
import { type OpenPage, openPage } from "#testing/open-page.tsx";

interface Stored {
  id: string;
  [field: string]: unknown;
}

interface Press {
  address: string;
  read(page: OpenPage): Promise<Stored>;
  /**
   * The call has to change something that matters to the press, or the first press would rightly
   * be sent.
   */
  colleague(record: Stored): [call: string, change: object];
  /** What is pressed in the record's row, or in what that opened; the last sends. */
  presses: [role: string, name: string | RegExp][];
  sends: string;
}

/**
 * Takes the first record that `isMeant` accepts, from an answer that is either a bare array or an
 * object with `items`.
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
  colleague: ({ id, payload }: Stored): [string, object] => [
    `PUT /listings/drafts/${id}`,
    { ...(payload as object), price: "2.49" },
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
    colleague: (record) => [
      `PATCH /repricer/strategies/${record.id}`,
      { ...record, config: { ...(record.config as object), kind: "maven" } },
    ],
    presses: [
      ["button", /^More actions/],
      ["menuitem", "Make default"],
    ],
    sends: "POST /repricer/strategies/*/make-default",
  },
  "deleting a strategy": {
    address: "/repricer/strategies",
    // Here the strategy itself stays as it is. The colleague puts one more listing on it, so a
    // listing is sought that is on another strategy; otherwise the call would change nothing.
    async read(page) {
      const strategy = await listed(
        "/repricer/strategies?channel=amazon",
        ({ is_default }) => !is_default,
      )(page);
      const isOnOther = ({ strategy_name }: Stored) => strategy_name !== strategy.name;
      const listing = await listed("/repricer/dashboard?channel=amazon", isOnOther)(page);
      return { ...strategy, listing: listing.settings_id };
    },
    // `listing` isn't a field of the strategy: `read` added it to carry the id over to this call.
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
    colleague: (record) => [`PATCH /reviews/campaigns/${record.id}`, { ...record, delay_days: 30 }],
    presses: [["switch", / on$/]],
    sends: "POST /reviews/campaigns/*/activate",
  },
};

/**
 * Finds the text inside a cell or list item of the page and climbs to its row. A record without a
 * `sku` is sought by its `name`, and the first match counts.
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
    // Gives the number of requests sent since the page was opened, not just by these presses.
    async function press(): Promise<number> {
      for (const [role, name] of presses) {
        // If the dialog is still open from the refusal, "Delete draft" as the first press already
        // sends; the second would press once more.
        if (page.sent(sends).length > 0) break;
        // An open menu or dialog goes before the row, as its buttons can bear the same names. The
        // selector's ending takes in `alertdialog`, too.
        const asked = screen.queryByRole("menu") ?? document.querySelector<HTMLElement>("[role$=dialog]");
        const control = within(asked ?? rowOf(record)).queryByRole(role, { name });
        // After a refusal the question may still stand.
        if (control) await page.user.click(control);
        await page.settled();
      }
      return page.sent(sends).length;
    }
    // `page.sent` has to leave this call out: for "turning a workflow on" it is a PUT to the same
    // path as the one counted.
    await page.ask(...colleague(record));
    expect(await press()).toBe(0);
    expect(page.toasts().at(-1)).toMatch(/^This has changed since it was shown/);
    expect(await press()).toBe(1);
  },
);

test("what was just saved can be pressed before the list has been read anew", async () => {
  const page = await openPage("/repricer/workflows");
  const { name } = await workflow.read(page);
  const press = async (inside: HTMLElement, button: string) => {
    await page.user.click(within(inside).getByRole("button", { name: button }));
    await page.settled();
  };
  // `rowOf` doesn't read the id; it is given only because `Stored` asks for one.
  await press(rowOf({ id: "", name }), "Edit");
  await press(screen.getByRole("dialog"), "Add an action");
  const save = page.hold("PUT /repricer/workflows/*");
  await press(screen.getByRole("dialog"), "Save workflow");
  // Held only now, as the page needed its first list to open. It is never released, so after the
  // save the row can't rest on a list read anew.
  page.hold("GET /repricer/workflows");
  await save.release();
  await press(rowOf({ id: "", name }), "Run now");
  // If the user's own save counted as a change by somebody else, this press would be refused and
  // the number would be 0.
  expect(page.sent("POST /repricer/workflows/*/run")).toHaveLength(1);
});
