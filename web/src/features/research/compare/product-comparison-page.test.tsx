/*
 * Exercises the comparison page through the whole app, with a simulated service, and checks the
 * pure helpers directly at the end. Most page tests open the page with a link that lists the
 * ASINs, enter costs and advance the time by hand before they read the table. The example product
 * comes first in those links, so its figures are in column 0.
 */
import { fireEvent, screen, within } from "@testing-library/react";
import { expect, test } from "vitest";
import type { ProductAnalysis, ProductSearchResult } from "#core/api/records/research.ts";
import type { Lead } from "#core/api/records/sourcing.ts";
import { EXAMPLE_PRODUCT } from "#service/world/products.ts";
import { formatCurrency } from "#shared/format.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";
import { findBestProfitIndex, parseAsinParameter, summarizeRisks } from "./comparison.ts";

/**
 * Replaces the whole value in one change event. The label must match exactly, so this works just
 * for products that aren't packs, whose label has a suffix.
 */
const enterCost = (asin: string, value: string) =>
  fireEvent.change(screen.getByLabelText(`Cost price for ${asin}`), { target: { value } });
/**
 * The row header isn't a cell, so index 0 is the first product.
 */
const getRowTexts = (name: string) =>
  within(screen.getByRole("rowheader", { name }).closest("tr")!)
    .getAllByRole("cell")
    .map((cell) => cell.textContent);

/** Returns the example product, which hasn't been analyzed, and similar ones. */
async function findBottles({ callService }: OpenPage) {
  // The search may return the example product as well, hence the Set below.
  const { items } = await callService<ProductSearchResult>("POST /products/search", {
    q: "water bottle",
    id_type: "KEYWORD",
  });
  return [...new Set([EXAMPLE_PRODUCT.asin, ...items.map(({ asin }) => asin)])];
}

/**
 * The page is opened without products first, because the search and the preparation need a running
 * page. The preparation goes before the link, so that faults are in place when the products load.
 */
async function openComparison(count: number, prepare?: (page: OpenPage) => void) {
  const page = await openPage("/research/compare");
  const asins = (await findBottles(page)).slice(0, count);
  prepare?.(page);
  await page.go(`/research/compare?asins=${asins.join()}&run=ask`);
  return { page, asins };
}

test("lists the products from a link that don't fit into the comparison", async () => {
  // Eight ASINs meet a limit of 6, so the last two are reported.
  const { page, asins } = await openComparison(8);
  page.main.getByText(`Not shown from the link you opened: ${asins.slice(6).join(", ")}`);
  expect(screen.getAllByText(/^Analyzed/, { selector: "th p" })).toHaveLength(6);
  // This link has the ASINs at places 4 to 7. The first two are already in the basket, and the
  // other two still don't fit, so the message is the same. After the basket is cleared, all four
  // fit and the message must be gone.
  await page.go(`/research/compare?asins=${asins.slice(4).join()}`);
  page.main.getByText(`Not shown from the link you opened: ${asins.slice(6).join(", ")}`);
  await page.user.click(page.main.getByRole("button", { name: "Clear all" }));
  await page.go("/research");
  await page.go(`/research/compare?asins=${asins.slice(4).join()}`);
  expect(page.main.queryByText(/^Not shown/)).toBeNull();
});

test("each cost gets its own figures, even if the responses arrive out of order", async () => {
  const { page, asins } = await openComparison(6);
  // Holds the responses before any cost is entered, so the answers for cost 1 are still open when
  // the second costs are typed.
  const heldResponses = asins.map((asin) => page.holdResponse(`GET /products/${asin}`));
  for (const asin of asins) enterCost(asin, "1");
  await page.advanceTime(500);
  // Gives each product its own cost, from 2 to 7, so a figure in the wrong column would show. The
  // dollar sign checks that the field accepts it.
  for (const [place, asin] of asins.entries()) enterCost(asin, `$${2 + place}`);
  // Until the new answers arrive, all cells that show an analysis must be marked as outdated.
  expect(document.querySelectorAll("td > :not([data-outdated])")).toHaveLength(0);
  await page.advanceTime(500);
  // Releases the last request first, so an older answer could overwrite a newer one if the page
  // didn't tell them apart.
  for (const answer of heldResponses.toReversed()) await answer.release();

  // Asks the service directly with the same costs, so the expected profits aren't written into the
  // test.
  const expectedAnalyses = await Promise.all(
    asins.map((asin, place) => page.callService<ProductAnalysis>(`GET /products/${asin}?cost=${2 + place}`)),
  );
  expect(getRowTexts("Profit per unit")).toEqual(
    expectedAnalyses.map(({ profit }) =>
      expect.stringContaining(formatCurrency(profit.net_profit) ?? "Unknown"),
    ),
  );
  expect(document.querySelectorAll("[data-outdated]")).toHaveLength(0);

  // A negative cost must lead to an unknown figure with a reason instead of the earlier ROI.
  enterCost(EXAMPLE_PRODUCT.asin, "-1");
  await page.advanceTime(500);
  expect(getRowTexts("ROI")[0]).toBe("UnknownEnter a cost price");
});

test("asks for the cost of the whole pack", async () => {
  const page = await openPage("/research/compare");
  const { products } = page.control.service.world;
  // Looks for a pack in the simulated world, so the test doesn't depend on a particular ASIN.
  const { asin } = products.find(({ size }) => size.includes("Pack of 6"))!;
  await page.go(`/research/compare?asins=${asin},${EXAMPLE_PRODUCT.asin}&run=ask`);
  await page.waitUntilSettled();
  screen.getByLabelText(`Cost price for ${asin} for all 6`);
});

