/** The most common forms, for tests of behavior that all forms share. */
import { fireEvent, screen } from "@testing-library/react";
import type { ApprovalRecord } from "#core/api/records/eligibility.ts";
import type { InventoryOverview } from "#core/api/records/inventory.ts";
import type { ListingList } from "#core/api/records/listings.ts";
import type { RepricerDashboard } from "#core/api/records/repricer.ts";
import type { TrackedSeller } from "#core/api/records/seller-tracking.ts";
import type { ShipmentList } from "#core/api/records/shipments.ts";
import type { LeadListPage } from "#core/api/records/sourcing.ts";
import { keepFewSkus } from "./keep-few-skus.ts";
import { type OpenPage, openPage } from "./open-page.tsx";

type Name = string | RegExp;

interface CommonForm {
  address: string | ((page: OpenPage) => Promise<string>);
  /** The buttons that open the form, by their text or label. */
  via?: Name[] | ((page: OpenPage) => Promise<Name[]>);
  /** The field to type into. */
  field: Name;
  /** The button that saves the form. */
  saves?: Name;
}

/** Returns the first record of a list. */
export const first =
  <Listed>(path: string) =>
  async (page: Pick<OpenPage, "ask">) =>
    (await page.ask<Listed[]>(`GET ${path}`))[0]!;

/** Returns the name of the button that edits the first record of a list. */
const editFirst =
  (path: string, what = "") =>
  async (page: OpenPage) => [`Edit ${what}${(await first<{ name: string }>(path)(page)).name}`];

export const approvalPage = async (page: OpenPage, at = 0) =>
  `/ungating?record=${(await page.ask<ApprovalRecord[]>("GET /approvals"))[at]!.id}`;
export const leadPage = async (page: OpenPage, at = 0) =>
  `/leads?lead=${(await page.ask<LeadListPage>("GET /leads")).items[at]!.id}`;
export const listingPage = async (page: OpenPage) =>
  `/listings?listing=${(await page.ask<ListingList>("GET /listings")).items[0]!.id}`;
export const planPage = async (page: OpenPage) =>
  `/shipments/${(await page.ask<ShipmentList>("GET /shipments?q=Best sellers")).plans[0]!.id}`;
const sellerPage = async (page: OpenPage) =>
  `/competitors/${(await first<TrackedSeller>("/keepa/competitors")(page)).id}`;
const skuPage = async (page: OpenPage) => `/inventory?sku=${await keepFewSkus(page)}`;
const repricerPage = async (page: OpenPage) => {
  const { items } = await page.ask<RepricerDashboard>("GET /repricer/dashboard");
  return `/repricer/listings/${items.find(({ mode }) => mode !== "manual")!.settings_id}`;
};

const forms = <Names extends string>(all: Record<Names, CommonForm>) => all;

