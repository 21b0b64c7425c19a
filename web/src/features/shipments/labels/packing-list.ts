/*
 * Builds a packing list as HTML and prints it from a new window. A summary compares packed with
 * planned units for each item of the plan, and then each box gets a section with its contents. Box
 * contents come from `boxes`, while warehouses and box IDs come from `plan.boxes`; the two are
 * matched by position, so their order must agree.
 */
import type { InboundShipment, PlanBox, PlanItem } from "#core/api/records/shipments.ts";
import { type Boxes, boxSummary, boxUnits, getPackedEntries, unitsBySku } from "../box.ts";
import { escapeHtml, printDocument } from "../print-markup.ts";
import { writeDocument } from "./print.ts";

interface PackingListPlan {
  name: string;
  items: readonly Pick<PlanItem, "seller_sku" | "fnsku" | "title" | "quantity">[];
  editable_boxes: boolean;
  boxes: readonly Pick<PlanBox, "shipment_id" | "amazon_box_id">[];
  shipments: readonly Pick<InboundShipment, "id" | "destination_fc">[];
}

const STYLE = `
body{font:12px/1.4 system-ui,sans-serif;margin:24px;color:#111}
h1{font-size:18px;margin:0 0 4px}
h2{font-size:14px;margin:16px 0 4px}
h2 small{font-weight:normal;color:#555}
table{width:100%;border-collapse:collapse}
th,td{padding:4px 6px;text-align:left;border-bottom:1px solid #ccc}
.number{text-align:right}
section,tr{break-inside:avoid}
section table{table-layout:fixed;overflow-wrap:anywhere}
section th[colspan]{padding:0;border:0}
`;

/**
 * The first row of a box's table is a heading across all four columns, so the fixed layout can't
 * take widths from it and needs these.
 */
const COLUMNS = ["24%", "16%", "auto", "9%"].map((width) => `<col style="width:${width}">`).join("");

/** Creates a table row. Its last cell contains a number. */
const buildRow = (tag: "th" | "td", cells: readonly string[]) =>
  `<tr>${cells.map((cell, index) => `<${tag}${index === cells.length - 1 ? ' class="number"' : ""}>${escapeHtml(cell)}</${tag}>`).join("")}</tr>`;

/**
 * `head` and `rows` are inserted as they are, so their text must already be escaped, as `buildRow`
 * does.
 */
const buildTable = (head: string, rows: readonly string[]) =>
  `<table>${head}<tbody>${rows.join("")}</tbody></table>`;

/**
 * Returns a box's warehouse and ID, such as "To ONT8 · FBA15XYZU000001 · ". Empty until Amazon has assigned the box.
 */
function formatDestination({ editable_boxes, boxes, shipments }: PackingListPlan, index: number): string {
  const assignedBox = editable_boxes ? undefined : boxes[index];
  // Without an assigned box or shipment, the ID is undefined or null and matches no shipment, so
  // the warehouse is left out.
  const warehouse = shipments.find(({ id }) => id === assignedBox?.shipment_id)?.destination_fc;
  return [warehouse && `To ${warehouse}`, assignedBox?.amazon_box_id]
    .filter(Boolean)
    .map((part) => `${part} · `)
    .join("");
}

export function packingListHtml(plan: PackingListPlan, boxes: Boxes): string {
  const { name, items } = plan;
  const packedBySku = unitsBySku(boxes);
  const itemBySku = new Map(items.map((item) => [item.seller_sku, item]));
  // Lists the plan's items only: an unpacked one shows "0 of 5", and a packed SKU outside the plan
  // appears just in its box.
  const summary = items.map(({ seller_sku: sku, quantity }) =>
    buildRow("td", [sku, `${packedBySku.get(sku) ?? 0} of ${quantity}`]),
  );
  const sections = boxes.map((box, index) => {
    // A SKU that isn't in the plan still gets a row, with "no FNSKU yet" and an empty title, so
    // the rows add up to the box's units.
    const rows = getPackedEntries(box).map(([sku, units]) =>
      buildRow("td", [
        sku,
        itemBySku.get(sku)?.fnsku || "no FNSKU yet",
        itemBySku.get(sku)?.title ?? "",
        String(units),
      ]),
    );
    const details = `${formatDestination(plan, index)}${boxSummary(box)} · ${boxUnits(box)} units`;
    // The heading is part of the `<thead>`, so it's repeated on every page that the box needs.
    const heading = `<tr><th colspan="4"><h2>Box ${index + 1} <small>${escapeHtml(details)}</small></h2></th></tr>`;
    const columns = buildRow("th", ["SKU", "FNSKU", "Product", "Units"]);
    const body = rows.length > 0 ? rows : ['<tr><td colspan="4">Empty</td></tr>'];
    return `<section>${buildTable(`<colgroup>${COLUMNS}</colgroup><thead>${heading}${columns}</thead>`, body)}</section>`;
  });
  return printDocument(
    `${name}: packing list`,
    STYLE,
    [
      `<h1>${escapeHtml(name)}</h1>`,
      `<p>${boxes.length} boxes · packing list printed ${escapeHtml(new Date().toLocaleString())}</p>`,
      buildTable(`<thead>${buildRow("th", ["SKU", "Packed"])}</thead>`, summary),
      ...sections,
    ].join(""),
  );
}

/** Returns false if the window couldn't be opened. */
export function openPackingListWindow(plan: PackingListPlan, boxes: Boxes): boolean {
  // With `noopener` in effect, `window.open` would return null even on success, and the handle is
  // needed to write and print.
  const listWindow = window.open("", "_blank", "noopener=no,width=900,height=700");
  if (!listWindow) return false;
  // The content has to be in place before `print()` is called.
  writeDocument(listWindow, packingListHtml(plan, boxes));
  listWindow.focus();
  listWindow.print();
  return true;
}
