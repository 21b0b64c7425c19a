/*
 * Checks how fields clean up pasted text, such as spreadsheet columns, invisible characters and
 * German amounts. `pasteColumn` puts text on the clipboard and presses the real paste shortcut, so
 * the page's own handling runs, and returns the field so that the test can read the result.
 */
import { expect, test } from "vitest";
import { openDemo } from "./demo.ts";

const demo = openDemo();

/** Pastes the cells in the format of a column copied from a spreadsheet. */
async function pasteColumn(label: string, cells: string[]) {
  // Without `exact`, a short label such as "ASIN" would also match longer labels that contain it.
  const field = demo.page.getByLabel(label, { exact: true });
  await field.click();
  // Every row ends with a line break, even the last: `["a", "b"]` becomes `a\r\nb\r\n`. A tab
  // within an entry separates two cells.
  await field.evaluate(
    (_, text) => {
      const copy = (event: ClipboardEvent) => {
        event.clipboardData?.setData("text/plain", text);
        // Without this, the browser would copy the selection and ignore the text set above.
        event.preventDefault();
      };
      document.addEventListener("copy", copy, { once: true });
      document.execCommand("copy");
    },
    `${cells.join("\r\n")}\r\n`,
  );
  await field.press("ControlOrMeta+v");
  return field;
}

test("finds the sellers of a pasted column of IDs", async () => {
  const { page, service } = demo;
  const ids = service.control.service.world.sellers.slice(1, 4).map(({ id }) => id);
  await page.getByRole("link", { name: "Sellers", exact: true }).first().click();
  await (await pasteColumn("Seller name, ID or storefront link", ids)).press("Enter");
  const rows = page.getByRole("region", { name: "Lookup results" }).locator("tbody tr");
  await rows.first().waitFor();
  // Compares the whole list, so there must be exactly one row for each ID, in the pasted order.
  expect(await rows.allInnerTexts()).toEqual(ids.map((id) => expect.stringContaining(id)));
});

test("a pasted column becomes a list of keywords, and can be undone", async () => {
  const { page } = demo;
  await page.getByRole("link", { name: "Market Analysis" }).first().click();
  await page.getByRole("tab", { name: "Listing keywords" }).click();
  const field = await pasteColumn("Keywords", ["steel spatula", "heat resistant"]);
  // The line break at the end must not count as a third keyword.
  await page.getByText("2 of up to 500 keywords").waitFor();
  await field.press("ControlOrMeta+z");
  expect(await field.inputValue()).toBe("");
});

test("doesn't cut off an ASIN that was copied with invisible characters", async () => {
  await demo.page.getByRole("link", { name: "Market Analysis" }).first().click();
  await demo.page.getByRole("tab", { name: "Listing keywords" }).click();
  // The mark and the space make this 12 characters long. If the field cut it to the 10 of an ASIN
  // before cleaning it, only `B0SB0000` would be left.
  const field = await pasteColumn("ASIN", ["\u200e B0SB000001"]);
  expect(await field.inputValue()).toBe("B0SB000001");
});

test("accepts a pasted German amount, and the comma key of a German number pad", async () => {
  const { page } = demo;
  await page.getByRole("link", { name: "Profit Calculator" }).first().click();
  // The dot groups thousands and the comma starts the decimals.
  const price = await pasteColumn("Sale price", ["1.299,00"]);
  expect(await price.inputValue()).toBe("1299.00");
  await price.fill("8");
  // Playwright's keyboard has a US layout, where this key types a dot, so the event is sent
  // through the browser's protocol.
  const keys = await page.context().newCDPSession(page);
  const comma = { code: "NumpadDecimal", key: "," };
  await keys.send("Input.dispatchKeyEvent", { ...comma, type: "keyDown", text: "," });
  await keys.send("Input.dispatchKeyEvent", { ...comma, type: "keyUp" });
  await price.pressSequentially("50");
  expect(await price.inputValue()).toBe("8.50");
});

test("a list takes the first of two pasted columns, or every cell of a single row", async () => {
  const { page } = demo;
  await page.getByRole("link", { name: "Settings", exact: true }).first().click();
  // The field is in a section that starts closed, so it has to be opened first.
  await page.locator("#advanced > summary").click();
  // With two rows, only the first column counts, so the reasons after the tabs are dropped.
  const field = await pasteColumn("IP risk brands", ["Marlette\tIP complaint", "Orée\tIP complaint"]);
  expect(await field.inputValue()).toBe("Marlette\nOrée");
  await field.fill("");
  // With a single row, the tab separates two entries of the list. The field was emptied first, so
  // the result comes from this paste alone.
  await pasteColumn("IP risk brands", ["Marlette\tOrée"]);
  expect(await field.inputValue()).toBe("Marlette\nOrée");
});