export const FORMS = forms({
  "an approval": {
    address: approvalPage,
    via: ["Edit"],
    field: /^Seller Central link/,
    saves: "Save changes",
  },
  "a document of an approval": { address: approvalPage, field: /^Supplier/ },
  "a workflow": {
    address: "/repricer/workflows",
    via: ["Edit"],
    field: "Name",
    saves: "Save workflow",
  },
  "a strategy": { address: "/repricer/strategies", via: ["Edit"], field: "Name", saves: "Save strategy" },
  "a new strategy": { address: "/repricer/strategies", via: ["New strategy"], field: "Name" },
  "a listing's limits": { address: repricerPage, via: ["Settings"], field: "Min price" },
  "a fixed price": { address: repricerPage, via: ["Settings"], field: "Price" },
  "notes on a repriced listing": {
    address: repricerPage,
    via: ["Settings"],
    field: /^Notes/,
    saves: "Save note",
  },
  "a pasted CSV": { address: "/repricer", via: ["Bulk edit CSV"], field: "Or paste it" },
  "a ship-from address": {
    address: planPage,
    via: [/^Type another|^Add the address|^Change$/],
    field: "City",
  },
  "notes on a tracked seller": { address: sellerPage, field: "Research notes", saves: "Save" },
  "a tracked seller's alert settings": {
    address: sellerPage,
    via: ["Alert settings"],
    field: "Notifications per day",
  },
  "a list of sellers": { address: "/competitors", via: ["Add sellers in bulk"], field: "Paste sellers" },
  "a list of ASINs": { address: "/ungating/batches", via: ["Check a list of ASINs"], field: "ASINs" },
  "the buying criteria": { address: "/settings", field: /^Minimum profit/, saves: "Save changes" },
  "one's name": { address: "/settings/account", field: /name/i },
  "an invitation": { address: "/settings/workspace", field: "Invite by email" },
  "the notification choices": {
    address: "/settings/notifications",
    field: "Low-stock threshold",
    saves: "Save",
  },
  "a SKU's source": {
    address: skuPage,
    via: ["Sourcing"],
    field: /^Store or supplier/,
    saves: "Save sourcing",
  },
  "a buy cost": { address: skuPage, via: ["Buy costs"], field: "Units", saves: "Add buy cost" },
  "the restock defaults": {
    address: "/inventory/restock",
    via: ["Plan settings"],
    field: /^Lead time/,
    saves: "Save plan settings",
  },
  "a listing's new price": { address: listingPage, field: "Price" },
  "a lead's cost that can't be read": { address: leadPage, field: /^Your cost per unit/ },
  "a shipment's units that can't be read": { address: planPage, field: /^Units of/ },
  "the label printer": {
    address: "/shipments",
    via: [/settings/i],
    field: "Condition",
    saves: "Save settings",
  },
  "an alert rule": {
    address: "/alerts",
    via: editFirst("/alerts/rules", "rule "),
    field: "Rule name",
    saves: "Save changes",
  },
  "a new alert rule": { address: "/alerts", via: ["New rule"], field: "Rule name" },
  "the seller activity alert": {
    address: "/alerts",
    via: ["New rule", /^Seller activity$/],
    field: "Seller ID or link",
  },
  "a product's note": { address: "/research/B0SB000001?tab=notes", field: "Note", saves: "Add note" },
  "a saved entry's notes": { address: "/saved", via: [/^(Add|Edit) notes$/], field: "Notes" },
  "a product for a watchlist": { address: "/watchlists", field: "ASIN" },
  "a new watchlist": { address: "/watchlists", field: "New watchlist name" },
  "a keyword list": {
    address: "/market?tab=keywords",
    via: editFirst("/keywords/lists"),
    field: "Name",
    saves: "Save list",
  },
  "a new keyword list": {
    address: "/market?tab=keywords",
    via: ["New list"],
    field: "Name",
    saves: "Save list",
  },
  "a folder": {
    address: "/saved",
    via: async (page) => [new RegExp((await first<{ name: string }>("/workspaces")(page)).name), "Edit"],
    field: "Name",
    saves: "Save",
  },
  "a new folder": { address: "/saved", via: ["New folder"], field: "Name" },
  "a bundle": {
    address: "/inventory/bundles",
    via: async (page) => {
      const { bundles } = await page.ask<InventoryOverview>("GET /inventory/overview");
      return [`Edit ${bundles[0]!.bundle_sku}`];
    },
    field: "Bundle SKU",
    saves: "Save bundle",
  },
  "a new bundle": {
    address: "/inventory/bundles",
    via: [/^New bundle/],
    field: "Bundle SKU",
    saves: "Create bundle",
  },
  "a review campaign": {
    address: "/reviews",
    via: editFirst("/reviews/campaigns"),
    field: "Name",
    saves: "Save changes",
  },
  "a new review campaign": {
    address: "/reviews",
    via: ["New campaign"],
    field: "Name",
    saves: "Save, turned off",
  },
  "a SKU format": {
    address: "/settings/sku-formats",
    via: ["Edit"],
    field: /^Name/,
    saves: "Save changes",
  },
  "a new offer": { address: "/listings/new", field: /SKU/ },
});

export type FormName = keyof typeof FORMS;

type Texts = HTMLInputElement | HTMLTextAreaElement;

/** Finds the visible text field with this label. */
export const textField = (label: Name) =>
  screen
    .queryAllByLabelText<Texts>(label, { selector: "input:not([type=checkbox], [type=file]), textarea" })
    .find((element) => element.checkVisibility());

/** Clicks the first element with this text or label. Elements in an open dialog take precedence. */
export async function pressNamed(page: OpenPage, name: Name, place = 0) {
  const within = (part: string) => [
    ...screen.queryAllByText(name, { selector: `${part} *` }),
    ...screen.queryAllByLabelText(name, { selector: `${part} button` }),
  ];
  const inDialog = within("[role=dialog]");
  await page.user.click((inDialog.length > 0 ? inDialog : within("main")).at(place)!);
  // Wait, because the focus returns with a short delay when a dialog closes.
  await page.pass(50);
}

/** Opens the application with this form open. `prepare` can change the stored data first. */
export async function openForm(name: FormName, prepare?: (page: OpenPage) => Promise<unknown>) {
  const form: CommonForm = FORMS[name];
  const page = await openPage("/settings/about");
  await prepare?.(page);
  await page.go(typeof form.address === "string" ? form.address : await form.address(page));
  const via = typeof form.via === "function" ? await form.via(page) : (form.via ?? []);
  const field = (label = form.field) => textField(label);

  /** Opens the form if it is closed, and returns its field. */
  async function open() {
    for (const step of field() ? [] : via) await pressNamed(page, step);
    return field()!;
  }
  await open();
  return Object.assign(page, {
    field,
    open,
    type: (value: string, label?: Name) => fireEvent.change(field(label)!, { target: { value } }),
    async save() {
      // If several buttons have this name, the form's own is the last one.
      await pressNamed(page, form.saves!, -1);
      await page.settled();
    },
  });
}
