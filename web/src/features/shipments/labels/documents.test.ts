/*
 * Checks the printed documents by parsing the generated HTML and comparing the text of selected
 * elements, so layout and styles are not covered. One hostile string stands in for names, titles
 * and conditions to show that text stays text. The last test covers the count of labels already
 * printed, which depends on localStorage and on the order of its calls.
 */
import { expect, test } from "vitest";
import type { PlanItem } from "#core/api/records/shipments.ts";
import { boxesFromServer } from "../box.ts";
import { findLabelStock } from "../label-stocks.ts";
import { fnskuLabelsDocument, fnskuLabelsFor, shortenTitle, toLabelOptions } from "./label-documents.ts";
import { packingListHtml } from "./packing-list.ts";
import { recordAutoPrinted } from "./printed-labels.ts";

const parseHtml = (html: string) => new DOMParser().parseFromString(html, "text/html");
const getTexts = (page: Document, selector: string) =>
  [...page.querySelectorAll(selector)].map((it) => it.textContent);
const MARKUP = `<b>"A" & 'B'</b>`;

test.each([
  ["x".repeat(50), "x".repeat(50)],
  [`${"a".repeat(40)}${"b".repeat(20)}`, `${"a".repeat(33)}...${"b".repeat(14)}`],
  [" two\n lines ", "two lines"],
])("shortens a title in the middle (%$)", (title, short) => {
  expect(shortenTitle(title)).toBe(short);
});

test("splits labels into sheets, and escapes their text", () => {
  // One more than the 30 labels of the fallback sheet, so the last label has to start a second
  // sheet.
  const labels = Array(31).fill({ fnsku: MARKUP, title: MARKUP, expiration: "2027-03-31" });
  const options = toLabelOptions({ condition: MARKUP, include_expiration: true });
  const page = parseHtml(fnskuLabelsDocument(labels, findLabelStock("unknown"), options));
  expect([...page.querySelectorAll(".zq-sheet")].map((sheet) => sheet.children.length)).toEqual([30, 1]);
  // The first div holds the barcode, an SVG without text, hence the empty string.
  expect(getTexts(page, ".zq-sheet:last-child .zq-label > div")).toEqual([
    "",
    MARKUP,
    MARKUP,
    `${MARKUP} · Exp. 2027-03-31`,
  ]);
  // Unescaped markup would have been parsed into a real element.
  expect(page.querySelector("b")).toBeNull();
});

test.each([
  ["used_good", "Used – Good"],
  ["new_new", "Brand new"],
  [null, "Brand new"],
])("labels an offer in condition %s as %s", (condition, words) => {
  // The cast is enough because `fnskuLabelsFor` reads just the FNSKU, title, expiration and
  // condition.
  const [label] = fnskuLabelsFor({ fnsku: "X1", condition } as PlanItem, 1);
  const options = toLabelOptions({ condition: "Brand new" });
  const page = parseHtml(fnskuLabelsDocument([label!], findLabelStock("rollo_4x6"), options));
  expect(getTexts(page, ".zq-meta")).toEqual([words]);
});

test("lists the contents of each box", () => {
  const items = [{ seller_sku: "A", fnsku: "X1", title: MARKUP, quantity: 5 }];
  // STRAY is packed but isn't among the plan's items. It still counts toward the box's units, 2 +
  // 1 = 3, and gets its own row below.
  const boxes = boxesFromServer([
    { length: 18, width: 14, height: 12, contents: { A: 2, STRAY: 1 } },
    { contents: {} },
  ]);
  const plan = {
    name: MARKUP,
    items,
    editable_boxes: false,
    boxes: [
      { shipment_id: "2", amazon_box_id: "FBA1U000001" },
      { shipment_id: null, amazon_box_id: null },
    ],
    shipments: [
      { id: "1", destination_fc: "ONT8" },
      { id: "2", destination_fc: "MDW2" },
    ],
  };
  const page = parseHtml(packingListHtml(plan, boxes));
  expect(getTexts(page, "h1, thead h2")).toEqual([
    MARKUP,
    "Box 1 To MDW2 · FBA1U000001 · 18×14×12 in · weight not set · 3 units",
    "Box 2 size not set · weight not set · 0 units",
  ]);
  // The first two cells are the summary table, followed by the rows of box 1 and the placeholder
  // of box 2.
  expect(getTexts(page, "td")).toEqual([
    "A",
    "2 of 5",
    "A",
    "X1",
    MARKUP,
    "2",
    "STRAY",
    "no FNSKU yet",
    "",
    "1",
    "Empty",
  ]);
});

test("prints each unit's label once, and counts only labels that were printed", () => {
  // Unreadable stored data has to count as nothing printed yet.
  localStorage.setItem("zq-pack-printed:one", "not json");
  const printMissing = (planId: string, packed: number, planned: number, prints = true) => {
    let count = 0;
    recordAutoPrinted(planId, "A", packed, planned, (labels) => {
      count = labels;
      return prints;
    });
    return count;
  };
  // A failed print isn't recorded, so the second call asks for the same 4 labels. Packing fewer
  // units asks for none. The last call is capped at the planned 10, of which 4 are printed: 10 − 4
  // = 6.
  expect([
    printMissing("one", 4, 10, false),
    printMissing("one", 4, 10),
    printMissing("one", 3, 10),
    printMissing("one", 12, 10),
  ]).toEqual([4, 4, 0, 6]);
  expect(localStorage.getItem("zq-pack-printed:one")).toBe('{"A":10}');
  localStorage.clear();
  // Clearing the storage doesn't reset plan "one": 10 labels are still remembered, so 15 − 10 = 5.
  // Plan "two" has its own count.
  expect([printMissing("one", 15, 15), printMissing("two", 4, 10)]).toEqual([5, 4]);
});
