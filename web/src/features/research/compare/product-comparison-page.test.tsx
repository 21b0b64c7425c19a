import { fireEvent, screen, within } from "@testing-library/react";
import { expect, test } from "vitest";
import type { ProductAnalysis, ProductSearchResult } from "#core/api/records/research.ts";
import type { Lead } from "#core/api/records/sourcing.ts";
import { EXAMPLE } from "#service/world/products.ts";
import { formatCurrency } from "#shared/format.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";
import { asinsOfAddress, bestProfitAt, riskSummary } from "./comparison.ts";

const enter = (asin: string, value: string) =>
  fireEvent.change(screen.getByLabelText(`Cost price for ${asin}`), { target: { value } });
const row = (name: string) =>
  within(screen.getByRole("rowheader", { name }).closest("tr")!)
    .getAllByRole("cell")
    .map((cell) => cell.textContent);

/** Returns the example product, which hasn't been analyzed, and similar ones. */
async function bottles({ ask }: OpenPage) {
  const { items } = await ask<ProductSearchResult>("POST /products/search", {
    q: "water bottle",
    id_type: "KEYWORD",
  });
  return [...new Set([EXAMPLE.asin, ...items.map(({ asin }) => asin)])];
}

async function openWith(count: number, prepare?: (page: OpenPage) => void) {
  const page = await openPage("/research/compare");
  const asins = (await bottles(page)).slice(0, count);
  prepare?.(page);
  await page.go(`/research/compare?asins=${asins.join()}&run=ask`);
  return { page, asins };
}

test("lists the products from a link that don't fit into the comparison", async () => {
  const { page, asins } = await openWith(8);
  page.main.getByText(`Not shown from the link you opened: ${asins.slice(6).join(", ")}`);
  expect(screen.getAllByText(/^Analyzed/, { selector: "th p" })).toHaveLength(6);
  await page.go(`/research/compare?asins=${asins.slice(4).join()}`);
  page.main.getByText(`Not shown from the link you opened: ${asins.slice(6).join(", ")}`);
  await page.user.click(page.main.getByRole("button", { name: "Clear all" }));
  await page.go("/research");
  await page.go(`/research/compare?asins=${asins.slice(4).join()}`);
  expect(page.main.queryByText(/^Not shown/)).toBeNull();
});

test("each cost gets its own figures, even if the responses arrive out of order", async () => {
  const { page, asins } = await openWith(6);
  const late = asins.map((asin) => page.hold(`GET /products/${asin}`));
  for (const asin of asins) enter(asin, "1");
  await page.pass(500);
  for (const [place, asin] of asins.entries()) enter(asin, `$${2 + place}`);
  expect(document.querySelectorAll("td > :not([data-outdated])")).toHaveLength(0);
  await page.pass(500);
  for (const answer of late.toReversed()) await answer.release();

  const right = await Promise.all(
    asins.map((asin, place) => page.ask<ProductAnalysis>(`GET /products/${asin}?cost=${2 + place}`)),
  );
  expect(row("Profit per unit")).toEqual(
    right.map(({ profit }) => expect.stringContaining(formatCurrency(profit.net_profit) ?? "Unknown")),
  );
  expect(document.querySelectorAll("[data-outdated]")).toHaveLength(0);

  enter(EXAMPLE.asin, "-1");
  await page.pass(500);
  expect(row("ROI")[0]).toBe("UnknownEnter a cost price");
});

test("asks for the cost of the whole pack", async () => {
  const page = await openPage("/research/compare");
  const { products } = page.control.service.world;
  const { asin } = products.find(({ size }) => size.includes("Pack of 6"))!;
  await page.go(`/research/compare?asins=${asin},${EXAMPLE.asin}&run=ask`);
  await page.settled();
  screen.getByLabelText(`Cost price for ${asin} for all 6`);
});

test("keeps the typed costs when the user opens a product and goes back", async () => {
  const { page, asins } = await openWith(2);
  const typed = () =>
    asins.map((asin) => screen.getByLabelText<HTMLInputElement>(`Cost price for ${asin}`).value);
  enter(asins[0]!, "4");
  enter(asins[1]!, "5");
  await page.go(`/research/${asins[0]}`);
  await page.go(-1);
  expect(typed()).toEqual(["4", "5"]);
});

test("shows a cost that was just changed in the product's lead", async () => {
  const { page } = await openWith(2);
  const { id } = await page.ask<Lead>("POST /leads", { asin: EXAMPLE.asin, acquisition_cost: "5" });
  await page.go(`/leads?lead=${id}`);
  await page.user.tripleClick(screen.getByLabelText("Your cost per unit ($)"));
  await page.user.keyboard("18.5{Tab}");
  await page.settled();
  await page.go(-1);
  expect(screen.getByLabelText<HTMLInputElement>(`Cost price for ${EXAMPLE.asin}`).value).toBe("18.50");
});

test("rejects a barcode scanned into a cost field, and keeps the table", async () => {
  const { page } = await openWith(2);
  enter(EXAMPLE.asin, "012345678905");
  await page.pass(500);
  page.main.getByText("Enter an amount from 0 to 1,000,000");
  enter(EXAMPLE.asin, "4");
  await page.pass(500);
  expect(document.querySelectorAll("[data-outdated], [aria-invalid=true]")).toHaveLength(0);
});

test("analyzes a new product automatically once, and again on request", async () => {
  const ANALYZE = `/products/${EXAMPLE.asin}/analyze`;
  const { page } = await openWith(2, ({ control }) =>
    control.fault({ path: ANALYZE, status: 503, times: 1 }),
  );
  await page.pass(5000);
  expect(page.sent(ANALYZE)).toHaveLength(1);
  expect(row("Sales rank")[0]).toBe("Not analyzed yet");
  await page.user.click(page.main.getByRole("button", { name: "Try again" }));
  await page.settled();
  expect(row("Sales rank")[0]).toMatch(/^#/);
});

test("names a mistyped ASIN, and offers to remove it", async () => {
  const page = await openPage("/research/compare");
  await page.user.type(screen.getByLabelText("ASINs to compare"), `${EXAMPLE.asin}, b0nosuch00{Enter}`);
  await page.user.click(await page.main.findByRole("button", { name: "Remove B0NOSUCH00 from compare" }));
  page.main.getByText(`In tray: ${EXAMPLE.asin}`);
});

test("says how many pasted ASINs didn't fit, although the form has disappeared", async () => {
  const page = await openPage("/research/compare");
  const ten = Array.from({ length: 10 }, (_, n) => `B0NOSUCH0${n}`);
  await page.user.type(screen.getByLabelText("ASINs to compare"), `${ten.join()}{Enter}`);
  await page.settled();
  expect(page.toasts()).toEqual(["6 added; 4 not added (already there, or compare is full at 6)."]);
});

test.each([
  [[2, 5, 5], 1],
  [[0, -1], -1],
  [[5, null], -1],
])("finds the best of the profits %j at %s", (profits, place) => {
  expect(
    bestProfitAt(profits.map((net_profit) => ({ quick_info: { cost_price: 1 }, profit: { net_profit } }))),
  ).toBe(place);
});

test("accepts untidy URLs and outdated risk flags", () => {
  expect(asinsOfAddress(" b0sb000001 ,short,B0SB00000!")).toEqual(["B0SB000001"]);
  expect(riskSummary(["old_code", 7, { code: "x", severity: "critical" }])).toEqual({
    counts: [
      { severity: "critical", count: 1 },
      { severity: "info", count: 1 },
    ],
    messages: ["old code", "x"],
  });
});
