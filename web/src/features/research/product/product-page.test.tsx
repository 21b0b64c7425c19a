/*
 * Opens the product page against a simulated service and checks what the user sees, along with the
 * requests that were sent. The tests cover where the cost and price come from (address, lead, last
 * use or typing), when an analysis runs, and how the figures react to slow or failed responses.
 * Many tests follow the same pattern: set a fault or hold a response, act, let time pass, then
 * compare the decision panel with the input fields. Simulated time has to be advanced explicitly
 * before a typed amount takes effect.
 */
import { act, fireEvent, screen, within } from "@testing-library/react";
import { expect, test } from "vitest";
import { qk } from "#core/api/query-keys.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import type { LeadListPage } from "#core/api/records/sourcing.ts";
import { RETRY_INTERVAL_MS } from "#core/page/recovery.ts";
import { chooseWorkspace } from "#core/session/session-store.ts";
import { createEligibilityChecker } from "#service/areas/eligibility/eligibility.ts";
import { isOnComplaintsList } from "#service/areas/ip-risk/complaints.ts";
import { getSimulatedFault } from "#service/areas/research/simulated-faults.ts";
import { WORKSPACES } from "#service/kernel/service.ts";
import { EXAMPLE_PRODUCT } from "#service/world/products.ts";
import { openPage, type PageOptions } from "#testing/open-page.tsx";

const PRODUCT = `/products/${EXAMPLE_PRODUCT.asin}`;
/**
 * The address has the ASIN in lower case, while `PRODUCT` has it as the service expects it. Tests
 * that use this helper therefore also depend on the page converting it.
 */
const openProduct = (query = "", options?: PageOptions) =>
  openPage(`/research/${EXAMPLE_PRODUCT.asin.toLowerCase()}${query}`, options);

const getDecisionPanel = () => screen.getByRole("region", { name: "Your buy decision" });
/**
 * The selector picks the label inside a paragraph, because the same words could occur elsewhere in
 * the panel. The amount is the node right after it.
 */
const getShownCost = () =>
  within(getDecisionPanel()).getByText("Your cost", { selector: "p > span" }).nextSibling?.textContent;
/**
 * Replaces the whole value in one event, so there are no intermediate amounts as there would be
 * with real typing.
 */
const enter = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } });
const getInputTexts = () =>
  ["Cost price", "Sale price"].map((name) => screen.getByLabelText<HTMLInputElement>(name).value);

test("analyzes the product on the first visit, and shows the cost again on the next", async () => {
  const page = await openProduct("?cost=9.5");
  expect(getShownCost()).toBe("$9.50");
  // The page first asks for a stored analysis. There is none yet, so it starts one run by itself.
  expect([
    page.getRequests(`GET ${PRODUCT}`).length,
    page.getRequests(`POST ${PRODUCT}/analyze`).length,
  ]).toEqual([1, 1]);

  await page.go("/research");
  await page.go(`/research/${EXAMPLE_PRODUCT.asin}`);
  // This address has no cost, so the value must have been remembered from the first visit.
  expect(screen.getByLabelText("Cost price")).toHaveProperty("value", "9.5");
  expect(getDecisionPanel().textContent).toContain("Last used $9.50");
  // The count covers both visits: the second one finds the stored analysis and doesn't run
  // another.
  expect(page.getRequests(`POST ${PRODUCT}/analyze`)).toHaveLength(1);
});

// The empty value saves the lead through `/leads`, the other one through `/keepa/leads`. The page
// must offer the cost from either.
test.each(["", "/keepa"])("offers the cost from %s/leads on the first visit", async (plane) => {
  const lead = { asin: EXAMPLE_PRODUCT.asin, acquisition_cost: "8.25", analyze: false };
  const page = await openPage(`/research/${EXAMPLE_PRODUCT.asin}`, {
    beforeRender: ({ callService }) => callService(`POST ${plane}/leads`, lead),
  });
  await page.waitUntilSettled();
  await page.press("use");
  expect(screen.getByLabelText("Cost price")).toHaveProperty("value", "8.25");
});

