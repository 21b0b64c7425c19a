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

/** The example product, which nobody has analysed, and others like it. */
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

test("a link names those of its products that find no room in the tray", async () => {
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

test("costs typed in a rush end on their own figures, in whatever order the answers come", async () => {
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

test("the cost of a pack is asked for the whole of it", async () => {
  const page = await openPage("/research/compare");
  const { products } = page.control.service.world;
  const { asin } = products.find(({ size }) => size.includes("Pack of 6"))!;
  await page.go(`/research/compare?asins=${asin},${EXAMPLE.asin}&run=ask`);
  await page.settled();
  screen.getByLabelText(`Cost price for ${asin} for all 6`);
});

test("Back from one of the products finds the costs that were typed", async () => {
  const { page, asins } = await openWith(2);
  const typed = () =>
    asins.map((asin) => screen.getByLabelText<HTMLInputElement>(`Cost price for ${asin}`).value);
  enter(asins[0]!, "4");
  enter(asins[1]!, "5");
  await page.go(`/research/${asins[0]}`);
  await page.go(-1);
  expect(typed()).toEqual(["4", "5"]);
});

test("a cost typed into a product's lead is there on the way back", async () => {
  const { page } = await openWith(2);
  const { id } = await page.ask<Lead>("POST /leads", { asin: EXAMPLE.asin, acquisition_cost: "5" });
  await page.go(`/leads?lead=${id}`);
  await page.user.tripleClick(screen.getByLabelText("Your cost per unit ($)"));
  await page.user.keyboard("18.5{Tab}");
  await page.settled();
  await page.go(-1);
  expect(screen.getByLabelText<HTMLInputElement>(`Cost price for ${EXAMPLE.asin}`).value).toBe("18.50");
});

test("a barcode scanned into a cost field is refused there, and the table stays", async () => {
  const { page } = await openWith(2);
  enter(EXAMPLE.asin, "012345678905");
  await page.pass(500);
  page.main.getByText("Enter an amount from 0 to 1,000,000");
  enter(EXAMPLE.asin, "4");
  await page.pass(500);
  expect(document.querySelectorAll("[data-outdated], [aria-invalid=true]")).toHaveLength(0);
});

test("a product is analysed by itself once, and again on demand", async () => {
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

test("a mistyped ASIN is named and can be removed by itself", async () => {
  const page = await openPage("/research/compare");
  await page.user.type(screen.getByLabelText("ASINs to compare"), `${EXAMPLE.asin}, b0nosuch00{Enter}`);
  await page.user.click(await page.main.findByRole("button", { name: "Remove B0NOSUCH00 from compare" }));
  page.main.getByText(`In tray: ${EXAMPLE.asin}`);
});

test("a paste that doesn't fit says so, though the form is gone", async () => {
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
])("of the profits %j the best is at %s", (profits, place) => {
  expect(
    bestProfitAt(profits.map((net_profit) => ({ quick_info: { cost_price: 1 }, profit: { net_profit } }))),
  ).toBe(place);
});

test("addresses and risk flags are read leniently", () => {
  expect(asinsOfAddress(" b0sb000001 ,short,B0SB00000!")).toEqual(["B0SB000001"]);
  expect(riskSummary(["old_code", 7, { code: "x", severity: "critical" }])).toEqual({
    counts: [
      { severity: "critical", count: 1 },
      { severity: "info", count: 1 },
    ],
    messages: ["old code", "x"],
  });
});