test("keeps the typed costs when the user opens a product and goes back", async () => {
  const { page, asins } = await openComparison(2);
  const getTypedCosts = () =>
    asins.map((asin) => screen.getByLabelText<HTMLInputElement>(`Cost price for ${asin}`).value);
  enterCost(asins[0]!, "4");
  enterCost(asins[1]!, "5");
  await page.go(`/research/${asins[0]}`);
  // Goes back in the history instead of opening the link again, as a user would.
  await page.go(-1);
  expect(getTypedCosts()).toEqual(["4", "5"]);
});

test("shows a cost that was just changed in the product's lead", async () => {
  const { page } = await openComparison(2);
  const { id } = await page.callService<Lead>("POST /leads", {
    asin: EXAMPLE_PRODUCT.asin,
    acquisition_cost: "5",
  });
  // Changes the cost from 5 to 18.5 on the lead's page; Tab leaves the field. The compare field
  // must then show the new cost with two decimals.
  await page.go(`/leads?lead=${id}`);
  await page.user.tripleClick(screen.getByLabelText("Your cost per unit ($)"));
  await page.user.keyboard("18.5{Tab}");
  await page.waitUntilSettled();
  await page.go(-1);
  expect(screen.getByLabelText<HTMLInputElement>(`Cost price for ${EXAMPLE_PRODUCT.asin}`).value).toBe(
    "18.50",
  );
});

test("rejects a barcode scanned into a cost field, and keeps the table", async () => {
  const { page } = await openComparison(2);
  // As a number, the barcode is 12,345,678,905, far above the maximum of 1,000,000.
  enterCost(EXAMPLE_PRODUCT.asin, "012345678905");
  await page.advanceTime(500);
  page.main.getByText("Enter an amount from 0 to 1,000,000");
  // A valid cost must clear both the error and the outdated state, which shows that the table
  // recovered.
  enterCost(EXAMPLE_PRODUCT.asin, "4");
  await page.advanceTime(500);
  expect(document.querySelectorAll("[data-outdated], [aria-invalid=true]")).toHaveLength(0);
});

test("analyzes a new product automatically once, and again on request", async () => {
  // Fails the first analysis only. Five seconds later there must still be one request, so the page
  // doesn't retry by itself; the button then sends the one that succeeds.
  const ANALYZE = `/products/${EXAMPLE_PRODUCT.asin}/analyze`;
  const { page } = await openComparison(2, ({ control }) =>
    control.fault({ path: ANALYZE, status: 503, times: 1 }),
  );
  await page.advanceTime(5000);
  expect(page.getRequests(ANALYZE)).toHaveLength(1);
  expect(getRowTexts("Sales rank")[0]).toBe("Not analyzed yet");
  await page.user.click(page.main.getByRole("button", { name: "Try again" }));
  await page.waitUntilSettled();
  expect(getRowTexts("Sales rank")[0]).toMatch(/^#/);
});

test("names a mistyped ASIN, and offers to remove it", async () => {
  const page = await openPage("/research/compare");
  await page.user.type(
    screen.getByLabelText("ASINs to compare"),
    `${EXAMPLE_PRODUCT.asin}, b0nosuch00{Enter}`,
  );
  await page.user.click(await page.main.findByRole("button", { name: "Remove B0NOSUCH00 from compare" }));
  page.main.getByText(`In tray: ${EXAMPLE_PRODUCT.asin}`);
});

test("says how many pasted ASINs didn't fit, although the form has disappeared", async () => {
  const page = await openPage("/research/compare");
  // Ten ASINs with the right shape that differ in the last digit. Six fit into the empty basket,
  // and since that is at least two, the warning must be a toast.
  const ten = Array.from({ length: 10 }, (_, n) => `B0NOSUCH0${n}`);
  await page.user.type(screen.getByLabelText("ASINs to compare"), `${ten.join()}{Enter}`);
  await page.waitUntilSettled();
  expect(page.getToasts()).toEqual(["6 added; 4 not added (already there, or compare is full at 6)."]);
});

// Covers a tie, where the first of the equal profits wins, a list without a positive profit, and
// one unknown profit that prevents any ranking.
test.each([
  [[2, 5, 5], 1],
  [[0, -1], -1],
  [[5, null], -1],
])("finds the best of the profits %j at %s", (profits, place) => {
  // The cost is always known here, so the profits alone decide the result.
  expect(
    findBestProfitIndex(
      profits.map((net_profit) => ({ quick_info: { cost_price: 1 }, profit: { net_profit } })),
    ),
  ).toBe(place);
});

// Lowercase and spaces are repaired, while entries with a wrong length or character are dropped.
// Of the flags, a plain string becomes an “info” flag with a readable message, the number 7 is
// ignored, and a flag without a message shows its code.
test("accepts untidy URLs and outdated risk flags", () => {
  expect(parseAsinParameter(" b0sb000001 ,short,B0SB00000!")).toEqual(["B0SB000001"]);
  expect(summarizeRisks(["old_code", 7, { code: "x", severity: "critical" }])).toEqual({
    counts: [
      { severity: "critical", count: 1 },
      { severity: "info", count: 1 },
    ],
    messages: ["old code", "x"],
  });
});
