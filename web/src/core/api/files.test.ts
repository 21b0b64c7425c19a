/*
 * Checks which parameter of a `Content-Disposition` header supplies the file name, how it's
 * decoded, and which characters are dropped or replaced.
 */
import { expect, test } from "vitest";
import { fileNameFromDisposition } from "./files.ts";

// `filename` steps in only if `filename*` yields no text. A `filename*` of `..` does yield text,
// so it's chosen and then rejected, and the result is null although `plain.csv` follows.
test.each([
  ['attachment; filename="leads; all.csv"', "leads; all.csv"],
  ['attachment; filename="a \\"b\\".csv" ignored; filename=second.csv', 'a "b".csv'],
  ["attachment; size=12; FileName = plain.csv ", "plain.csv"],
  ["attachment; filename*=UTF-8''my%20leads%C3%A9.csv; filename=plain.csv", "my leadsé.csv"],
  ["attachment; filename*=iso-8859-1'fr'caf%E9.csv", "café.csv"],
  ["attachment; filename*=UTF-8''%E9; filename=plain.csv", "plain.csv"],
  ["attachment; filename*=plain; filename=plain.csv", "plain.csv"],
  ["attachment; filename*=utf-16''x.csv", null],
  ['attachment; filename="..\\\\..\\u0007/etc"', ".._..u0007_etc"],
  ["attachment; filename*=UTF-8''a%00%0Ab%2Fc", "ab_c"],
  ["attachment; filename=..", null],
  ["attachment; filename*=UTF-8''..; filename=plain.csv", null],
  ["filename=x.csv", null],
  ["attachment", null],
  [null, null],
])("%s gives the file name %s", (header, expected) => {
  expect(fileNameFromDisposition(header)).toBe(expected);
});
