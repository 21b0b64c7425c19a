/*
 * Drives product research in one demo application that all the tests share. The order matters: the
 * first test uses the search page, the second goes to the page of the example product, and the
 * price tests continue there without navigating. The price tests make the service fail on demand
 * and compare positions on the screen before and after.
 */
import { expect, test } from "vitest";
import { EXAMPLE_PRODUCT } from "#service/world/products.ts";
import type { Product } from "#service/world/world.ts";
import { openDemo } from "./demo.ts";

const demo = openDemo();

test("finds a scanned product, shows its details, saves and opens it, all with the keyboard", async () => {
  const { page } = demo;
  const { keyboard } = page;
  // Takes the eighth and ninth products, so that two different codes can be scanned in a row.
  const [{ asin, title, upc }, otherProduct] = demo.service.control.service.world.products.slice(7) as [
    Product,
    Product,
  ];

  await keyboard.press("g");
  await keyboard.press("r");
  await page.getByLabel("ASIN, UPC, EAN, ISBN or keyword").waitFor();
  // The line break presses Enter, as a scanner does after a code.
  await keyboard.type("200000000000\n");
  await page.getByText("No products match “200000000000”").waitFor();
  // A scan replaces the previous one, even if it follows immediately.
  await keyboard.type(`${otherProduct.upc}\n${upc}\n`);
  await page.getByText(`1 result for “${upc}”`).waitFor();

  const row = page.getByRole("row", { name: title });
  await row.focus();
  await keyboard.press("Enter");
  const details = page.getByRole("complementary", { name: `Details: ${asin}` });
  await details.waitFor();
  await keyboard.press("Escape");
  // Wait until the panel is gone before moving the focus to a button in the row.
  await details.waitFor({ state: "detached" });

  await row.getByRole("button", { name: `Save: ${title}` }).focus();
  await keyboard.press("Enter");
  await page.getByRole("menuitem", { name: "New folder…" }).press("Enter");
  await page.getByLabel("New folder").waitFor();
  await keyboard.type("Scanned today\n");
  await row.getByRole("button", { name: `Saved · Scanned today: ${title}` }).waitFor();

  // The button in the row still has the focus.
  await keyboard.type(`${otherProduct.upc}\n`);
  await page.getByText(`1 result for “${otherProduct.upc}”`).waitFor();
  // An ASIN leads straight to the product page instead of a result list. It's typed in lower case,
  // but the address has its original spelling.
  await keyboard.type(`${asin.toLowerCase()}\n`);
  await page.waitForURL((url) => url.pathname === `/research/${asin}`);
  expect(new URL(page.url()).search).toBe("");
});

test("the product page doesn't scroll when another tab opens", async () => {
  const { page } = demo;
  await page.evaluate((address) => {
    // `pushState` changes the address without loading a document and fires no event, so `popstate`
    // is dispatched by hand to tell the page's router.
    history.pushState({ idx: history.length }, "", address);
    dispatchEvent(new PopStateEvent("popstate"));
  }, `/research/${EXAMPLE_PRODUCT.asin}`);
  const tabs = page.getByRole("tablist", { name: "Product details" });
  // Focusing the tab is enough to open it, because nothing clicks it before its table is awaited.
  await tabs.getByRole("tab", { name: "Offers" }).focus();
  await page.getByRole("table", { name: "Offers by seller" }).waitFor();
  await page.evaluate(() => scrollTo(0, 500));
  // The box is relative to the viewport, so it changes if the page scrolls or if content above the
  // tabs changes its height.
  const place = await tabs.boundingBox();

  await page.keyboard.press("ArrowRight");
  await page.getByRole("heading", { name: "Price, rank and offers" }).waitFor();
  expect(await tabs.boundingBox()).toEqual(place);
});

// Each test uses its own price, because a price that failed to load is fetched again later, and then cached.
test.each([
  [0, "31"],
  [200, "42"],
])("the price field doesn't move when its request fails, scrolled by %i px", async (place, price) => {
  const { page, service } = demo;
  const { control } = service;
  const field = page.getByLabel("Sale price");
  await field.fill("30");
  await page.evaluate((top) => scrollTo(0, top), place);
  // The browser only corrects the scroll position in the next frame.
  const getFieldTop = () =>
    field.evaluate(async (it) => {
      // Three frames leave time for the correction before the position is read.
      for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
      return Math.round(it.getBoundingClientRect().y);
    });
  const before = await getFieldTop();

  control.fault({ path: `/products/${EXAMPLE_PRODUCT.asin}`, status: 500 });
  // `fill` left the focus in the field, so these keys change the price and cause a request, which
  // now fails.
  await page.keyboard.type(price);
  const message = page.getByText("Couldn't load the figures for these inputs");
  await message.waitFor({ state: "attached" });
  expect(await getFieldTop()).toBe(before);

  // Clear the fault before the next key, so that the request for the new price succeeds and
  // removes the message.
  control.clearFaults();
  await page.keyboard.type("5");
  await message.waitFor({ state: "detached" });
  expect(await getFieldTop()).toBe(before);
});