test("uses the lead's cost, price and fulfillment method, but not for fields that the user has edited", async () => {
  const lead = { asin: EXAMPLE_PRODUCT.asin, acquisition_cost: "8.25", sale_price: "40", fulfillment: "FBM" };
  const page = await openProduct("?from=lead", {
    async beforeRender({ callService, control }) {
      await callService("POST /leads", { ...lead, analyze: false });
      // The lead already exists when requests for it start to fail, so the page has to report an
      // error and not treat the product as one without a lead.
      control.fault({ path: "/leads", status: 503 });
    },
  });
  page.main.getByText("Couldn't load this product's lead");
  // Nothing is requested for the product until the lead is known, because a run without its cost
  // and price would give different figures.
  expect(page.getRequests("/products/*")).toEqual([]);
  page.control.clearFaults();
  // No button is pressed here: the page has to ask for the lead again by itself after the
  // interval.
  await page.advanceTime(RETRY_INTERVAL_MS);
  expect(page.getRequests(`POST ${PRODUCT}/analyze`)).toMatchObject([
    { body: { cost: "8.25", sale_price: "40.00", fulfillment: "FBM" } },
  ]);
  expect([getInputTexts(), getShownCost()]).toEqual([["8.25", "40.00"], "$8.25"]);

  // Emptying a field counts as an edit. The cost therefore stays empty below when the lead changes
  // to 9, while the untouched price follows it from 40.00 to 41.00.
  enter("Cost price", "");
  const { items } = await page.callService<LeadListPage>("GET /leads?limit=1");
  await page.callService(`PATCH /leads/${items[0]!.id}/fields`, { acquisition_cost: "9", sale_price: "41" });
  await act(() => page.cache.invalidateQueries({ queryKey: qk.leadsAll }));
  await page.waitUntilSettled();
  expect(getInputTexts()).toEqual(["", "41.00"]);
});

test("asks before it analyzes a product from an unknown link, and offers to try again", async () => {
  const page = await openProduct("?run=ask");
  expect(page.getRequests(`POST ${PRODUCT}/analyze`)).toEqual([]);
  // The fault applies once, so the first run fails and the one started by "Try again" succeeds.
  page.control.fault({ path: `${PRODUCT}/analyze`, status: 503, times: 1 });
  await page.user.click(page.main.getByRole("button", { name: "Run Amazon analysis" }));
  await page.main.findByText("The Amazon analysis didn't finish");
  await page.user.click(page.main.getByRole("button", { name: "Try again" }));
  await page.main.findByText("No verdict yet");
});

test("can run an analysis while one from another workspace is still running", async () => {
  const page = await openProduct("?run=ask");
  // The first workspace's run is held until the page shows the second workspace. Its late answer
  // must neither count as the second workspace's result nor block a new run there.
  const slow = page.holdResponse(`POST ${PRODUCT}/analyze`);
  await page.user.click(page.main.getByRole("button", { name: "Run Amazon analysis" }));
  await page.waitUntilSettled();
  act(() => chooseWorkspace(WORKSPACES.quiet.id));
  await page.go(`/research/${EXAMPLE_PRODUCT.asin}?run=ask`);
  await slow.release();
  await page.user.click(page.main.getByRole("button", { name: "Run Amazon analysis" }));
  await page.main.findByText("No verdict yet");
});

test("each workspace uses the cost of its own lead", async () => {
  const lead = { asin: EXAMPLE_PRODUCT.asin, analyze: false };
  const page = await openProduct("?from=lead", {
    async beforeRender({ callService }) {
      await callService("POST /leads", { ...lead, acquisition_cost: "8.25" });
      // The same ASIN gets a different cost in each workspace, so a lead that is cached without
      // regard to the workspace would show 8.25 in both.
      await callService("POST /leads", { ...lead, acquisition_cost: "7" }, { workspace: "quiet" });
    },
  });
  expect(getInputTexts()).toEqual(["8.25", ""]);
  act(() => chooseWorkspace(WORKSPACES.quiet.id));
  await page.go(`/research/${EXAMPLE_PRODUCT.asin}?from=lead`);
  expect(getInputTexts()).toEqual(["7.00", ""]);
});

test("Back restores the typed cost and price, until the user switches to another workspace", async () => {
  const page = await openProduct("?cost=9.5");
  enter("Cost price", "4");
  enter("Sale price", "50");
  await page.go("/leads");
  await page.go(-1);
  // The typed values win over the 9.5 in the address, and the field shows "4" just as it was
  // typed.
  expect([getInputTexts(), getShownCost()]).toEqual([["4", "50"], "$4.00"]);

  await page.go("/leads");
  // Switching away and straight back is enough to drop the typed values, even though the workspace
  // is the same one as before. The cost then comes from the address again.
  act(() => chooseWorkspace(WORKSPACES.quiet.id));
  act(() => chooseWorkspace(WORKSPACES.live.id));
  await page.go(-1);
  expect(getInputTexts()).toEqual(["9.5", ""]);
});

