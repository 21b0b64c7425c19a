import type { PlanItem } from "#core/api/records/shipments.ts";
import { type Boxes, boxSummary, boxUnits, packedEntries, unitsBySku } from "../box.ts";
import { escapeHtml, printDocument } from "../print-markup.ts";
import { writeDocument } from "./print.ts";

interface ListedPlan {
  name: string;
  items: readonly Pick<PlanItem, "seller_sku" | "fnsku" | "title" | "quantity">[];
}

const STYLE = `
body{font:12px/1.4 system-ui,sans-serif;margin:24px;color:#111}
h1{font-size:18px;margin:0 0 4px}
h2{font-size:14px;margin:16px 0 4px}
h2 small{font-weight:normal;color:#555}
table{width:100%;border-collapse:collapse}
th,td{padding:4px 6px;text-align:left;border-bottom:1px solid #ccc}
.number{text-align:right}
section{break-inside:avoid}
section table{table-layout:fixed;overflow-wrap:anywhere}
section th:nth-child(1){width:24%}
section th:nth-child(2){width:16%}
section th:nth-child(4){width:9%}
`;

/** The last column holds the numbers. */
const row = (tag: "th" | "td", cells: readonly string[]) =>
  `<tr>${cells.map((cell, index) => `<${tag}${index === cells.length - 1 ? ' class="number"' : ""}>${escapeHtml(cell)}</${tag}>`).join("")}</tr>`;

const table = (head: readonly string[], rows: readonly string[]) =>
  `<table><thead>${row("th", head)}</thead><tbody>${rows.join("")}</tbody></table>`;

export function packingListHtml({ name, items }: ListedPlan, boxes: Boxes): string {
  const packed = unitsBySku(boxes);
  const bySku = new Map(items.map((item) => [item.seller_sku, item]));
  const summary = items.map(({ seller_sku: sku, quantity }) =>
    row("td", [sku, `${packed.get(sku) ?? 0} of ${quantity}`]),
  );
  const sections = boxes.map((box, index) => {
    const rows = packedEntries(box).map(([sku, units]) =>
      row("td", [sku, bySku.get(sku)?.fnsku || "no FNSKU yet", bySku.get(sku)?.title ?? "", String(units)]),
    );
    const heading = `<h2>Box ${index + 1} <small>${escapeHtml(boxSummary(box))} · ${boxUnits(box)} units</small></h2>`;
    const body = rows.length > 0 ? rows : ['<tr><td colspan="4">Empty</td></tr>'];
    return `<section>${heading}${table(["SKU", "FNSKU", "Product", "Units"], body)}</section>`;
  });
  return printDocument(
    `${name}: packing list`,
    STYLE,
    [
      `<h1>${escapeHtml(name)}</h1>`,
      `<p>${boxes.length} boxes · packing list printed ${escapeHtml(new Date().toLocaleString())}</p>`,
      table(["SKU", "Packed"], summary),
      ...sections,
    ].join(""),
  );
}

/** Answers false when no window could be opened. */
export function openPackingListWindow(plan: ListedPlan, boxes: Boxes): boolean {
  const opened = window.open("", "_blank", "noopener=no,width=900,height=700");
  if (!opened) return false;
  writeDocument(opened, packingListHtml(plan, boxes));
  opened.focus();
  opened.print();
  return true;
}
