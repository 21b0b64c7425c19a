/** What somebody typed is still there, or was asked about, whichever way they left it. */
import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import type { ApprovalRecord } from "#core/api/records/eligibility.ts";
import type { ListingList } from "#core/api/records/listings.ts";
import type { RepricerDashboard } from "#core/api/records/repricer.ts";
import type { Workflow } from "#core/api/records/repricer-workflows.ts";
import type { TrackedSeller } from "#core/api/records/seller-tracking.ts";
import type { ShipmentList } from "#core/api/records/shipments.ts";
import type { LeadListPage, SourcingSettings } from "#core/api/records/sourcing.ts";
import { keepFewSkus } from "#testing/keep-few-skus.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";
import { signInAgain } from "#testing/sign-in-again.ts";

type Texts = HTMLInputElement | HTMLTextAreaElement;
/**
 * Finds the visible text field with a label. Hidden fields with the same label are skipped, and
 * with none visible the result is undefined, which the tests use to see that an editor is closed.
 */
const field = (label: string | RegExp) =>
  screen
    .queryAllByLabelText<Texts>(label, { selector: "input:not([type=checkbox], [type=file]), textarea" })
    .find((element) => element.checkVisibility());

async function press(page: OpenPage, name: string | RegExp) {
  // Matches in a dialog come first, so a button there wins over the same text on the page behind
  // it. With no match at all, the click gets undefined and the test fails.
  const inDialog = screen.queryAllByText(name, { selector: "[role=dialog] *" });
  const onPage = screen.queryAllByText(name, { selector: "main *" });
  await page.user.click([...inDialog, ...onPage][0]!);
  // A closing dialog gives the focus back a moment later.
  await page.pass(50);
}

/**
 * One place where something can be typed. Without via, the field is expected as soon as the
 * address is open. An address that contains a record's id is a function, because the id is only
 * known once the page can ask the API.
 */
interface Editor {
  address: string | ((page: OpenPage) => Promise<string>);
  /** What is pressed to open it. */
  via?: (string | RegExp)[];
  field: string | RegExp;
  /** Closing it drops what was typed, and so does leaving with "always". */
  drops?: "closed" | "always";
  /** A colleague's change of another field. */
  meanwhile?: (page: OpenPage) => Promise<unknown>;
}

const approval = async (page: OpenPage, at = 0) => (await page.ask<ApprovalRecord[]>("GET /approvals"))[at]!;
const seller = async (page: OpenPage) => (await page.ask<TrackedSeller[]>("GET /keepa/competitors"))[0]!;
/**
 * The two seller editors below don't type into the tags, so this changes the stored record without
 * touching their fields. It picks the same first seller as sellerPage, or the change would miss
 * the record on screen.
 */
const changeSeller = async (page: OpenPage) =>
  page.ask(`PATCH /keepa/competitors/${(await seller(page)).id}`, { tags: ["new"] });
const approvalPage = async (page: OpenPage, at = 0) => `/ungating?record=${(await approval(page, at)).id}`;
const sellerPage = async (page: OpenPage) => `/competitors/${(await seller(page)).id}`;
const leadPage = async (page: OpenPage, at = 0) =>
  `/leads?lead=${(await page.ask<LeadListPage>("GET /leads")).items[at]!.id}`;
const listingPage = async (page: OpenPage) =>
  `/listings?listing=${(await page.ask<ListingList>("GET /listings")).items[0]!.id}`;
const skuPage = async (page: OpenPage) => `/inventory?sku=${await keepFewSkus(page)}`;
const repricerPage = async (page: OpenPage) => {
  const { items } = await page.ask<RepricerDashboard>("GET /repricer/dashboard");
  return `/repricer/listings/${items.find(({ mode }) => mode !== "manual")!.settings_id}`;
};
const planPage = async (page: OpenPage) =>
  `/shipments/${(await page.ask<ShipmentList>("GET /shipments?q=Best sellers")).plans[0]!.id}`;

