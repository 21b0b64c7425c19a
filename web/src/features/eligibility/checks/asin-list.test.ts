/*
 * Checks the ASIN list parser with tables and loose text. The table-driven cases cover separators,
 * headings, quoting and line endings in input that should be read without leftovers. The last test
 * covers leftovers and the limit.
 */
import { expect, test } from "vitest";
import { parseAsinCheckList } from "./asin-list.ts";

const [A, B] = ["B0AAAAAAA1", "B0BBBBBBB2"];

// Each case holds a name, the input text and the expected pairs of ASIN and SKU, in input order.
test.each<[string, string, [string, string | null][]]>([
  [
    "a file with a byte-order mark",
    `\uFEFFASIN,SKU\r\n${A},one\r\n\r\n${B},`,
    [
      [A, "one"],
      [B, null],
    ],
  ],
  ["a note in a column name", `Title,ASIN (child),Seller SKU (yours)\nLamp,${A},one`, [[A, "one"]]],
  ["semicolons", `\nasin;sku;seller sku\n${A};no;yes`, [[A, "yes"]]],
  ["commas before semicolons", `a;b,asin\nx;y,${A}`, [[A, null]]],
  ["tabs and a short line", `name, long\tasin\nLamp\nCup, red\t${A}`, [[A, null]]],
  ["quoted cells", `sku,asin\n"6"" pot, red",${A}`, [[A, '6" pot, red']]],
  [
    "inch marks",
    `title\tasin\tsku\n12" pan\t${A}\t12"\n"Best lid\t${B}\t8"x`,
    [
      [A, '12"'],
      [B, '8"x'],
    ],
  ],
  [
    "inch marks that would pair up over two lines",
    `title,asin\n"Best lid,${A}\nPan 12",${B}`,
    [
      [A, null],
      [B, null],
    ],
  ],
  [
    "inch marks like these after the ASINs",
    `asin,title,sku\n${A},"Best lid,one\n${B},Pan 12",two`,
    [
      [A, "one"],
      [B, "two"],
    ],
  ],
  ["line breaks in a cell that mentions an ASIN", `title,asin\n"Lid,\nfits ${B}",${A}`, [[A, null]]],
  ["line breaks in a cell", `,title,asin\n,"Lamp,\n\nred",${A}`, [[A, null]]],
  ["lines that end with only a carriage return", `asin,sku\r${A},one\r`, [[A, "one"]]],
  ["a duplicate in lowercase", `asin,sku\n${A.toLowerCase()},first\n${A},second`, [[A, "first"]]],
  [
    "any mix of separators",
    ` "${A}"|;\n${B} 030640615x,asin`,
    [
      [A, null],
      [B, null],
      ["030640615X", null],
    ],
  ],
])("reads %s", (_, text, items) => {
  // Comparing the whole result means a case also fails if a heading or title leaks into the
  // invalid entries.
  expect(parseAsinCheckList(text)).toEqual({
    items: items.map(([asin, seller_sku]) => ({ asin, seller_sku })),
    identifiers: [],
    invalid: [],
    overflow: 0,
  });
});

// With a limit of 1, the first ASIN fills the list. The second appears twice but adds one to the
// overflow, and the repeated first adds nothing. The 11-digit number is too short for a barcode,
// so it counts as invalid.
test("separates barcodes from other words, and counts ASINs above the limit only once", () => {
  expect(
    parseAsinCheckList(`Name,Code\nLamp,${A}\nLamp 4006381333931 12345678901 ${B} ${B} ${A}`, 1),
  ).toEqual({
    items: [{ asin: A, seller_sku: null }],
    identifiers: ["4006381333931"],
    invalid: ["Name", "Code", "Lamp", "12345678901"],
    overflow: 1,
  });
});
