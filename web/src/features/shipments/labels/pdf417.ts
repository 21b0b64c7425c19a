import PDF417Common from "@zxing/library/esm/core/pdf417/PDF417Common";
import { darkRuns } from "../print-markup.ts";
import { Pdf417Error, pdf417TextCompaction } from "./pdf417-text.ts";

const PRIME = 929;
const PAD = 900;
const START = 0b11111111010101000;
const STOP = 0b111111101000101001;

/** The patterns of the clusters 0, 3 and 6, by codeword. The widths of a pattern's four bars tell its cluster. */
const CLUSTERS: number[][] = [[], [], []];
for (const pattern of PDF417Common.SYMBOL_TABLE) {
  const [a = 0, b = 0, c = 0, d = 0] = darkRuns(modulesOf(pattern)).map(({ length }) => length);
  CLUSTERS[((a - b + c - d + 18) % 9) / 3]![PDF417Common.getCodeword(pattern)] = pattern;
}

/** Every pattern begins with a dark module, so none has leading zeros. */
function modulesOf(pattern: number): boolean[] {
  return [...pattern.toString(2)].map((bit) => bit === "1");
}

const modulo = (value: number) => ((value % PRIME) + PRIME) % PRIME;

/** `count` is the data codewords and the length descriptor. */
function pdf417ErrorCorrectionLevel(count: number): number {
  const step = [40, 160, 320, 863].findIndex((most) => count <= most);
  if (step < 0) throw new Pdf417Error("Too much data for one PDF417 symbol");
  return 2 + step;
}

/** One more codeword tells the length. */
const pdf417RowCount = (dataCount: number, correctionCount: number, columns: number) =>
  Math.ceil((dataCount + 1 + correctionCount) / columns);

/** The columns and rows that come closest to a symbol three times as wide as high. */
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
/** Most label printers draw 203 dots to an inch, and a scanner needs three for a module. */
const SMALLEST_MODULE = 3 / 203;
const MOST_CODEWORDS = 928;

const sizeOf = (columns: number, rows: number, rowHeight = ROW_HEIGHT, quiet = QUIET) => ({
  width: 17 * columns + 69 + 2 * quiet,
  height: rows * rowHeight + 2 * quiet,
});

/** The usual grid, or the one with the largest modules where the room would make those too small to scan. */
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

/** The lower coefficients of (x − 3)(x − 3²)…(x − 3^count), the constant one first. */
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

/** Why a symbol can't hold a text. */
export function pdf417Problem(text: string): string | null {
  try {
    pdf417ErrorCorrectionLevel(pdf417TextCompaction(text).length + 1);
    return null;
  } catch (error) {
    if (error instanceof Pdf417Error) return error.message;
    throw error;
  }
}

/** `room` is what a label leaves for the symbol. */
export function encodePdf417(text: string, room?: Room) {
  const data = pdf417TextCompaction(text);
  const level = pdf417ErrorCorrectionLevel(data.length + 1);
  const correctionCount = 2 ** (level + 1);
  const { columns, rows: rowCount } = gridFor(data.length, correctionCount, room);
  const capacity = columns * rowCount - correctionCount;
  const body = [capacity, ...data, ...Array<number>(capacity - data.length - 1).fill(PAD)];
  const codewords = [...body, ...pdf417ErrorCorrection(body, correctionCount)];

  // Three rows together tell the symbol's shape, at each end in another order.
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
