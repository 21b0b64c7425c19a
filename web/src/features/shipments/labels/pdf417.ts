import PDF417Common from "@zxing/library/esm/core/pdf417/PDF417Common";
import { findDarkRuns } from "../print-markup.ts";
import { Pdf417Error, pdf417TextCompaction } from "./pdf417-text.ts";

const PRIME = 929;
const PAD_CODEWORD = 900;
const START_PATTERN = 0b11111111010101000;
const STOP_PATTERN = 0b111111101000101001;

/** The patterns of clusters 0, 3 and 6, by codeword. A pattern's cluster depends on the widths of its four bars. */
const CLUSTERS: number[][] = [[], [], []];
for (const pattern of PDF417Common.SYMBOL_TABLE) {
  const [a = 0, b = 0, c = 0, d = 0] = findDarkRuns(toModules(pattern)).map(({ length }) => length);
  CLUSTERS[((a - b + c - d + 18) % 9) / 3]![PDF417Common.getCodeword(pattern)] = pattern;
}

/** Every pattern starts with a dark module, so there are no leading zeros to restore. */
function toModules(pattern: number): boolean[] {
  return [...pattern.toString(2)].map((bit) => bit === "1");
}

const modulo = (value: number) => ((value % PRIME) + PRIME) % PRIME;

/** The most codewords for each level of error correction, starting with level 2. */
const MAX_CODEWORDS_BY_LEVEL = [40, 160, 320, 863];

/** `codewordCount` includes the data codewords and the length descriptor. */
function pdf417ErrorCorrectionLevel(codewordCount: number): number {
  const index = MAX_CODEWORDS_BY_LEVEL.findIndex((maxCount) => codewordCount <= maxCount);
  if (index < 0) throw new Pdf417Error("Too much data for one PDF417 symbol");
  return 2 + index;
}

/** The standard's limits for a symbol. */
const COLUMN_LIMITS = { min: 2, max: 30 };
const ROW_LIMITS = { min: 3, max: 90 };

/** Adds one codeword for the length descriptor. */
const pdf417RowCount = (dataCount: number, correctionCount: number, columns: number) =>
  Math.ceil((dataCount + 1 + correctionCount) / columns);

/** In modules, without the quiet zone. */
const getSymbolWidth = (columns: number) => 17 * columns + 69;

const PREFERRED_ASPECT_RATIO = 3;
/** The usual size of a module and a row. Only their ratio matters here. */
const MODULE_WIDTH_MM = 0.357;
const ROW_HEIGHT_MM = 2;

/** Picks the columns and rows whose symbol comes closest to the preferred aspect ratio. */
function pdf417Grid(dataCount: number, correctionCount: number) {
  let best = { columns: 0, rows: 0, distance: Infinity };
  for (let columns = COLUMN_LIMITS.min; columns <= COLUMN_LIMITS.max; columns++) {
    const rows = pdf417RowCount(dataCount, correctionCount, columns);
    if (rows < ROW_LIMITS.min) break;
    const aspectRatio = (getSymbolWidth(columns) * MODULE_WIDTH_MM) / (ROW_HEIGHT_MM * rows);
    const distance = Math.abs(aspectRatio - PREFERRED_ASPECT_RATIO);
    if (rows <= ROW_LIMITS.max && distance <= best.distance) best = { columns, rows, distance };
  }
  return best;
}

/** In inches. */
export interface BarcodeSpace {
  width: number;
  height: number;
}

const ROW_HEIGHT = 3;
const QUIET_ZONE = 2;
/** Most label printers print 203 dots per inch, and scanners need at least three dots per module. */
const MIN_MODULE_SIZE = 3 / 203;
const MAX_CODEWORDS = 928;

const getSymbolSize = (columns: number, rows: number, rowHeight = ROW_HEIGHT, quiet = QUIET_ZONE) => ({
  width: getSymbolWidth(columns) + 2 * quiet,
  height: rows * rowHeight + 2 * quiet,
});

