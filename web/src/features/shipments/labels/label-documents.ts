/*
 * Builds printable HTML for two kinds of labels: FNSKU labels, placed on sheets or rolls, and 2D
 * box content labels, one per page. In both cases the label's HTML is made first, grouped into
 * sheets, and wrapped by `buildLabelDocument` with the shared styles and those of the stock. The
 * sizes in the CSS and the placement come from the same `LabelStock`, so they have to agree.
 * Encoder errors pass through to the caller.
 */
import type { LabelSettings, PlanItem } from "#core/api/records/shipments.ts";
import { getUsedConditionLabel } from "#features/listings/offer-terms.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { collapseSpaces } from "#ui/controls/typed-text.ts";
import { code128Svg } from "../code128-barcode.ts";
import type { LabelStock } from "../label-stocks.ts";
import { escapeHtml, printDocument } from "../print-markup.ts";
import { type BarcodeSpace, pdf417Svg } from "./pdf417.ts";

export interface FnskuLabel {
  fnsku: string;
  title?: string | null;
  expiration?: string | null;
  /** Overrides the condition from the settings. */
  condition?: string;
}

export interface BoxContentLabel {
  content: string;
  boxNumber: number;
  boxCount: number;
  shipmentId: string;
}

/** Returns what a label shows, and how far it is shifted right and down. */
export const toLabelOptions = (settings: Partial<LabelSettings> = {}) => ({
  includeTitle: settings.include_title ?? true,
  includeExpiration: settings.include_expiration ?? false,
  condition: settings.condition ?? "New",
  offsetXmm: toNumberOrNull(settings.offset_x_mm) ?? 0,
  offsetYmm: toNumberOrNull(settings.offset_y_mm) ?? 0,
});

type LabelOptions = ReturnType<typeof toLabelOptions>;
const DEFAULT_LABEL_OPTIONS = toLabelOptions();

/**
 * `.zq-title` shows at most two lines: 2 × 1.15em plus 0.3em of padding is its 2.6em limit. Its
 * margin takes the same 0.3em off again, so the padding doesn't move the text. The last sheet has
 * no page break, which would otherwise print a blank page.
 */
const LABEL_PRINT_CSS = `
*{box-sizing:border-box;margin:0;padding:0}
html,body{background:#fff;color:#000;font-family:Arial,Helvetica,sans-serif;-webkit-print-color-adjust:exact;print-color-adjust:exact}
.zq-sheet{position:relative;overflow:hidden;page-break-after:always;break-after:page}
.zq-sheet:last-child{page-break-after:auto;break-after:auto}
.zq-label{position:absolute;overflow:hidden;display:flex;flex-direction:column;align-items:center;justify-content:center;text-align:center}
.zq-bc{width:100%;height:46%;min-height:0}
.zq-bc svg{width:100%;height:100%;display:block}
.zq-sku{font-size:8pt;letter-spacing:0.04em;margin-top:2%}
.zq-title{flex:none;font-size:6.5pt;line-height:1.15;max-height:2.6em;overflow:hidden;overflow-wrap:anywhere;padding-top:0.3em;margin-top:calc(1% - 0.3em)}
.zq-meta{font-size:7pt;font-weight:bold;margin-top:1%}
.zq-box{position:absolute;inset:0;display:flex;flex-direction:column;align-items:center;justify-content:center;gap:4%;padding:6%}
.zq-box svg{width:100%;max-height:60%}
.zq-box h1{font-size:16pt}
.zq-box p{font-size:10pt}
`;

/**
 * Padding is calculated from the label's size, because percentages would refer to the sheet's width. At the sides, it
 * is rounded to whole pixels to keep the barcode centered.
 */
const labelStockCss = ({ page, label }: LabelStock, { offsetXmm, offsetYmm }: LabelOptions) => `
@page{size:${page.width} ${page.height};margin:0}
.zq-sheet{width:${page.width};height:${page.height}}
.zq-label{width:${label.width};height:${label.height};padding:calc(${label.height} * 0.04) round(${label.width} * 0.05, 1px);transform:translate(${offsetXmm}mm, ${offsetYmm}mm)}
`;

/**
 * `index` counts within one sheet, from the left and then down. On the Avery sheet, index 4 is
 * column 1, row 1: left 0.1875 + 1 × (2.625 + 0.125) = 2.9375 in, top 0.5 + 1 × (1 + 0) = 1.5 in.
 */
function labelPlacement({ grid, label }: LabelStock, index: number): string {
  if (!grid) return "left:0;top:0";
  const left = `${grid.left} + ${index % grid.columns} * (${label.width} + ${grid.gapX})`;
  const top = `${grid.top} + ${Math.floor(index / grid.columns)} * (${label.height} + ${grid.gapY})`;
  return `left:calc(${left});top:calc(${top})`;
}

