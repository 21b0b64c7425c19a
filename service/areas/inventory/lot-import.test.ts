/*
 * Uploads CSV files of purchases through the import route, then checks both the notes in the
 * response and the cost lots on record. Importing more than once matters here, because the result
 * depends on how the later rows match what earlier files left behind. Rows go through importFile
 * if its short notation can express them, and straight to upload if a test needs other columns.
 */
import { expect, test } from "vitest";
import type { CostLot, ImportMatch, InventoryImportResult } from "#core/api/records/inventory.ts";
import { DAY } from "#service/kernel/clock.ts";
import { testService } from "#service/testing.ts";

const { fetchBody, control } = testService();

const upload = (...lines: string[]) =>
  fetchBody<InventoryImportResult>("POST /finance/cost-lots/import", {
    body: new File([lines.join("\n")], "a.csv"),
  });

const fetchLots = (sku: string) => fetchBody<CostLot[]>(`GET /finance/cost-lots?seller_sku=${sku}`);

/**
 * Imports rows written as "SKU day units cost", with days in February. If the day is "-", the file has no date
 * column.
 */
function importFile(text: string) {
  const rows = text.split(", ").map((row) => row.split(" "));
  // Only the first row is checked, so a file must give a day in every row or in none. "A 2 10 5"
  // becomes "A,10,5,2026-02-02", and "A - 10 5" becomes "A,10,5".
  const isDated = rows[0]![1] !== "-";
  return upload(
    `sku,units,unit_cost${isDated ? ",purchase_date" : ""}`,
    ...rows.map(([sku, day, units, cost]) =>
      [sku, units, cost, ...(isDated ? [`2026-02-${day!.padStart(2, "0")}`] : [])].join(),
    ),
  );
}

/** Shows the units and cost of each row, and of the purchase on record that it matches. */
const formatMatches = (matches: ImportMatch[] = []) =>
  matches.map(({ listed, recorded }) =>
    [listed, recorded].map((it) => `${it.units} ${Number(it.landed_unit_cost)}`).join(" and "),
  );

test.each([
  ["a list that has grown", "A 2 10 5, B 2 5 3", "A 2 10 5, B 2 5 3, A 16 10 5", { known: 2 }, "10 5, 10 5"],
  ["two equal purchases on one day", "A 2 10 5, A 2 10 5", "A 2 10 5, A 2 10 5", { known: 2 }, "10 5, 10 5"],
  ["a corrected cost", "A 2 10 5", "A 2 10 6", { corrected: ["10 6 and 10 5"] }, "10 6"],
  ["a new row above a similar one", "A 2 10 5", "A 2 10 6, A 2 10 5", { known: 1 }, "10 5, 10 6"],
  ["different units on the same day", "A 2 10 5", "A 2 12 5", { similar: ["12 5 and 10 5"] }, "10 5, 12 5"],
  ["the same units on another day", "A 2 10 5", "A 28 10 6", { similar: ["10 6 and 10 5"] }, "10 5, 10 6"],
  ["different units on another day", "A 2 10 5", "A 3 12 5", {}, "10 5, 12 5"],
  ["no dates in the first file", "A - 10 5", "A 9 10 5, A 20 10 5", { known: 1 }, "10 5, 10 5"],
  ["no dates in the second file", "A 2 10 5", "A - 10 5, A - 7 5", { known: 1 }, "10 5, 7 5"],
])("counts each purchase once, at its latest cost: %s", async (_, first, second, notes, purchases) => {
  await importFile(first);
  control.advance(DAY);
  const { known, corrected, similar } = await importFile(second);
  // Notes that a case leaves out must be zero or empty, so an unexpected match fails the test too.
  expect({ known, corrected: formatMatches(corrected), similar: formatMatches(similar) }).toEqual({
    ...{ known: 0, corrected: [], similar: [] },
    ...notes,
  });
  const lots = (await fetchLots("A")).map((it) => `${it.units} ${Number(it.landed_unit_cost)}`);
  // The lots are sorted as text, so "10 5" comes before "7 5".
  expect(lots.sort().join(", ")).toBe(purchases);
});

test("doesn't import a deleted purchase again, even after a restart", async () => {
  await importFile("A 2 10 5");
  await fetchBody(`DELETE /finance/cost-lots/${(await fetchLots("A"))[0]!.id}`);
  control.restart();
  // The row at 5 matches the deleted purchase, which still takes part in the comparison. The row
  // at 6 has the same day and units, but a deleted purchase can't be corrected or count as
  // similar, so it is imported as new.
  expect(await importFile("A 2 10 5, A 2 10 6")).toMatchObject({ imported: 1, known: 1, similar: [] });
  expect(await fetchLots("A")).toMatchObject([{ unit_cost: "6.00" }]);
});

test("keeps a purchase's extra costs unless the file contains others", async () => {
  const savePrepCost = (prep_cost: string) =>
    fetchBody("PUT /inventory/sku-settings", { body: { seller_sku: "A", prep_cost } });
  const uploadPurchase = (heading: string, values: string) =>
    upload(`sku,purchase_date,units,${heading}`, `A,2026-02-02,10,${values}`);
  await savePrepCost("0.50");
  await uploadPurchase("unit_cost", "5");
  await savePrepCost("0.80");
  // The lot was recorded at 5.50. The comparison uses its own extra cost of 0.50 instead of the
  // new 0.80, so the row still matches.
  expect(await uploadPurchase("unit_cost", "5")).toMatchObject({ known: 1 });
  await uploadPurchase("unit_cost", "6");
  expect(await fetchLots("A")).toMatchObject([{ landed_unit_cost: "6.50" }]);
  await uploadPurchase("unit_cost,prep", "6,1");
  // Now the file names the prep cost itself, so 6 + 1 replaces 6 + 0.50.
  expect(await fetchLots("A")).toMatchObject([{ landed_unit_cost: "7.00" }]);
});