test("mentions complaints by the brand next to the verdict", async () => {
  const page = await openPage("/research");
  // Finds a product with the service's own rule, so the test doesn't depend on a particular ASIN.
  const { asin } = page.control.service.world.products.find((it) => isOnComplaintsList(it))!;
  await page.go(`/research/${asin}?cost=1`);
  await page.advanceTime(1000);
  within(getDecisionPanel()).getByText(/^IP risk: Complaints reported/);
});

test("says that an ASIN doesn't exist, and doesn't analyze it", async () => {
  const page = await openPage("/research/B0NOSUCH00");
  page.main.getByText("ASIN not found");
  expect(page.getRequests("POST /products/*")).toEqual([]);
});

test("the figures always end up matching the cost in the field", async () => {
  const page = await openProduct();
  // Holds the read for a cost of 3 while the user goes on to type 4. When the older answer arrives
  // late, it must not replace the figures for 4.
  const slow = page.holdResponse(`GET ${PRODUCT}`);
  enter("Cost price", "3");
  await page.advanceTime(500);
  expect(getDecisionPanel().getAttribute("aria-busy")).toBe("true");
  enter("Cost price", "4");
  await page.advanceTime(500);
  await slow.release();
  expect(getShownCost()).toBe("$4.00");

  // The run starts with a cost of 4, and the field is emptied before it finishes. Its result must
  // not bring back a verdict for the old cost.
  const run = page.holdResponse(`POST ${PRODUCT}/analyze`);
  await page.user.click(page.main.getByRole("button", { name: "Run again on Amazon" }));
  enter("Cost price", "");
  await page.advanceTime(500);
  await run.release();
  expect(getDecisionPanel().textContent).toContain("No verdict yetEnter a cost price");
  // Only cost changes were made here, and those don't need a new fee quote.
  expect(page.getRequests(`POST ${PRODUCT}/fees`)).toEqual([]);
});

test("keeps the last figures, and shows an error, if new ones can't be loaded", async () => {
  const page = await openProduct("?cost=5");
  // The fault ends after two failed requests, so the page can recover within the test.
  page.control.fault({ path: PRODUCT, status: 500, times: 2 });
  enter("Cost price", "6");
  await page.advanceTime(500);
  const retry = await page.main.findByRole("button", { name: "Try again" });
  // The field already says 6, but the panel keeps the figures for 5, which are the last ones that
  // loaded.
  expect(getShownCost()).toBe("$5.00");
  await page.user.click(retry);
  await page.waitUntilSettled();
  expect(getShownCost()).toBe("$6.00");
});

test.each(["Cost price", "Sale price"])("rejects a barcode scanned into %s", async (name) => {
  const page = await openProduct("?cost=5");
  // As a number, this is 12,345,678,905, far above the limit of 1,000,000.
  enter(name, "012345678905");
  await page.advanceTime(500);
  page.main.getByRole("textbox", { name, description: "Enter an amount from 0 to 1,000,000" });
  // The field's own message must be the only alert: the page hides its general error about the
  // figures while an amount is invalid.
  expect(page.main.getAllByRole("alert")).toHaveLength(1);
});

test("the figures add up to the profit, including shipping to the buyer", async () => {
  await openProduct("?cost=5&fulfillment=FBM");
  // Reads the first dollar amount after a label, so "-$3.10" gives -3.1. If there is no amount,
  // the result is NaN and the comparison below fails.
  const getAmount = (label: string) =>
    Number(
      within(getDecisionPanel())
        .getByText(label, { selector: "dt" })
        .nextSibling?.textContent?.match(/-?\$\d+\.\d\d/)?.[0]
        .replace("$", ""),
    );
  const costs = getAmount("Amazon fees") + getAmount("Freight & prep") + getAmount("Other costs");
  // The 5 is the cost from the address. Shipping to the buyer must be part of one of the three
  // cost lines, or the sum won't match.
  expect(getAmount("Sale price") - costs - 5).toBeCloseTo(getAmount("Net profit"));
});

test("explains that the cost is for the whole pack", async () => {
  const page = await openProduct();
  const pack = page.control.service.world.products.find(({ size }) => size === "Pack of 3");
  await page.go(`/research/${pack?.asin}`);
  page.main.getByRole("textbox", {
    name: "Cost price",
    description: "The total for all 3 items in the pack.",
  });
});

