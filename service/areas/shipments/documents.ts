/** Creates samples of Amazon's documents: real PDFs of the right size, with IDs as barcodes. */

import type { Color, PDFFont, PDFPage } from "pdf-lib";
import { boxUnits } from "#features/shipments/box.ts";
import { code128Modules } from "#features/shipments/code128-barcode.ts";
import { findDarkRuns } from "#features/shipments/print-markup.ts";
import { createFileResponse } from "#service/kernel/files.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { getShipmentBoxes, type Plan, type Shipment } from "./plan.ts";

/** The page size in points, and the number of labels across and down. */
type PageLayout = readonly [width: number, height: number, columns: number, rows: number];

const LETTER: PageLayout = [612, 792, 1, 1];
const FOUR_PER_LETTER: PageLayout = [612, 792, 2, 2];
/**
 * This is 4 by 6 inches at 72 points per inch. It is also the fallback for paper names that aren't
 * in `PAGE_LAYOUTS`.
 */
const THERMAL: PageLayout = [288, 432, 1, 1];
const PAGE_LAYOUTS: Partial<Record<string, PageLayout>> = {
  PackageLabel_Letter_6: [612, 792, 2, 3],
  PackageLabel_Letter_4: FOUR_PER_LETTER,
  PackageLabel_Letter_2: [612, 792, 1, 2],
  PackageLabel_Plain_Paper: LETTER,
  PackageLabel_A4_4: [595, 842, 2, 2],
  PackageLabel_A4_2: [595, 842, 1, 2],
};
const MARGIN = 14;

const BARCODE = { height: 40, maxModuleWidth: 1.4 };

/**
 * `code` is drawn as a barcode below the heading. Without one, the space stays blank and the lines
 * keep their position.
 */
type Label = readonly [heading: string, code: string | null | undefined, ...lines: string[]];

/** The part of a page that a label covers, measured from the page's bottom left corner. */
interface LabelArea {
  x: number;
  /**
   * The upper edge. PDF coordinates grow upwards, so the label extends from here down to `top -
   * height`.
   */
  top: number;
  width: number;
  height: number;
}

/** Replaces characters that the standard PDF fonts don't support. */
const toLatin = (text: string) => text.replace(/[^\n -~¡-ÿ]/gu, "?");

/**
 * Everything is placed downwards from `top`: the heading at 30 points, the barcode from 40 to 80,
 * and the first text line at 94. `height` only sizes the border, so extra lines don't shrink to
 * fit.
 */
function drawLabel(
  page: PDFPage,
  [heading, code, ...lines]: Label,
  { x, top, width, height }: LabelArea,
  { headingFont, black }: { headingFont: PDFFont; black: Color },
): void {
  const textArea = { x: x + MARGIN, maxWidth: width - 2 * MARGIN };
  page.drawRectangle({ x, y: top - height, width, height, borderWidth: 1, borderColor: black });
  page.drawText(toLatin(heading), { ...textArea, y: top - 30, size: 16, font: headingFont });
  const modules = code ? code128Modules(code) : [];
  // Long codes get narrower bars instead of running over the border. A thermal label leaves 232
  // points, so up to 165 modules keep the full 1.4, while 200 modules shrink to 1.16. With no
  // modules, the division gives Infinity and the maximum is used.
  const moduleWidth = Math.min(BARCODE.maxModuleWidth, textArea.maxWidth / modules.length);
  for (const { start, length } of findDarkRuns(modules)) {
    page.drawRectangle({
      x: textArea.x + start * moduleWidth,
      y: top - 40 - BARCODE.height,
      width: length * moduleWidth,
      height: BARCODE.height,
      color: black,
    });
  }
  page.drawText(toLatin([...lines, "Sample: not for shipping"].join("\n")), {
    ...textArea,
    y: top - 54 - BARCODE.height,
    size: 10,
    lineHeight: 15,
  });
}

