/*
 * Checks the roll-up arithmetic directly, and the researched view through whole pages. The page
 * tests open an address, click as a user would and compare the address or the visible text. They
 * wait until the page has settled after opening a row, because the next level has to load first.
 */
import { within } from "@testing-library/react";
import { expect, test } from "vitest";
import type { ObservedGroupRow } from "#core/api/records/market.ts";
import { openPage } from "#testing/open-page.tsx";
import { rollUpRows } from "./roll-up.ts";

test("weights rows by their number of products, and ignores rows without a figure", () => {
  const createRow = (products: number, avg_price: string | null, median_bsr: number) =>
    ({
      products,
      brands: 1,
      avg_price,
      avg_offers: null,
      amazon_pct: products ? null : 50,
      median_bsr,
    }) as ObservedGroupRow;
  // The price is (10 × 20 + 30 × 40) / 40 = 35. The row without a price adds its 5 products only
  // to the total, and the row with 0 products has no weight. That row alone has an Amazon share,
  // so the share is null and not a division by zero. The sorted ranks are 100, 300, 500 and 900,
  // and index 2 gives 500.
  expect(
    rollUpRows([
      createRow(10, "20", 900),
      createRow(30, "40", 100),
      createRow(5, null, 500),
      createRow(0, "9", 300),
    ]),
  ).toEqual({
    products: 45,
    avgPrice: 35,
    avgOffers: null,
    amazonPct: null,
    medianRank: 500,
  });
});

test("keeps the brand filter when opening a level, and drops it in the breadcrumbs", async () => {
  const page = await openPage("/subcategories?view=researched", { layout: "aura" });
  // Keeps the order of the parameters, so the expected strings depend on the order in which the
  // link sets them.
  const getFilterNames = () => [...new URLSearchParams(page.getAddress().split("?")[1]).keys()].join();
  const openFirstRow = async (table: string) => {
    await page.user.click(
      page.main.getByLabelText(table, { selector: "table" }).querySelector("tbody button")!,
    );
    await page.waitUntilSettled();
  };
  // The trends need a filter, so they are absent at the top and appear once a brand is open.
  expect(page.main.queryByText("Median competing offers by week")).toBeNull();
  await openFirstRow("Brands");
  page.main.getByText("Median competing offers by week");
  await openFirstRow("Categories");
  await openFirstRow("Subcategories");
  expect(getFilterNames()).toBe("category,subcategory,brand");
  // Going back undoes only the last level and leaves the brand in place.
  await page.go(-1);
  expect(getFilterNames()).toBe("category,brand");

  // The third button, which removes the brand, is left out. Both crumbs drop the brand along with
  // the lower levels.
  const [all, category] = within(page.main.getByLabelText("Breadcrumb")).getAllByRole("button");
  await page.user.click(category!);
  expect(getFilterNames()).toBe("category");
  await page.user.click(all!);
  expect(page.getAddress()).toBe("/subcategories?view=researched");
});

test("a category has the same median rank in the list and on its own page", async () => {
  const page = await openPage("/subcategories?view=researched");
  const row = page.main.getByLabelText("Categories", { selector: "table" }).querySelector("tbody tr")!;
  // Finds the rank by its "#", so the first category must have one.
  const rank = [...row.querySelectorAll("td")]
    .map((cell) => cell.textContent)
    .find((it) => it.startsWith("#"))!;
  await page.user.click(row.querySelector("button")!);
  await page.waitUntilSettled();
  const figure = page.main.getByText("Median sales rank").parentElement!.parentElement!;
  within(figure).getByText(rank);
});

test("a category without observed products explains how to fill it", async () => {
  const page = await openPage("/subcategories?cat=12&category=Nothing");
  page.main.getByText("No observed products yet");
  // `category` decides the view even with `cat` in the address, so the category tree isn't
  // requested.
  expect(page.getRequests("/keepa/categories/tree")).toEqual([]);
});