/** Returns the usual grid. If its modules would be too small to scan, returns the grid with the largest modules. */
function chooseGrid(dataCount: number, correctionCount: number, space?: BarcodeSpace) {
  const defaultGrid = pdf417Grid(dataCount, correctionCount);
  if (!space) return defaultGrid;
  const getModuleSize = (columns: number, rows: number) => {
    const { width, height } = getSymbolSize(columns, rows);
    return Math.min(space.width / width, space.height / height);
  };
  let best = { ...defaultGrid, moduleSize: getModuleSize(defaultGrid.columns, defaultGrid.rows) };
  if (best.moduleSize >= MIN_MODULE_SIZE) return defaultGrid;
  for (let columns = COLUMN_LIMITS.min; columns <= COLUMN_LIMITS.max; columns++) {
    const rows = Math.max(ROW_LIMITS.min, pdf417RowCount(dataCount, correctionCount, columns));
    const moduleSize = getModuleSize(columns, rows);
    if (rows <= ROW_LIMITS.max && columns * rows <= MAX_CODEWORDS && moduleSize > best.moduleSize)
      best = { ...best, columns, rows, moduleSize };
  }
  return best;
}

/** Returns the coefficients of (x − 3)(x − 3²)…(x − 3^count) without the leading 1, starting with the constant. */
function pdf417Generator(count: number): number[] {
  let product = [1];
  for (let factor = 0, root = 3; factor < count; factor++, root = modulo(root * 3)) {
    const previous = product;
    product = [0, ...previous].map((coefficient, power) =>
      modulo(coefficient - root * (previous[power] ?? 0)),
    );
  }
  return product.slice(0, count);
}

function pdf417ErrorCorrection(codewords: readonly number[], count: number): number[] {
  const generator = pdf417Generator(count);
  const remainder = codewords.reduce(
    (registers, codeword) => {
      const feedback = modulo(codeword + registers.at(-1)!);
      return generator.map((coefficient, index) =>
        modulo((registers[index - 1] ?? 0) - feedback * coefficient),
      );
    },
    generator.map(() => 0),
  );
  return remainder.map((register) => modulo(-register)).reverse();
}

/** Returns why a string can't be encoded, or null if it can. */
export function findPdf417Problem(text: string): string | null {
  try {
    pdf417ErrorCorrectionLevel(pdf417TextCompaction(text).length + 1);
    return null;
  } catch (error) {
    if (error instanceof Pdf417Error) return error.message;
    throw error;
  }
}

/** `space` is the space available on the label. */
export function encodePdf417(text: string, space?: BarcodeSpace) {
  const data = pdf417TextCompaction(text);
  const level = pdf417ErrorCorrectionLevel(data.length + 1);
  const correctionCount = 2 ** (level + 1);
  const { columns, rows: rowCount } = chooseGrid(data.length, correctionCount, space);
  const capacity = columns * rowCount - correctionCount;
  const paddedData = [capacity, ...data, ...Array<number>(capacity - data.length - 1).fill(PAD_CODEWORD)];
  const codewords = [...paddedData, ...pdf417ErrorCorrection(paddedData, correctionCount)];

  // Each group of three rows encodes the symbol's shape, in a different order at each end.
  const shapeValues = [Math.floor((rowCount - 1) / 3), 3 * level + ((rowCount - 1) % 3), columns - 1];
  const buildRow = (row: number) => {
    const getRowIndicator = (offset: number) => 30 * Math.floor(row / 3) + shapeValues[(row + offset) % 3]!;
    const rowCodewords = [
      getRowIndicator(0),
      ...codewords.slice(row * columns, (row + 1) * columns),
      getRowIndicator(2),
    ];
    const patterns = rowCodewords.map((codeword) => CLUSTERS[row % 3]![codeword]!);
    return [START_PATTERN, ...patterns, STOP_PATTERN].flatMap(toModules);
  };
  const rows = Array.from({ length: rowCount }, (_, row) => buildRow(row));
  return { rows, columns, level, codewords };
}

interface Pdf417SvgOptions {
  rowHeight?: number;
  quiet?: number;
  space?: BarcodeSpace;
}

export function pdf417Svg(
  text: string,
  { rowHeight = ROW_HEIGHT, quiet = QUIET_ZONE, space }: Pdf417SvgOptions = {},
): string {
  const { rows, columns } = encodePdf417(text, space);
  const { width, height } = getSymbolSize(columns, rows.length, rowHeight, quiet);
  const bars = rows.flatMap((modules, row) =>
    findDarkRuns(modules).map(
      ({ start, length }) =>
        `M${quiet + start} ${quiet + row * rowHeight}h${length}v${rowHeight}h-${length}z`,
    ),
  );
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" shape-rendering="crispEdges" role="img" aria-label="2D box content barcode"><rect width="${width}" height="${height}" fill="#fff"/><path d="${bars.join("")}" fill="#000"/></svg>`;
}
