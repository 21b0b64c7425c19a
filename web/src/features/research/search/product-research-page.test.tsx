/*
 * Runs the whole search page against a simulated service and checks what the user sees, where the
 * focus goes and which requests are sent. Several tests hold a response back, to fix the order in
 * which answers arrive or to act while a search is still running. Others inject a response with
 * `fault`, either an error or an edited result.
 */
import { fireEvent, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import type { ProductSearchResult } from "#core/api/records/research.ts";
import { compareBasket } from "#frame/compare/compare-basket.ts";
import { MINUTE_MS } from "#shared/durations.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";

const getField = (page: OpenPage) => page.main.getByRole<HTMLInputElement>("textbox");

/**
 * Sets the whole text in one change and submits the form directly, without key presses. Tests that
 * depend on typing or on Enter use `page.user` instead.
 */
async function search(page: OpenPage, text: string) {
  fireEvent.change(getField(page), { target: { value: text } });
  fireEvent.submit(getField(page).form!);
  await page.waitUntilSettled();
}

const openResults = () =>
  openPage("/research?q=lamp", {
    // Runs the search before the page renders, so the results are already stored when the page
    // reads them.
    beforeRender: ({ callService }) => callService("POST /products/search", { q: "lamp" }),
  });

test("keeps new search results if the stored ones arrive later", async () => {
  const page = await openPage("/research");
  // Both responses are held, so the test can let the new results arrive before the answer for the
  // stored ones.
  const read = page.holdResponse("GET /products/search");
  const run = page.holdResponse("POST /products/search");
  page.control.fault({
    method: "GET",
    path: "/products/search",
    status: 404,
    body: { detail: { code: "not_run" } },
  });
  await search(page, "lamp");
  await run.release();
  page.main.getByText(/results for “lamp”/);
  // The late answer is the "not_run" error, which must not replace the results on screen.
  await read.release();
  page.main.getByText(/results for “lamp”/);
});

test("keeps the field for the next scan, but resets it when a link opens another search", async () => {
  const page = await openPage("/research");
  const first = getField(page);
  await search(page, "desk  lamp");
  page.main.getByText(/results for “desk lamp”/);
  // The same element proves that the panel wasn't mounted again, although the URL now holds a new
  // search.
  expect(getField(page)).toBe(first);
  first.blur();
  // A key pressed outside the field moves the focus to it. The old text is selected there, so a
  // scan replaces it.
  fireEvent.keyDown(document.body, { key: "4" });
  expect(document.activeElement).toBe(first);
  expect(first.value.slice(first.selectionStart!, first.selectionEnd!)).toBe("desk lamp");

  await page.go("/research?q=mug");
  expect(getField(page).value).toBe("mug");
});

test("after a scan, Enter opens the product and focuses its cost, unless the next scan has started", async () => {
  const page = await openPage("/research");
  const product = page.control.service.world.products[7]!;
  // Types the barcode and then Enter, as a scanner does.
  await page.user.type(getField(page), `${product.upc}{Enter}`);
  await page.waitUntilSettled();
  await page.advanceTime(50);
  expect(document.activeElement?.getAttribute("href")).toBe(`/research/${product.asin}`);
  await page.user.keyboard("{Enter}");
  await page.waitUntilSettled();
  expect(document.activeElement).toBe(page.main.getByLabelText("Cost price"));

  await page.go(-1);
  expect(document.activeElement).not.toBe(getField(page));
  const held = page.holdResponse("POST /products/search");
  await page.user.clear(getField(page));
  // Enter submits the barcode and selects it, so "40" replaces it while the response is held. The
  // text then differs from the text at submit, and the focus has to stay in the field.
  await page.user.type(getField(page), `${product.upc}{Enter}40`);
  await held.release();
  await page.advanceTime(50);
  expect([document.activeElement, getField(page).value]).toEqual([getField(page), "40"]);
});

test("a search from a link waits for the user before it asks Amazon", async () => {
  const page = await openPage("/research?q=xyzzy&id_type=KEYWORD");
  // Opening the link alone must not start a search.
  expect(page.getRequests("POST *")).toEqual([]);
  await page.user.click(page.main.getByRole("button", { name: "Search Amazon" }));
  await page.main.findByText("No products match “xyzzy”");
  expect(page.getRequests("POST *")).toMatchObject([{ body: { q: "xyzzy", id_type: "KEYWORD" } }]);
});

test("shows the date of results from an earlier day", async () => {
  const page = await openResults();
  page.main.getByText(/^Searched as keyword · /);
  // Moves the clock to a later day. The text had no date before, because the search ran on the
  // same day.
  vi.setSystemTime("2026-03-13T15:00:00Z");
  await page.advanceTime(MINUTE_MS);
  page.main.getByText(/^Searched as keyword on Mar 11, 2026 · /);
});

test("a failed search can be tried again", async () => {
  const page = await openPage("/research");
  // Only the first request fails, so the retry gets a real answer.
  page.control.fault({ method: "POST", path: "/products/search", status: 500, times: 1 });
  await search(page, "lamp");
  await page.user.click(page.main.getByRole("button", { name: "Try again" }));
  await page.main.findByText(/results for “lamp”/);
});

test("the details say what is unknown, and show the rank in the main category", async () => {
  // The subcategory has the lower rank and comes first, so picking by number or by position would
  // fail the test.
  const ranks = [
    { rank: 7, category: "Lamps", is_root: false },
    { rank: 1200, category: "Home", is_root: true },
  ];
  const page = await openPage("/research?q=lamp", {
    async beforeRender({ callService, control }) {
      const result = await callService<ProductSearchResult>("POST /products/search", { q: "lamp" });
      const items = [
        { ...result.items[0], asin: "B0UNKNOWN1", package_quantity: null, sales_ranks: [] },
        { ...result.items[0], asin: "B0RANKED01", package_quantity: 1, sales_ranks: ranks },
      ];
      // With status 200, this serves the edited items instead of an error.
      control.fault({ path: "/products/search", status: 200, body: { ...result, items } });
    },
  });
  const openDetails = async (asin: string) => {
    await page.user.click(page.main.getByRole("button", { name: `Show details for ${asin}` }));
    return screen.getByRole("heading", { name: `Details: ${asin}` }).closest("aside")!.textContent;
  };
  expect(await openDetails("B0UNKNOWN1")).toMatch(/PackUnknown.*Unknown: no rank reported/);
  expect(await openDetails("B0RANKED01")).toMatch(/Pack1-pack.*#1,200 in Home/);
});

test("doesn't add a seventh product to the comparison", async () => {
  // Fills the basket to its limit of six before the page opens.
  for (const n of "123456") compareBasket.add(`A${n}`);
  const basket = sessionStorage.getItem("zq.compare.v1");
  const page = await openResults();
  fireEvent.contextMenu(page.main.getAllByRole("row")[1]!);
  await page.user.click(await screen.findByRole("menuitem", { name: "Add to compare" }));
  await page.waitUntilSettled();
  expect(page.getToasts()).toEqual(["Compare holds up to 6 products"]);
  // The stored text is unchanged, so the refused product neither joined the basket nor pushed
  // another one out.
  expect(sessionStorage.getItem("zq.compare.v1")).toBe(basket);
});