/** Shortens a title in the middle, because sizes and colors are usually at the end. */
export function shortenTitle(title: string | null | undefined, limit = 50): string {
  // Spreading splits by code point, so a cut can't leave half of a surrogate pair.
  const characters = [...collapseSpaces(title ?? "")];
  if (characters.length <= limit) return characters.join("");
  const ellipsis = "...";
  const remainingLength = limit - ellipsis.length;
  // With the limit of 50, 47 characters remain beside the dots: ceil(32.9) = 33 from the start and
  // 14 from the end. The trimming below can make the result shorter than the limit.
  const startLength = Math.ceil(remainingLength * 0.7);
  const start = characters.slice(0, startLength).join("").trimEnd();
  // The index is negative, 33 − 47 = −14, and so takes the last 14 characters.
  const end = characters
    .slice(startLength - remainingLength)
    .join("")
    .trimStart();
  return start + ellipsis + end;
}

function fnskuLabelHtml({ fnsku, title, expiration, condition }: FnskuLabel, options: LabelOptions): string {
  // Escapes `text` but not `name`, which must be a plain class suffix.
  const buildLine = (name: string, text: string) => `<div class="zq-${name}">${escapeHtml(text)}</div>`;
  const shortTitle = options.includeTitle && shortenTitle(title);
  const expirationText = options.includeExpiration && expiration ? ` · Exp. ${expiration}` : "";
  return [
    `<div class="zq-bc">${code128Svg(fnsku, { height: 40, moduleWidth: 1, quiet: 8 })}</div>`,
    buildLine("sku", fnsku),
    shortTitle ? buildLine("title", shortTitle) : "",
    buildLine("meta", (condition ?? options.condition) + expirationText),
  ].join("");
}

const buildLabelDocument = (
  title: string,
  stock: LabelStock,
  options: LabelOptions,
  sheets: readonly string[],
) =>
  printDocument(
    title,
    LABEL_PRINT_CSS + labelStockCss(stock, options),
    sheets.map((sheet) => `<section class="zq-sheet">${sheet}</section>`).join(""),
  );

/** Returns a printable document with the labels. Throws the encoder's error if an FNSKU can't be encoded. */
export function fnskuLabelsDocument(
  labels: readonly FnskuLabel[],
  stock: LabelStock,
  options = DEFAULT_LABEL_OPTIONS,
): string {
  const labelsPerSheet = stock.grid ? stock.grid.columns * stock.grid.rows : 1;
  // Keyed by object, not by content. `fnskuLabelsFor` repeats one object, so a run of 500 copies
  // encodes its barcode once.
  const htmlByLabel = new Map([...new Set(labels)].map((label) => [label, fnskuLabelHtml(label, options)]));
  const labelsBySheet: FnskuLabel[][] = [];
  for (let start = 0; start < labels.length; start += labelsPerSheet)
    labelsBySheet.push(labels.slice(start, start + labelsPerSheet));
  // The position differs between copies, so the wrapper is built for each one.
  const buildLabel = (label: FnskuLabel, index: number) =>
    `<div class="zq-label" style="${labelPlacement(stock, index)}">${htmlByLabel.get(label)}</div>`;
  const sheets = labelsBySheet.map((sheetLabels) => sheetLabels.map(buildLabel).join(""));
  return buildLabelDocument("FNSKU labels", stock, options, sheets);
}

/**
 * "29mm" becomes 29 / 25.4 ≈ 1.14, and "3.5in" stays 3.5.
 */
export const toInches = (length: string) => Number.parseFloat(length) / (length.endsWith("mm") ? 25.4 : 1);

/** The space that the `.zq-box` styles leave for the barcode. */
function getBarcodeSpace({ page }: LabelStock): BarcodeSpace {
  const [width, height] = [toInches(page.width), toInches(page.height)];
  // CSS percentage padding refers to the width on all four sides, so the height loses the same
  // amount. For a 4 × 6 in page the padding is 0.24 in, leaving 3.52 in × 0.6 × 5.52 ≈ 3.31 in.
  // Keep this in step with the padding and `max-height` of `.zq-box`.
  const padding = 0.06 * width;
  return { width: width - 2 * padding, height: 0.6 * (height - 2 * padding) };
}

/**
 * Each label fills a whole page, even on a stock with a grid.
 */
export const boxContentLabelsDocument = (labels: readonly BoxContentLabel[], stock: LabelStock): string =>
  buildLabelDocument(
    "2D box content labels",
    stock,
    DEFAULT_LABEL_OPTIONS,
    labels.map(
      ({ content, boxNumber, boxCount, shipmentId }) =>
        `<div class="zq-box">${pdf417Svg(content, { space: getBarcodeSpace(stock) })}<h1>Box ${boxNumber} of ${boxCount}</h1><p>${escapeHtml(shipmentId)} · box contents</p></div>`,
    ),
  );

/**
 * Returns `count` identical labels for an item. Labels for used items show the item's condition instead of the one in
 * the settings.
 */
export function fnskuLabelsFor(item: PlanItem, count: number): FnskuLabel[] {
  const { fnsku, title, expiration } = item;
  const condition = getUsedConditionLabel(item.condition);
  // Without an FNSKU there is nothing to encode, so the result is empty, as it is for a count of
  // zero or less. All entries are the same object, so don't change one of them.
  return fnsku && count > 0 ? Array<FnskuLabel>(count).fill({ fnsku, title, expiration, condition }) : [];
}