async function createPdf(
  name: string,
  batches: readonly { layout: PageLayout; labels: readonly Label[] }[],
): Promise<Response> {
  // The library is loaded when a PDF is first made. The import at the top of the file brings in
  // types only.
  const { PDFDocument, StandardFonts, grayscale } = await import("pdf-lib");
  const document = await PDFDocument.create();
  document.setTitle(name);
  const headingFont = await document.embedFont(StandardFonts.HelveticaBold);
  const style = { headingFont, black: grayscale(0) };

  for (const { layout, labels } of batches) {
    const [pageWidth, pageHeight, columns, rows] = layout;
    const columnWidth = pageWidth / columns;
    const rowHeight = pageHeight / rows;
    // Each batch starts on a new page, and one without labels adds none. With 2 columns and 3
    // rows, 7 labels take two pages, the second holding a single label.
    for (let firstIndex = 0; firstIndex < labels.length; firstIndex += columns * rows) {
      const page = document.addPage([pageWidth, pageHeight]);
      for (const [index, label] of labels.slice(firstIndex, firstIndex + columns * rows).entries()) {
        // Labels fill a row from left to right, then move down. On Letter paper with four labels,
        // index 3 is in the second column and row: x is 306 + 14 = 320, and top is 792 - 396 - 14
        // = 382.
        const area = {
          x: (index % columns) * columnWidth + MARGIN,
          top: pageHeight - Math.floor(index / columns) * rowHeight - MARGIN,
          width: columnWidth - 2 * MARGIN,
          height: rowHeight - 2 * MARGIN,
        };
        drawLabel(page, label, area, style);
      }
    }
  }
  return createFileResponse(name, new Uint8Array(await document.save()), "application/pdf");
}

const describeRoute = ({ ship_from: from }: Plan, shipment: Shipment) => [
  `Shipment: ${shipment.confirmation_id}`,
  `From: ${[from?.companyName ?? from?.name, from?.addressLine1, from?.city, from?.countryCode].filter(Boolean).join(", ")}`,
  `To: Amazon ${shipment.destination_fc}, ${shipment.destination?.city}`,
  `Carrier: ${shipment.carrier}`,
];

/** Box and pallet labels have the same URL, so the PDF contains all labels that were requested. */
export function createLabelsPdf(plan: Plan, shipment: Shipment): Promise<Response> {
  // Each kind is included only if it was requested: a null `box_paper` gives no box labels, and a
  // pallet count of 0 gives no pallet labels.
  const { box_paper, pallet_labels: pallets } = shipment;
  const boxes = box_paper ? getShipmentBoxes(plan, shipment) : [];
  return createPdf(`${shipment.confirmation_id}-labels.pdf`, [
    {
      layout: PAGE_LAYOUTS[box_paper ?? ""] ?? THERMAL,
      labels: boxes.map((box, index): Label => {
        const skus = Object.keys(box.contents);
        const contentsName = skus.length > 1 ? "Mixed SKUs" : skus[0];
        // Boxes are numbered within their shipment, in the plan's box order, not across the whole
        // plan.
        return [
          `FBA box ${index + 1} of ${boxes.length}`,
          box.amazon_box_id,
          `Box ID: ${box.amazon_box_id}`,
          ...describeRoute(plan, shipment),
          `${contentsName}: ${boxUnits(box)} units, ${box.weight} ${box.weight_unit?.toLowerCase()}`,
        ];
      }),
    },
    {
      layout: FOUR_PER_LETTER,
      labels: Array.from(
        { length: pallets },
        (_, index): Label => [
          `FBA pallet ${index + 1} of ${pallets}`,
          shipment.confirmation_id,
          ...describeRoute(plan, shipment),
        ],
      ),
    },
  ]);
}

export function createBillOfLadingPdf(plan: Plan, shipment: Shipment): Promise<Response> {
  // All boxes of the shipment count here, whether or not box labels were requested, so the totals
  // don't depend on `box_paper`.
  const boxes = getShipmentBoxes(plan, shipment);
  const label: Label = [
    "Bill of lading",
    shipment.confirmation_id,
    ...describeRoute(plan, shipment),
    `Ready: ${plan.ready_to_ship}`,
    `Freight class: ${plan.freight?.freight_class ?? "not given"}`,
    `${boxes.length} cartons, ${sumBy(boxes, boxUnits)} units`,
  ];
  return createPdf(`${shipment.confirmation_id}-bill-of-lading.pdf`, [{ layout: LETTER, labels: [label] }]);
}
