import { readFileSync } from "node:fs";
import { strFromU8, strToU8, unzipSync, zipSync } from "fflate";
import { expect, test } from "vitest";
import { fileText } from "#core/api/read-csv.ts";
import { csv, file, xlsx } from "./files.ts";
import { readRecords, readRows } from "./tables.ts";
import { dayReader } from "./written-values.ts";

const USD = { currency: "USD" };
const HEADER = ["SKU", "Unit Cost"];
const ROWS = [
  ["=1+1", -5.25],
  ['a "b",\nc', null],
];

test.each([
  ["CSV", async () => csv("a.csv", HEADER, ROWS)],
  [
    "XLSX",
    () =>
      xlsx(
        "a.xlsx",
        [HEADER, ["Notes"]].map((header) => ({ name: "P/L", header, rows: ROWS })),
      ),
  ],
])("what is written as %s is read back as it was", async (_, write) => {
  const { records } = await readRecords(await (await write()).blob(), { sku: {}, unit_cost: {} }, USD);
  expect(records).toMatchObject([
    { line: 2, values: { sku: "=1+1", unit_cost: "-5.25" } },
    { line: 3, values: { sku: 'a "b",\nc', unit_cost: "" } },
  ]);
});

test("a workbook with a second such sheet is refused, and text comes back without its guard", async () => {
  const read = async (second: string[]) => {
    const sheets = [
      { name: "Jan", header: HEADER, rows: [["'=1+1", 5]] },
      { name: "Feb", header: second, rows: [["A", 6]] },
    ];
    const file = await (await xlsx("a.xlsx", sheets)).blob();
    return readRecords(file, { sku: {}, unit_cost: {} }, USD);
  };
  await expect(read(["Unit Cost", "SKU"])).rejects.toMatchObject({
    detail: expect.stringContaining("“Jan” and on “Feb”"),
  });
  expect((await read(["SKU", "Units"])).records).toMatchObject([{ values: { sku: "=1+1" } }]);
});

const saved = readFileSync(new URL("saved-by-a-spreadsheet.xlsx", import.meta.url));
const SHEET = "xl/worksheets/sheet1.xml";

/** The same workbook with "<x:c>" for "<c>". */
function prefixed(workbook: Uint8Array) {
  const files = Object.entries(unzipSync(workbook)).map(([path, file]) => [
    path,
    /^xl\/(worksheets\/|styles|workbook.xml|sharedStrings)/.test(path)
      ? strToU8(
          strFromU8(file)
            .replace(/<(\/?)(?=\w+[\s/>])/g, "<$1x:")
            .replace("xmlns=", "xmlns:x="),
        )
      : file,
  ]);
  return new Uint8Array(zipSync(Object.fromEntries(files)));
}

test.each([
  ["a workbook", saved],
  ["one whose tags have a prefix", prefixed(saved)],
  ["a calculated one", edited(SHEET, "<v>0.1</v>", "<v>0.10000000000000002</v>")],
])("%s gives percentages and errors as they are shown, and takes no text for an amount", async (_, bytes) => {
  const file = new Blob([bytes]);
  const { records } = await readRecords(
    file,
    {
      sku: {},
      units: { holds: "count" },
      purchase_date: { holds: "day" },
      coupon_pct: { holds: "percentage" },
      cashback_pct: { holds: "percentage" },
      prep_cost: { holds: "amount" },
    },
    USD,
  );
  expect(records.map(({ values }) => Object.values(values!))).toEqual([
    ["0012345", "1000", "2026-02-01", "10", "0.5", "3.333"],
    ["A-2", "24", "2026-02-25", "12.5", "", "#N/A"],
  ]);
  expect((await readRecords(file, { unit_cost: { holds: "amount" } }, USD)).records).toMatchObject([
    { values: { unit_cost: "1250.5" } },
    { refused: "Unit cost: “1.250” can mean 1250 or 1.25. Write the one you mean." },
  ]);
});

/** The same workbook with another text in one of its files. */
function edited(path: string, before: string | RegExp, after: string) {
  const files = unzipSync(saved);
  files[path] = strToU8(strFromU8(files[path]!).replace(before, after));
  return new Uint8Array(zipSync(files));
}

/** It says that its first file takes 400 MB. */
function swollen() {
  const bytes = Buffer.from(saved);
  const first = bytes.indexOf("PK\x01\x02");
  bytes.writeUInt16LE(0, first + 10);
  bytes.writeUInt32LE(400_000_000, first + 24);
  return new Uint8Array(bytes);
}

const far = (cell: string) => edited(SHEET, "</sheetData>", `<row r="1048576">${cell}</row></sheetData>`);

test.each([
  ["with a value in its last cell", far('<c r="XFD1048576"><v>1</v></c>'), /far outside/],
  ["with a format there", far('<c r="XFD1048576" s="1"/>'), "2026-02-01"],
  ["with an empty cell there", far('<c r="XFD1048576" s="1"><v></v></c>'), "2026-02-01"],
  ["of 400 MB", swollen(), /too large/],
  [
    "that counts its days from 1904",
    edited("xl/workbook.xml", /<workbookPr[^>]*>/, '<workbookPr date1904="true"/>'),
    "2030-02-02",
  ],
  ["with a time", edited(SHEET, "<v>46054</v>", "<v>46054.3333333333</v>"), "2026-02-01 08:00:00"],
])("a workbook %s", async (_, bytes, outcome) => {
  const reading = readRecords(new Blob([bytes]), { purchase_date: { holds: "day" } }, USD);
  if (outcome instanceof RegExp)
    await expect(reading).rejects.toMatchObject({ detail: expect.stringMatching(outcome) });
  else expect((await reading).records[0]!.values).toEqual({ purchase_date: outcome });
});