test("saves a lead with the chosen fulfillment method, and without a price unless the user typed one", async () => {
  const page = await openProduct("?cost=5&fulfillment=FBM");
  await page.user.click(page.main.getByRole("button", { name: "Save as lead" }));
  await page.waitUntilSettled();
  // The page can show a price that the user didn't type. Saving must send null for it, so that the
  // lead doesn't record it as the user's choice.
  expect(page.getRequests("POST /leads")).toMatchObject([{ body: { fulfillment: "FBM", sale_price: null } }]);
  await page.go("/leads");
  page.main.getByText("FBM");
});

test("links to each approval that a product needs", async () => {
  const page = await openProduct();
  const { world, workspaces } = page.control.service;
  const eligibility = createEligibilityChecker(workspaces.get(WORKSPACES.live.id)!);
  // Looks for a second link (index 1) in the product's first reason, because a product with one
  // link couldn't show that every link is listed.
  const product = world.products.find(
    ({ asin }) => eligibility.getProductEligibility(asin).reasons?.[0]?.approval_links?.[1],
  );
  await page.go(`/research/${product?.asin}?tab=risks`);
  await page.user.click(page.main.getByRole("button", { name: /^Eligibility Approval needed/ }));
  expect(page.main.getAllByRole("link", { name: /^Request approval/ })).toHaveLength(2);
});

test("shows an estimate until Amazon's fees for a new price arrive, and requests them only once", async () => {
  const page = await openProduct("?cost=5");
  page.control.fault({ path: `${PRODUCT}/fees`, status: 503, times: 1 });
  enter("Sale price", "99");
  await page.advanceTime(500);
  expect(getDecisionPanel().textContent).toContain("Interim estimate: getting Amazon's fees at this price…");
  // Even after a minute, the failed quote waits for the user. The total of two requests below is
  // the failed one plus the one from this button.
  await page.advanceTime(60_000);
  await page.user.click(page.main.getByRole("button", { name: "Retry fee quote" }));
  await page.main.findByText("at $99.00");

  // Clearing the price and typing 99 again must reuse the quote that was already received.
  enter("Sale price", "");
  await page.advanceTime(800);
  enter("Sale price", "99");
  await page.advanceTime(800);
  expect(getDecisionPanel().textContent).not.toContain("Interim");
  expect(page.getRequests(`POST ${PRODUCT}/fees`)).toHaveLength(2);
});

test("gets Amazon's fees for a typed price if nobody is selling the product", async () => {
  const page = await openProduct();
  const { world } = page.control.service;
  // Leaves out products with a simulated fault, so that the missing price is the only thing that
  // is special about this one.
  const product = world.products.find((it) => !getSimulatedFault(it) && world.getPrice(it) === null)!;
  await page.go(`/research/${product.asin}?cost=1`);
  expect(getDecisionPanel().textContent).toContain("Needs a sale price");
  enter("Sale price", "99");
  await page.advanceTime(800);
  await page.main.findByText("at $99.00");
  // The dollar sign must follow the label directly, so a loss with a minus sign wouldn't match.
  expect(getDecisionPanel().textContent).toMatch(/Net profit\$\d/);
});

// "toString" exists on every plain object, so a careless lookup would accept it as a tab. It has
// to count as unknown, which lets the hash choose the tab.
test.each([
  ["?tab=Risk", "Eligibility & risks"],
  ["?tab=toString#breakdown", "Profit breakdown"],
  ["?tab=nothing", "Overview"],
])("%s opens the tab %s", async (address, name) => {
  const page = await openProduct(address);
  page.main.getByRole("tab", { name, selected: true });
});

test("shows an older analysis that has no checks, and risk codes without details", async () => {
  const page = await openProduct("?tab=risks", {
    async beforeRender({ callService, control }) {
      // Takes a real analysis and removes two fields from it, so that the rest of the record stays
      // realistic.
      const {
        checks: _,
        fees_current: __,
        ...older
      } = await callService<ProductAnalysis>(`POST ${PRODUCT}/analyze`, {});
      // With status 200, the fault serves as a replacement response. The 7 isn't even text, and
      // the page must still render.
      control.fault({ path: PRODUCT, status: 200, body: { ...older, risk_flags: ["price_volatility", 7] } });
    },
  });
  page.main.getByRole("button", { name: /^Price swings Volatile/ });
  page.main.getByRole("button", { name: /^Eligibility Eligible/ });
});
