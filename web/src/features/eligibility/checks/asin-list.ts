import type { BulkCheckItem } from "#core/api/records/eligibility.ts";
import { ASIN_PATTERN } from "#features/listings/offer-terms.ts";
import { BULK_CHECK_MAX } from "../vocabulary.ts";

export interface AsinCheckList {
  items: BulkCheckItem[];
  /** UPC and EAN codes, by which Amazon can't be asked. */
  identifiers: string[];
  invalid: string[];
  /** How many more ASINs there were than the cap allows. */
  overflow: number;
}

const BARCODE = /^\d{12,14}$/;

/** Reads a pasted list, or a table with an asin column. */
export function parseAsinCheckList(text: string, cap = BULK_CHECK_MAX): AsinCheckList {
  const items: BulkCheckItem[] = [];
  const asins = new Set<string>();
  const identifiers = new Set<string>();
  const invalid = new Set<string>();
  for (const [written, seller_sku] of tokensOf(text.replace(/^\uFEFF/, ""))) {
    const token = written.toUpperCase();
    if (ASIN_PATTERN.test(token)) {
      if (!asins.has(token) && items.length < cap) items.push({ asin: token, seller_sku });
      asins.add(token);
    } else if (BARCODE.test(token)) identifiers.add(token);
    else if (token !== "" && token !== "ASIN") invalid.add(written);
  }
  return { items, identifiers: [...identifiers], invalid: [...invalid], overflow: asins.size - items.length };
}

const isFilled = (line: string) => line.trim() !== "";

function tokensOf(text: string): [token: string, sku: string | null][] {
  const header = text.split(/[\r\n]/).find(isFilled) ?? "";
  const delimiter = header.includes("\t") ? "\t" : header.includes(";") && !header.includes(",") ? ";" : ",";
  const [names = "", ...lines] = linesOf(text, delimiter);
  const headings = splitDelimitedLine(names, delimiter).map((heading) =>
    heading.toLowerCase().replace(/\([^()]*\)|[^a-z_]/g, ""),
  );
  const asinColumn = headings.indexOf("asin");
  if (asinColumn < 0) return text.split(/[\s,;|]+/).map((piece) => [piece.replace(/^"|"$/g, ""), null]);

  const skuColumn = ["seller_sku", "sellersku", "sku"]
    .map((name) => headings.indexOf(name))
    .find((at) => at >= 0);
  return lines.map((line) => {
    const cells = splitDelimitedLine(line, delimiter);
    return [cells[asinColumn] ?? "", cells[skuColumn ?? -1] || null];
  });
}

/** Quotes count only around a whole cell, which may then hold line breaks. Any other is text, as in `12" pan`. */
const cellPattern = (delimiter: string) =>
  ` *"([^"]*(?:""[^"]*)*)" *(?![^${delimiter}\r\n])|([^${delimiter}\r\n]*)`;

function linesOf(text: string, delimiter: string): string[] {
  const cell = `(?:${cellPattern(delimiter)})`;
  return (text.match(new RegExp(`${cell}(?:${delimiter}${cell})*`, "g")) ?? []).filter(isFilled);
}

const splitDelimitedLine = (line: string, delimiter: string) =>
  Array.from(
    (delimiter + line).matchAll(new RegExp(`${delimiter}(?:${cellPattern(delimiter)})`, "g")),
    ([, quoted, plain = ""]) => (quoted?.replaceAll('""', '"') ?? plain).trim(),
  );
