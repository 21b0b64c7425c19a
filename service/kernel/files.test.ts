/*
 * Tests how tables are written to files and read back, and how files from other spreadsheets are
 * understood. Most tests pass a small file to readRecords with the wanted columns and a place,
 * whose currency and country help to interpret amounts and dates. A problem in one row ends up in
 * that record's error, while an unusable file rejects the whole call.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { readTextFile } from "#core/api/read-csv.ts";
import { createCsvResponse, createFileResponse, createXlsxResponse } from "./files.ts";
import { readRecords, readRows } from "./tables.ts";
import { normalizeDate } from "./written-values.ts";

const US = { currency: "USD", country: "US" };
const HEADER = ["SKU", "Unit Cost"];
/**
 * Holds values that are easily damaged on the way: text that looks like a formula, a negative
 * number, a cell with quotes, a comma and a line break, and a missing cost, which comes back as an
 * empty string.
 */
const ROWS = [
  ["=1+1", -5.25],
  ['a "b",\nc', null],
];

// The workbook gets a second sheet without the wanted columns, which must not get in the way. Both
// sheets ask for the name "P/L", although Excel allows neither a slash nor duplicate names.
test.each([
  ["CSV", async () => createCsvResponse("a.csv", HEADER, ROWS)],
  [
    "XLSX",
    () =>
      createXlsxResponse(
        "a.xlsx",
        [HEADER, ["Notes"]].map((header) => ({ name: "P/L", header, rows: ROWS })),
      ),
  ],
])("reads back what it has written as %s", async (_, write) => {
  const { records } = await readRecords(await (await write()).blob(), { sku: {}, unit_cost: {} }, US);
  expect(records).toMatchObject([
    { line: 2, values: { sku: "=1+1", unit_cost: "-5.25" } },
    { line: 3, values: { sku: 'a "b",\nc', unit_cost: "" } },
  ]);
});

test("refuses a workbook with the same table on two sheets, and removes the apostrophe that protects text", async () => {
  // The header of the second sheet decides the outcome. With the same header, both sheets could be
  // the table. With "Units" instead of the cost, only "Jan" has both columns.
  const read = async (second: string[]) => {
    const sheets = [
      { name: "Jan", header: HEADER, rows: [["'=1+1", 5]] },
      { name: "Feb", header: second, rows: [["A", 6]] },
    ];
    const file = await (await createXlsxResponse("a.xlsx", sheets)).blob();
    return readRecords(file, { sku: {}, unit_cost: {} }, US);
  };
  await expect(read(HEADER)).rejects.toMatchObject({
    detail: expect.stringContaining("“Jan” and “Feb”"),
  });
  expect((await read(["SKU", "Units"])).records).toMatchObject([{ values: { sku: "=1+1" } }]);
});

/**
 * Columns without a type stay text, which is how the SKU 0012345 keeps its leading zeros.
 */
const PURCHASES = {
  sku: {},
  units: { type: "count" },
  unit_cost: { type: "amount" },
  prep_cost: { type: "amount" },
  purchase_date: { type: "day" },
  supplier: {},
} as const;

test("reads numbers and dates from a workbook, and refuses ambiguous text and percentages", async () => {
  const saved = new Blob([readFileSync(new URL("saved-by-a-spreadsheet.xlsx", import.meta.url))]);
  const { records } = await readRecords(saved, PURCHASES, US);
  expect(records).toMatchObject([
    {
      values: {
        sku: "0012345",
        units: "1000",
        unit_cost: "1250.5",
        prep_cost: "3.3330",
        purchase_date: "2026-02-01",
        supplier: "Käse",
      },
    },
    { error: "Unit cost: “1.250” can mean 1250 or 1.25. Write the one you mean." },
  ]);
  // Reads the same workbook again for a different column. A share of 0.1 could be a fraction or
  // already a percentage, so it's refused rather than guessed.
  const shares = await readRecords(saved, { coupon_pct: { type: "percentage" } }, US);
  expect(shares.records[0]!.error).toMatch(/“0.1” can mean 10% or 0.1%/);
});

// Both texts hold the same purchases, with each country's separators, date order and currency. In
// the German one, 8,333 is refused as ambiguous, but 0,125 is fine, because a group of thousands
// can't follow a lone zero.
test.each([
  [
    "German",
    { currency: "EUR", country: "DE" },
    `sku;units;unit_cost;prep_cost;purchase_date;supplier
0012345;1.000;1.250,50 €;0,5;01.10.2026;Käse & Söhne, GmbH
=A-1;24;8,50 €;8,333;25.02.26;"6"" Pfanne"
B;1.250.000;1.234.567,50 €;0,125;03.02.2026;`,
  ],
  [
    "American",
    US,
    `sku,units,unit_cost,prep_cost,purchase_date,supplier
0012345,"1,000","$1,250.50",0.5,10/1/2026,"Käse & Söhne, GmbH"
=A-1,24,$8.50,8.333,02/25/26,"6"" Pfanne"
B,"1,250,000","$1,234,567.50",0.125,2/3/2026,`,
  ],
])("reads a table that a %s spreadsheet saved as text", async (_, where, text) => {
  const { records } = await readRecords(new Blob([text]), PURCHASES, where);
  // Compares a row's error if it has one, and otherwise its values in column order.
  expect(records.map(({ values, error }) => error ?? Object.values(values))).toEqual([
    ["0012345", "1000", "1250.50", "0.5", "2026-10-01", "Käse & Söhne, GmbH"],
    where === US
      ? ["=A-1", "24", "8.50", "8.333", "2026-02-25", '6" Pfanne']
      : "prep_cost: “8,333” can mean 8333 or 8.3330. Write the one you mean.",
    ["B", "1250000", "1234567.50", "0.125", "2026-02-03", ""],
  ]);
});

