import { csvRows, separatorOf } from "#core/api/read-csv.ts";
import type { BulkCheckItem } from "#core/api/records/eligibility.ts";
import { ASIN_PATTERN } from "#features/listings/offer-terms.ts";
import { BULK_CHECK_MAX } from "../vocabulary.ts";

export interface AsinCheckList {
  items: BulkCheckItem[];
  /** UPC and EAN codes, which can't be checked. */
  identifiers: string[];
  invalid: string[];
  /** The number of ASINs above the limit. */
  overflow: number;
}

const ASIN = "[Bb]0[A-Za-z0-9]{8}|[0-9]{9}[0-9Xx]";
const BARCODE = /^\d{12,14}$/;

/** Parses a pasted list of ASINs, or a table with an "asin" column. */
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

const plainName = (heading: string) => heading.toLowerCase().replace(/\([^()]*\)|[^a-z]/g, "");

function tokensOf(text: string): [token: string, sku: string | null][] {
  const separator = separatorOf(text, (heading) => /^(asin|(seller)?sku)$/.test(plainName(heading)));
  const [names = [], ...lines] = csvRows(text, separator, ASIN);
  const headings = names.map(plainName);
  const asinColumn = headings.indexOf("asin");
  if (asinColumn < 0) return text.split(/[\s,;|]+/).map((piece) => [piece.replace(/^"|"$/g, ""), null]);

  const skuColumn = ["sellersku", "sku"].map((name) => headings.indexOf(name)).find((at) => at >= 0);
  return lines.map((cells) => [cells[asinColumn] ?? "", cells[skuColumn ?? -1] || null]);
}
