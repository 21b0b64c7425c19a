/** The most common forms, for tests of behavior that all forms share. */
import { fireEvent, screen } from "@testing-library/react";
import type { ApprovalRecord } from "#core/api/records/eligibility.ts";
import type { InventoryOverview } from "#core/api/records/inventory.ts";
import type { ListingList } from "#core/api/records/listings.ts";
import type { RepricerDashboard } from "#core/api/records/repricer.ts";
import type { TrackedSeller } from "#core/api/records/seller-tracking.ts";
import type { ShipmentList } from "#core/api/records/shipments.ts";
import type { LeadListPage } from "#core/api/records/sourcing.ts";
import { hideMostSkus } from "./hide-most-skus.ts";
import { type OpenPage, openPage } from "./open-page.tsx";

type Name = string | RegExp;

/**
 * Describes how a test reaches one form: go to `address`, click the `openButtons` in order, then
 * find `field` by its label. An address or a list of buttons that depends on stored data is a
 * function, called once the application is open. `openButtons` can be left out if the field shows
 * without a click, and `saveButton` if no test calls `save` for the form.
 */
interface CommonForm {
  address: string | ((page: OpenPage) => Promise<string>);
  /** The buttons that open the form, by their text or label. */
  openButtons?: Name[] | ((page: OpenPage) => Promise<Name[]>);
  /** The field to type into. */
  field: Name;
  /** The button that saves the form. */
  saveButton?: Name;
}

/** Returns the first record of a list. */
export async function fetchFirstRecord<Listed>(
  page: Pick<OpenPage, "callService">,
  path: string,
): Promise<Listed> {
  // The endpoint must answer with a bare array. Lists inside an object, such as the `items` of the
  // leads, need their own lookup.
  const records = await page.callService<Listed[]>(`GET ${path}`);
  return records[0]!;
}

/** Returns the label of the button that edits the first record of a list. */
async function getEditLabel(page: OpenPage, path: string, namePrefix = ""): Promise<string> {
  const { name } = await fetchFirstRecord<{ name: string }>(page, path);
  // With the prefix "rule " and a first record named "Low stock", this gives "Edit rule Low
  // stock".
  return `Edit ${namePrefix}${name}`;
}

/**
 * Asks the service at the time of the call, so the address fits records that a test has just
 * added. `index` counts in the order of the response, and an index past its end throws when `id`
 * is read.
 */
export const getApprovalAddress = async (page: OpenPage, index = 0) =>
  `/ungating?record=${(await page.callService<ApprovalRecord[]>("GET /approvals"))[index]!.id}`;
export const getLeadAddress = async (page: OpenPage, index = 0) =>
  `/leads?lead=${(await page.callService<LeadListPage>("GET /leads")).items[index]!.id}`;
export const getListingAddress = async (page: OpenPage) =>
  `/listings?listing=${(await page.callService<ListingList>("GET /listings")).items[0]!.id}`;
/**
 * Takes the first plan that the service returns for this search, not the first plan overall.
 */
export const getPlanAddress = async (page: OpenPage) =>
  `/shipments/${(await page.callService<ShipmentList>("GET /shipments?q=Best sellers")).plans[0]!.id}`;
const getSellerAddress = async (page: OpenPage) =>
  `/competitors/${(await fetchFirstRecord<TrackedSeller>(page, "/keepa/competitors")).id}`;
/**
 * This also changes the stored data: `hideMostSkus` hides most rows and returns the SKU of the
 * first row, which stays visible.
 */
const getSkuAddress = async (page: OpenPage) => `/inventory?sku=${await hideMostSkus(page)}`;
const getRepricerAddress = async (page: OpenPage) => {
  // Picks the first listing that isn't in manual mode. If there is none, reading `settings_id`
  // throws.
  const { items } = await page.callService<RepricerDashboard>("GET /repricer/dashboard");
  return `/repricer/listings/${items.find(({ mode }) => mode !== "manual")!.settings_id}`;
};

/**
 * Returns its argument unchanged and matters only for the types: the entries are checked as
 * `CommonForm`, while the keys stay literal, so `FormName` is a union of these names and not just
 * `string`.
 */
const defineForms = <Names extends string>(forms: Record<Names, CommonForm>) => forms;

/**
 * Forms can share an address and buttons and differ only in the field, such as a repriced
 * listing's limits and its fixed price. The order of the buttons counts: the seller activity alert
 * first needs "New rule", and then the choice of its type.
 */