const EDITORS: Record<string, Editor> = {
  "an approval": {
    address: approvalPage,
    via: ["Edit"],
    field: /^Seller Central link/,
    meanwhile: async (page) =>
      page.ask(`PATCH /approvals/${(await approval(page)).id}`, { remind_on: "2026-05-01" }),
  },
  "a document of an approval": { address: approvalPage, field: /^Supplier/ },
  "a workflow": {
    address: "/repricer/workflows",
    via: ["Clear aged stock"],
    field: "Name",
    async meanwhile(page) {
      // PUT gets the whole workflow, so the stored values are sent back with only enabled changed.
      // The id goes into the path and is left out of the body.
      const [{ id, ...stored }] = (await page.ask<Workflow[]>("GET /repricer/workflows")) as [Workflow];
      await page.ask(`PUT /repricer/workflows/${id}`, { ...stored, enabled: false });
    },
  },
  "a strategy": { address: "/repricer/strategies", via: ["New strategy"], field: "Name" },
  "a listing's limits": { address: repricerPage, via: ["Settings"], field: "Min price" },
  "a fixed price": { address: repricerPage, via: ["Settings"], field: "Price" },
  "a pasted CSV": { address: "/repricer", via: ["Bulk edit CSV"], field: "Or paste it", drops: "closed" },
  "a ship-from address": {
    address: planPage,
    via: [/^Type another|^Add the address|^Change$/],
    field: "City",
  },
  "notes on a tracked seller": { address: sellerPage, field: "Research notes", meanwhile: changeSeller },
  "a tracked seller's alert settings": {
    address: sellerPage,
    via: ["Alert settings"],
    field: "Notifications per day",
    meanwhile: changeSeller,
  },
  "a list of sellers": {
    address: "/competitors",
    via: ["Add sellers in bulk"],
    field: "Paste sellers",
    drops: "closed",
  },
  "a list of ASINs": {
    address: "/ungating/batches",
    via: ["Check a list of ASINs"],
    field: "ASINs",
    drops: "closed",
  },
  "the buying criteria": {
    address: "/settings",
    field: /^Minimum profit/,
    async meanwhile(page) {
      // Only min_roi differs from what is stored, so the colleague's write leaves the minimum
      // profit, which the test types into, as it was.
      const stored = await page.ask<SourcingSettings>("GET /settings/sourcing");
      await page.ask("PUT /settings/sourcing", { ...stored, min_roi: "0.77" });
    },
  },
  "one's name": { address: "/settings/account", field: /name/i },
  "an invitation": { address: "/settings/workspace", field: "Invite by email" },
  "the low-stock threshold": { address: "/settings/notifications", field: "Low-stock threshold" },
  "a SKU's source": { address: skuPage, via: ["Sourcing"], field: /^Store or supplier/ },
  "a buy cost": { address: skuPage, via: ["Buy costs"], field: "Units" },
  "the restock defaults": { address: "/inventory/restock", via: ["Plan settings"], field: /^Lead time/ },
  "a listing's new price": { address: listingPage, field: "Price" },
  "a lead's cost that can't be read": { address: leadPage, field: /^Your cost per unit/ },
  "a shipment's units that can't be read": { address: planPage, field: /^Units of/, drops: "closed" },
  "an alert rule": { address: "/alerts", via: ["New rule"], field: "Rule name" },
  "the seller activity alert": {
    address: "/alerts",
    via: ["New rule", /^Seller activity$/],
    field: "Seller ID or link",
  },
  "a product's note": { address: "/research/B0SB000001?tab=notes", field: "Note" },
  "a saved entry's notes": { address: "/saved", via: [/^(Add|Edit) notes$/], field: "Notes" },
  "a product for a watchlist": { address: "/watchlists", field: "ASIN" },
  "a new watchlist": { address: "/watchlists", field: "New watchlist name" },
  "a keyword list": { address: "/market?tab=keywords", via: ["New list"], field: "Name" },
  "a folder": { address: "/saved", via: ["New folder"], field: "Name", drops: "closed" },
  "a bundle": { address: "/inventory/bundles", via: [/^New bundle/], field: /^Name/, drops: "always" },
  "a review campaign": {
    address: "/reviews?tab=campaigns",
    via: ["New campaign"],
    field: "Name",
    drops: "always",
  },
  "a new offer": { address: "/listings/new", field: /SKU/, drops: "always" },
};

