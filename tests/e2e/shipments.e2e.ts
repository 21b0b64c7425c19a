/*
 * Works through the shipment screens of a demo application, from label printing and packing to
 * dates and double clicks. The tests share one demo window, so each starts by navigating with
 * openPlan, and what an earlier test saved is still there for the later ones. Printed output is
 * checked outside the application: readPrintedLabels copies the HTML of the print frame into a
 * second browser, which turns it into a PDF and a screenshot to measure and scan.
 */
import { PDFDocument } from "pdf-lib";
import { type Browser, chromium, type Locator } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { WORKSPACES } from "#service/kernel/samples.ts";
import { getAccount } from "#service/shop/account.ts";
import { readBarcodeTexts } from "#testing/read-barcodes.ts";
import { ensureBrowser } from "../../scripts/lib/browser.ts";
import { openDemo } from "./demo.ts";

const demo = openDemo();
const INCH = 25.4;

/** Print with a second browser, because the application doesn't allow other pages. */
let printer: Browser;
beforeAll(async () => {
  printer = await chromium.launch({ executablePath: ensureBrowser() });
});
// The printer is missing if its launch failed, and this hook still runs then.
afterAll(() => printer?.close());

async function openPlan(name: string | RegExp) {
  const { page } = demo;
  await page.getByRole("link", { name: "Shipments", exact: true }).first().click();
  await page.getByRole("link", { name }).first().click();
  await page.getByRole("navigation", { name: "Shipment steps" }).waitFor();
}

/**
 * The exact match keeps "Print" from also finding "Print FNSKU labels". It has no effect on a
 * regular expression.
 */
const pressButton = (name: string | RegExp) => demo.page.getByRole("button", { name, exact: true }).click();

/**
 * Prints the labels in the last print frame. Returns the paper size, the labels' positions in mm and the
 * scanned barcodes.
 */
async function readPrintedLabels() {
  const frames = demo.page.locator('iframe[title="Print labels"]');
  const html = await frames
    .last()
    .evaluate((frame: HTMLIFrameElement) => frame.contentDocument?.documentElement.outerHTML);
  // Removes the frames once they are read, so that neither the next call nor a later wait for a
  // print frame can match an old one.
  await frames.evaluateAll((all) => all.map((frame) => frame.remove()));
  // The resolution of a thermal printer.
  const printPage = await printer.newPage({ deviceScaleFactor: 203 / 96 });
  // The copied HTML starts at the root element and lacks a doctype. Without one, the browser would
  // lay out the labels in quirks mode.
  await printPage.setContent(`<!doctype html>${html}`);
  // The page size set in the CSS decides the paper, not the default format. PDF sizes are in
  // points, 72 to the inch, so a width of 612 becomes 215.9 mm below.
  const pages = (await PDFDocument.load(await printPage.pdf({ preferCSSPageSize: true }))).getPages();
  // Converts CSS pixels, 96 to the inch, to millimetres. The factor is written out because this
  // function runs in the page, where INCH doesn't exist.
  const labels = await printPage.locator(".zq-label").evaluateAll((all) =>
    all.map((label) => {
      const [x, y] = [label.getBoundingClientRect().x, label.getBoundingClientRect().y].map(
        (px) => (px / 96) * 25.4,
      );
      const bars = label.querySelector(".zq-bc")!.clientHeight / label.clientHeight;
      // A label counts as cut if its content is taller than the label, or if its title is missing
      // or has no height.
      return {
        x,
        y,
        bars,
        isCut: label.scrollHeight > label.clientHeight || !label.querySelector(".zq-title")?.clientHeight,
      };
    }),
  );
  // At the scale set above, one inch becomes 203 pixels, so the barcode must be readable from as
  // many dots as the printer has.
  const scanned = await readBarcodeTexts(await printPage.locator(".zq-label").first().screenshot());
  await printPage.close();
  const size = [pages[0]!.getWidth(), pages[0]!.getHeight()].map((points) => (points / 72) * INCH);
  return { pages: pages.length, size, labels, scanned };
}

