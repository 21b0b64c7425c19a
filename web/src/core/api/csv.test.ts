/*
 * Shows that `csvCell` puts its apostrophe in before it quotes the cell, so `\r=x` gets it inside
 * the quotes, and that `formatCsv` ends the last line too.
 */
import { expect, test } from "vitest";
import { csvCell, formatCsv } from "./csv.ts";

test.each([
  ["=1+1", "'=1+1"],
  ["+4930123", "'+4930123"],
  ["@x", "'@x"],
  ["\t=x", "'\t=x"],
  ["\r=x", `"'\r=x"`],
  ["-2+3", "'-2+3"],
  ["-5\n=x", `"'-5\n=x"`],
  ["-12.50", "-12.50"],
  [-5, "-5"],
  [0.108, "0.1080"],
])("a spreadsheet doesn't run %j as a formula, but still reads numbers", (value, cell) => {
  expect(csvCell(value)).toBe(cell);
});

test("quotes cells only if needed, and leaves missing values empty", () => {
  expect(formatCsv([['a "b", c', null, 0], ["x"]])).toBe('"a ""b"", c",,0\r\nx\r\n');
});
