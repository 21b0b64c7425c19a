/*
 * Tests the product sheet through whole pages: which links open it, which requests it sends, and
 * what it shows when the data can't be loaded. Most tests start from `openSheet`, which opens the
 * Keepa page with a product in its address and waits until the dialog has settled. The returned
 * helpers switch products, press buttons in the dialog and list the product requests sent so far.
 */
import { act, screen } from "@testing-library/react";
import { expect, it } from "vitest";
import type { KeepaFinderResult } from "#core/api/records/keepa.ts";
import { openPage, type PageOptions } from "#testing/open-page.tsx";
import { openKeepaSheet } from "../keepa-sheet-store.ts";
import { keepaLinkAsin } from "./link-interception.ts";

const ASIN = "B0SB000001";

/**
 * Passes `options` on to the page, so that a test can choose the workspace or layout, or prepare
 * the service before rendering.
 */
async function openSheet(options?: PageOptions) {
  const page = await openPage(`/keepa?asin=${ASIN}`, options);
  await screen.findByRole("dialog");
  await page.waitUntilSettled();
  return {
    ...page,
    // Opens the product through the store rather than a link. `act` makes React apply the
    // resulting updates before the wait begins.
    async showProduct(asin: string) {
      act(() => openKeepaSheet(asin));
      await page.waitUntilSettled();
    },
    // The selector limits the search to buttons in the dialog, so the same text on the page behind
    // it can't match.
    async press(text: string | RegExp) {
      await page.user.click(screen.getByText(text, { selector: "[role=dialog] button" }));
      await page.waitUntilSettled();
    },
    /** Returns a product with so many offers that loading them needs confirmation. */
    async findCrowdedProduct() {
      // Asks for at least 100 new offers and takes the first match. The tests rely on there being
      // one.
      const selection = { current_COUNT_NEW_gte: 100 };
      return (await page.callService<KeepaFinderResult>("POST /keepa/finder/run", { selection })).asins[0]!;
    },
    // Returns the queries in the order of the requests, including those from before the last
    // reopening.
    getQueries: (asin: string) => page.getRequests(`GET /keepa/products/${asin}`).map(({ query }) => query),
  };
}

it.each([
  ["/keepa?asin= b0abcdefgh", "B0ABCDEFGH"],
  ["app://zanquill/keepa/?asin=B0ABCDEFGH", "B0ABCDEFGH"],
  ["https://elsewhere.test/keepa?asin=B0ABCDEFGH", null],
  ["/keepa?asin=B0", null],
  ["/leads?asin=B0ABCDEFGH", null],
])("reads the link %j as the product %j", (address, asin) => {
  expect(keepaLinkAsin(address, "app://zanquill/leads")).toBe(asin);
});

it("opens when the user clicks a link, without leaving the page, and closes on the next page", async () => {
  const sheet = await openSheet();
  await sheet.go("/research");
  expect(screen.queryByRole("dialog")).toBeNull();

  // This link is added outside React, so its click can only be caught by a listener on the
  // document.
  const link = Object.assign(document.createElement("a"), { href: `/keepa?asin=${ASIN}` });
  document.getElementById("main")!.append(link);
  await sheet.user.click(link);
  await screen.findByText("At a glance");
  expect(sheet.getAddress()).toBe("/research");
});

// Four requests are expected. The first is unconfirmed, and the button repeats it with `confirm`.
// Reopening the sheet starts unconfirmed again, and so does the change from 90 to 30 days.
it("confirming the tokens covers one product and period, until the sheet closes", async () => {
  const sheet = await openSheet();
  const asin = await sheet.findCrowdedProduct();
  await sheet.showProduct(asin);
  screen.getByText("This product needs Keepa tokens");
  await sheet.press("Load (63 tokens)");
  await sheet.user.keyboard("{Escape}");
  await sheet.showProduct(asin);
  await sheet.press("Risk");
  const period = screen.getByLabelText("Analysis period");
  // Must be set up before the period changes. Holding the response keeps the sheet busy long
  // enough to check that the select retains the focus while loading and afterwards.
  const heldResponse = sheet.holdResponse(`GET /keepa/products/${asin}`);
  await sheet.user.selectOptions(period, "30");
  await sheet.waitUntilSettled();
  expect([document.activeElement, period.closest("[aria-busy=true]") !== null]).toEqual([period, true]);
  await heldResponse.release();
  expect([document.activeElement, period.closest("[aria-busy=true]")]).toEqual([period, null]);
  expect(sheet.getQueries(asin)).toMatchObject([
    { confirm: "false", history_days: "90" },
    { confirm: "true", history_days: "90" },
    { confirm: "false", history_days: "90" },
    { confirm: "false", history_days: "30" },
  ]);
  screen.getByText("How the score is put together.");
});

// A product request is still sent, but with `ip_risk` off.
it("doesn't request the IP risk if the settings couldn't be loaded", async () => {
  const sheet = await openSheet({
    beforeRender: ({ control }) => control.fault({ path: "/settings/sourcing", status: 500 }),
  });
  expect(sheet.getQueries(ASIN)).toMatchObject([{ ip_risk: "false" }]);
});

it("links to the integrations if Keepa is off", async () => {
  await openSheet({ workspace: "quiet" });
  screen.getByText("Keepa couldn't load this product");
  screen.getByRole("link", { name: "Connect Keepa in Integrations" });
});

it.each(["sleek", "aura"] as const)(
  "simulates profits in the %s layout, and resets for another product",
  async (layout) => {
    const sheet = await openSheet({ layout });
    // Looks the field up on each call, because the sheet may replace the element when it shows
    // another product.
    const getCostField = () => screen.getByLabelText<HTMLInputElement>("Purchase cost");
    // A decimal comma isn't accepted, so the amount counts as missing and the button's description
    // asks for the cost.
    await sheet.user.type(getCostField(), "8,50");
    screen.getByRole("button", { name: "Simulate", description: "Enter your cost first" });
    screen.getByText("Enter an amount like 12.50");
    await sheet.user.clear(getCostField());
    await sheet.user.type(getCostField(), "1");
    await sheet.user.type(screen.getByLabelText("Referral fee (%)"), "15%");
    await sheet.user.selectOptions(screen.getByLabelText("Price history", { selector: "select" }), "All");
    await sheet.press("Simulate");
    // The percent sign typed into the fee is dropped, the untouched other costs are sent as "0",
    // and "All" becomes null days.
    expect(sheet.getRequests("POST /keepa/products/*/simulate")[0]!.body).toMatchObject({
      cost: "1",
      referral_pct: "15",
      other_costs: "0",
      days: null,
    });

    // Entering the median profit as other costs must bring the profit to zero. `slice(1)` drops
    // the currency sign, so "$4.20" is typed as "4.20", and the triple click selects the old value
    // so that typing replaces it.
    const profit = screen.getByText("(median)").closest("tr")!.cells[3]!.textContent;
    await sheet.user.tripleClick(screen.getByLabelText("Other costs ($)"));
    await sheet.user.keyboard(profit.slice(1));
    await sheet.press("Simulate");
    screen.getByText("Breaks even at the median historical price (hypothetical)");

    // Switching to another product and back must leave neither the cost nor the results behind.
    await sheet.showProduct(await sheet.findCrowdedProduct());
    await sheet.showProduct(ASIN);
    expect(getCostField().value).toBe("");
    expect(screen.queryByText("(median)")).toBeNull();
  },
);