test("prints scannable labels in the right size, on all seven label stocks", async () => {
  const { page } = demo;
  await openPlan("Weekend buys");
  await pressButton("Settings");
  const stocks = {
    avery_5160: [8.5 * INCH, 11 * INCH],
    dymo_30334: [2.25 * INCH, 1.25 * INCH],
    dymo_30252: [3.5 * INCH, 1.125 * INCH],
    rollo_2_25x1_25: [2.25 * INCH, 1.25 * INCH],
    rollo_4x6: [4 * INCH, 6 * INCH],
    brother_dk1201: [90, 29],
    brother_62mm: [62, 29],
  };
  // A precision of 0 allows a difference of less than 0.5 mm, and a precision of 1 less than 0.05.
  // The labels array must match in length too, so exactly one label may be printed.
  for (const [stock, size] of Object.entries(stocks)) {
    await page.getByLabel("FNSKU label stock").selectOption(stock);
    await pressButton("Print a test label");
    const result = await readPrintedLabels();
    expect(result, stock).toMatchObject({
      pages: 1,
      size: size.map((mm) => expect.closeTo(mm, 0)),
      labels: [{ isCut: false, bars: expect.closeTo(0.42, 1) }],
      scanned: ["X00EXAMPLE"],
    });
  }
  // Drops the stock selected last in the loop, so that the print below uses the saved setting.
  await page.keyboard.press("Escape");
  await pressButton("Discard changes");

  await pressButton("Print FNSKU labels");
  await pressButton("Print");
  const { pages, labels } = await readPrintedLabels();
  // A sheet holds 30 labels, so 30 labels need one page and 31 need two.
  expect(pages).toBe(Math.ceil(labels.length / 30));
  // The last label of the first sheet, where errors in spacing have added up the most. It must
  // start about 144.5 mm from the left and 241.3 mm from the top.
  expect(labels[29]).toMatchObject({ x: expect.closeTo(5.6875 * INCH, 1), y: expect.closeTo(9.5 * INCH, 1) });
});

test("keyboard navigation continues through a long grid, even after labels were printed automatically", async () => {
  const { page } = demo;
  const getFocusedLabel = () => page.evaluate(() => document.activeElement?.getAttribute("aria-label"));
  await openPlan("Best sellers top-up");
  await pressButton("Settings");
  await page.getByLabel("Print labels as I add units").click();
  await pressButton("Save settings");
  await page.getByText("Label printer settings saved").waitFor();
  await page.keyboard.press("Escape");
  await pressButton("Continue to packing");
  await page.getByLabel("Group identical boxes").uncheck();
  await pressButton("Add boxes like box 1");
  await page.keyboard.type("200\n");
  await expect.poll(getFocusedLabel).toBe("Length of box 201");

  for (const _ of Array(4)) await page.keyboard.press("Tab");
  await page.keyboard.press("ArrowUp");
  // The window ignores keys while it prints.
  await page.locator('iframe[title="Print labels"]').waitFor({ state: "attached" });
  // Give the page's print timer enough time, even on a busy machine.
  await page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 200)));
  // With the key press above, this makes 60 steps up. Box 1 and its 200 copies end at box 201, so
  // the focus must arrive at box 141.
  for (const _ of Array(59)) await page.keyboard.press("ArrowUp");
  await page.keyboard.type("7");
  await page.getByText("Saved", { exact: true }).waitFor();
  expect(await getFocusedLabel()).toMatch(/ in box 141$/);
  expect(await page.locator("input:focus").inputValue()).toBe("7");
});

test("Amazon's labels open in their own window", async () => {
  await openPlan(/^Restock/);
  const [viewer] = await Promise.all([demo.page.waitForEvent("popup"), pressButton("Open to print")]);
  // Polled, because the window may open before it has the address of the file.
  await expect.poll(() => viewer.url()).toMatch(/^blob:/);
  await viewer.close();
});

test("shows the end of long SKUs while packing", async () => {
  const { page, service } = demo;
  const account = getAccount(service.control.service.workspaces.get(WORKSPACES.live.id)!);
  // The two SKUs differ only at the end, so a shortened name would hide which one is meant.
  const skus = ["NEW", "USED"].map((end) => `CAROLINAWHOLESALE-THERMOMETER-ROSE-${end}`);
  for (const [i, sku] of skus.entries())
    account.saveListing({
      sku,
      asin: "B0SB000001",
      condition: ["new_new", "used_good"][i]!,
      channel: "FBA",
      price: 1999,
    });

  await openPlan("Weekend buys");
  for (const sku of skus) {
    await page.getByLabel("Search your products").fill(sku);
    await page.getByLabel(`Units of ${sku}`).press("Enter");
  }
  await pressButton("Continue to packing");
  for (const sku of skus) {
    const name = page.getByRole("columnheader").getByText(sku);
    // A difference above 0 means that the text is wider than its element and gets cut off.
    expect(await name.evaluate((it) => it.scrollWidth - it.clientWidth), sku).toBe(0);
  }
});

