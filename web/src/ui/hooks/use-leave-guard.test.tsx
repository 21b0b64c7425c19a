import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import type { ListingList } from "#core/api/records/listings.ts";
import {
  approvalPage,
  textField as field,
  leadPage,
  listingPage,
  planPage,
  pressNamed as press,
} from "#testing/forms.ts";
import { keepFewSkus } from "#testing/keep-few-skus.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";

test.each<
  [what: string, address: (page: OpenPage) => Promise<string>, label: string | RegExp, other: string]
>([
  ["a lead's unreadable cost", leadPage, /^Your cost per unit/, "Close"],
  ["unreadable units of a shipment", planPage, /^Units of/, "Continue to packing"],
  ["a listing's new price", listingPage, "Price", "Submissions"],
  ["a product for a watchlist", async () => "/watchlists", "ASIN", "Waiting for a better price"],
])("asks about %s before showing something else on the page", async (_, address, label, other) => {
  const page = await openPage("/settings/about");
  await page.go(await address(page));
  await page.user.type(field(label)!, "7,");
  await press(page, other);
  await screen.findByText(/^You have unsaved changes to /);
  await press(page, "Keep editing");
  expect(field(label)?.value).toMatch(/7,$/);
});

test("asks about unsaved text before opening the next lead or another keyword list", async () => {
  const page = await openPage("/settings/about");
  await page.go(await leadPage(page));
  const COST = /^Your cost per unit/;
  await page.user.clear(field(COST)!);
  await page.user.type(field(COST)!, "$12.50");
  await page.user.keyboard("{Alt>}{ArrowDown}{/Alt}");
  await screen.findByText(/^You have unsaved changes to this lead/);
  await press(page, "Keep editing");
  expect(field(COST)?.value).toBe("$12.50");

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

test("closing a SKU's details asks only about what was typed there", async () => {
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
  await screen.findByText(/^You have unsaved changes to your restock defaults and this SKU\. /);
  await press(page, "Keep editing");
  await page.user.keyboard("{Escape}");
  await screen.findByText(/^You have unsaved changes to this SKU\. /);
  await press(page, "Leave without saving");
  expect(field("Units")).toBeUndefined();
  await page.go("/settings/about");
  await screen.findByText(/^You have unsaved changes to your restock defaults\. /);
});

test("a link within the page asks before it discards a listing's new price", async () => {
  const page = await openPage("/listings");
  const [one, other] = (await page.ask<ListingList>("GET /listings")).items;
  await page.go(`/listings?listing=${one!.id}`);
  await page.user.type(field("Price")!, "7");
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
])("a link to another %s asks about typed text first, and then opens it", async (_, address, label) => {
  const page = await openPage("/settings/about");
  const [one, other] = [await address(page, 0), await address(page, 1)];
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
