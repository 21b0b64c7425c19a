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

function tokensOf(text: string): [token: string, sku: string | null][] {
  const [header = "", ...lines] = text.split(/\r?\n/).filter((line) => line.trim() !== "");
  const delimiter = header.includes("\t") ? "\t" : header.includes(";") && !header.includes(",") ? ";" : ",";
  const headings = splitDelimitedLine(header, delimiter).map((heading) =>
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

function splitDelimitedLine(line: string, delimiter: string): string[] {
  const cells: string[] = [];
  let cell = "";
  let isQuoted = false;
  for (let at = 0; at < line.length; at++) {
    const character = line[at];
    if (character === '"') {
      if (isQuoted && line[at + 1] === '"') cell += line[++at];
      else isQuoted = !isQuoted;
    } else if (character === delimiter && !isQuoted) {
      cells.push(cell);
      cell = "";
    } else cell += character;
  }
  return [...cells, cell].map((it) => it.trim());
}
