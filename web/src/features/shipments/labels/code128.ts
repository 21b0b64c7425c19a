import Code128Reader from "@zxing/library/esm/core/oned/Code128Reader";
import { darkRuns, escapeHtml } from "./markup.ts";

/** The widths of bars and spaces, by value. */
// biome-ignore lint/complexity/useLiteralKeys: the reader declares its table private
const CODE128_PATTERNS: readonly Int32Array[] = Code128Reader["CODE_PATTERNS"];

const [CODE_C, CODE_B, START_B, START_C, STOP] = [99, 100, 104, 105, 106];

export class Code128Error extends Error {
  override readonly name = "Code128Error";
}

const digitRunLength = (text: string, position: number) => /^\d*/.exec(text.slice(position))![0].length;

/** The values of the whole symbol. Runs of four or more digits go in set C, all else in set B. */
export function encodeCode128(text: string): number[] {
  if (text === "") throw new Code128Error("Nothing to encode");
  const [stranger] = /[^ -~]/u.exec(text) ?? [];
  if (stranger) throw new Code128Error(`“${stranger}” can't be encoded in Code 128 B`);

  const leading = digitRunLength(text, 0);
  let isSetC = leading >= 4 && leading % 2 === 0;
  const values = [isSetC ? START_C : START_B];
  for (let at = 0; at < text.length; ) {
    const digits = digitRunLength(text, at);
    if (isSetC && digits >= 2) {
      values.push(Number(text.slice(at, at + 2)));
      at += 2;
    } else if (isSetC || (digits >= 4 && digits % 2 === 0)) {
      values.push(isSetC ? CODE_B : CODE_C);
      isSetC = !isSetC;
    } else values.push(text.charCodeAt(at++) - 32);
  }
  const check = values.reduce((sum, value, position) => sum + value * position) % 103;
  return [...values, check, STOP];
}

/** True is dark. Without quiet zones. */
const code128Modules = (text: string): boolean[] =>
  encodeCode128(text).flatMap((value) =>
    [...CODE128_PATTERNS[value]!].flatMap((width, element) => Array<boolean>(width).fill(element % 2 === 0)),
  );

/** It stretches to fill the box that holds it. */
export function code128Svg(text: string, { moduleWidth = 1, height = 50, quiet = 10 } = {}): string {
  const modules = code128Modules(text);
  const bars = darkRuns(modules).map(({ start, length }) => {
    const width = length * moduleWidth;
    return `M${(quiet + start) * moduleWidth} 0h${width}v${height}h-${width}z`;
  });
  const viewBox = `0 0 ${(modules.length + 2 * quiet) * moduleWidth} ${height}`;
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${viewBox}" preserveAspectRatio="none" shape-rendering="crispEdges" role="img" aria-label="Barcode ${escapeHtml(text)}"><path d="${bars.join("")}" fill="#000"/></svg>`;
}
