export class Pdf417Error extends Error {
  override readonly name = "Pdf417Error";
}

/** "\0" never occurs in the text. It reserves the position of a mode switch. */
const PDF417_MIXED = "0123456789&\r\t,:#-.$/+%*=^\0 ";
const PDF417_PUNCTUATION = ";<>@[\\]_`~!\r\t,:\n-.$/\"|*()?{}'";

/** A character's index is its value. */
const TABLES = {
  alpha: "ABCDEFGHIJKLMNOPQRSTUVWXYZ ",
  lower: "abcdefghijklmnopqrstuvwxyz ",
  mixed: PDF417_MIXED,
  punctuation: PDF417_PUNCTUATION,
};
type SubMode = keyof typeof TABLES;

const SHIFT_TO_ALPHA = 27;
const SHIFT_TO_PUNCTUATION = 29;
const FILLER = 29;

const holds = (mode: SubMode, character?: string) =>
  character !== undefined && TABLES[mode].includes(character);

/** Returns the latch toward a sub-mode that has the character, or undefined if a shift is enough. */
function latchFor(mode: SubMode, character: string, next?: string): [value: number, to: SubMode] | undefined {
  if (mode === "punctuation") return [29, "alpha"];
  if (holds("lower", character)) return [27, "lower"];
  if (holds("mixed", character)) return [28, "mixed"];
  if (mode !== "mixed") return undefined;
  if (holds("alpha", character)) return [28, "alpha"];
  return holds("punctuation", next) ? [25, "punctuation"] : undefined;
}

/** Encodes a string as data codewords. Each codeword combines two values. */
export function pdf417TextCompaction(text: string): number[] {
  const [stranger] = /[^\t\n\r -~]/u.exec(text) ?? [];
  if (stranger) throw new Pdf417Error(`“${stranger}” can't be encoded in PDF417 text compaction`);

  const values: number[] = [];
  let mode: SubMode = "alpha";
  for (let at = 0; at < text.length; ) {
    const character = text[at]!;
    const latch: ReturnType<typeof latchFor> = holds(mode, character)
      ? undefined
      : latchFor(mode, character, text[at + 1]);
    if (latch) {
      values.push(latch[0]);
      mode = latch[1];
      continue;
    }
    if (holds(mode, character)) values.push(TABLES[mode].indexOf(character));
    else if (holds("alpha", character)) values.push(SHIFT_TO_ALPHA, TABLES.alpha.indexOf(character));
    else values.push(SHIFT_TO_PUNCTUATION, TABLES.punctuation.indexOf(character));
    at++;
  }
  return Array.from(
    { length: Math.ceil(values.length / 2) },
    (_, pair) => 30 * values[2 * pair]! + (values[2 * pair + 1] ?? FILLER),
  );
}
