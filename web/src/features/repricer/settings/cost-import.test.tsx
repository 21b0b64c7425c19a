/*
 * Covers CSV header parsing directly and the cost import flow through the settings page. The page
 * tests upload a small CSV built from SKUs that the dashboard service returns, then read the
 * preview, change the column mapping or import. Each test opens its own page, and the find queries
 * wait for the preview to arrive before anything is asserted.
 */
import { expect, test } from "vitest";
import type { RepricerDashboard } from "#core/api/records/repricer.ts";
import { openPage } from "#testing/open-page.tsx";
import { readCsvHeader } from "./cost-import.ts";

// Between them the cases cover a byte order mark, a carriage return, an empty name that is
// dropped, doubled quotes, quotes in the middle of a name and a quote that is never closed. The
// third and fourth have a comma inside a name while the real separator is a semicolon or a tab, so
// counting commas alone would split them wrongly.
test.each([
  ['\ufeffsku, "Cost, net" ,,"Say ""hi"""\r\nA,1', ["sku", "Cost, net", 'Say "hi"']],
  ['a"b,c"d,e;f,a,"open, end', ["ab,cd", "e;f", "a", "open, end"]],
  ['sku;cost;"Notes, own"', ["sku", "cost", "Notes, own"]],
  ["MSKU\tCost/Unit, net\tDate", ["MSKU", "Cost/Unit, net", "Date"]],
  ["", []],
])("reads the column names of %j", (text, names) => {
  expect(readCsvHeader(text)).toEqual(names);
});

// The file has one good row, one whose cost isn't a number and one with an unknown SKU, so exactly
// one "OK" may appear.
test("a row that won't be imported isn't shown as OK", async () => {
  const page = await openPage("/settings/repricer");
  const [first, second] = (await page.callService<RepricerDashboard>("GET /repricer/dashboard")).items;
  const file = new File([`sku,cost\n${first!.sku},4.25\n${second!.sku},eight\nNONE,3`], "costs.csv", {
    type: "text/csv",
  });
  await page.user.upload(page.main.getByLabelText(/Drop the export/), file);
  expect(await page.main.findAllByText("OK")).toHaveLength(1);
});

// Twenty bad rows exceed the 8 problems listed at first, so the toggle has to appear. The last row
// is MUG-19 because numbering starts at 0, and getByText throws if it is missing, which makes it
// the assertion.
test("shows every problem in a file before it is imported", async () => {
  const page = await openPage("/settings/repricer");
  const rows = Array.from({ length: 20 }, (_, i) => `MUG-${i},three`);
  const file = new File([`sku,cost\n${rows.join("\n")}`], "costs.csv", { type: "text/csv" });
  await page.user.upload(page.main.getByLabelText(/Drop the export/), file);
  await page.user.click(await page.main.findByText("Show all 20"));
  page.main.getByText(/MUG-19/);
});

// "Paid" isn't recognized as a cost column. Keeping the element found earlier lets the test prove
// that this very message left the document after the column was chosen.
test("a file whose cost column isn't recognized says so until the column is chosen", async () => {
  const page = await openPage("/settings/repricer");
  const [{ sku } = {}] = (await page.callService<RepricerDashboard>("GET /repricer/dashboard")).items;
  const file = new File([`sku,Paid\n${sku},4.25`], "costs.csv", { type: "text/csv" });
  await page.user.upload(page.main.getByLabelText(/Drop the export/), file);
  const reason = await page.main.findByText(/^No costs or prices found/);
  await page.user.selectOptions(page.main.getByLabelText("Buy cost (per unit)"), "Paid");
  await page.main.findByText("OK");
  expect(reason.isConnected).toBe(false);
});

// The second row has a min of 30 and a max of 12, so it is refused while the first one is
// imported.
test("only the mapping that was previewed last can be imported", async () => {
  const page = await openPage("/settings/repricer");
  const [first, second] = (await page.callService<RepricerDashboard>("GET /repricer/dashboard")).items;
  const file = new File([`MSKU,Paid,Min,Max\n${first!.sku},4.25,,\n${second!.sku},1,30,12`], "costs.csv", {
    type: "text/csv",
  });
  await page.user.upload(page.main.getByLabelText(/Drop the export/), file);
  await page.main.findByText("Min above max");

  await page.user.selectOptions(page.main.getByLabelText("Buy cost (per unit)"), "Paid");
  await page.waitUntilSettled();
  // Holding the second preview keeps the first on screen with its button, so the click that
  // follows must send nothing.
  const next = page.holdResponse("POST /repricer/imports/generic/preview");
  await page.user.selectOptions(page.main.getByLabelText("Additional costs (per unit)"), "Paid");
  await page.user.click(page.main.getByText("Import 2 rows"));
  expect(page.getRequests("POST /repricer/imports/generic")).toEqual([]);

  await next.release();
  await page.user.click(page.main.getByText("Import 2 rows"));
  await page.waitUntilSettled();
  expect(page.getToasts()).toEqual(["Imported: 1 updated, 0 new, 1 problem."]);
  // With "Paid" mapped to both cost fields, the unit cost is 4.25 + 4.25 = 8.50; 4.25 would mean
  // that the earlier mapping was imported.
  expect((await page.callService<RepricerDashboard>("GET /repricer/dashboard")).items[0]?.unit_cost).toBe(
    "8.50",
  );
  page.main.getByText("costs.csv");
});
