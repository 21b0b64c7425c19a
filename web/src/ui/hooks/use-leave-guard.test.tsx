/*
 * Types text into forms of the running app, tries to replace or close the part that holds it, and
 * checks that a prompt appears first. "Keep editing" has to leave the text in place, and "Leave
 * without saving" has to carry out the navigation or closing that was held back. The wording of
 * the prompt shows which unsaved work was counted.
 */
import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import type { ListingList } from "#core/api/records/listings.ts";
import {
  findTextField as findField,
  getApprovalAddress,
  getLeadAddress,
  getListingAddress,
  getPlanAddress,
  clickNamed as press,
} from "#testing/forms.ts";
import { hideMostSkus } from "#testing/hide-most-skus.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";

// `other` names a control on the same page that would replace the part holding the field, so no
// change of page is involved.
test.each<
  [what: string, address: (page: OpenPage) => Promise<string>, label: string | RegExp, other: string]
>([
  ["a lead's unreadable cost", getLeadAddress, /^Your cost per unit/, "Close"],
  ["unreadable units of a shipment", getPlanAddress, /^Units of/, "Continue to packing"],
  ["a listing's new price", getListingAddress, "Price", "Submissions"],
  ["a product for a watchlist", async () => "/watchlists", "ASIN", "Waiting for a better price"],
])("asks about %s before showing something else on the page", async (_, getAddress, label, other) => {
  const page = await openPage("/settings/about");
  await page.go(await getAddress(page));
  await page.user.type(findField(label)!, "7,");
  await press(page, other);
  await screen.findByText(/^You have unsaved changes to /);
  await press(page, "Keep editing");
  // Only the end is compared, because the field may already have held a value before the typing.
  expect(findField(label)?.value).toMatch(/7,$/);
});

test("asks about unsaved text before opening the next lead or another keyword list", async () => {
  const page = await openPage("/settings/about");
  await page.go(await getLeadAddress(page));
  const COST = /^Your cost per unit/;
  await page.user.clear(findField(COST)!);
  await page.user.type(findField(COST)!, "$12.50");
  // This shortcut moves to the next lead, which would replace the field.
  await page.user.keyboard("{Alt>}{ArrowDown}{/Alt}");
  await screen.findByText(/^You have unsaved changes to a highlighted field of this lead/);
  await press(page, "Keep editing");
  expect(findField(COST)?.value).toBe("$12.50");

  // The lead's cost is still unsaved, so this navigation asks too and has to be confirmed before
  // the market page opens.
  await page.go("/market?tab=keywords");
  await press(page, "Leave without saving");
  await page.waitUntilSettled();
  await press(page, "New list");
  await page.user.type(findField("Name")!, "Mine");
  await page.user.click(screen.getAllByRole("button", { name: /^Edit/ })[0]!);
  await screen.findByText(/^You have unsaved changes to this keyword list/);
  await press(page, "Keep editing");
  expect(findField("Name")?.value).toBe("Mine");
});

test("closing a SKU's details asks only about what was typed there", async () => {
  const page = await openPage("/settings/about");
  await hideMostSkus(page);
  await page.go("/inventory/restock");
  await press(page, "Plan settings");
  await page.user.type(findField(/^Lead time/)!, "7");
  await press(page, "All products");
  await page.user.click(screen.getAllByRole("button", { name: /^Show details for/ })[0]!);
  await press(page, "Buy costs");
  await page.user.type(findField("Units")!, "7");
  // Leaving the page would lose both texts, so one prompt names both. The pattern includes the
  // full stop after the names, so it fails if anything else is listed after them.
  await page.go("/settings/about");
  await screen.findByText(/^You have unsaved changes to your restock defaults and this SKU\. /);
  await press(page, "Keep editing");
  // Escape closes just the details, so the restock defaults aren't at risk and must not be named.
  await page.user.keyboard("{Escape}");
  await screen.findByText(/^You have unsaved changes to this SKU\. /);
  await press(page, "Leave without saving");
  expect(findField("Units")).toBeUndefined();
  // The discarded SKU text no longer counts, while the defaults typed earlier still do.
  await page.go("/settings/about");
  await screen.findByText(/^You have unsaved changes to your restock defaults\. /);
});

test("a link within the page asks before it discards a listing's new price", async () => {
  const page = await openPage("/listings");
  const [one, other] = (await page.callService<ListingList>("GET /listings")).items;
  await page.go(`/listings?listing=${one!.id}`);
  await page.user.type(findField("Price")!, "7");
  // Only the query string changes, so the page stays open while the listing's details are
  // replaced.
  await page.go(`/listings?listing=${other!.id}`);
  await screen.findByText(/^You have unsaved changes to this listing's price\. /);
  await press(page, "Keep editing");
  expect(findField("Price")?.value).toMatch(/7$/);
  // Dropping the parameter closes the details, which would also lose the typed price.
  await page.go("/listings");
  await press(page, "Leave without saving");
  expect([page.getAddress(), findField("Price")]).toEqual(["/listings", undefined]);
});

test.each<[what: string, address: (page: OpenPage, at: number) => Promise<string>, label: RegExp]>([
  ["approval", getApprovalAddress, /^Supplier/],
  ["lead", getLeadAddress, /^Your cost per unit/],
])("a link to another %s asks about typed text first, and then opens it", async (_, getAddress, label) => {
  const page = await openPage("/settings/about");
  const [one, other] = [await getAddress(page, 0), await getAddress(page, 1)];
  // Visits the destination once to record its heading, which the last line compares to prove that
  // the held-back link was followed.
  await page.go(other);
  const getHeading = () => document.querySelector("[data-slot=inspector-header]")?.textContent;
  const expectedHeading = getHeading();
  await page.go(one);
  await page.user.type(findField(label)!, "7,");
  await page.waitUntilSettled();
  await page.go(other);
  await screen.findByText(/^You have unsaved changes to /);
  expect(findField(label)?.value).toMatch(/7,$/);
  await press(page, "Leave without saving");
  expect(getHeading()).toBe(expectedHeading);
});
