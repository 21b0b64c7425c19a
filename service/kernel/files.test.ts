import { expect, test } from "vitest";
import { csv, file, xlsx } from "./files.ts";
import { readRecords, readRows } from "./tables.ts";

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
        ["P/L", "P/L"].map((name) => ({ name, header: HEADER, rows: ROWS })),
      ),
  ],
])("what is written as %s is read back as it was", async (_, write) => {
  expect((await readRecords(await (await write()).blob(), 2)).records).toEqual([
    { line: 2, values: { sku: "=1+1", unit_cost: "-5.25" } },
    { line: 3, values: { sku: 'a "b",\nc', unit_cost: "" } },
  ]);
});

test.each([
  ["tabs, with a mark in front", Buffer.from('\ufeffa\tb\r\n\r\n1,5\t8" Orée\r\n')],
  ["semicolons, from Windows", Buffer.from('a;b\n\n1,5;8" Orée', "latin1")],
  ["UTF-16", Buffer.from('\ufeffa\tb\n\n1,5\t8" Orée', "utf16le")],
])("%s", async (_, bytes) => {
  expect(await readRows(new Blob([bytes]))).toEqual([
    { line: 1, cells: ["a", "b"] },
    { line: 3, cells: ["1,5", '8" Orée'] },
  ]);
});

test.each([
  ["", "empty"],
  ["a\n1\n2\n3", "up to 2 rows"],
  ['a\n"open', "Line 2"],
  ["PK\x03\x04broken", "workbook"],
])("%j is refused with a sentence", async (text, words) => {
  await expect(readRecords(new Blob([text]), 2)).rejects.toMatchObject({
    status: 422,
    detail: expect.stringContaining(words),
  });
});

test("a file keeps its name", () => {
  expect(file('Café "1".csv', "", "text/csv").headers.get("content-disposition")).toBe(
    `attachment; filename="Caf_ _1_.csv"; filename*=UTF-8''Caf%C3%A9%20%221%22.csv`,
  );
});
