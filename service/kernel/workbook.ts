/** The sheets of an XLSX, with its values as people see them. Some programs write each tag with a prefix. */
import { Decimal } from "decimal.js";
import { strFromU8, unzipSync } from "fflate";
import { decimalCell, withoutGuard } from "#core/api/csv.ts";
import { refuse } from "./refusal.ts";

/** Of the unpacked files. */
const MOST_BYTES = 250_000_000;
/** Up to the last row and column with a value. */
const MOST_CELLS = 20_000_000;

interface SheetRow {
  line: number;
  cells: string[];
  /** Of cells that are numbers, not texts that look like one: with the currency sign that is shown. */
  numbers: (string | undefined)[];
}

interface Sheet {
  name: string;
  /** Its rows with a value, as far as its first `most` rows and cells reach. */
  rows: (most?: number) => SheetRow[];
}

type Attributes = Record<string, string | undefined>;

const SIGNS: Record<string, string> = { amp: "&", lt: "<", gt: ">", quot: '"', apos: "'" };

const plain = (xml: string) =>
  xml
    .replace(/&(?:#x([\da-f]+)|#(\d+)|(\w+));/gi, (written, hex, decimal, name) =>
      name
        ? (SIGNS[name] ?? written)
        : String.fromCodePoint(hex ? Number.parseInt(hex, 16) : Number(decimal)),
    )
    .replace(/_x([\da-f]{4})_/gi, (_, hex) => String.fromCharCode(Number.parseInt(hex, 16)));

const attributesOf = (tag: string): Attributes =>
  Object.fromEntries([...tag.matchAll(/([\w:]+)="([^"]*)"/g)].map(([, name, value]) => [name, value]));

const tagsIn = (xml: string, name: string) =>
  Array.from(xml.matchAll(new RegExp(`<(?:\\w+:)?${name}\\s([^>]*)>`, "g")), ([, given = ""]) =>
    attributesOf(given),
  );

/** What stands in its parts, but not how a Japanese text is read. */
const textOf = (xml: string) =>
  Array.from(
    xml.matchAll(/(<(?:\w+:)?rPh\b[^>]*>\s*)?<(?:\w+:)?t(?:\s[^>]*)?>([^<]*)/g),
    ([, isReading, text = ""]) => (isReading ? "" : plain(text)),
  ).join("");

/** "AB7" is in column 28. */
function columnOf(place: string): number {
  let column = 0;
  for (let i = 0; place.charCodeAt(i) > 64; i++) column = column * 26 + place.charCodeAt(i) - 64;
  return column;
}

/** An error is a text ("#N/A"), and so is a share: the percentage that is shown. */
export function sheetsOf(workbook: Uint8Array): Sheet[] {
  let size = 0;
  const files = unzipSync(workbook, {
    filter({ name, originalSize }) {
      if (!/\.(xml|rels)$/.test(name)) return false;
      size += originalSize;
      if (size > MOST_BYTES) refuse(422, "This workbook is too large. Save the sheet as a CSV file.");
      return true;
    },
  });
  const about = strFromU8(files["xl/workbook.xml"]!);
  const parts = tagsIn(strFromU8(files["xl/_rels/workbook.xml.rels"]!), "Relationship");
  const partOf = (isIt: (part: Attributes) => boolean | undefined) => {
    const path = parts.find(isIt)?.Target ?? "";
    const file = files[path.startsWith("/") ? path.slice(1) : `xl/${path}`];
    return file ? strFromU8(file) : "";
  };
  const [, ...texts] = partOf(({ Type }) => Type?.endsWith("/sharedStrings"))
    .split(/<(?:\w+:)?si\b/)
    .map(textOf);
  const formats = formatsOf(partOf(({ Type }) => Type?.endsWith("/styles")));
  const epoch = /\bdate1904="(1|true)"/.test(about) ? 24_107 : 25_569;

  function read(type = "n", format: string | undefined, inside: string): [text: string, number?: string] {
    if (type === "inlineStr") return [textOf(inside)];
    const value = plain(/<(?:\w+:)?v(?:\s[^>]*)?>([^<]*)</.exec(inside)?.[1] ?? "");
    if (type === "s") return [texts[Number(value)] ?? ""];
    if (type === "b") return [String(value === "1")];
    if (type === "d") return [value.replace(/T00:00:00.*/, "")];
    if (type !== "n" || value === "") return [value];
    // 3 × 8.1 is kept as 24.299999999999997.
    const number = String(Number(Number(value).toPrecision(15)));
    if (format === "%") return [`${decimalCell(new Decimal(number).times(100).toFixed())}%`];
    if (format !== DAY && format !== TIME) return [number, number + (format ?? "")];
    const time = new Date(Math.round((Number(value) - epoch) * 86_400) * 1000);
    if (Number.isNaN(time.getTime())) return [number, number];
    const written = time.toISOString().slice(0, 19).replace("T", " ");
    return [format === DAY ? written.replace(" 00:00:00", "") : written];
  }

  function rowsOf(id: string | undefined, most?: number): SheetRow[] {
    const rows: SheetRow[] = [];
    let [line, column, widest] = [0, 0, 0];
    const [, ...tags] = partOf(({ Id }) => Id === id).split(/<(?:\w+:)?(?=(?:row|c)\b)/, most);
    for (const tag of tags) {
      const end = tag.indexOf(">") + 1;
      const { r: place, t: type, s: style } = attributesOf(tag.slice(0, end));
      if (tag.startsWith("row")) {
        line = Number(place ?? line + 1);
        column = 0;
        continue;
      }
      column = place ? columnOf(place) : column + 1;
      const [text, number] = read(type, formats[Number(style)], tag.slice(end));
      if (text.trim() === "") continue;
      widest = Math.max(widest, column);
      if (line * widest > MOST_CELLS)
        refuse(
          422,
          "A value stands far outside this workbook's table. Delete it, or save the table as a CSV file.",
        );
      if (rows.at(-1)?.line !== line) rows.push({ line, cells: [], numbers: [] });
      const { cells, numbers } = rows.at(-1)!;
      while (cells.length < column) cells.push("");
      cells[column - 1] = withoutGuard(text).trim();
      numbers[column - 1] = number;
    }
    return rows;
  }

  return tagsIn(about, "sheet").map((sheet) => {
    const id = Object.entries(sheet).find(([name]) => name.endsWith(":id"))?.[1];
    return { name: plain(sheet.name ?? ""), rows: (most) => rowsOf(id, most) };
  });
}

const DAY = "day";
/** At midnight, too. */
const TIME = "time";

/** Of the formats that spreadsheets know by their numbers alone. */
function usualFormat(id: number): string | undefined {
  const isWithin = (first: number, last: number) => id >= first && id <= last;
  if (isWithin(9, 10)) return "%";
  if (isWithin(18, 22) || isWithin(45, 47)) return TIME;
  return isWithin(14, 17) || isWithin(27, 36) || isWithin(50, 58) ? DAY : undefined;
}

/** By a cell's style: `DAY`, `TIME`, "%" or a currency: "€", or "CHF" from "[$CHF-807]". */
function formatsOf(xml: string): (string | undefined)[] {
  const own = new Map(
    tagsIn(xml, "numFmt").map(({ numFmtId, formatCode = "" }) => [numFmtId, plain(formatCode)]),
  );
  const [, styles = ""] = xml.split(/<\/?(?:\w+:)?cellXfs\b/);
  return tagsIn(styles, "xf").map(({ numFmtId: id }) => {
    const format = own.get(id);
    if (format === undefined) return usualFormat(Number(id));
    const signs = format.replace(/"[^"]*"|[\\_*].|\[(?!(h+|m+|s+)\])[^\]]*\]/gi, "");
    if (/[ymdhs]/i.test(signs)) return /h/i.test(signs) ? TIME : DAY;
    if (signs.includes("%")) return "%";
    return (/\[\$([^\]-]+)/.exec(format)?.[1] ?? /\p{Sc}/u.exec(format.replaceAll("[$", "["))?.[0])?.trim();
  });
}