export const FORMS = defineForms({
  "an approval": {
    address: getApprovalAddress,
    openButtons: ["Edit"],
    field: /^Seller Central link/,
    saveButton: "Save changes",
  },
  "a document of an approval": { address: getApprovalAddress, field: /^Supplier/ },
  "a workflow": {
    address: "/repricer/workflows",
    openButtons: ["Edit"],
    field: "Name",
    saveButton: "Save workflow",
  },
  "a strategy": {
    address: "/repricer/strategies",
    openButtons: ["Edit"],
    field: "Name",
    saveButton: "Save strategy",
  },
  "a new strategy": { address: "/repricer/strategies", openButtons: ["New strategy"], field: "Name" },
  "a listing's limits": { address: getRepricerAddress, openButtons: ["Settings"], field: "Min price" },
  "a fixed price": { address: getRepricerAddress, openButtons: ["Settings"], field: "Price" },
  "notes on a repriced listing": {
    address: getRepricerAddress,
    openButtons: ["Settings"],
    field: /^Notes/,
    saveButton: "Save note",
  },
  "a pasted CSV": { address: "/repricer", openButtons: ["Bulk edit CSV"], field: "Or paste it" },
  "a ship-from address": {
    address: getPlanAddress,
    openButtons: [/^Type another|^Add the address|^Change$/],
    field: "City",
  },
  "notes on a tracked seller": { address: getSellerAddress, field: "Research notes", saveButton: "Save" },
  "a tracked seller's alert settings": {
    address: getSellerAddress,
    openButtons: ["Alert settings"],
    field: "Notifications per day",
  },
  "a list of sellers": {
    address: "/competitors",
    openButtons: ["Add sellers in bulk"],
    field: "Paste sellers",
  },
  "a list of ASINs": { address: "/ungating/batches", openButtons: ["Check a list of ASINs"], field: "ASINs" },
  "the buying criteria": { address: "/settings", field: /^Minimum profit/, saveButton: "Save changes" },
  "one's name": { address: "/settings/account", field: /name/i },
  "an invitation": { address: "/settings/workspace", field: "Invite by email" },
  "the notification choices": {
    address: "/settings/notifications",
    field: "Low-stock threshold",
    saveButton: "Save",
  },
  "a SKU's source": {
    address: getSkuAddress,
    openButtons: ["Sourcing"],
    field: /^Store or supplier/,
    saveButton: "Save sourcing",
  },
  "a buy cost": {
    address: getSkuAddress,
    openButtons: ["Buy costs"],
    field: "Units",
    saveButton: "Add buy cost",
  },
  "the restock defaults": {
    address: "/inventory/restock",
    openButtons: ["Plan settings"],
    field: /^Lead time/,
    saveButton: "Save plan settings",
  },
  "a listing's new price": { address: getListingAddress, field: "Price" },
  "a lead's cost that can't be read": { address: getLeadAddress, field: /^Your cost per unit/ },
  "a shipment's units that can't be read": { address: getPlanAddress, field: /^Units of/ },
  "the label printer": {
    address: "/shipments",
    openButtons: [/settings/i],
    field: "Condition",
    saveButton: "Save settings",
  },
  "an alert rule": {
    address: "/alerts",
    // The label contains the rule's name, so it must come from the stored data.
    openButtons: async (page) => [await getEditLabel(page, "/alerts/rules", "rule ")],
    field: "Rule name",
    saveButton: "Save changes",
  },
  "a new alert rule": { address: "/alerts", openButtons: ["New rule"], field: "Rule name" },
  "the seller activity alert": {
    address: "/alerts",
    openButtons: ["New rule", /^Seller activity$/],
    field: "Seller ID or link",
  },
  "a product's note": { address: "/research/B0SB000001?tab=notes", field: "Note", saveButton: "Add note" },
  "a saved entry's notes": { address: "/saved", openButtons: [/^(Add|Edit) notes$/], field: "Notes" },
  "a product for a watchlist": { address: "/watchlists", field: "ASIN" },
  "a new watchlist": { address: "/watchlists", field: "New watchlist name" },
  "a keyword list": {
    address: "/market?tab=keywords",
    openButtons: async (page) => [await getEditLabel(page, "/keywords/lists")],
    field: "Name",
    saveButton: "Save list",
  },
  "a new keyword list": {
    address: "/market?tab=keywords",
    openButtons: ["New list"],
    field: "Name",
    saveButton: "Save list",
  },
  "a folder": {
    address: "/saved",
    openButtons: async (page) => {
      const { name } = await fetchFirstRecord<{ name: string }>(page, "/workspaces");
      // The first click goes to the folder's name, the second to "Edit". The unanchored pattern
      // also finds the name inside a longer text, but a name with characters such as "(" would be
      // read as pattern syntax.
      return [new RegExp(name), "Edit"];
    },
    field: "Name",
    saveButton: "Save",
  },
  "a new folder": { address: "/saved", openButtons: ["New folder"], field: "Name" },
  "a bundle": {
    address: "/inventory/bundles",
    openButtons: async (page) => {
      // The bundles are part of a larger object, so `fetchFirstRecord` doesn't fit, and the label
      // uses the SKU in place of a name.
      const { bundles } = await page.callService<InventoryOverview>("GET /inventory/overview");
      return [`Edit ${bundles[0]!.bundle_sku}`];
    },
    field: "Bundle SKU",
    saveButton: "Save bundle",
  },
  "a new bundle": {
    address: "/inventory/bundles",
    openButtons: [/^New bundle/],
    field: "Bundle SKU",
    saveButton: "Create bundle",
  },
  "a review campaign": {
    address: "/reviews",
    openButtons: async (page) => [await getEditLabel(page, "/reviews/campaigns")],
    field: "Name",
    saveButton: "Save changes",
  },
  "a new review campaign": {
    address: "/reviews",
    openButtons: ["New campaign"],
    field: "Name",
    saveButton: "Save, turned off",
  },
  "a SKU format": {
    address: "/settings/sku-formats",
    openButtons: ["Edit"],
    field: /^Name/,
    saveButton: "Save changes",
  },
  "a new offer": { address: "/listings/new", field: /SKU/ },
});