// Takes each editor through the ways to leave it: Escape, another page, and a new sign-in after a
// colleague's change. A row's drops exempts it from the first or from the first two, but nothing
// is exempt from the sign-in.
test.each(Object.entries(EDITORS))(
  "leaving asks about %s, and the end of the session doesn't cost it",
  async (_, editor) => {
    const { drops, meanwhile } = editor;
    const page = await openPage("/settings/about");
    await page.go(typeof editor.address === "string" ? editor.address : await editor.address(page));
    const open = async () => {
      // The field is looked up once, before the loop, so either all the buttons are pressed or
      // none. For the seller activity alert that is New rule and then Seller activity. After the
      // sign-in, the same call works whether the editor came back open or closed.
      for (const name of field(editor.field) ? [] : (editor.via ?? [])) await press(page, name);
      return field(editor.field)!;
    };
    await page.user.type(await open(), "7,");
    await page.settled();
    // Read the value back instead of expecting "7,", because typing adds to what the field already
    // holds: a stored "Old" would give "Old7,".
    const typed = field(editor.field)!.value;
    const keep = () => press(page, "Keep editing");

    // Escape may leave the editor open or bring up the question. Both are fine, as long as the
    // text is unchanged afterwards.
    if (!drops) {
      await page.user.keyboard("{Escape}");
      await page.settled();
      if (screen.queryByRole("button", { name: "Keep editing" })) await keep();
      expect(field(editor.field)?.value).toBe(typed);
    }
    // Editors with "closed" take part here too, since only closing them may lose the text, not a
    // move to another page.
    if (drops !== "always") {
      await page.go("/settings/about");
      await screen.findByText(/^You have unsaved changes to /);
      await keep();
    }
    // The change comes after the editor was loaded and before the sign-in, so the text must come
    // back although the stored record is no longer the one it was started from.
    await meanwhile?.(page);
    await signInAgain(page);
    await page.pass(3000);
    // What is kept out of sight is told of.
    const told = page.toasts().join().includes("You have unsaved changes to");
    // Exactly one of two things must hold: the field shows the text again, or a toast says that
    // there are unsaved changes. A toast beside the visible text fails as much as silence about
    // hidden text.
    if (drops !== "always") expect(told).toBe(field(editor.field)?.value !== typed);
    // Reopening must bring the text back for every row, also for those with "always".
    expect((await open()).value).toBe(typed);
  },
);

test.each<
  [what: string, address: (page: OpenPage) => Promise<string>, label: string | RegExp, other: string]
>([
  ["a lead's unreadable cost", leadPage, /^Your cost per unit/, "Close"],
  ["unreadable units of a shipment", planPage, /^Units of/, "Continue to packing"],
  ["a listing's new price", listingPage, "Price", "Submissions"],
  ["a product for a watchlist", async () => "/watchlists", "ASIN", "Waiting for a better price"],
])("a look at something else on the page asks about %s", async (_, address, label, other) => {
  const page = await openPage("/settings/about");
  await page.go(await address(page));
  await page.user.type(field(label)!, "7,");
  await press(page, other);
  await screen.findByText(/^You have unsaved changes to /);
  await press(page, "Keep editing");
  expect(field(label)?.value).toMatch(/7,$/);
});

test("the next lead and another keyword list wait for an answer about what was typed", async () => {
  const page = await openPage("/settings/about");
  await page.go(await leadPage(page));
  const COST = /^Your cost per unit/;
  await page.user.clear(field(COST)!);
  await page.user.type(field(COST)!, "$12.50");
  await page.user.keyboard("{Alt>}{ArrowDown}{/Alt}");
  await screen.findByText(/^You have unsaved changes to this lead/);
  await press(page, "Keep editing");
  expect(field(COST)?.value).toBe("$12.50");

  // The cost is still unsaved after "Keep editing", so going to another page asks again. "Leave
  // without saving" drops it and lets the move go on to the keyword lists.
  await page.go("/market?tab=keywords");
  await press(page, "Leave without saving");
  await page.settled();
  await press(page, "New list");
  await page.user.type(field("Name")!, "Mine");
  await page.user.click(screen.getAllByRole("button", { name: /^Edit/ })[0]!);
  await screen.findByText(/^You have unsaved changes to this keyword list/);
  await press(page, "Keep editing");
  expect(field("Name")?.value).toBe("Mine");
});

test("closing a SKU's details asks about what was typed there, and leaves the page's own work guarded", async () => {
  const page = await openPage("/settings/about");
  await keepFewSkus(page);
  await page.go("/inventory/restock");
  await press(page, "Plan settings");
  await page.user.type(field(/^Lead time/)!, "7");
  await press(page, "All products");
  await page.user.click(screen.getAllByRole("button", { name: /^Show details for/ })[0]!);
  await press(page, "Buy costs");
  await page.user.type(field("Units")!, "7");
  await page.go("/settings/about");
  // Both pieces of work are named in one question, the page's defaults first and the SKU opened
  // from it second.
  await screen.findByText(/^You have unsaved changes to your restock defaults and this SKU\. /);
  await press(page, "Keep editing");
  await page.user.keyboard("{Escape}");
  await screen.findByText(/^You have unsaved changes to this SKU\. /);
  await press(page, "Leave without saving");
  expect(field("Units")).toBeUndefined();
  await page.go("/settings/about");
  // Dropping the SKU's text must not drop the guard of the page: the defaults are still unsaved
  // and are now named alone.
  await screen.findByText(/^You have unsaved changes to your restock defaults\. /);
});