test("an incomplete date is marked as invalid, and only discarded after asking", async () => {
  const { page } = demo;
  await openPlan("Weekend buys");
  const details = page.getByRole("button", { name: /^Costs and dates of/ }).first();
  await details.click();
  const expires = page.getByLabel(/^Expiration of/);
  // A half-typed date input has an empty value, just like an untouched one. Only badInput tells
  // them apart.
  const isHalfTyped = () => expires.evaluate((it: HTMLInputElement) => it.validity.badInput);
  await expires.pressSequentially("11");
  // After the month, the focus is on the day. This key skips it, so the date has a month and a
  // year but no day.
  await page.keyboard.press("ArrowRight");
  await page.keyboard.type("2027");
  await details.click();
  await pressButton("Keep editing");
  await page.getByText("Use a valid date").waitFor();
  expect(await isHalfTyped()).toBe(true);

  await expires.press("Escape");
  await page.getByText("Use a valid date").waitFor({ state: "detached" });
  expect(await isHalfTyped()).toBe(false);
  await expires.pressSequentially("11302027");
  await page.keyboard.press("Enter");
  await page.getByText("Expires 2027-11-30").waitFor();

  // Clears only the year, where the typing ended, so the date is incomplete again.
  await page.keyboard.press("Backspace");
  await page.keyboard.press("Enter");
  await page.getByText("Use a valid date").waitFor();
  // Clears the day and the month as well. The field is then empty instead of incomplete, so Enter
  // may remove the saved date.
  for (const key of ["ArrowLeft", "Backspace", "ArrowLeft", "Backspace", "Enter"])
    await page.keyboard.press(key);
  await page.getByText("Expires 2027-11-30").waitFor({ state: "detached" });
});

test("a double click counts as one click on buttons, switches and sections", async () => {
  const { page } = demo;
  const mouse = await page.context().newCDPSession(page);
  const doubleClick = async (target: Locator) => {
    const { x, y, width, height } = (await target.boundingBox())!;
    // The place is measured once. If the first click removes or moves the target, the second one
    // lands on whatever is there now.
    const place = { x: x + width / 2, y: y + height / 2 };
    await page.mouse.move(place.x, place.y);
    const start = Date.now() / 1000;
    for (const clickCount of [1, 2]) {
      // Use separate timestamps. Otherwise, a busy machine might not treat this as a double click.
      const click = { ...place, button: "left", clickCount, timestamp: start + clickCount / 10 } as const;
      await mouse.send("Input.dispatchMouseEvent", { type: "mousePressed", ...click });
      await mouse.send("Input.dispatchMouseEvent", { type: "mouseReleased", ...click });
      await page.waitForTimeout(100);
    }
  };
  await openPlan("Weekend buys");
  const removeButtons = page.getByRole("button", { name: /^Remove / });
  const before = await removeButtons.count();
  // When the first product disappears, another Remove button can move under the pointer. The
  // second click must not remove that product too.
  await doubleClick(removeButtons.first());
  await expect.poll(() => removeButtons.count()).toBe(before - 1);
  // Close the message about cartons that still contain the product, because it doesn't disappear
  // automatically.
  await page.getByRole("button", { name: "Close toast" }).click();

  await page.getByRole("link", { name: "Leads", exact: true }).first().click();
  await page.getByRole("button", { name: "View options" }).click();
  const column = page.getByRole("menuitemcheckbox", { name: "ROI", exact: true });
  await doubleClick(column);
  // One click hides the column, and a second one would show it again.
  expect(await column.isChecked()).toBe(false);
  await page.keyboard.press("Escape");

  await page.getByRole("link", { name: "Profit Analytics", exact: true }).first().click();
  const explanation = page.getByText("How these numbers are built");
  // The raw mouse events use positions in the window and don't scroll to their target.
  await explanation.scrollIntoViewIfNeeded();
  await doubleClick(explanation);
  expect(await page.locator("details[open]", { has: explanation }).count()).toBe(1);

  await page.getByRole("link", { name: "Inventory", exact: true }).first().click();
  await doubleClick(page.getByText(/^Show hidden/));
  expect(await page.getByRole("switch", { name: /^Show hidden/ }).isChecked()).toBe(true);
  await doubleClick(page.getByRole("row").nth(3).getByRole("button").first());
  // Gives a second dialog, or the closing of the first, time to show up before counting.
  await page.waitForTimeout(300);
  expect(await page.getByRole("dialog").count()).toBe(1);
});
