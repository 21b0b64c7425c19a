/*
 * Tests the barcode encoders against fixed codeword lists, then draws their SVG output as pixels
 * and has a separate decoder read it back. The pixel tests catch drawing mistakes that the lists
 * can't, and the label test repeats them at a printer's resolution with widened bars. The last
 * table covers input that must be refused.
 */
import { expect, test } from "vitest";
import { readBarcodeTexts } from "#testing/read-barcodes.ts";
import { code128Svg, encodeCode128 } from "./code128-barcode.ts";
import { findLabelStock } from "./label-stocks.ts";
import { boxContentLabelsDocument } from "./labels/label-documents.ts";
import { encodePdf417, pdf417Svg } from "./labels/pdf417.ts";
import { pdf417TextCompaction } from "./labels/pdf417-text.ts";

/**
 * Renders a barcode's bars as a grayscale PGM image. `extraDots` widens each bar by that many dots, as thermal printers
 * do.
 */
function renderBarcode(svg: string, dotsPerModule = 3, extraDots = 0): Uint8Array {
  const parseNumbers = (match: readonly string[] | null) => (match ?? []).slice(1).map(Number);
  // Rounds a bar's edges and not its width, so errors don't add up across the symbol. At 1.5 dots
  // per module, one-module bars at 1 and 2 run from dot 2 to 3 and from dot 3 to 5.
  const toDots = (modules: number) => Math.round(modules * dotsPerModule);
  const [width = 0, height = 0] = parseNumbers(/viewBox="0 0 (\d+) (\d+)"/.exec(svg)).map(toDots);
  const pixels = new Uint8Array(width * height).fill(255);
  for (const bar of svg.matchAll(/M(\d+) (\d+)h(\d+)v(\d+)/g)) {
    const [x = 0, y = 0, across = 0, down = 0] = parseNumbers(bar);
    for (let row = toDots(y); row < toDots(y + down); row++)
      pixels.fill(0, row * width + toDots(x), row * width + toDots(x + across) + extraDots);
  }
  return Uint8Array.from([...new TextEncoder().encode(`P5 ${width} ${height} 255\n`), ...pixels]);
}

const PRINTABLE = String.fromCharCode(...Array.from({ length: 95 }, (_, index) => 32 + index));

// A list holds the start code, the data, a checksum and the stop code. For "123456", set C (105)
// takes digits in pairs, and 105 + 1×12 + 2×34 + 3×56 = 353, which leaves 44 modulo 103. Within
// the data, 99 switches to set C and 100 back to set B.
test.each([
  ["X00EXAMPLE", [104, 56, 16, 16, 37, 56, 33, 45, 48, 44, 37, 65, 106]],
  ["123456", [105, 12, 34, 56, 44, 106]],
  ["123", [104, 17, 18, 19, 8, 106]],
  ["12345", [104, 17, 99, 23, 45, 53, 106]],
  ["A12345B", [104, 33, 17, 99, 23, 45, 100, 34, 78, 106]],
  ["X001ABC1234", [104, 56, 16, 16, 17, 33, 34, 35, 99, 12, 34, 102, 106]],
])("encodes %s in Code 128", (text, values) => {
  expect(encodeCode128(text)).toEqual(values);
});

// Two values share a codeword as 30 × first + second. "Ab" is A (0) with the switch to lower case
// (27), giving 27, then b (1) with padding (29), giving 59.
test.each([
  ["Ab", [27, 59]],
  ["aB", [810, 811]],
  ["A,B", [28, 418, 59]],
  ["a;b", [810, 870, 59]],
  ["123", [841, 63]],
])("compacts %s into PDF417 codewords", (text, codewords) => {
  expect(pdf417TextCompaction(text)).toEqual(codewords);
});

// "AB" packs into one codeword, so count is the number of data codewords. With one for the length
// and 2^(level + 1) for error correction, 100 needs 100 + 1 + 16 = 117, exactly 9 × 13.
test.each([
  [1, 2, 2, 5],
  [28, 2, 5, 8],
  [100, 3, 9, 13],
  [862, 5, 29, 32],
])("encodes %i codewords with level %i, %i columns and %i rows", (count, level, columns, rows) => {
  const symbol = encodePdf417("AB".repeat(count));
  expect([symbol.level, symbol.columns, symbol.rows.length]).toEqual([level, columns, rows]);
});

test.each([
  [code128Svg, "X00EXAMPLE"],
  [code128Svg, "B0123456789X"],
  [code128Svg, PRINTABLE.slice(0, 50)],
  [code128Svg, PRINTABLE.slice(50)],
  [pdf417Svg, "AMZN,PO:FBA15D9XYZ,FNSKU:X00EXAMPLE,QTY:24,EXP:270331"],
  [pdf417Svg, `${PRINTABLE}\t1;<a1!Zz\r\n${[...PRINTABLE].reverse().join("")}`],
  [pdf417Svg, "FNSKU:X00EXAMPLE,QTY:24,".repeat(45)],
])("draws a barcode that another decoder can read (%$)", async (draw, text) => {
  expect(await readBarcodeTexts(renderBarcode(draw(text)))).toEqual([text]);
});

test.each([5, 12, 25, 40])("prints a scannable label at 203 dpi for a box with %i SKUs", async (count) => {
  // Base 36 gives the SKUs distinct middle parts of four characters: i = 0 gives "lfls", which
  // upper-casing below turns into X00LFLSQZ.
  const skus = Array.from(
    { length: count },
    (_, i) => `FNSKU:X00${(i * 7919 + 1e6).toString(36)}QZ,QTY:${i + 3}`,
  );
  const content = ["AMZN", "PO:FBA15D9XYZ", ...skus].join().toUpperCase();
  const label = { content, boxNumber: 1, boxCount: 2, shipmentId: "FBA15D9XYZ" };
  const page = boxContentLabelsDocument([label], findLabelStock("rollo_4x6"));
  const [svg = ""] = /<svg.*?<\/svg>/s.exec(page) ?? [];
  const [, width, height] = /viewBox="0 0 (\d+) (\d+)"/.exec(svg)!.map(Number);
  // The tighter of the width and height limits sets the scale, which can be fractional.
  const dotsPerModule = 203 * Math.min(3.52 / width!, 3.3 / height!);
  expect(await readBarcodeTexts(renderBarcode(svg, dotsPerModule, 1))).toEqual([content]);
});

// The message quotes the first character that can't be encoded, with the emoji kept whole. 863
// codewords is one more than the largest symbol tested above.
test.each([
  [code128Svg, "", "Nothing to encode"],
  [code128Svg, "X😀é", "“😀” can't be encoded in Code 128 B"],
  [pdf417Svg, "café", "“é” can't be encoded in PDF417 text compaction"],
  [pdf417Svg, "AB".repeat(863), "Too much data for one PDF417 symbol"],
])("rejects text that can't be encoded (%$)", (draw, text, sentence) => {
  expect(() => draw(text)).toThrow(sentence);
});
