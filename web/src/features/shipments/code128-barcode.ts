import { escapeHtml, findDarkRuns } from "./print-markup.ts";

/** The widths of the bars and spaces for each value, from the Code 128 standard. */
const CODE128_PATTERNS = `
212222 222122 222221 121223 121322 131222 122213 122312 132212 221213 221312 231212 112232 122132 122231
113222 123122 123221 223211 221132 221231 213212 223112 312131 311222 321122 321221 312212 322112 322211
212123 212321 232121 111323 131123 131321 112313 132113 132311 211313 231113 231311 112133 112331 132131
113123 113321 133121 313121 211331 231131 213113 213311 213131 311123 311321 331121 312113 312311 332111
314111 221411 431111 111224 111422 121124 121421 141122 141221 112214 112412 122114 122411 142112 142211
241211 221114 413111 241112 134111 111242 121142 121241 114212 124112 124211 411212 421112 421211 212141
214121 412121 111143 111341 131141 114113 114311 411113 411311 113141 114131 311141 411131 211412 211214
211232 2331112`
  .trim()
  .split(/\s/);

const [CODE_C, CODE_B, START_B, START_C, STOP] = [99, 100, 104, 105, 106];

export class Code128Error extends Error {
  override readonly name = "Code128Error";
}

const digitRunLength = (text: string, position: number) => /^\d*/.exec(text.slice(position))![0].length;

/** Code set C encodes two digits in one value. Switching to it only saves space for four digits or more. */
const suitsSetC = (digitCount: number) => digitCount >= 4 && digitCount % 2 === 0;

/**
 * Returns all values of the barcode. Runs of four or more digits use code set C, and everything else uses code set B.
 */
export function encodeCode128(text: string): number[] {
  if (text === "") throw new Code128Error("Nothing to encode");
  const [invalidCharacter] = /[^ -~]/u.exec(text) ?? [];
  if (invalidCharacter) throw new Code128Error(`“${invalidCharacter}” can't be encoded in Code 128 B`);

  let isSetC = suitsSetC(digitRunLength(text, 0));
  const values = [isSetC ? START_C : START_B];
  for (let index = 0; index < text.length; ) {
    const digitCount = digitRunLength(text, index);
    if (isSetC && digitCount >= 2) {
      values.push(Number(text.slice(index, index + 2)));
      index += 2;
    } else if (isSetC || suitsSetC(digitCount)) {
      values.push(isSetC ? CODE_B : CODE_C);
      isSetC = !isSetC;
    } else values.push(text.charCodeAt(index++) - 32);
  }
  // The start value and the first character both count once.
  const checksum = values.reduce((sum, value, position) => sum + value * position) % 103;
  return [...values, checksum, STOP];
}

/** Returns true for each dark module. Quiet zones aren't included. */
export const code128Modules = (text: string): boolean[] =>
  encodeCode128(text).flatMap((value) =>
    [...CODE128_PATTERNS[value]!].flatMap((width, index) =>
      Array<boolean>(Number(width)).fill(index % 2 === 0),
    ),
  );

/** The SVG stretches to fill its container. */
export function code128Svg(text: string, { moduleWidth = 1, height = 50, quiet = 10 } = {}): string {
  const modules = code128Modules(text);
  const bars = findDarkRuns(modules).map(({ start, length }) => {
    const width = length * moduleWidth;
    return `M${(quiet + start) * moduleWidth} 0h${width}v${height}h-${width}z`;
  });
  const viewBox = `0 0 ${(modules.length + 2 * quiet) * moduleWidth} ${height}`;
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${viewBox}" preserveAspectRatio="none" shape-rendering="crispEdges" role="img" aria-label="Barcode ${escapeHtml(text)}"><path d="${bars.join("")}" fill="#000"/></svg>`;
}
