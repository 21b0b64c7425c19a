/** CSS lengths. */
interface Size {
  /**
   * Use only `in` or `mm`: `toInches` in label-documents.ts reads any other unit as inches.
   */
  width: string;
  height: string;
}

export interface LabelStock {
  id: string;
  name: string;
  printer: string;
  page: Size;
  label: Size;
  /** Without a grid, each label is its own page. */
  grid?: { columns: number; rows: number; top: string; left: string; gapX: string; gapY: string };
}

const createRollStock = (
  id: string,
  name: string,
  printer: string,
  width: string,
  height: string,
): LabelStock => ({
  id,
  name,
  printer,
  page: { width, height },
  label: { width, height },
});

/**
 * The first entry is the fallback of `findLabelStock`, so its position matters, and the tuple type
 * guarantees that it exists. A grid has to add up to its page: across the sheet, 2 × 0.1875 + 3 ×
 * 2.625 + 2 × 0.125 = 8.5 in, and down it, 2 × 0.5 + 10 × 1 = 11 in.
 */
export const LABEL_STOCKS: readonly [LabelStock, ...LabelStock[]] = [
  {
    id: "avery_5160",
    name: "30 labels per US Letter sheet (1″ × 2⅝″)",
    printer: "Laser or inkjet · Avery 5160 / 8160",
    page: { width: "8.5in", height: "11in" },
    label: { width: "2.625in", height: "1in" },
    grid: { columns: 3, rows: 10, top: "0.5in", left: "0.1875in", gapX: "0.125in", gapY: "0in" },
  },
  createRollStock("dymo_30334", "Dymo 30334 (2¼″ × 1¼″)", "Dymo LabelWriter", "2.25in", "1.25in"),
  createRollStock("dymo_30252", "Dymo 30252 address (3½″ × 1⅛″)", "Dymo LabelWriter", "3.5in", "1.125in"),
  createRollStock("rollo_2_25x1_25", "Rollo 2¼″ × 1¼″", "Rollo / thermal", "2.25in", "1.25in"),
  createRollStock("rollo_4x6", "Rollo 4″ × 6″", "Rollo / thermal", "4in", "6in"),
  createRollStock("brother_dk1201", "Brother DK-1201 (29 × 90 mm)", "Brother QL", "90mm", "29mm"),
  createRollStock("brother_62mm", "Brother 62 mm continuous (62 × 29 mm)", "Brother QL", "62mm", "29mm"),
];

/**
 * A null, missing or unknown ID gives the first stock, so callers don't have to handle a failed
 * lookup.
 */
export const findLabelStock = (id?: string | null): LabelStock =>
  LABEL_STOCKS.find((stock) => stock.id === id) ?? LABEL_STOCKS[0];
