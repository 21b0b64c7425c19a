import { Decimal } from "decimal.js";
import { strFromU8, strToU8, unzipSync, zipSync } from "fflate";
import { refuse } from "./refusal.ts";

/** Of the unpacked files. */
const MOST_BYTES = 250_000_000;
/** Of a sheet without its blank cells. The reader takes minutes for more, and fails in the end. */
const MOST_LETTERS = 120_000_000;
/** Up to the last row and column with a value, since the reader makes all of them. */
const MOST_CELLS = 20_000_000;

const TOO_LARGE = "This workbook is too large. Save the sheet as a CSV file.";

const BLANK_CELL = /<(?:\w+:)?c\s(?=[^>]*\br=")[^>]*\/>/g;
const BLANK_ROW = /<(\w+:)?row\s(?=[^>]*\br=")[^>]*(?:\/>|>\s*<\/\1row>)/g;

/**
 * The same workbook, with texts in place of what its reader leaves out: an error ("#N/A") would count as an empty cell,
 * and 10% as 0.1. Currency signs that `foreign` finds are shown as well. Formatted cells without a value are left out.
 * Some programs write each tag with a prefix.
 */
export function withShownValues(
  workbook: Uint8Array,
  foreign: (format: string) => string | undefined,
): Buffer {
  let size = 0;
  const files = unzipSync(workbook, {
    filter({ name, originalSize }) {
      if (!/\.(xml|rels)$/.test(name)) return false;
      size += originalSize;
      if (size > MOST_BYTES) refuse(422, TOO_LARGE);
      return true;
    },
  });
  const about = files["xl/workbook.xml"];
  // Its reader knows only the other way to say that days count from 1904.
  if (about)
    files["xl/workbook.xml"] = strToU8(strFromU8(about).replace(/\bdate1904="true"/, 'date1904="1"'));
  const signs = signsOfStyles(files["xl/styles.xml"], foreign);
  for (const [path, sheet] of Object.entries(files)) {
    if (!path.startsWith("xl/worksheets/")) continue;
    const cells = /<(\w+:)?c\s([^>]*[^/>])>(.*?)<\/\1c>/gs;
    const last = { row: 0, column: 0 };
    const filled = strFromU8(sheet).replace(BLANK_CELL, "").replace(BLANK_ROW, "");
    if (filled.length > MOST_LETTERS) refuse(422, TOO_LARGE);
    const xml = filled.replace(cells, (cell, prefix = "", given: string, inside) => {
      const { t: type = "n", s: style = "", r: place = "" } = attributesOf(given);
      if (/<(?:\w+:)?[vt]\b[^>]*>[^<]/.test(inside)) {
        last.row = Math.max(last.row, Number(place.replace(/\D+/, "")));
        last.column = Math.max(last.column, columnOf(place));
      }
      const sign = type === "n" && signs.get(style);
      if (type !== "e" && !sign) return cell;
      const value = /<(?:\w+:)?v>(.*?)</s.exec(inside)?.[1] ?? "";
      const amount = sign === "%" && value ? new Decimal(value).times(100) : value;
      const shown = sign && value ? `${amount}${sign}` : value;
      return `<${prefix}c ${given.replace(/\bt="\w+"/, "")} t="str"><${prefix}v>${shown}</${prefix}v></${prefix}c>`;
    });
    if (last.row * last.column > MOST_CELLS)
      refuse(
        422,
        "A value stands far outside this workbook's table. Delete it, or save the table as a CSV file.",
      );
    files[path] = strToU8(xml);
  }
  return Buffer.from(zipSync(files, { level: 0 }));
}

/** "AB7" is in column 28. */
const columnOf = (place: string) =>
  [...place.replace(/\d+/, "")].reduce((column, letter) => column * 26 + Number.parseInt(letter, 36) - 9, 0);

const attributesOf = (tag: string) =>
  Object.fromEntries([...tag.matchAll(/(\w+)="([^"]*)"/g)].map(([, name, value]) => [name, value]));

/**
 * What the styles, by their places, show beside a number: "%" where a share is a percentage, or a foreign currency's
 * sign. A quoted percent sign is only a text, and "[$" begins any currency.
 */
function signsOfStyles(
  file: Uint8Array | undefined,
  foreign: (format: string) => string | undefined,
): Map<string, string> {
  const xml = file ? strFromU8(file) : "";
  const own = [...xml.matchAll(/<(?:\w+:)?numFmt\s([^>]*)>/g)].map(([, given = ""]) => attributesOf(given));
  const formats = new Map([
    ["9", "%"],
    ["10", "%"],
  ]);
  for (const { numFmtId = "", formatCode = "" } of own) {
    const isPercentage = formatCode.replace(/&quot;.*?&quot;|\\./g, "").includes("%");
    const sign = isPercentage ? "%" : foreign(formatCode.replaceAll("[$", "["));
    if (sign) formats.set(numFmtId, sign);
  }
  const [styles = ""] = /<(\w+:)?cellXfs.*?<\/\1cellXfs>/s.exec(xml) ?? [];
  const used = [...styles.matchAll(/<(?:\w+:)?xf\s([^>]*)>/g)].map(
    ([, given = ""]) => attributesOf(given).numFmtId,
  );
  return new Map(
    used.flatMap((format = "", place) => {
      const sign = formats.get(format);
      return sign ? [[String(place), sign]] : [];
    }),
  );
}
