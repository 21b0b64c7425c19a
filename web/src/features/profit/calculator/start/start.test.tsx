/*
 * Covers filling the calculator from the settings and from a product's saved analysis. The first
 * tests call `prefillFromSettings` directly. The others open the whole page, call the service to
 * create analyses, and move the time forward themselves, because both the lookup and the
 * calculation wait for a pause in typing before they send anything.
 */
import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { EXAMPLE_PRODUCT } from "#service/world/products.ts";
import { MINUTE_MS } from "#shared/durations.ts";
import { openPage } from "#testing/open-page.tsx";
import { prefillFromSettings } from "./prefill.ts";

const FBM = { default_fulfillment: "FBM", fbm_shipping_per_unit: "1.50" } as const;

// Each row has the settings, a field, its expected value, and the rest of its note after "From
// your settings". An empty string means that the note has nothing more to say; undefined means
// that the field gets no value and no note.
test.each([
  [{ prep_cost: 0 }, "prep_cost", "0", ""],
  [{ min_profit: "some" }, "min_profit", undefined, undefined],
  [FBM, "fulfillment_fee", "0", ": you fulfil orders yourself (FBM)"],
  [
    { inbound_shipping_per_unit: "0.80", inbound_shipping_per_lb: 0.5 },
    "inbound_shipping",
    "0.80",
    "; add $0.50 per lb of the product's weight",
  ],
  [{ inbound_placement: "minimal" }, "inbound_placement_fee", undefined, undefined],
  [{ storage_months: 0 }, "storage_fee", "0", ": no storage time"],
  [{ storage_months: 2 }, "storage_fee", undefined, undefined],
] as const)("%j fills %s with %s", (settings, name, value, noteSuffix) => {
  const { values, notes } = prefillFromSettings(settings);
  expect([values[name], notes[name]?.note.replace("From your settings", "")]).toEqual([value, noteSuffix]);
});

test("a product's fulfillment method overrides the one in the settings", () => {
  // The shipping cost per unit becomes a custom cost only when the user fulfils orders, so its
  // absence in the second call shows that FBA won.
  expect(prefillFromSettings(FBM).values.custom_costs).toMatchObject([{ amount: "1.50" }]);
  expect(prefillFromSettings(FBM, "FBA").values.custom_costs).toBeUndefined();
});

const getProductField = () => screen.getByRole("combobox", { name: "Start from a product" });
const getField = (name: string) => screen.getByLabelText<HTMLInputElement>(name);

test("a saved analysis fills the form, which then shows the same profit", async () => {
  const page = await openPage("/calculator");
  // Typed in lower case to check that the lookup converts the text to upper case.
  await page.user.type(getProductField(), EXAMPLE_PRODUCT.asin.toLowerCase());
  // As long as the lookup's typing pause, so the request is sent.
  await page.advanceTime(300);
  // `getByText` throws if there is no match, so this line is a check in itself.
  page.main.getByText(/You haven't analysed that product yet/);

  // These fees are quoted for a different price than the one in the form.
  await page.callService(`POST /products/${EXAMPLE_PRODUCT.asin}/analyze`, { cost: "4", sale_price: "99" });
  page.control.advance(5000);
  const { profit } = await page.callService<ProductAnalysis>(`GET /products/${EXAMPLE_PRODUCT.asin}`);
  // The text hasn't changed and failed lookups aren't retried automatically, so Enter is what
  // requests the analysis again.
  await page.user.keyboard("{Enter}");
  await page.waitUntilSettled();
  // The calculation has its own pause of 400 ms after the form changes.
  await page.advanceTime(400);
  const profitLabel = page.main.getByRole("figure", { name: /^Net profit/ }).getAttribute("aria-label");
  // Compares the digits without the minus sign, so the check doesn't depend on how the label
  // writes a loss.
  expect(profitLabel).toContain(String(profit.net_profit).replace("-", ""));

  await page.user.click(page.main.getByRole("button", { name: "Clear product" }));
  expect(getField("Cost price").value).toBe("");
  await page.user.type(getProductField(), EXAMPLE_PRODUCT.asin);
  await page.advanceTime(300);
  // Loading the same ASIN a second time must fill the form again after it was cleared.
  expect(getField("Cost price").value).toBe("4");
});

test("a newer analysis of the product updates the form, except for the fields that the user has changed", async () => {
  const analyse = (cost: string) =>
    page.callService(`POST /products/${EXAMPLE_PRODUCT.asin}/analyze`, { cost });
  const getShownValues = () => [getField("Cost price").value, getField("Sale price").value];
  const page = await openPage("/calculator");
  await analyse("4");
  await page.user.type(getProductField(), EXAMPLE_PRODUCT.asin);
  await page.advanceTime(300);
  page.main.getByRole("textbox", { name: "Sale price", description: "The price on Mar 11, 2026" });
  // Selects the whole price, so the typed one replaces it.
  await page.user.tripleClick(getField("Sale price"));
  await page.user.keyboard("33.33");

  await analyse("5");
  // Nothing is typed here. The cost goes from 4 to 5 only because time passes, while the edited
  // sale price stays.
  await page.advanceTime(11 * MINUTE_MS);
  expect(getShownValues()).toEqual(["5", "33.33"]);
  page.main.getByText(
    /^The referral fee is a fixed amount\. If you change the sale price, update the fee too/,
  );

  // Leaving the page and coming back must keep the edited price and still pick up the newest cost.
  await page.go("/settings/about");
  await analyse("6");
  await page.go("/calculator");
  expect(getShownValues()).toEqual(["6", "33.33"]);
});

test("starts with a blank form, and says so, if the settings can't be loaded", async () => {
  const page = await openPage("/calculator", {
    beforeRender: ({ control }) => control.fault({ path: "/settings/sourcing", status: 500 }),
  });
  page.main.getByText("Saved targets didn't load");
  expect(getField("Prep & labeling").value).toBe("");
});