// Each file holds the same header, a blank line and one row. Where whole lines are quoted, the row
// has to be unpacked twice: first to "1,5","8"" Orée" and then to the two cells.
test.each([
  ["with tabs and a byte order mark", Buffer.from('\ufeffa\tb\r\n\r\n1,5\t8" Orée\r\n')],
  ["with semicolons, from Windows", Buffer.from('a;b\n\n1,5;8" Orée', "latin1")],
  ["with quoted lines", Buffer.from('a,b\n\n"""1,5"",""8"""" Orée"""')],
  ["with all lines quoted, including the header", Buffer.from('"a,b"\n\n"""1,5"",""8"""" Orée"""')],
  ["in UTF-16", Buffer.from('\ufeffa\tb\n\n1,5\t8" Orée', "utf16le")],
  ["in UTF-16 from a Mac", Buffer.from('\ufeffa\tb\n\n1,5\t8" Orée', "utf16le").swap16()],
])("reads a file %s", async (_, bytes) => {
  expect(await readRows(new Blob([bytes]), (heading) => heading === "a")).toEqual([
    { line: 1, cells: ["a", "b"] },
    { line: 3, cells: ["1,5", '8" Orée'] },
  ]);
});

// Once unquoted, this cell looks like the start of another quoted line, as in the files above. It
// must not be unpacked a second time.
test("reads a value with a comma and a leading quotation mark from a file with a single column", async () => {
  const { records } = await readRecords(new Blob(['a\n"""Oru, 8 ft"']), { a: {} }, US);
  expect(records[0]!.values).toEqual({ a: '"Oru, 8 ft' });
});

// In order: no content, three rows where two are allowed, a quotation mark that never closes, and
// a file that starts like a ZIP archive, as workbooks do, but is broken.
test.each([
  ["", "empty"],
  ["a\n1\n2\n3", "up to 2 rows"],
  ['a\n"open', "Line 2"],
  ["PK\x03\x04broken", "workbook"],
])("refuses %j and says why", async (text, words) => {
  await expect(readRecords(new Blob([text]), { a: {} }, { ...US, maxRows: 2 })).rejects.toMatchObject({
    status: 422,
    detail: expect.stringContaining(words),
  });
});

// Parentheses mean a negative amount in accounting. The forms with a decimal comma work even with
// US settings, because 1.250,00 has only one possible reading.
test.each(["-$1,250.00", "($1,250.00)", "$(1,250.00)", "(1.250,00)", "-1.250,00 $"])(
  "reads %s as a negative amount",
  async (amount) => {
    // The quotation marks keep the comma inside the amount from splitting the cell.
    const { records } = await readRecords(new Blob([`fee\n"${amount}"`]), { fee: { type: "amount" } }, US);
    expect(records[0]!.values).toEqual({ fee: "-1250.00" });
  },
);

// The single byte 0xe4 isn't valid UTF-8. It must become a replacement character and not make the
// reader switch the whole text to another encoding.
test("trusts a byte order mark even if a character is invalid", async () => {
  expect(await readTextFile(new Blob(["\ufeffOrée", new Uint8Array([0xe4])]))).toBe("Orée\ufffd");
});

// Dates with dots are read day first in both countries, while dates with slashes follow the
// country. Whatever gives no valid date stays as written, such as 12/25/26 in Germany, which has
// no month 25.
test.each([
  ["2026-10-01", "2026-10-01", "2026-10-01"],
  ["2026-10-01T12:00:00Z", "2026-10-01T12:00:00Z", "2026-10-01T12:00:00Z"],
  ["1.2.26", "2026-02-01", "2026-02-01"],
  ["01.02.2026 10:30", "2026-02-01 10:30", "2026-02-01 10:30"],
  ["12/01/2026", "2026-12-01", "2026-01-12"],
  ["12/25/26", "2026-12-25", "12/25/26"],
  ["30.02.2026", "30.02.2026", "30.02.2026"],
  ["46054", "46054", "46054"],
])("reads the date %s as %s in the US and %s in Germany", (written, american, german) => {
  expect(["US", "DE"].map((country) => normalizeDate(written, country))).toEqual([american, german]);
});

test("sends special characters in a file name in both header formats", () => {
  // The plain name replaces the accent and the quotation marks with underscores. The second one
  // carries the exact name, percent-encoded as UTF-8.
  expect(createFileResponse('Café "1".csv', "", "text/csv").headers.get("content-disposition")).toBe(
    `attachment; filename="Caf_ _1_.csv"; filename*=UTF-8''Caf%C3%A9%20%221%22.csv`,
  );
});

test("compares an amount's currency sign with the currency of its own row", async () => {
  const file = new Blob(["sku,cost\nFR,€5\nUS,€5"]);
  // The currency can depend on the row's other values. Here €5 fits the FR row, but the US row
  // expects dollars and gets an error.
  const currency = ({ sku }: { sku?: string; cost?: string }) => (sku === "FR" ? "EUR" : "USD");
  const { records } = await readRecords(file, { sku: {}, cost: { type: "amount" } }, { ...US, currency });
  expect(records.map(({ error }) => error)).toEqual([undefined, expect.stringMatching(/isn't in USD/)]);
});