test.each([
  ["[$€-407]", "€", "EUR"],
  ["[$CHF-807]", "CHF", "CHF"],
])("a workbook's amount that is shown with %s is refused in another currency", async (format, sign, its) => {
  const bytes = edited("xl/styles.xml", /\[\$\$-409\]/g, format);
  const unitCost = async (currency: string) =>
    (await readRecords(new Blob([bytes]), { unit_cost: { holds: "amount" } }, { currency })).records[0];
  expect(await unitCost("USD")).toMatchObject({
    refused: expect.stringContaining(`“1250.5${sign}” isn't in USD`),
  });
  expect(await unitCost(its)).toMatchObject({ values: { unit_cost: "1250.5" } });
});

test.each([
  ["tabs, with a mark in front", Buffer.from('\ufeffa\tb\r\n\r\n1,5\t8" Orée\r\n')],
  ["semicolons, from Windows", Buffer.from('a;b\n\n1,5;8" Orée', "latin1")],
  ["lines in quotes", Buffer.from('a,b\n\n"""1,5"",""8"""" Orée"""')],
  ["all lines in quotes", Buffer.from('"a,b"\n\n"""1,5"",""8"""" Orée"""')],
  ["UTF-16", Buffer.from('\ufeffa\tb\n\n1,5\t8" Orée', "utf16le")],
  ["UTF-16 of a Mac", Buffer.from('\ufeffa\tb\n\n1,5\t8" Orée', "utf16le").swap16()],
])("%s", async (_, bytes) => {
  expect(await readRows(new Blob([bytes]), (heading) => heading === "a")).toEqual([
    { line: 1, cells: ["a", "b"] },
    { line: 3, cells: ["1,5", '8" Orée'] },
  ]);
});

test("a text with a comma and a quotation mark in front stands in a file of one column", async () => {
  const { records } = await readRecords(new Blob(['a\n"""Oru, 8 ft"']), { a: {} }, USD);
  expect(records[0]!.values).toEqual({ a: '"Oru, 8 ft' });
});

test.each([
  ["", "empty"],
  ["a\n1\n2\n3", "up to 2 rows"],
  ['a\n"open', "Line 2"],
  ["PK\x03\x04broken", "workbook"],
])("%j is refused with a sentence", async (text, words) => {
  await expect(readRecords(new Blob([text]), { a: {} }, { ...USD, mostRows: 2 })).rejects.toMatchObject({
    status: 422,
    detail: expect.stringContaining(words),
  });
});

test.each(["-$1,250.00", "($1,250.00)", "$(1,250.00)", "(1.250,00)", "-1.250,00 $"])(
  "%s is below zero",
  async (amount) => {
    const { records } = await readRecords(new Blob([`fee\n"${amount}"`]), { fee: { holds: "amount" } }, USD);
    expect(records[0]!.values).toEqual({ fee: "-1250.00" });
  },
);

test("a file's mark counts for more than a broken letter", async () => {
  expect(await fileText(new Blob(["\ufeffOrée", new Uint8Array([0xe4])]))).toBe("Orée\ufffd");
});

test.each([
  ["2026-10-01", "2026-10-01"],
  ["2026-10-01T12:00:00Z", "2026-10-01T12:00:00Z"],
  ["1.2.26", "2026-02-01"],
  ["01.02.2026 10:30", "2026-02-01 10:30"],
  ["25/12/2026", "2026-12-25"],
  ["12/25/26", "2026-12-25"],
  ["2/2/2026", "2026-02-02"],
  ["2-Jan-26", "2026-01-02"],
  ["October 1, 2026", "2026-10-01"],
  ["2. Mrz. 26", "2026-03-02"],
  ["12/01/2026", "12/01/2026"],
  ["30.02.2026", "30.02.2026"],
  ["26-10-01", "26-10-01"],
  ["46054", "46054"],
])("the day %s alone is read as %s", (written, day) => {
  expect(dayReader([written])(written)).toBe(day);
});

test("a file's other days tell which number is the month", () => {
  expect(["25/12/2026", "12/25/2026", "1.12.2026"].map((known) => dayReader([known])("12/01/2026"))).toEqual([
    "2026-01-12",
    "2026-12-01",
    "12/01/2026",
  ]);
  expect(dayReader(["25/12/2026", "12/25/2026"])("12/01/2026")).toBe("12/01/2026");
  expect(["25.12.2026", "12.25.2026"].map((known) => dayReader([known])("12.1.2026"))).toEqual([
    "2026-01-12",
    "2026-12-01",
  ]);
});

test("a file keeps its name", () => {
  expect(file('Café "1".csv', "", "text/csv").headers.get("content-disposition")).toBe(
    `attachment; filename="Caf_ _1_.csv"; filename*=UTF-8''Caf%C3%A9%20%221%22.csv`,
  );
});

test("an amount's sign is compared with the currency of its own row", async () => {
  const file = new Blob(["sku,cost\nFR,€5\nUS,€5"]);
  const currency = ({ sku }: { sku?: string; cost?: string }) => (sku === "FR" ? "EUR" : "USD");
  const { records } = await readRecords(file, { sku: {}, cost: { holds: "amount" } }, { currency });
  expect(records.map(({ refused }) => refused)).toEqual([undefined, expect.stringMatching(/isn't in USD/)]);
});