export type FormName = keyof typeof FORMS;

type TextElement = HTMLInputElement | HTMLTextAreaElement;

/** Finds the visible text field with this label. */
export const findTextField = (label: Name) =>
  screen
    .queryAllByLabelText<TextElement>(label, {
      selector: "input:not([type=checkbox], [type=file]), textarea",
    })
    .find((element) => element.checkVisibility());

/** Clicks the first element with this text or label. Elements in an open dialog take precedence. */
export async function clickNamed(page: OpenPage, name: Name, index = 0) {
  // Matches by text come before matches by label, which affects what `index` picks. The label
  // search covers only buttons, so it can't return a text field that has the same label.
  const findIn = (container: string) => [
    ...screen.queryAllByText(name, { selector: `${container} *` }),
    ...screen.queryAllByLabelText(name, { selector: `${container} button` }),
  ];
  const dialogMatches = findIn("[role=dialog]");
  // The page is searched only if no dialog has a match, so an open dialog without this name
  // doesn't prevent the click.
  const matches = dialogMatches.length > 0 ? dialogMatches : findIn("main");
  // A negative index counts from the end: with three matches, -1 is the third. Without a match,
  // the click fails.
  await page.user.click(matches.at(index)!);
  // Wait, because the focus returns with a short delay when a dialog closes.
  await page.advanceTime(50);
}

/** Opens the application with this form open. `prepare` can change the stored data first. */
export async function openForm(name: FormName, prepare?: (page: OpenPage) => Promise<unknown>) {
  const form: CommonForm = FORMS[name];
  // Starts on a page other than the form's own, so that `prepare` can change the data, and the
  // address can be looked up, before the form loads.
  const page = await openPage("/settings/about");
  await prepare?.(page);
  await page.go(typeof form.address === "string" ? form.address : await form.address(page));
  // The labels are looked up once and reused by each `open`. If a test renames the record later,
  // they still contain the old name.
  const buttons =
    typeof form.openButtons === "function" ? await form.openButtons(page) : (form.openButtons ?? []);
  // Searches again on each call, because a form that was closed and reopened can have a new
  // element.
  const findField = (label = form.field) => findTextField(label);

  /** Opens the form if it is closed, and returns its field. */
  async function open() {
    // If the field is already visible, nothing is clicked, so calling `open` twice is harmless.
    if (!findField()) {
      // Clicks one after another, because a later button may appear only after an earlier click.
      for (const button of buttons) await clickNamed(page, button);
    }
    return findField()!;
  }
  await open();
  // Extends the page object in place. A spread copy would run the getter `main` once and keep that
  // result.
  return Object.assign(page, {
    findField,
    open,
    // Sets the whole value in one event, so "30" replaces the old text and isn't added to it.
    // Without a label, this uses the form's own field.
    type: (value: string, label?: Name) => fireEvent.change(findField(label)!, { target: { value } }),
    async save() {
      // If several buttons have this name, the form's own is the last one.
      await clickNamed(page, form.saveButton!, -1);
      // Responses that the test holds back don't count here, so `save` also returns while a held
      // save is still running.
      await page.waitUntilSettled();
    },
  });
}