test("a link within the page asks before it takes a listing's new price along", async () => {
  const page = await openPage("/listings");
  const [one, other] = (await page.ask<ListingList>("GET /listings")).items;
  await page.go(`/listings?listing=${one!.id}`);
  await page.user.type(field("Price")!, "7");
  // Only the query changes, so the path stays the same while the listing would be replaced. "Keep
  // editing" has to leave the first listing with its typed price.
  await page.go(`/listings?listing=${other!.id}`);
  await screen.findByText(/^You have unsaved changes to this listing's price\. /);
  await press(page, "Keep editing");
  expect(field("Price")?.value).toMatch(/7$/);
  await page.go("/listings");
  await press(page, "Leave without saving");
  expect([page.address(), field("Price")]).toEqual(["/listings", undefined]);
});

test.each<[what: string, address: (page: OpenPage, at: number) => Promise<string>, label: RegExp]>([
  ["approval", approvalPage, /^Supplier/],
  ["lead", leadPage, /^Your cost per unit/],
])("a link to another %s opens it, and asks first about what is being typed", async (_, address, label) => {
  const page = await openPage("/settings/about");
  const [one, other] = [await address(page, 0), await address(page, 1)];
  // Visit the second record first to learn its header, which must be shown again once the link has
  // been followed at the end.
  await page.go(other);
  const shown = () => document.querySelector("[data-slot=inspector-header]")?.textContent;
  const wanted = shown();
  await page.go(one);
  await page.user.type(field(label)!, "7,");
  await page.settled();
  await page.go(other);
  await screen.findByText(/^You have unsaved changes to /);
  expect(field(label)?.value).toMatch(/7,$/);
  await press(page, "Leave without saving");
  expect(shown()).toBe(wanted);
});

test("a seller search comes back with its filters open, as they count in the next paid search", async () => {
  const page = await openPage("/sellers");
  await press(page, "Filters");
  await page.user.type(field("Min rating %")!, "90");
  await page.settled();
  await signInAgain(page);
  // "Filters" isn't pressed again. As field skips hidden inputs, a closed filter panel would give
  // undefined here, so this checks the open panel and its value together.
  expect(field("Min rating %")?.value).toBe("90");
});

test("the notes of one approval never come up in another, and don't replace a colleague's newer ones unseen", async () => {
  const page = await openPage("/settings/about");
  const [one, other] = (await page.ask<ApprovalRecord[]>("GET /approvals")) as [
    ApprovalRecord,
    ApprovalRecord,
  ];
  for (const { id } of [one, other]) await page.ask(`PATCH /approvals/${id}`, { notes: "Old" });
  const notes = async ({ id }: ApprovalRecord) => {
    // Go through another page, so that the approval is opened anew each time and not switched to
    // from the one before.
    await page.go("/settings/about");
    await page.go(`/ungating?record=${id}`);
    await press(page, "Edit");
    return screen.getByLabelText<HTMLTextAreaElement>(/^Notes/, { selector: "textarea" });
  };
  await page.user.type(await notes(one), ", mine");
  await signInAgain(page);
  // The draft was begun on "Old", and now the stored notes are "Theirs", so the later save meets a
  // value that the person typing hasn't seen.
  await page.ask(`PATCH /approvals/${one.id}`, { notes: "Theirs" });
  expect((await notes(other)).value).toBe("Old");
  await press(page, "Cancel");
  expect((await notes(one)).value).toBe("Old, mine");
  await press(page, "Save changes");
  // getByText throws when nothing matches, so this is a check in itself: the newer notes are shown
  // in the form. The request after it confirms that the save left them stored.
  screen.getByText("Theirs", { selector: "[data-slot=form-field] *" });
  expect((await page.ask<ApprovalRecord[]>("GET /approvals")).find(({ id }) => id === one.id)?.notes).toBe(
    "Theirs",
  );
});
