export class Pdf417Error extends Error {
  override readonly name = "Pdf417Error";
}

/** "\0" never occurs in the text. It reserves the position of a mode switch. */
const PDF417_MIXED = "0123456789&\r\t,:#-.$/+%*=^\0 ";
const PDF417_PUNCTUATION = ";<>@[\\]_`~!\r\t,:\n-.$/\"|*()?{}'";

/** A character's index is its value. */
const CHARACTER_TABLES = {
  alpha: "ABCDEFGHIJKLMNOPQRSTUVWXYZ ",
  lower: "abcdefghijklmnopqrstuvwxyz ",
  mixed: PDF417_MIXED,
  punctuation: PDF417_PUNCTUATION,
};
type SubMode = keyof typeof CHARACTER_TABLES;

const SHIFT_TO_ALPHA = 27;
const SHIFT_TO_PUNCTUATION = 29;
const FILLER = 29;

const hasCharacter = (mode: SubMode, character?: string) =>
  character !== undefined && CHARACTER_TABLES[mode].includes(character);

/**
 * Returns the latch toward a sub-mode that has the character, or undefined if a shift is enough. The values are from
 * the PDF417 standard.
 */
function findLatch(
  mode: SubMode,
  character: string,
  nextCharacter?: string,
): { value: number; nextMode: SubMode } | undefined {
  if (mode === "punctuation") return { value: 29, nextMode: "alpha" };
  if (hasCharacter("lower", character)) return { value: 27, nextMode: "lower" };
  if (hasCharacter("mixed", character)) return { value: 28, nextMode: "mixed" };
  if (mode !== "mixed") return undefined;
  if (hasCharacter("alpha", character)) return { value: 28, nextMode: "alpha" };
  return hasCharacter("punctuation", nextCharacter) ? { value: 25, nextMode: "punctuation" } : undefined;
}

/** Encodes a string as data codewords. Each codeword combines two values. */
export function pdf417TextCompaction(text: string): number[] {
  const [invalidCharacter] = /[^\t\n\r -~]/u.exec(text) ?? [];
  if (invalidCharacter)
    throw new Pdf417Error(`“${invalidCharacter}” can't be encoded in PDF417 text compaction`);

  const values: number[] = [];
  let mode: SubMode = "alpha";
  for (let index = 0; index < text.length; ) {
    const character = text[index]!;
    const latch: ReturnType<typeof findLatch> = hasCharacter(mode, character)
      ? undefined
      : findLatch(mode, character, text[index + 1]);
    if (latch) {
      values.push(latch.value);
      mode = latch.nextMode;
      continue;
    }
    if (hasCharacter(mode, character)) values.push(CHARACTER_TABLES[mode].indexOf(character));
    else if (hasCharacter("alpha", character))
      values.push(SHIFT_TO_ALPHA, CHARACTER_TABLES.alpha.indexOf(character));
    else values.push(SHIFT_TO_PUNCTUATION, CHARACTER_TABLES.punctuation.indexOf(character));
    index++;
  }
  return Array.from(
    { length: Math.ceil(values.length / 2) },
    (_, pairIndex) => 30 * values[2 * pairIndex]! + (values[2 * pairIndex + 1] ?? FILLER),
  );
}
