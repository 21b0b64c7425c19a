import PDF417Common from "@zxing/library/esm/core/pdf417/PDF417Common";
import { darkRuns } from "../print-markup.ts";
import { Pdf417Error, pdf417TextCompaction } from "./pdf417-text.ts";

const PRIME = 929;
const PAD = 900;
const START = 0b11111111010101000;
const STOP = 0b111111101000101001;

/** The patterns of clusters 0, 3 and 6, by codeword. A pattern's cluster depends on the widths of its four bars. */
const CLUSTERS: number[][] = [[], [], []];
for (const pattern of PDF417Common.SYMBOL_TABLE) {
  const [a = 0, b = 0, c = 0, d = 0] = darkRuns(modulesOf(pattern)).map(({ length }) => length);
  CLUSTERS[((a - b + c - d + 18) % 9) / 3]![PDF417Common.getCodeword(pattern)] = pattern;
}

/** Every pattern starts with a dark module, so there are no leading zeros to restore. */
function modulesOf(pattern: number): boolean[] {
  return [...pattern.toString(2)].map((bit) => bit === "1");
}

const modulo = (value: number) => ((value % PRIME) + PRIME) % PRIME;

/** `count` includes the data codewords and the length descriptor. */
function pdf417ErrorCorrectionLevel(count: number): number {
  const step = [40, 160, 320, 863].findIndex((most) => count <= most);
  if (step < 0) throw new Pdf417Error("Too much data for one PDF417 symbol");
  return 2 + step;
}

/** Adds one codeword for the length descriptor. */
const pdf417RowCount = (dataCount: number, correctionCount: number, columns: number) =>
  Math.ceil((dataCount + 1 + correctionCount) / columns);

/** Picks the columns and rows that come closest to a symbol three times as wide as it is high. */
function pdf417Grid(dataCount: number, correctionCount: number) {
  let best = { columns: 0, rows: 0, distance: Infinity };
  for (let columns = 2; columns <= 30; columns++) {
    const rows = pdf417RowCount(dataCount, correctionCount, columns);
    if (rows < 3) break;
    const distance = Math.abs(((17 * columns + 69) * 0.357) / (2 * rows) - 3);
    if (rows <= 90 && distance <= best.distance) best = { columns, rows, distance };
  }
  return best;
}

/** In inches. */
export interface Room {
  width: number;
  height: number;
}

const ROW_HEIGHT = 3;
const QUIET = 2;
/** Most label printers print 203 dots per inch, and scanners need at least three dots per module. */
const SMALLEST_MODULE = 3 / 203;
const MOST_CODEWORDS = 928;

const sizeOf = (columns: number, rows: number, rowHeight = ROW_HEIGHT, quiet = QUIET) => ({
  width: 17 * columns + 69 + 2 * quiet,
  height: rows * rowHeight + 2 * quiet,
});

/** Returns the usual grid. If its modules would be too small to scan, returns the grid with the largest modules. */
function gridFor(dataCount: number, correctionCount: number, room?: Room) {
  const usual = pdf417Grid(dataCount, correctionCount);
  if (!room) return usual;
  const moduleOf = (columns: number, rows: number) => {
    const { width, height } = sizeOf(columns, rows);
    return Math.min(room.width / width, room.height / height);
  };
  let best = { ...usual, module: moduleOf(usual.columns, usual.rows) };
  if (best.module >= SMALLEST_MODULE) return usual;
  for (let columns = 2; columns <= 30; columns++) {
    const rows = Math.max(3, pdf417RowCount(dataCount, correctionCount, columns));
    const module = moduleOf(columns, rows);
    if (rows <= 90 && columns * rows <= MOST_CODEWORDS && module > best.module)
      best = { ...best, columns, rows, module };
  }
  return best;
}

/** Returns the coefficients of (x − 3)(x − 3²)…(x − 3^count) without the leading 1, starting with the constant. */
function pdf417Generator(count: number): number[] {
  let product = [1];
  for (let factor = 0, root = 3; factor < count; factor++, root = modulo(root * 3)) {
    const before = product;
    product = [0, ...before].map((raised, power) => modulo(raised - root * (before[power] ?? 0)));
  }
  return product.slice(0, count);
}

function pdf417ErrorCorrection(codewords: readonly number[], count: number): number[] {
  const generator = pdf417Generator(count);
  const remainder = codewords.reduce(
    (registers, codeword) => {
      const carried = modulo(codeword + registers.at(-1)!);
      return generator.map((coefficient, place) =>
        modulo((registers[place - 1] ?? 0) - carried * coefficient),
      );
    },
    generator.map(() => 0),
  );
  return remainder.map((register) => modulo(-register)).reverse();
}

/** Returns why a string can't be encoded, or null if it can. */
export function pdf417Problem(text: string): string | null {
  try {
    pdf417ErrorCorrectionLevel(pdf417TextCompaction(text).length + 1);
    return null;
  } catch (error) {
    if (error instanceof Pdf417Error) return error.message;
    throw error;
  }
}

/** `room` is the space available on the label. */
export function encodePdf417(text: string, room?: Room) {
  const data = pdf417TextCompaction(text);
  const level = pdf417ErrorCorrectionLevel(data.length + 1);
  const correctionCount = 2 ** (level + 1);
  const { columns, rows: rowCount } = gridFor(data.length, correctionCount, room);
  const capacity = columns * rowCount - correctionCount;
  const body = [capacity, ...data, ...Array<number>(capacity - data.length - 1).fill(PAD)];
  const codewords = [...body, ...pdf417ErrorCorrection(body, correctionCount)];

  // Each group of three rows encodes the symbol's shape, in a different order at each end.
  const shape = [Math.floor((rowCount - 1) / 3), 3 * level + ((rowCount - 1) % 3), columns - 1];
  const rows = Array.from({ length: rowCount }, (_, row) => {
    const indicator = (turn: number) => 30 * Math.floor(row / 3) + shape[(row + turn) % 3]!;
    const words = [indicator(0), ...codewords.slice(row * columns, (row + 1) * columns), indicator(2)];
    return [START, ...words.map((word) => CLUSTERS[row % 3]![word]!), STOP].flatMap(modulesOf);
  });
  return { rows, columns, level, codewords };
}

interface Drawing {
  rowHeight?: number;
  quiet?: number;
  room?: Room;
}

export function pdf417Svg(
  text: string,
  { rowHeight = ROW_HEIGHT, quiet = QUIET, room }: Drawing = {},
): string {
  const { rows, columns } = encodePdf417(text, room);
  const { width, height } = sizeOf(columns, rows.length, rowHeight, quiet);
  const bars = rows.flatMap((modules, row) =>
    darkRuns(modules).map(
      ({ start, length }) =>
        `M${quiet + start} ${quiet + row * rowHeight}h${length}v${rowHeight}h-${length}z`,
    ),
  );
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" shape-rendering="crispEdges" role="img" aria-label="2D box content barcode"><rect width="${width}" height="${height}" fill="#fff"/><path d="${bars.join("")}" fill="#000"/></svg>`;
}
