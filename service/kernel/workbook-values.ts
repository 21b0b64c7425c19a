import { Decimal } from "decimal.js";
import { strFromU8, strToU8, unzipSync, zipSync } from "fflate";

/**
 * The same workbook, with texts in place of what its reader leaves out: an error ("#N/A") would count as an empty cell,
 * and 10% as 0.1. Some programs write each tag with a prefix.
 */
export function withShownValues(workbook: Uint8Array): Buffer {
  const files = unzipSync(workbook, { filter: ({ name }) => /\.(xml|rels)$/.test(name) });
  const percentages = percentageStyles(files["xl/styles.xml"]);
  for (const [path, sheet] of Object.entries(files)) {
    if (!path.startsWith("xl/worksheets/")) continue;
    const cells = /<(\w+:)?c\s([^>]*[^/>])>(.*?)<\/\1c>/gs;
    const xml = strFromU8(sheet).replace(cells, (cell, prefix = "", given: string, inside) => {
      const { t: type = "n", s: style = "" } = attributesOf(given);
      const isPercentage = type === "n" && percentages.has(style);
      if (type !== "e" && !isPercentage) return cell;
      const value = /<(?:\w+:)?v>(.*?)</s.exec(inside)?.[1] ?? "";
      const shown = isPercentage && value ? `${new Decimal(value).times(100)}%` : value;
      return `<${prefix}c ${given.replace(/\bt="\w+"/, "")} t="str"><${prefix}v>${shown}</${prefix}v></${prefix}c>`;
    });
    files[path] = strToU8(xml);
  }
  return Buffer.from(zipSync(files, { level: 0 }));
}

const attributesOf = (tag: string) =>
  Object.fromEntries([...tag.matchAll(/(\w+)="([^"]*)"/g)].map(([, name, value]) => [name, value]));

/** The places of the styles that show a share as a percentage. A quoted percent sign is only a text. */
function percentageStyles(file?: Uint8Array): Set<string> {
  const xml = file ? strFromU8(file) : "";
  const own = [...xml.matchAll(/<(?:\w+:)?numFmt\s([^>]*)>/g)].map(([, given = ""]) => attributesOf(given));
  const formats = new Set(["9", "10"]);
  for (const { numFmtId = "", formatCode = "" } of own)
    if (/%/.test(formatCode.replace(/&quot;.*?&quot;|\\./g, ""))) formats.add(numFmtId);
  const [styles = ""] = /<(\w+:)?cellXfs.*?<\/\1cellXfs>/s.exec(xml) ?? [];
  const used = [...styles.matchAll(/<(?:\w+:)?xf\s([^>]*)>/g)].map(
    ([, given = ""]) => attributesOf(given).numFmtId,
  );
  return new Set(used.flatMap((format, place) => (formats.has(format ?? "") ? String(place) : [])));
}
