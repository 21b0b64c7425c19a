/*
 * Tests the Keepa explorers through their visible controls and the requests they send: best
 * sellers, price drops and storefront analysis. The price-drop and storefront tests move the clock
 * past the typing delay and then compare the request list, which shows both what was sent and that
 * nothing extra was. Unreadable or ambiguous input must show an error at the field, and failed or
 * empty results must not be savable.
 */
import { screen } from "@testing-library/react";
import { expect, it } from "vitest";
import type { KeepaOffersAnswer } from "#core/api/records/keepa.ts";
import { type OpenPage, openComponent, openPage } from "#testing/open-page.tsx";
import { isStorefrontSellerInput } from "../storefront/storefront-inputs.ts";
import { KeepaStorefrontAnalysis } from "../storefront-analysis.tsx";

/**
 * Limiting the match to buttons keeps a heading or label with the same text from making the lookup
 * ambiguous.
 */
const getButton = (text: string | RegExp) =>
  screen.getByText<HTMLButtonElement>(text, { selector: "button" });

async function press(page: OpenPage, text: string | RegExp) {
  await page.user.click(getButton(text));
  await page.waitUntilSettled();
}

it("shows which category the list belongs to, and can't save products while there is an error", async () => {
  const page = await openPage("/keepa?tab=best&category_id=1055398&category_name=Home");
  await press(page, "Run");
  screen.getByText("Best sellers in Home");
  // The address already gives the category's ID and name, so no search is needed to run the list.
  expect(page.getRequests("GET /keepa/categories/search")).toEqual([]);

  await page.user.clear(screen.getByPlaceholderText("e.g. Home & Kitchen"));
  await page.user.keyboard("pet s");
  await page.advanceTime(600);
  await press(page, "Pet Supplies");
  await press(page, "Cancel");
  // Cancelling after picking another category must leave the heading on the one whose products are
  // listed.
  screen.getByText("Best sellers in Home");

  const heldResponse = page.holdResponse("GET /keepa/best-sellers");
  await press(page, "Recheck");
  await heldResponse.lose();
  await page.advanceTime(1000);
  // The total covers the whole test, including the list loaded by "Run".
  expect(page.getRequests("GET /keepa/best-sellers")).toHaveLength(4);
  expect(getButton("Save all to Leads").disabled).toBe(true);
});

it("scans for price drops immediately, once after several changes, and once for Recheck", async () => {
  const page = await openPage("/keepa?tab=deals");
  const getScans = () => page.getRequests("POST /keepa/deals").map(({ body }) => body);
  const drop = screen.getByLabelText<HTMLInputElement>("Minimum drop %");
  // Opening the tab scans with the default filters, before any input.
  expect(getScans()).toMatchObject([
    { price_type: 0, min_drop_pct: 20, max_rank: null, min_price: null, near_low: false },
  ]);

  await page.user.clear(drop);
  // Clearing the field leaves a selected "1" rather than nothing, so typing 25 replaces it instead
  // of producing 125.
  expect([drop.value, drop.selectionStart, drop.selectionEnd]).toEqual(["1", 0, 1]);
  await page.user.keyboard("25");
  await page.user.type(screen.getByLabelText("Max sales rank"), "100.000");
  await page.advanceTime(700);
  // Both edits fall within one delay and give a single scan. The rank "100.000" is read as 100000,
  // unlike a price, where a dot can also be a decimal point.
  expect(getScans().slice(1)).toMatchObject([{ min_drop_pct: 25, max_rank: 100_000 }]);

  await page.user.click(screen.getByText("At a 90-day low"));
  // Recheck is pressed before the delay for the new filter ends. It must scan with that filter at
  // once, and the delayed scan must not follow.
  await press(page, "Recheck");
  await page.advanceTime(2000);
  expect(getScans().slice(2)).toMatchObject([{ near_low: true }]);
});

it.each(["$1,000", "1k", "20%", "-5"])(
  "only shows an error for the price %j if the scan refuses it",
  async (text) => {
    const page = await openPage("/keepa?tab=deals");
    const price = screen.getByLabelText("Price from");
    await page.user.type(price, text);
    await page.advanceTime(700);
    const isRefused = screen.queryByText(/Min price: Enter a number/) !== null;
    // The field's error and the scan's refusal must agree: "$1,000" passes both, and the other
    // texts fail both.
    expect([price.hasAttribute("aria-invalid"), isRefused]).toEqual([text !== "$1,000", text !== "$1,000"]);
  },
);

const AMBIGUITY_ERROR = "“1.250” can mean 1250 or 1.25. Write the one you mean.";

it("doesn't scan for price drops while a price is ambiguous", async () => {
  const page = await openPage("/keepa?tab=deals");
  await page.user.type(screen.getByLabelText("Price from"), "1.250");
  await page.advanceTime(700);
  screen.getByText(AMBIGUITY_ERROR);
  // The one request is the scan from opening the tab.
  expect([getButton("Recheck").disabled, page.getRequests("POST /keepa/deals").length]).toEqual([true, 1]);
  // The extra digit makes the text "1.2500", which has one reading, so scanning resumes.
  await page.user.keyboard("0");
  await page.advanceTime(700);
  expect(page.getRequests("POST /keepa/deals").slice(1)).toMatchObject([{ body: { min_price: "1.2500" } }]);
});

// Surrounding spaces are ignored. Lowercase is accepted inside a storefront URL but not as a bare
// ID, and a short code isn't a seller.
it.each([
  [" A1B2C3D4E5F6G7 ", true],
  ["https://www.amazon.com/s?me=a1b2c3d4e5f6g7&x=1", true],
  ["a1b2c3d4e5f6g7", false],
  ["A1B2C3", false],
])("recognizes %j as a seller: %s", (text, isSeller) => expect(isStorefrontSellerInput(text)).toBe(isSeller));

it("analyzes a pasted seller automatically, and again after a filter changes", async () => {
  const page = await openComponent(<KeepaStorefrontAnalysis onOpen={() => {}} />);
  const { offers } = await page.callService<KeepaOffersAnswer>("GET /keepa/research/B0SB000001");
  // The seller must not be Amazon, so the ID comes from another offer in the service's answer.
  const { seller_id } = offers!.find(({ is_amazon }) => !is_amazon)!;
  await page.user.type(screen.getByLabelText("Seller ID or storefront URL"), seller_id!);
  await page.advanceTime(800);
  screen.getByText(/^\d+ analyzed listings$/);

  await press(page, "Sourcing filters");
  await page.user.type(screen.getByLabelText("Buy Box, at least ($)"), "$9,000");
  await page.user.type(screen.getByLabelText("Sales rank, at most"), "100.000");
  await page.advanceTime(800);
  // The first analysis comes from the pasted seller alone. The two filters typed within one delay
  // add just one more.
  expect(page.getRequests("POST /keepa/storefronts").map(({ body }) => body)).toMatchObject([
    { criteria: null },
    { criteria: { min_price: 9000, max_bsr: 100_000 } },
  ]);
  screen.getByText("0 meet your sourcing filters");
  expect(getButton("Save 0 to Leads").disabled).toBe(true);

  await page.user.type(screen.getByLabelText("Buy Box, at most ($)"), "1.250");
  await page.advanceTime(800);
  screen.getByText(AMBIGUITY_ERROR);
  // The ambiguous maximum price blocks both the automatic run and the button, so the count stays
  // at 2.
  expect([getButton("Recheck").disabled, page.getRequests("POST /keepa/storefronts").length]).toEqual([
    true,
    2,
  ]);
});
