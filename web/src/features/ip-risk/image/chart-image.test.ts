/*
 * Tests the parts of the image export that work without a browser: file names, color references,
 * and the wrapping of text and legend rows. A plain object with `measureText` replaces the canvas.
 */
import { expect, test } from "vitest";
import { chartImageFileName, wrapText } from "./chart-image.ts";
import { getLegendRows } from "./legend.ts";
import { resolveColourRefs } from "./standalone-svg.ts";

test.each([
  [["ip-risk", "B0 ABC/12", "", "2024-05-01T10:20:00Z"], "ip-risk-B0-ABC-12-2024-05-01T102000Z.png"],
  [["", "../"], "chart.png"],
])("turns %j into the file name %s", (parts, name) => {
  expect(chartImageFileName(...parts)).toBe(name);
});

test.each([
  ["var(--a, var(--b, #fff))", "#fff"],
  ["var(--a, var(--b))", "currentColor"],
  ["var(--a, rgb(1, 2, 3)) var(--chart)", "rgb(1, 2, 3) red"],
])("%s resolves to %s", (text, colour) => {
  // `--chart` refers to `--ink` in turn, so the last row passes only if references inside a
  // property's value are followed too.
  const properties: Record<string, string> = { "--chart": " var(--ink)", "--ink": "red" };
  expect(resolveColourRefs(text, (name) => properties[name] ?? "")).toBe(colour);
});

test("text that is wider than the image gets its own line", () => {
  // Each character is 10 wide, so `a bb` takes 40 and fits into 50, while `unbreakable` takes 110
  // and stays whole on its own line.
  const ruler = { measureText: (text: string) => ({ width: text.length * 10 }) };
  expect(wrapText(ruler, " a bb  unbreakable c d", 50)).toEqual(["a bb", "unbreakable", "c d"]);
  const items = ["very long indeed", "a", "b", "c"].map((label) => ({ label, kind: "box" as const }));
  expect(getLegendRows(ruler, items, 100).map((row) => row.map(({ x }) => x))).toEqual([[0], [0, 54], [0]]);
});
