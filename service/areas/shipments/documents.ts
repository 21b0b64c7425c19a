/** Creates samples of Amazon's documents: real PDFs of the right size, with IDs as barcodes. */

import { boxUnits } from "#features/shipments/box.ts";
import { code128Modules } from "#features/shipments/code128-barcode.ts";
import { darkRuns } from "#features/shipments/print-markup.ts";
import { file } from "#service/kernel/files.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { boxesOf, type Plan, type Shipment } from "./plan.ts";

/** The page size in points, and the number of labels across and down. */
type Paper = readonly [width: number, height: number, columns: number, rows: number];

const LETTER: Paper = [612, 792, 1, 1];
const FOUR_A_LETTER: Paper = [612, 792, 2, 2];
const THERMAL: Paper = [288, 432, 1, 1];
const PAPERS: Partial<Record<string, Paper>> = {
  PackageLabel_Letter_6: [612, 792, 2, 3],
  PackageLabel_Letter_4: FOUR_A_LETTER,
  PackageLabel_Letter_2: [612, 792, 1, 2],
  PackageLabel_Plain_Paper: LETTER,
  PackageLabel_A4_4: [595, 842, 2, 2],
  PackageLabel_A4_2: [595, 842, 1, 2],
};
const MARGIN = 14;

const BARS = { height: 40, widest: 1.4 };

type Label = readonly [heading: string, code: string | null | undefined, ...lines: string[]];

async function pdf(
  name: string,
  batches: readonly { paper: Paper; labels: readonly Label[] }[],
): Promise<Response> {
  const { PDFDocument, StandardFonts, grayscale } = await import("pdf-lib");
  const document = await PDFDocument.create();
  document.setTitle(name);
  const bold = await document.embedFont(StandardFonts.HelveticaBold);
  // Replace characters that the standard PDF fonts don't support.
  const latin = (text: string) => text.replace(/[^\n -~¡-ÿ]/gu, "?");

  for (const { paper, labels } of batches) {
    const [pageWidth, pageHeight, columns, rows] = paper;
    const [width, height] = [pageWidth / columns - 2 * MARGIN, pageHeight / rows - 2 * MARGIN];
    for (let first = 0; first < labels.length; first += columns * rows) {
      const page = document.addPage([pageWidth, pageHeight]);
      labels.slice(first, first + columns * rows).forEach(([heading, code, ...lines], place) => {
        const x = (place % columns) * (pageWidth / columns) + MARGIN;
        const top = pageHeight - Math.floor(place / columns) * (pageHeight / rows) - MARGIN;
        const text = { x: x + MARGIN, maxWidth: width - 2 * MARGIN };
        page.drawRectangle({ x, y: top - height, width, height, borderWidth: 1, borderColor: grayscale(0) });
        page.drawText(latin(heading), { ...text, y: top - 30, size: 16, font: bold });
        const modules = code ? code128Modules(code) : undefined;
        if (modules) {
          const thin = Math.min(BARS.widest, text.maxWidth / modules.length);
          for (const { start, length } of darkRuns(modules)) {
            page.drawRectangle({
              x: text.x + start * thin,
              y: top - 40 - BARS.height,
              width: length * thin,
              height: BARS.height,
              color: grayscale(0),
            });
          }
        }
        page.drawText(latin([...lines, "Sample: not for shipping"].join("\n")), {
          ...text,
          y: top - 54 - BARS.height,
          size: 10,
          lineHeight: 15,
        });
      });
    }
  }
  return file(name, new Uint8Array(await document.save()), "application/pdf");
}

const route = ({ ship_from: from }: Plan, shipment: Shipment) => [
  `Shipment: ${shipment.confirmation_id}`,
  `From: ${[from?.companyName ?? from?.name, from?.addressLine1, from?.city, from?.countryCode].filter(Boolean).join(", ")}`,
  `To: Amazon ${shipment.destination_fc}, ${shipment.destination?.city}`,
  `Carrier: ${shipment.carrier}`,
];

/** Box and pallet labels have the same URL, so the PDF contains all labels that were requested. */
export function labelsPdf(plan: Plan, shipment: Shipment): Promise<Response> {
  const { box_paper, pallet_labels: pallets } = shipment;
  const boxes = box_paper ? boxesOf(plan, shipment) : [];
  return pdf(`${shipment.confirmation_id}-labels.pdf`, [
    {
      paper: PAPERS[box_paper ?? ""] ?? THERMAL,
      labels: boxes.map((box, index): Label => {
        const [sku, another] = Object.keys(box.contents);
        return [
          `FBA box ${index + 1} of ${boxes.length}`,
          box.amazon_box_id,
          `Box ID: ${box.amazon_box_id}`,
          ...route(plan, shipment),
          `${another ? "Mixed SKUs" : sku}: ${boxUnits(box)} units, ${box.weight} ${box.weight_unit?.toLowerCase()}`,
        ];
      }),
    },
    {
      paper: FOUR_A_LETTER,
      labels: Array.from(
        { length: pallets },
        (_, index): Label => [
          `FBA pallet ${index + 1} of ${pallets}`,
          shipment.confirmation_id,
          ...route(plan, shipment),
        ],
      ),
    },
  ]);
}

export function billOfLadingPdf(plan: Plan, shipment: Shipment): Promise<Response> {
  const boxes = boxesOf(plan, shipment);
  const bill: Label = [
    "Bill of lading",
    shipment.confirmation_id,
    ...route(plan, shipment),
    `Ready: ${plan.ready_to_ship}`,
    `Freight class: ${plan.freight?.freight_class ?? "not given"}`,
    `${boxes.length} cartons, ${sumOf(boxes, boxUnits)} units`,
  ];
  return pdf(`${shipment.confirmation_id}-bill-of-lading.pdf`, [{ paper: LETTER, labels: [bill] }]);
}
